/*
 * Builds a random room in the constructor, from the walls and the tank to the pipes, the funnel
 * and the survey spheres. The helpers add geometry to place.world and record in surfaces what is
 * true of it, under the label that the world returned. The discs that close the hopper and the
 * funnel and the poles of the spheres get no record, so their labels are not found in surfaces.
 * All draws come from one generator, so a changed order of draws changes the room of each seed.
 * The stations have to be set before addSurveySpheres(), which reads them.
 */
#include "tests/support/TankRoom.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "tests/support/Plants.h"

namespace {

constexpr double pi = std::numbers::pi;

}  // namespace

TankRoom::TankRoom(unsigned seed) : RandomScene(seed)
{
    // Draws within braces run from left to right, which function arguments don't promise; the room
    // of a seed depends on that order.
    const RyGePoint3d high = {between(5.5, 6.5), between(4.5, 5.5), between(2.6, 3.2)};
    addRoom(high);
    addTank({high.x, 0.0, 0.0});
    const RyGePoint3d foot = {between(0.9, 1.2), between(0.9, 1.2), 0.0};
    addCylinder("column", foot, {foot.x, foot.y, high.z}, between(0.1, 0.25));

    // One comes through the wall and goes down, the other one up and down again.
    const auto anySize = [&] { return pipeSizes[1 + random_() % 5]; };
    const PipeSize first = anySize(), second = anySize();
    const double thick = first.radius(), thin = second.radius();
    // The pipe's radius is taken off first, so the gap of 0.08 to 0.3 is between its surface and
    // the wall.
    const double y = high.y - thick - between(0.08, 0.3), x = high.x - between(0.6, 1.2);
    const double z = between(1.6, 2.3);
    addPipe(first, {{0.0, y, z}, {x, y, z}, {x, y, 0.0}});
    const double x2 = thin + between(0.08, 0.3), y2 = between(1.8, 2.2), z2 = z - between(0.5, 0.7);
    addPipe(second, {{x2, y2, 0.0}, {x2, y2, z2}, {x2, high.y - 1.0, z2}, {x2, high.y - 1.0, 0.0}});

    const RyGePoint3d low = {high.x - 0.9, 0.6 * high.y, 0.0};
    RyGePoint3d top = {high.x - 0.1, low.y + 0.8, between(0.6, 1.0)};
    if (oneIn(2)) {
        const int side = place.world.addBox(low, top);
        // addBox() labels its sides in a row with the upper one last, hence the 5.
        surfaces.push_back({Kind::plane, side + 5, "top of a machine", top, {0, 0, 1}});
    } else {
        // Wider than high.
        const double radius = between(0.4, 0.5);
        top.z = between(0.35, 0.55) * radius;
        // The middle is 0.55 from the wall at high.x, so the largest radius of 0.5 still leaves a
        // gap of 0.05.
        const RyGePoint3d foot = {low.x + 0.35, low.y + 0.4, 0.0};
        addCylinder("low tank", foot, {foot.x, foot.y, top.z}, radius);
        surfaces.push_back({Kind::plane,
                            place.world.addDisc({foot.x, foot.y, top.z}, {0, 0, 1}, radius),
                            "lid",
                            top,
                            {0, 0, 1}});
    }
    const double wide = between(0.12, 0.25), narrow = between(0.3, 0.6) * wide;
    // The same x and y as the middle of the low tank, and top.z as either branch left it.
    const RyGePoint3d onTop = {low.x + 0.35, low.y + 0.4, top.z};
    const RyGePoint3d end = onTop + RyGeVector3d{0, 0, between(0.15, 0.4)};
    addCone("funnel", onTop, end, wide, narrow);
    place.world.addDisc(end, {0, 0, 1}, narrow);

    place.stations = {{0.5 * high.x + between(-0.3, 0.3), 0.5 * high.y, between(1.4, 1.8)},
                      {0.3 * high.x, 0.55 * high.y, between(1.4, 1.8)},
                      {0.7 * high.x, 0.45 * high.y, between(1.4, 1.8)}};
    place.way = {RyGePoint3d{1.0, 0.5 * high.y, 1.3}, RyGePoint3d{high.x - 1.5, 0.5 * high.y, 1.3}};
    addSurveySpheres();

    std::vector<RyGePoint3d> targets;
    for (const Surface& surface : surfaces) {
        if (surface.kind == Kind::sphere || surface.kind == Kind::torus) targets.push_back(surface.point);
    }
    // The dome and three elbows are in each room, so the list is never empty and the remainder is
    // defined.
    place.target = targets[random_() % targets.size()];
}

