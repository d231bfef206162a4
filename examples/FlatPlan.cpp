// norvane_flat_plan SCAN.xyz > plan.svg: draws the walls of a flat, its doors and its windows. The scan is in
// metres, with z upwards. Cut off what was seen out of the windows: it may hide the floor, and then all doors
// and windows are missing. Of a house, leave in one storey, from the upper face of its floor on: the level
// below may be the ceiling underneath, and doors would pass for windows. Nine doors in ten are found, but
// only half of the windows: furniture hides some, and in long walls others are missing, too.

#include <cmath>
#include <iostream>
#include <stdexcept>

#include "PointFile.h"

using namespace Norvane::Ko;

int main(int argc, char** argv)
try {
    const std::vector<Point3d> points = ReadPointFile(argc > 1 ? argv[1] : "scan.xyz");
    PCDataHandle data;
    const ScopeDataHandle owner(data);
    PCDataFactory::getFactory().initializePCData(data, points, false, nullptr);

    LevelExtractResult levels;  // the lowest point may lie outside, seen through a window
    FloorPlanOption option;
    option.columnRatio = 0.8;  // leaves out cupboards
    FloorPlanResult plan;
    if (ExtractLevelLocation(data, {}, levels, nullptr) != ErrorCode::Success ||
        GenerateFloorPlan(data, option, plan, nullptr) != ErrorCode::Success)
        throw std::runtime_error("no rooms");
    const Point3d floor = levels.levelPoints.front(), ceiling = levels.levelPoints.back();
    const double size = std::hypot(levels.extentX, levels.extentY);
    std::cout << "<svg xmlns='http://www.w3.org/2000/svg' viewBox='" << -size / 2 << ' ' << -size / 2 << ' '
              << size << ' ' << size << "'>\n";
    // From the middle of the flat: map coordinates have more digits than pictures keep.
    const auto draw = [&](const Point3d& a, const Point3d& b, const char* colour, double width) {
        std::cout << "<path d='M" << a.x - floor.x << ' ' << floor.y - a.y << 'L' << b.x - floor.x << ' '
                  << floor.y - b.y << "' stroke='" << colour << "' stroke-width='" << width << "'/>\n";
    };

    for (const CurveRecord2d& line : plan.wallLines) {
        const Point3d start = ToWorld(plan.toWorld, {line.d0, line.d1});
        const Point3d end = ToWorld(plan.toWorld, {line.d2, line.d3});
        draw(start, end, "black", 0.05);

        // Both faces of the wall are seen as one. So is furniture beside it, which hides it and would leave
        // gaps.
        std::vector<Point3d> wall;
        const double length = std::hypot(end.x - start.x, end.y - start.y);
        const double dx = (end.x - start.x) / length, dy = (end.y - start.y) / length;
        for (const Point3d& p : points) {
            const double x = p.x - start.x, y = p.y - start.y, along = x * dx + y * dy;
            if (along > 0 && along < length && std::abs(x * dy - y * dx) < 0.8 && p.z > floor.z + 0.05 &&
                p.z < ceiling.z - 0.05)
                wall.push_back({start.x + along * dx, start.y + along * dy, p.z});
        }
        PCDataHandle face;
        const ScopeDataHandle faceOwner(face);
        PCDataFactory::getFactory().initializePCData(face, wall, false, nullptr);
        HoleInfoResult found;
        if (ExtractFacade(face, {}, found, nullptr) != ErrorCode::Success) continue;
        for (std::size_t i = 0; i < found.openingMin.size(); ++i) {
            const Point3d low = ToWorld(found.toWorld, found.openingMin[i]);
            const Point3d high = ToWorld(found.toWorld, found.openingMax[i]);
            if (high.z > floor.z + 1.8 && std::hypot(high.x - low.x, high.y - low.y) > 0.5)
                draw(low, high, low.z < floor.z + 0.25 ? "orange" : "skyblue", 0.15);
        }
    }
    std::cout << "</svg>\n";
} catch (const std::exception& error) {
    std::cerr << "norvane_flat_plan: " << error.what() << '\n';
    return 1;
}
