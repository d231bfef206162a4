#pragma once

#include <array>
#include <cstddef>
#include <random>
#include <vector>

#include "tests/support/ScanKinds.h"

/// What a random building is like.
struct RoomsLike {
    /// Rooms on each floor, in a grid.
    int columns = 1, rows = 1, storeys = 1;
    /// The sides of the rooms.
    double shortest = 3.0, longest = 6.0;
    bool furnished = true;
};

/// A building of rooms with furniture, doors and windows in thick walls: random, but known. A tripod stands
/// in each room, and trolleys pass the doors of the first row on the ground floor.
struct Rooms {
    /// A floor, a ceiling or a wall of one room.
    struct Face {
        int label = 0;
        /// Faces with the same number lie in one plane.
        std::size_t plane = 0;
        RyGePoint3d corner;
        RyGeVector3d side1, side2;

        RyGeVector3d normal() const { return side1.crossProduct(side2).normalized(); }
        double area() const { return side1.crossProduct(side2).length(); }
    };
    /// A door or window in a wall: from where to where it reaches along the lower side, and upwards.
    struct Opening {
        std::size_t face = 0;
        double from = 0.0, to = 0.0, low = 0.0, high = 0.0;
    };

    Rooms(const RoomsLike& like, unsigned seed);

    ScanPlace place;
    /// Six to a room: floor, ceiling, and the walls at low and high x, then y.
    std::vector<Face> faces;
    std::vector<Opening> openings;
    /// Heights of all floors and ceilings, upwards.
    std::vector<double> levels;

private:
    static constexpr std::size_t xLow = 2, xHigh = 3, yLow = 4, yHigh = 5;

    double between(double low, double high)
    {
        return std::uniform_real_distribution<double>(low, high)(random_);
    }
    /// Answers its first face.
    std::size_t addRoom(const RyGePoint3d& low, const RyGePoint3d& high);
    void addFace(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2);
    /// Cuts an opening into a wall, with its sides as deep as `depth`, a vector.
    void cut(const Opening& opening, const RyGeVector3d& depth);
    void furnish(const BBox& room);

    std::mt19937 random_;
    /// Where no furniture may stand.
    std::vector<BBox> taken_;
};