void TankRoom::addRoom(const RyGePoint3d& high)
{
    const int first = place.world.addBox({0, 0, 0}, high);
    const std::array<RyGeVector3d, 3> normals = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    for (int i = 0; i < 6; ++i) {
        // The sides come in pairs along x, y and z. Even ones touch the origin and odd ones the
        // far corner, so side 3 is the wall through `high` with the normal along y.
        surfaces.push_back({Kind::plane, first + i, i < 4 ? "wall" : (i == 4 ? "floor" : "ceiling"),
                            i % 2 == 0 ? RyGePoint3d{} : high, normals[static_cast<std::size_t>(i / 2)]});
    }
}

void TankRoom::addTank(const RyGePoint3d& corner)
{
    constexpr double outlet = 0.12;
    const double radius = between(0.35, 0.55), slope = between(25.0, 50.0) * pi / 180.0;
    const RyGePoint3d bottom =
        corner + RyGeVector3d{-radius - between(0.2, 0.35), radius + between(0.2, 0.35), between(0.15, 0.35)};
    // The slope is measured from the vertical: narrowing from 0.45 to 0.12 at 40 degrees takes a
    // height of about 0.39.
    const RyGePoint3d wide = bottom + RyGeVector3d{0, 0, (radius - outlet) / std::tan(slope)};
    const RyGePoint3d top = wide + RyGeVector3d{0, 0, between(0.5, 0.9)};
    place.world.addDisc(bottom, {0, 0, 1}, outlet);
    addCone("hopper", wide, bottom, radius, outlet);
    addCylinder("tank", wide, top, radius);
    // The world gets a whole sphere; its lower half is hidden inside the tank.
    surfaces.push_back({Kind::sphere, place.world.addSphere(top, radius), "dome", top, {0, 0, 1}, radius});
}

void TankRoom::addPipe(const PipeSize& size, std::initializer_list<RyGePoint3d> corners)
{
    const double radius = size.radius(), bendRadius = size.bendRadius();
    RyGePoint3d start = *corners.begin();
    for (const RyGePoint3d* corner = corners.begin() + 1; corner != corners.end(); ++corner) {
        const RyGeVector3d along = (*corner - start).normalized();
        // The last piece has no bend, and leaving here keeps corner[1] within the list.
        if (corner + 1 == corners.end()) return addCylinder("pipe", start, *corner, radius);
        const RyGeVector3d next = (corner[1] - *corner).normalized();
        // The bend starts one bend radius before the corner and ends one after it, which fits
        // right angles only. With a bend radius of 0.1, a turn from +X to +Z at (1, 0, 0) starts
        // at (0.9, 0, 0) about the centre (0.9, 0, 0.1) and ends at (1, 0, 0.1).
        const RyGePoint3d bendStart = *corner - bendRadius * along;
        addCylinder("pipe", start, bendStart, radius);
        const RyGePoint3d centre = bendStart + bendRadius * next;
        const RyGeVector3d axis = along.crossProduct(next);
        // From -next, a quarter turn about this axis leads to `along`, where the next piece
        // starts.
        const int label = place.world.addTorus(centre, axis, -bendRadius * next, radius, pi / 2.0);
        surfaces.push_back({Kind::torus, label, "elbow", centre, axis, radius, bendRadius});
        start = *corner + bendRadius * next;
    }
}

void TankRoom::addCylinder(const char* name, const RyGePoint3d& from, const RyGePoint3d& to, double radius)
{
    const int label = place.world.addCylinder(from, to - from, radius);
    surfaces.push_back({Kind::cylinder, label, name, from, (to - from).normalized(), radius});
}

void TankRoom::addCone(const char* name, const RyGePoint3d& from, const RyGePoint3d& to, double wide,
                       double narrow)
{
    const RyGeVector3d length = to - from;
    const int label = place.world.addCone(from, length, wide, narrow);
    // By similar triangles, ends of 0.2 and 0.1 put the apex two lengths from the wide end. Equal
    // radii would divide by zero.
    surfaces.push_back({Kind::cone, label, name, from + wide / (wide - narrow) * length, -length.normalized(),
                        wide, 0.0, std::atan((wide - narrow) / length.length())});
}

void TankRoom::addSurveySpheres()
{
    constexpr double radius = 0.0725;
    for (int i = 0; i < 4; ++i) {
        const double turn = 0.5 * pi * i + between(0.4, 1.2), distance = between(1.0, 1.4);
        const RyGePoint3d foot = {place.stations[0].x + distance * std::cos(turn),
                                  place.stations[0].y + distance * std::sin(turn), 0.0};
        const bool isFree = std::ranges::none_of(place.stations, [&](const RyGePoint3d& station) {
            return std::hypot(foot.x - station.x, foot.y - station.y) < 0.4;
        });
        // A sphere too close to a station is left out, so there may be fewer than four.
        if (!isFree) continue;
        const RyGePoint3d centre = foot + RyGeVector3d{0, 0, between(0.8, 1.6)};
        const int label = place.world.addSphere(centre, radius);
        surfaces.push_back({Kind::sphere, label, "survey sphere", centre, {0, 0, 1}, radius});
        place.world.addCylinder(foot, centre - foot, 0.015);
    }
}
