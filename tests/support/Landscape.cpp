/*
 * Makes point clouds of invented terrain whose right classes are known, and scores a
 * classification against them. ScanLandscape(), ScanDenseWood() and ScanTreetops() start new
 * scans; AddStraysBelow() extends an existing one and needs the same ground function, as it
 * measures depths from it. CompareClasses() goes by index, so the classes must come in the order
 * of the scan's points. Fixed or passed seeds make the random scans repeatable.
 */
#include "tests/support/Landscape.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

using namespace Norvane::Ko;

namespace {

constexpr double plotSide = 40.0;

/// How high something stands over a place of a plot; 0 where the laser reaches the ground.
double HeightOnPlot(double x, double y, std::mt19937& random)
{
    std::uniform_real_distribution<double> fraction(0.0, 1.0);
    const bool isHouse = x > 8.0 && x < 18.0 && y > 10.0 && y < 22.0;
    // A gable roof with its ridge along y: 7 m high at x = 13, falling to 5 m at the long walls.
    if (isHouse) return 5.0 + 0.4 * (5.0 - std::abs(x - 13.0));
    const bool isHedge = x > 2.0 && x < 3.0 && y > 5.0 && y < 35.0;
    if (isHedge) return 1.5;
    const bool isTree = std::hypot(x - 28.0, y - 12.0) < 3.0 || std::hypot(x - 30.0, y - 30.0) < 2.0;
    // Drawn away from trees as well. Under a crown about 30 % of the beams reach the ground; the
    // others stop 3 to 8 m up.
    const bool goesThrough = fraction(random) < 0.3;
    return isTree && !goesThrough ? 3.0 + 5.0 * fraction(random) : 0.0;
}

}  // namespace

LandscapeScan ScanLandscape(std::size_t count, const std::function<double(double x, double y)>& ground)
{
    constexpr double spacing = 0.5;
    std::mt19937 random(1);
    std::uniform_real_distribution<double> jitter(-0.15, 0.15);
    std::normal_distribution<double> noise(0.0, 0.02);

    std::vector<std::size_t> places(count);
    for (std::size_t i = 0; i < count; ++i)
        places[i] = i;
    std::ranges::shuffle(places, random);
    // The smallest square grid that holds the count: 10 points take 4 columns, and place 7 lies in
    // column 3 of row 1, at (1.5, 0.5) before the jitter.
    const auto columns = static_cast<std::size_t>(std::ceil(std::sqrt(static_cast<double>(count))));
    LandscapeScan scan;
    for (const std::size_t place : places) {
        const double x = spacing * static_cast<double>(place % columns) + jitter(random);
        const double y = spacing * static_cast<double>(place / columns) + jitter(random);
        // floor() and not a cast, since jitter can make x slightly negative: -0.1 belongs to the
        // plot that starts at -40 and lies at 39.9 in it.
        const double cornerX = plotSide * std::floor(x / plotSide);
        const double cornerY = plotSide * std::floor(y / plotSide);
        const double height = HeightOnPlot(x - cornerX, y - cornerY, random);
        scan.add({x, y, ground(x, y) + height + noise(random)}, height > 0.0 ? nonGroundClass : groundClass);
    }
    return scan;
}

void AddStraysBelow(LandscapeScan& scan, const std::function<double(double x, double y)>& ground,
                    double perSquareMetre)
{
    std::mt19937 random(2);
    std::uniform_real_distribution<double> fraction(0.0, 1.0), aside(-1.0, 1.0), depths(2.0, 40.0);
    // minmax() hands back copies of the points, so they stay valid while add() makes the vector
    // grow. The scan must not be empty.
    const auto [west, east] = std::ranges::minmax(scan.points, {}, &Point3d::x);
    const auto [south, north] = std::ranges::minmax(scan.points, {}, &Point3d::y);
    const int strays = static_cast<int>((east.x - west.x) * (north.y - south.y) * perSquareMetre);
    constexpr int perClump = 10;
    double x = 0.0, y = 0.0, depth = 0.0;
    for (int i = 0; i < strays; ++i) {
        // Of 40 strays, 0 to 20 draw places of their own; 21 to 29 stay with 20, and 30 to 39 form
        // the next clump.
        if (i <= strays / 2 || i % perClump == 0) {
            // A metre from the edge, so that the step aside of up to a metre stays within the
            // scan.
            x = std::lerp(west.x + 1.0, east.x - 1.0, fraction(random));
            y = std::lerp(south.y + 1.0, north.y - 1.0, fraction(random));
            depth = depths(random);
        }
        const Point3d p{x + aside(random), y + aside(random), 0.0};
        scan.add({p.x, p.y, ground(p.x, p.y) - depth - 0.5 * fraction(random)}, nonGroundClass);
    }
}

