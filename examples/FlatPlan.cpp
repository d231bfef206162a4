// norvane_flat_plan SCAN.xyz > plan.svg: draws the faces of the walls in a flat, its doors and its windows.
// The scan is in metres, with z upwards.

#include <cmath>
#include <iostream>
#include <stdexcept>

#include "PointFile.h"

using namespace Norvane::Ko;

bool ExtractWall(const std::vector<Point3d>& points, HoleInfoResult& wall)
{
    PCDataHandle data;
    const ScopeDataHandle owner(data);
    PCDataFactory::getFactory().initializePCData(data, points, false, nullptr);
    return ExtractFacade(data, {}, wall, nullptr) == ErrorCode::Success;
}

void Draw(const Point3d& a, const Point3d& b, const char* colour, double width)
{
    std::cout << "<path d='M" << a.x << ' ' << -a.y << 'L' << b.x << ' ' << -b.y << "' stroke='" << colour
              << "' stroke-width='" << width << "'/>\n";
}

int main(int argc, char** argv)
try {
    const std::vector<Point3d> points = ReadPointFile(argc > 1 ? argv[1] : "scan.xyz");
    PCDataHandle data;
    const ScopeDataHandle owner(data);
    PCDataFactory::getFactory().initializePCData(data, points, false, nullptr);

    LevelExtractResult levels;  // the lowest point may lie outside, seen through a window
    PlaneDetectOption option = defaultPlaneDetectOption({0, 0, 1}, 0.01);
    option.filterSmallPlanes = true;  // such as the sides of windows
    PlaneResult planes;
    std::vector<PlaneEdge> edges;
    if (ExtractLevelLocation(data, {}, levels, nullptr) != ErrorCode::Success ||
        DetectPlanes(data, option, planes, edges, nullptr) != ErrorCode::Success)
        throw std::runtime_error("no walls");
    const Point3d floor = levels.levelPoints.front(), ceiling = levels.levelPoints.back();
    const double size = std::hypot(levels.extentX, levels.extentY);
    std::cout << "<svg xmlns='http://www.w3.org/2000/svg' viewBox='" << floor.x - size / 2 << ' '
              << -floor.y - size / 2 << ' ' << size << ' ' << size << "'>\n";

    for (Plane& plane : planes.planes) {
        HoleInfoResult wall, whole;
        if (!ExtractWall(plane.points, wall)) continue;
        const Point3d start = ToWorld(wall.toWorld, wall.minCorner),
                      end = ToWorld(wall.toWorld, wall.maxCorner);
        if (end.z < ceiling.z - 0.2) continue;  // furniture
        Draw(start, end, "black", 0.03);

        // Furniture hides what is behind it. Pushed against the wall, it closes the gap.
        const Vector3d along = wall.axis1;
        for (const Point3d& p : points) {
            const double x = p.x - start.x, y = p.y - start.y;
            const double place = x * along.x + y * along.y, off = y * along.x - x * along.y;
            if (place > 0 && place < wall.extentU && std::abs(off) < 0.8 && p.z > start.z && p.z < end.z)
                plane.points.push_back({p.x + off * along.y, p.y - off * along.x, p.z});
        }
        if (!ExtractWall(plane.points, whole)) continue;
        for (std::size_t i = 0; i < whole.openingMin.size(); ++i) {
            const Point3d low = ToWorld(whole.toWorld, whole.openingMin[i]);
            const Point3d high = ToWorld(whole.toWorld, whole.openingMax[i]);
            if (high.z > floor.z + 1.8 && std::hypot(high.x - low.x, high.y - low.y) > 0.5)
                Draw(low, high, low.z < floor.z + 0.2 ? "orange" : "skyblue", 0.1);
        }
    }
    std::cout << "</svg>\n";
} catch (const std::exception& error) {
    std::cerr << "norvane_flat_plan: " << error.what() << '\n';
    return 1;
}
