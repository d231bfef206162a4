#pragma once

#include <cstddef>
#include <functional>
#include <vector>

#include "tests/support/RandomScene.h"
#include "tests/support/ScanKinds.h"

enum class Land { village, town, city, motorway, fields, wood, quarry, lane };

/// Heights over a square from the origin on, half a metre apart, and between them.
class HeightMap {
public:
    HeightMap(double side, const std::function<double(double x, double y)>& height);

    double at(double x, double y) const;
    BBox box() const;
    /// The most that it rises, a metre.
    double steepest() const;

private:
    static constexpr double step_ = 0.5;
    std::size_t columns_;
    std::vector<double> heights_;
};

/// A square piece of land from the origin on, and what stands on it: random, but known. A road runs along y
/// through its middle, evenly up or down, except in woods and quarries. Vehicles scan from there. Fields of
/// less than 50 m are cut out of a hillside, and have no road.
class Outdoors : private RandomScene {
public:
    enum class Kind { ground, house, tree, car, low };
    /// What a surface of the world belongs to: all sides of a house have the same number.
    struct Thing {
        Kind kind = Kind::ground;
        int number = 0;
    };

    /// Level land is uneven by some centimetres only.
    Outdoors(Land land, double side, unsigned seed, bool isLevel = false);

    double side() const { return side_; }
    double heightAt(double x, double y) const { return ground_.at(x, y); }
    const Thing& thingOf(int label) const { return things_[static_cast<std::size_t>(label)]; }
    /// Where the middle of the road is at `y`.
    double roadAt(double y) const;
    double roadWidth() const { return 2.0 * halfRoad_; }
    /// On both sides of a lane. Without, there are wide crops.
    bool hasHedges() const { return hasHedges_; }

    ScanPlace place;

private:
    bool happens(double chance) { return between(0.0, 1.0) < chance; }
    bool isCutOut() const { return land_ == Land::fields && side_ < 50.0; }
    HeightMap makeGround(bool isLevel);
    void addStations();

    /// All surfaces without an owner are now those of one thing.
    void own(Kind kind);
    /// What lies on the land of a house, with a gable roof along the longer side unless `rise` is 0.
    void addHouse(RyGePoint2d low, RyGePoint2d high, double eaves, double rise);
    void addTree(double x, double y, double height, double density);
    void addBush(double x, double y, double height, double radius);
    void addCar(double x, double y, bool isAlongX);
    void addLorry(double x, double y);
    /// Something long that follows the ground from y to y, solid when `density` is 0.
    void addRow(double x, double width, double from, double to, double low, double high, double density);

    void settle(double plot);
    void settlePlot(const RyGePoint2d& middle, double plot);
    void buildCity();
    void buildBlock(const RyGePoint2d& corner, double side);
    void buildMotorway();
    void growFields();
    void growWood();
    void digQuarry();
    void growLane();

    Land land_;
    double side_;
    double halfRoad_ = 0.0, bend_ = 0.0, bendLength_ = 1.0, bendStart_ = 0.0;
    bool hasHedges_ = false;
    HeightMap ground_;
    std::vector<Thing> things_;
    int thingCount_ = 0;
    /// Where no tripod can stand.
    std::vector<BBox> taken_;
};