double DenseWood::heightAt(double x, double y) const
{
    // (0.8, 0.6) is a unit vector, so the plane rises by just the given slope in that direction;
    // the waves come on top.
    const double rise = std::tan(slope * std::numbers::pi / 180.0);
    return rise * (0.8 * x + 0.6 * y) + 1.2 * std::sin(x / 17.0) + 0.8 * std::cos(y / 23.0);
}

LandscapeScan ScanDenseWood(const DenseWood& wood, unsigned seed)
{
    // Trees of many heights stand so close that their crowns touch.
    constexpr double side = 150.0, gap = 5.0, stemShare = 0.02, steepestCrown = 3.0, deepestInCrown = 2.0;
    constexpr std::size_t rows = static_cast<std::size_t>(side / gap) + 1;
    std::mt19937 random(seed);
    std::normal_distribution<double> noise(0.0, 0.04);
    const auto between = [&](double low, double high) {
        return std::uniform_real_distribution<double>(low, high)(random);
    };
    std::vector<Point3d> tops(rows * rows);
    for (std::size_t i = 0; i < tops.size(); ++i) {
        tops[i] = {gap * (static_cast<double>(i % rows) + between(-0.3, 0.3)),
                   gap * (static_cast<double>(i / rows) + between(-0.3, 0.3)), between(15.0, 25.0)};
    }
    // Crowns are cones that fall 3 m per metre: 2 m from a top of 20 m the crown is at 14 m. The
    // trees at the four corners of the grid cell are looked at, and the result is at least 5 m.
    const auto crownAt = [&](double x, double y) {
        double highest = 5.0;
        const auto row = static_cast<std::size_t>(y / gap), column = static_cast<std::size_t>(x / gap);
        for (std::size_t i = row; i <= std::min(row + 1, rows - 1); ++i) {
            for (std::size_t j = column; j <= std::min(column + 1, rows - 1); ++j) {
                const Point3d& top = tops[i * rows + j];
                highest = std::max(highest, top.z - steepestCrown * std::hypot(x - top.x, y - top.y));
            }
        }
        return highest;
    };

    LandscapeScan scan;
    for (auto count = static_cast<int>(side * side * wood.pointsPerSquareMetre); count > 0; --count) {
        const double x = between(0.0, side), y = between(0.0, side), chance = between(0.0, 1.0);
        const double ground = wood.heightAt(x, y) + noise(random);
        // With the default share, a chance below 0.02 means ground, one below 0.04 a stem, and the
        // rest crown. As crownAt() gives 5 m or more, crown echoes stay at least 3 m above the
        // ground.
        if (chance < wood.groundShare) {
            scan.add({x, y, ground}, groundClass);
        } else {
            const double crown = crownAt(x, y);
            const bool isStem = chance < wood.groundShare + stemShare;
            const double height = isStem ? between(0.5, crown) : crown - between(0.0, deepestInCrown);
            scan.add({x, y, ground + height}, nonGroundClass);
        }
    }
    return scan;
}

LandscapeScan ScanTreetops(const Vector3d& movedBy)
{
    LandscapeScan scan;
    // `corner` serves for x and y alike, so the blocks lie on the diagonal. Heights count from a
    // slope of 0.1 per metre in y, and the ground is a block of one layer.
    const auto addBlock = [&](int corner, int side, int low, int high, std::uint8_t pointClass) {
        for (int x = corner; x < corner + side; ++x) {
            for (int y = corner; y < corner + side; ++y) {
                for (int height = low; height <= high; ++height)
                    scan.add({movedBy.x + x, movedBy.y + y, movedBy.z + 0.1 * y + height}, pointClass);
            }
        }
    };
    addBlock(0, 60, 0, 0, groundClass);
    for (const int corner : {12, 41})
        addBlock(corner, 5, 8, 10, nonGroundClass);
    return scan;
}

ClassShares CompareClasses(const LandscapeScan& scan, const std::vector<std::uint8_t>& classes)
{
    std::size_t ground = 0, rightGround = 0, others = 0, rightOthers = 0;
    for (std::size_t i = 0; i < scan.classes.size(); ++i) {
        // at() throws if `classes` is shorter than the scan.
        const bool isRight = classes.at(i) == scan.classes[i];
        if (scan.classes[i] == groundClass) {
            ++ground;
            rightGround += isRight;
        } else {
            ++others;
            rightOthers += isRight;
        }
    }
    // A scan without ground, or without anything else, gives NaN for that share, from 0 / 0.
    return {static_cast<double>(rightGround) / static_cast<double>(ground),
            static_cast<double>(rightOthers) / static_cast<double>(others)};
}
