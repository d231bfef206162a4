// norvane_flat_plan SCAN.xyz > plan.svg: draws the plan of a flat with its doors and windows. The scan is in
// metres, with z upwards, and without what the scanner saw out of the windows.

#include <iostream>
#include <stdexcept>

#include "PointFile.h"

using namespace Norvane::Ko;

int main(int argc, char** argv)
{
    try {
        if (argc != 2) throw std::runtime_error("which scan?");
        const std::vector<Point3d> points = ReadPointFile(argv[1]);
        PCDataHandle data;
        const ScopeDataHandle owner(data);
        PCDataFactory::getFactory().initializePCData(data, points, false, nullptr);
        InitializePointIndex(data, nullptr);  // finds the extent, too

        const Point3d low = data.getMinPoint(), high = data.getMaxPoint();
        std::cout << "<svg xmlns='http://www.w3.org/2000/svg' viewBox='" << low.x - 1 << ' ' << -high.y - 1
                  << ' ' << high.x - low.x + 2 << ' ' << high.y - low.y + 2 << "'>\n";
        const auto draw = [&](const Point3d& a, const Point3d& b, const char* colour, double width) {
            std::cout << "<path d='M" << a.x << ' ' << -a.y << 'L' << b.x << ' ' << -b.y << "' stroke='"
                      << colour << "' stroke-width='" << width << "'/>\n";
        };

        FloorPlanResult plan;
        if (GenerateFloorPlan(data, {}, plan, nullptr) != ErrorCode::Success)
            throw std::runtime_error("no walls");
        for (const CurveRecord2d& wall : plan.wallLines)
            draw(ToWorld(plan.toWorld, {wall.d0, wall.d1}), ToWorld(plan.toWorld, {wall.d2, wall.d3}),
                 "black", 0.08);

        // Walls are upright planes. Small ones are the sides of windows and of furniture.
        PlaneDetectOption option = defaultPlaneDetectOption({0, 0, 1}, 0.01);
        option.filterSmallPlanes = true;
        option.minPlaneSizePercent = 1.0;
        PlaneResult walls;
        std::vector<PlaneEdge> edges;
        if (DetectPlanes(data, option, walls, edges, nullptr) != ErrorCode::Success)
            throw std::runtime_error("no walls");
        for (const Plane& wall : walls.planes) {
            PCDataHandle face;
            const ScopeDataHandle faceOwner(face);
            PCDataFactory::getFactory().initializePCData(face, wall.points, false, nullptr);
            HoleInfoResult found;
            if (ExtractFacade(face, {}, found, nullptr) != ErrorCode::Success) continue;
            for (std::size_t i = 0; i < found.openingMin.size(); ++i) {
                const Point3d from = ToWorld(found.toWorld, found.openingMin[i]);
                const Point3d to = ToWorld(found.toWorld, found.openingMax[i]);
                // Furniture hides parts of walls, but rarely up to where doors and windows end.
                if (to.z < low.z + 1.9) continue;
                draw(from, to, from.z < low.z + 0.2 ? "orange" : "skyblue", 0.15);
            }
        }
        std::cout << "</svg>\n";
    } catch (const std::exception& error) {
        std::cerr << "norvane_flat_plan: " << error.what() << '\n';
        return 1;
    }
}
