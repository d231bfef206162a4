// A host program: takes a scan and prints what the library finds in it, one function a topic.

#include <algorithm>
#include <cstdio>
#include <exception>

#include "PointFile.h"
#include "RoomScan.h"

using namespace Norvane::Ko;

namespace {

void PrintExtent(const std::vector<Point3d>& points)
{
    const auto printAxis = [&](const char* axis, double Point3d::*coordinate) {
        const auto [low, high] = std::ranges::minmax(points, {}, coordinate);
        std::printf("  %s from %.3f to %.3f\n", axis, low.*coordinate, high.*coordinate);
    };
    printAxis("x", &Point3d::x);
    printAxis("y", &Point3d::y);
    printAxis("z", &Point3d::z);
}

}  // namespace

int main(int argc, char** argv)
{
    try {
        const std::vector<Point3d> points = argc > 1 ? ReadPointFile(argv[1]) : ScanRoom();
        std::printf("%zu points\n", points.size());
        PrintExtent(points);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "norvane_demo: %s\n", error.what());
        return 1;
    }
}
