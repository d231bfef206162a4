#pragma once

#include <cstddef>
#include <vector>

#include "tests/support/RandomScene.h"
#include "tests/support/ScanKinds.h"

/// What stands around a building, and is seen through its windows.
enum class View {
    nothing,
    lawn,
    /// Trees and bushes on a lawn.
    trees,
    /// Taller houses on all sides.
    houses,
};

/// What a random building is like.
struct RoomsLike {
    /// Rooms on each floor, in rows of the same length.
    int columns = 1, rows = 1, storeys = 1;
    /// The sides of the rooms.
    double shortest = 3.0, longest = 6.0;
    bool furnished = true;
    /// Whether beams may run below the ceilings.
    bool beams = false;
    View view = View::nothing;
};

/// A building of rooms with furniture, doors and windows in thick walls: random, but known. A tripod stands
/// in each room, and trolleys pass all those on the ground floor.
struct Rooms : private RandomScene {
    /// A floor, a ceiling or a wall of one room, or a side of a piece of furniture.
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
    /// Boxes around tables, cupboards and the like.
    std::vector<BBox> furniture;
    /// The flat sides of it, those that nobody can see as well.
    std::vector<Face> furnitureSides;
    /// The sides of the floor of the whole building, within its outer walls. It starts at the origin.
    double length = 0.0, depth = 0.0;
    /// How thick the outer walls are, and those between rooms.
    static constexpr double outerWall = 0.35;
    double innerWall = 0.0;

private:
    static constexpr std::size_t xLow = 2, xHigh = 3, yLow = 4, yHigh = 5;

    struct Stretch {
        double low = 0.0, high = 0.0;
    };
    /// Rooms side by side, from one end of the building to the other.
    struct Row {
        Stretch y;
        /// Where all its doors are.
        double doors = 0.0;
        std::vector<Stretch> rooms;
    };
    /// All storeys are alike but for their windows and furniture.
    struct Plan {
        double wall = 0.0, slab = 0.0, height = 0.0;
        std::vector<Row> rows;
    };

    Plan drawPlan(const RoomsLike& like);
    void addStorey(const Plan& plan, double floor, bool furnished);
    /// Around in each room of the ground floor.
    void addWay(const Plan& plan);
    /// Answers its first face.
    std::size_t addRoom(const BBox& room);
    void addFace(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2);
    void addStation(const BBox& room);
    /// To the rooms beside this one and in the rows before and behind.
    void addDoors(const Plan& plan, std::size_t row, std::size_t column, std::size_t firstFace);
    void addWindows(const Plan& plan, std::size_t row, std::size_t column, std::size_t firstFace);
    /// Cuts an opening into a wall, with its sides as deep as `depth`, a vector.
    void cut(const Opening& opening, const RyGeVector3d& depth);
    void furnish(const BBox& room);
    void addTable(const BBox& piece);
    void addShelves(const BBox& piece);
    void addSteps(const BBox& piece);
    void addBarrel(const BBox& piece);
    void addBox(const BBox& box);

    /// Across the room, from wall to wall.
    void addBeams(const Face& floor, const Face& ceiling);
    void addView(View view);
    void addTrees(const BBox& building, double ground);
    void addHouses(const BBox& building, double ground);

    /// Whether the windows in front take up whole walls, but for what is left beside and below them.
    bool isGlazed_ = false;
    double besideGlass_ = 0.0, belowGlass_ = 0.0;
    /// Where no furniture may stand.
    std::vector<BBox> taken_;
};
