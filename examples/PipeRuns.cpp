// norvane_pipe_runs SCAN.xyz: lists the runs of steel pipe in a plant, each with its straight pieces and
// elbows. The scan is in metres.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <iostream>
#include <stdexcept>

#include "PointFile.h"

using namespace Norvane::Ko;

/// Nominal size in inches and outer diameter in millimetres, as in norvane/api/Pipes.h.
struct Size {
    double nominal, outer;
};
constexpr Size sizes[] = {{0.5, 21.3}, {0.75, 26.7}, {1, 33.4},  {1.25, 42.2}, {1.5, 48.3},
                          {2, 60.3},   {2.5, 73.0},  {3, 88.9},  {3.5, 101.6}, {4, 114.3},
                          {5, 141.3},  {6, 168.3},   {8, 219.1}, {10, 273.1},  {12, 323.9}};

// Finds the row whose chosen column comes closest to `value`. There is no limit to the distance,
// so a size is returned for whatever value is given. An outer diameter of 165 mm gives the row of
// 168.3 mm, nominal size 6.
const Size& NearestSize(double Size::* diameter, double value)
{
    return *std::ranges::min_element(sizes, {}, [=](const Size& s) { return std::abs(s.*diameter - value); });
}

// The second argument is a vector because a straight PipeElement keeps its far end in `vector`; it
// is used as a position here.
double Distance(const Point3d& a, const Vector3d& b)
{
    return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z);
}

int main(int argc, char** argv)
try {
    const std::vector<Point3d> points = ReadPointFile(argc > 1 ? argv[1] : "scan.xyz");
    PCDataHandle data;
    const ScopeDataHandle owner(data);
    PCDataFactory::getFactory().initializePCData(data, points, false, nullptr);

    CylinderResult found;
    if (DetectCylinders(data, defaultAutoCylinderOption(), found, nullptr) != ErrorCode::Success)
        throw std::runtime_error("no pipes");
    Pipe pieces, runs;
    for (const Cylinder& cylinder : found.cylinders) {
        // Tanks, flanges and parts of elbows are no pieces of pipe, but would be joined to some.
        if (cylinder.radius > 0.17 || cylinder.length < 4 * cylinder.radius) continue;
        const Point3d& p = cylinder.axisPoint;
        // The axis point is taken as the middle of the cylinder, so its ends lie half a length to
        // either side. This needs an axis of unit length.
        const double dx = cylinder.axis.x * cylinder.length / 2, dy = cylinder.axis.y * cylinder.length / 2,
                     dz = cylinder.axis.z * cylinder.length / 2;
        PipeElement& piece = pieces.elements.emplace_back();
        piece.kind = PipeElement::straight;
        piece.point = {p.x - dx, p.y - dy, p.z - dz};
        piece.vector = {p.x + dx, p.y + dy, p.z + dz};
        // Keeps half the nominal size in metres, not the measured radius. A radius of 0.084 m is a
        // diameter of 168 mm, nearest to 168.3 mm, so 6 inches and a radius of 6 * 0.0254 / 2 =
        // 0.0762 m.
        piece.radius = NearestSize(&Size::outer, 2000 * cylinder.radius).nominal * 0.0254 / 2;
    }
    if (CorrectPipe(pieces, true, runs, nullptr) != ErrorCode::Success) throw std::runtime_error("no pipes");

    const PipeElement* last = nullptr;
    for (const PipeElement& element : runs.elements) {
        const bool isElbow = element.kind == PipeElement::elbow;
        // A new run starts at the first element, and where two straight pieces meet whose ends are
        // 1 mm or more apart. Next to an elbow no gap is checked, so the result relies on the
        // order of the elements.
        const bool goesOn = last && (isElbow || last->kind == PipeElement::elbow ||
                                     Distance(element.point, last->vector) < 0.001);
        // An elbow is measured along its arc, with angles in radians: a quarter turn with a bend
        // radius of 0.2 m is 0.314 m long.
        const double length = isElbow ? std::abs(element.endAngle - element.startAngle) * element.bendRadius
                                      : Distance(element.point, element.vector);
        // Turns the nominal radius back into an outer diameter: 2 * 0.0762 / 0.0254 gives 6 and so
        // 168.3 mm. Looking for the nearest row rather than an equal one absorbs rounding.
        std::printf("%s  %s %.1f mm, %.3f m long at %.3f %.3f %.3f\n", goesOn ? "" : "run\n",
                    isElbow ? "elbow" : "pipe",
                    NearestSize(&Size::nominal, 2 * element.radius / 0.0254).outer, length, element.point.x,
                    element.point.y, element.point.z);
        last = &element;
    }
} catch (const std::exception& error) {
    std::cerr << "norvane_pipe_runs: " << error.what() << '\n';
    return 1;
}
