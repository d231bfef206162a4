/*
 * Builds random pipe scenes from a seed and notes the true position of what it builds. The
 * constructor runs one builder, which puts surfaces into `place.world` while layPipe, lay and
 * layCoil record the matching pipes, elbows and coil pieces. For skids and boiler rooms, addRuns
 * lets anyRoute propose a run, isFree test it and lay build it. They share `taken_`, the space
 * already in use: keepFree and lay add to it and isFree reads it, so stations and free spaces must
 * be set before addRuns. `plain_` holds indices of pipes that may still get a tee, and `runCount_`
 * numbers the runs.
 */
#include "tests/support/Plants.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Outer diameters, flanges and lengths as standards have them.
const std::array<PipeSize, 7> pipeSizes = {{
    {0.0381, 0.0483, 0.127, 0.017, 0.064},
    {0.0508, 0.0603, 0.152, 0.019, 0.076},
    {0.0762, 0.0889, 0.190, 0.024, 0.089},
    {0.1016, 0.1143, 0.229, 0.024, 0.102},
    {0.1524, 0.1683, 0.279, 0.025, 0.140},
    {0.2032, 0.2191, 0.343, 0.029, 0.152},
    {0.2540, 0.2730, 0.406, 0.030, 0.178},
}};

namespace {

constexpr double pi = std::numbers::pi;

/// Smallest distance of two stretches, to about a hundredth of their length.
double DistanceOf(const RyGePoint3d& a, const RyGePoint3d& b, const RyGePoint3d& c, const RyGePoint3d& d)
{
    // Only the first stretch is sampled, at 51 points; the nearest point of the second is computed
    // for each. Swapping the two can therefore change the result a little.
    constexpr int steps = 50;
    const RyGeVector3d way = d - c;
    double nearest = 1e300;
    for (int i = 0; i <= steps; ++i) {
        const RyGePoint3d p = a + static_cast<double>(i) / steps * (b - a);
        // The clamp keeps the nearest point between `c` and `d` instead of on the endless line.
        // The two must differ, or this divides zero by zero.
        const double share = std::clamp((p - c).dotProduct(way) / way.lengthSquared(), 0.0, 1.0);
        nearest = std::min(nearest, p.distanceTo(c + share * way));
    }
    return nearest;
}

double AngleBetween(const RyGeVector3d& a, const RyGeVector3d& b)
{
    // Neither vector needs unit length, and small angles keep their digits, which an arc cosine
    // would lose. The result lies between 0 and pi.
    return std::atan2(a.crossProduct(b).length(), a.dotProduct(b));
}

/// How much of the pipes on both sides an elbow takes away.
double CornerLength(const PipeSize& size, double turn)
{
    // A turn of 90 degrees takes one whole bend radius from each side, one of 45 degrees about
    // 0.41 of it. No turn takes nothing, which lay relies on at the end of a run.
    return size.bendRadius() * std::tan(0.5 * turn);
}

}  // namespace

RyGePoint3d Plant::Elbow::at(double angle) const
{
    // `normal` has unit length and is square to `start`, so the cross product is as long as
    // `start` and the two span the circle. Angle 0 gives the point where the elbow begins.
    return centre + std::cos(angle) * start + std::sin(angle) * normal.crossProduct(start);
}

double Plant::Elbow::distanceTo(const RyGePoint3d& p) const
{
    // The part of `v` along the normal drops out of both products, so the angle is that of the
    // point's shadow in the elbow's plane. The clamp keeps the compared point on the arc.
    const RyGeVector3d v = p - centre;
    const double angle = std::atan2(v.dotProduct(normal.crossProduct(start)), v.dotProduct(start));
    return p.distanceTo(at(std::clamp(angle, 0.0, turn)));
}

// The builders draw from one sequence of random numbers, so adding, removing or moving a draw
// changes everything that a seed gives after it.
Plant::Plant(PlantKind kind, unsigned seed) : RandomScene(seed)
{
    switch (kind) {
        case PlantKind::skid:
            makeSkid();
            break;
        case PlantKind::boilerRoom:
            makeBoilerRoom();
            break;
        case PlantKind::rack:
            makeRack();
            break;
        case PlantKind::reducer:
            makeReducer();
    }
}

void Plant::makeSkid()
{
    const double x = between(4, 7), y = between(2.5, 4), z = between(2.4, 3.2), eye = 1.6;
    place.world.addRectangle({-2, -2, 0}, {x + 4, 0, 0}, {0, y + 4, 0});
    // One station on each side of the box that the runs fill.
    place.stations = {{between(0.2, 0.8) * x, -between(1.5, 2.5), eye},
                      {x + between(1.2, 2), between(0.3, 0.7) * y, eye},
                      {between(0.2, 0.8) * x, y + between(1.5, 2.5), eye},
                      {-between(1.2, 2), between(0.3, 0.7) * y, eye}};
    // layAside takes the front station, so the shuffle decides on which side the spare parts lie.
    std::ranges::shuffle(place.stations, random_);
    place.way = {RyGePoint3d{-0.5, -1.3, 1.4}, RyGePoint3d{x + 0.5, -1.3, 1.4}};
    place.target = {x / 2, y / 2, 1.2};
    // isFree reads the stations, so they have to be there by now. The spare parts are laid outside
    // the box and don't enter `taken_`.
    addRuns(static_cast<int>(between(4, 8)), {{0, 0, 0}, {x, y, z}});
    layAside();
}

void Plant::makeBoilerRoom()
{
    const double x = between(4, 8), y = between(3.5, 6), z = between(2.5, 3.5), gap = 0.2;
    World& world = place.world;
    world.addBox({0, 0, 0}, {x, y, z});
    place.stations = {{0.5 * x, 0.35 * y, 1.5}, {0.25 * x, 0.5 * y, 1.5}, {0.75 * x, 0.5 * y, 1.5}};
    place.way = {RyGePoint3d{0.5, 0.4 * y, 1.3}, RyGePoint3d{x - 0.5, 0.4 * y, 1.3}};
    place.target = {x / 2, y, 1.3};
    // Keeps the walkway clear: flanges stay at least 0.4 plus the gap of isFree away from this
    // line.
    keepFree(place.way[0], place.way[1], 0.4);

    const RyGeVector3d boiler = {between(0.8, 1.2), between(0.7, 1), between(1.2, 1.9)};
    const RyGePoint3d corner = {gap, y - gap - boiler.y, 0};
    world.addBox(corner, corner + boiler);
    const RyGePoint3d foot = {corner.x + boiler.x / 2, corner.y + boiler.y / 2, 0};
    // An upright stretch through the middle of the boiler, with half the diagonal of its base as
    // radius, encloses the whole box. A base of 1.0 x 0.8 gives 0.64.
    keepFree(foot, foot + RyGeVector3d{0, 0, boiler.z}, 0.5 * std::hypot(boiler.x, boiler.y));

    // The tank is either low and wide or tall and slim, and stands in the other corner at the
    // back.
    const bool isLow = happens(0.3), hasRoundHead = happens(0.5);
    const double radius = isLow ? between(0.6, 0.7) : between(0.25, 0.45);
    const double height = isLow ? between(0.3, 0.35) : between(1.2, 1.9);
    const RyGePoint3d tank = {x - gap - radius, y - gap - radius, 0};
    const RyGePoint3d top = tank + RyGeVector3d{0, 0, height};
    layPipe(tank, top, radius);
    // layPipe leaves the counter alone, so the tank must close its own run or the first pipes
    // would share its number.
    ++runCount_;
    hasRoundHead ? world.addSphere(top, radius) : world.addDisc(top, {0, 0, 1}, radius);
    // Distances to a stretch are measured around its ends too, so this radius also covers a round
    // head above `top`.
    keepFree(tank, top, radius);

    addRuns(static_cast<int>(between(4, 9)), {{0, 0, 0}, {x, y, z}});
}

void Plant::makeRack()
{
    constexpr double bay = 5.0, storey = 1.2, beam = 0.2, post = 0.2;
    const double length = between(12, 20), low = between(2.8, 4);
    const int levels = happens(0.5) ? 2 : 1;
    double width = 0.0;
    for (int level = 0; level < levels; ++level) {
        double y = 0.3;
        for (int count = static_cast<int>(between(3, 8)); count > 0; --count) {
            const std::size_t which = anySize(2, pipeSizes.size() - 1);
            const PipeSize& size = pipeSizes[which];
            // `y` goes from wall to axis here and to the next wall after lay. That puts
            // neighbouring pipes 0.1 to 0.3 apart without a call of isFree.
            y += size.radius();
            // The lowest line of the pipe touches the top of its beam, whatever its size.
            const double z = low + storey * level + size.radius();
            Route route = {{{0, y, z}, {length, y, z}}, which};
            if (happens(0.35)) {
                // Off the rack, between two beams.
                const double bays = std::floor((length - 1.0) / bay);
                // A point in the last full bay, clear of the beams on both sides. With a length of
                // 15 there are 2 full bays, so `x` lies between 7.5 and 10, and the beams stand at
                // 6 and 11.
                const double x = 1.0 + bay * (bays - 1.0) + between(1.5, bay - 1.0);
                // The lower level leaves downwards and the upper one upwards, so that neither
                // passes through the other.
                const double end = level == 0 ? z - between(1.2, 2.4) : z + between(1.0, 1.6);
                route.corners[1].x = x;
                route.corners.push_back({x, y, end});
            }
            lay(route);
            y += size.radius() + between(0.1, 0.3);
        }
        // The wider level decides, since both rest on beams of the same width.
        width = std::max(width, y);
    }
    const double top = low + storey * (levels - 1);
    for (double x = 1.0; x < length; x += bay) {
        const double left = x - post / 2, right = x + post / 2;
        for (int level = 0; level < levels; ++level) {
            const double z = low + storey * level;
            place.world.addBox({left, 0, z - beam}, {right, width + 0.2, z});
        }
        place.world.addBox({left, -post, 0}, {right, 0, top + storey / 2});
        place.world.addBox({left, width + 0.2, 0}, {right, width + 0.2 + post, top + storey / 2});
    }
    place.world.addRectangle({-2, -4, 0}, {length + 4, 0, 0}, {0, width + 8, 0});
    place.stations = {{0.5 * length, -2.5, 1.7},
                      {0.2 * length, width / 2, 1.7},
                      {0.8 * length, width / 2, 1.7},
                      {0.5 * length, width + 2.5, 1.7}};
    place.way = {RyGePoint3d{0, width / 2, 1.8}, RyGePoint3d{length, width / 2, 1.8}};
    place.target = {0.5 * length, width / 2, low};
}

void Plant::makeReducer()
{
    // Starts at 1 because the next smaller size must exist.
    const std::size_t large = anySize(1, pipeSizes.size() - 1);
    const PipeSize &size = pipeSizes[large], &next = pipeSizes[large - 1];
    const double length1 = between(0.8, 2.0), length2 = between(0.8, 2.0);
    // The pipes either lie level in the direction `lie` or stand upright. Even then `lie` is
    // needed, to place the stations, the way and the floor.
    const double lie = between(0.0, 2.0 * pi), rise = happens(0.3) ? pi / 2.0 : 0.0;
    const RyGeVector3d axis = {std::cos(lie) * std::cos(rise), std::sin(lie) * std::cos(rise),
                               std::sin(rise)};
    const RyGePoint3d from = {0, 0, rise > 0.0 ? 0.1 : between(0.4, 1.8)};
    const RyGePoint3d end1 = from + length1 * axis, start2 = end1 + size.reducer * axis;
    layPipe(from, end1, size.radius());
    place.world.addCone(end1, size.reducer * axis, size.radius(), next.radius());
    // `runCount_` doesn't change between the two calls, so both pipes belong to the same run.
    layPipe(start2, start2 + length2 * axis, next.radius());

    place.target = end1;
    const double aside = lie + pi / 2.0;
    for (const double turn : {aside, aside + pi, aside + pi / 3.0}) {
        const double away = between(2.0, 3.0);
        place.stations.push_back(
            {end1.x + away * std::cos(turn), end1.y + away * std::sin(turn), between(1.4, 1.7)});
    }
    const RyGePoint3d beside = {end1.x + 1.5 * std::cos(aside), end1.y + 1.5 * std::sin(aside), 1.4};
    const RyGeVector3d along = {std::cos(lie), std::sin(lie), 0}, across = {-along.y, along.x, 0};
    place.way = {beside - 2.0 * along, beside + 2.0 * along};
    // The floor is a strip of 5 x 1 centred below the start of the reducer.
    const RyGePoint3d corner = RyGePoint3d{end1.x, end1.y, 0} - 2.5 * along - 0.5 * across;
    place.world.addRectangle(corner, 5.0 * along, across);
}

std::size_t Plant::anySize(std::size_t smallest, std::size_t largest)
{
    // Both ends can come up. `smallest` must not exceed `largest`, or the unsigned difference
    // wraps around.
    return smallest + random_() % (largest - smallest + 1);
}

RyGeVector3d Plant::anyAxis()
{
    // Separate statements fix the order of the two draws, so a seed gives the same axis
    // everywhere.
    const double sign = random_() % 2 == 0 ? 1.0 : -1.0;
    const auto axis = random_() % 3;
    return sign * RyGeVector3d{axis == 0 ? 1.0 : 0.0, axis == 1 ? 1.0 : 0.0, axis == 2 ? 1.0 : 0.0};
}

// Goes into the same list as the legs of laid runs, so isFree treats both alike. It affects only
// routes that are tested later.
void Plant::keepFree(const RyGePoint3d& from, const RyGePoint3d& to, double radius)
{
    // No stretch is without length.
    taken_.push_back({from, to + RyGeVector3d{0, 0, 1e-3}, radius});
}

void Plant::addRuns(int count, const BBox& box)
{
    // A crowded box may have no room left for `count` runs. The limit ends the search then, with
    // fewer runs laid.
    constexpr int mostTries = 20'000;
    for (int tries = 0, laid = 0; tries < mostTries && laid < count; ++tries) {
        const bool hasTee = !plain_.empty() && happens(0.3);
        // An index into `plain_`, whose entries are in turn indices into `pipes`.
        const std::size_t place = hasTee ? random_() % plain_.size() : 0;
        const Pipe main = hasTee ? pipes[plain_[place]] : Pipe{};
        const Route route = anyRoute(box, hasTee ? &main : nullptr);
        if (!isFree(route, box, hasTee ? &main : nullptr)) continue;
        // Only an accepted route uses up its main pipe, which then can't get a second tee. After a
        // rejected one it stays available.
        if (hasTee) plain_.erase(plain_.begin() + static_cast<std::ptrdiff_t>(place));
        lay(route);
        ++laid;
    }
}

Plant::Route Plant::anyRoute(const BBox& box, const Pipe* main)
{
    Route route = {{}, anySize(1, pipeSizes.size() - 2)};
    RyGeVector3d direction = anyAxis();
    if (main) {
        // A branch is never thicker than its main pipe, which also keeps the root below from going
        // negative.
        while (route.size > 0 && pipeSizes[route.size].radius() > main->radius)
            --route.size;
        // Leaves only directions square to the main pipe. An aslant one has a share of 0.71 along
        // two of the axes, so the third is what remains.
        while (std::abs(direction.dotProduct(main->direction())) > 0.5)
            direction = anyAxis();
        // The branch ends at the surface of the main pipe.
        const RyGePoint3d middle = main->start + 0.5 * (main->end - main->start);
        // At this height above the main axis the sides of the branch meet the main surface. For
        // radii of 0.0842 and 0.0572 it is about 0.062.
        const double r = pipeSizes[route.size].radius();
        route.corners.push_back(middle + std::sqrt(main->radius * main->radius - r * r) * direction);
    } else {
        const RyGeVector3d sides = box.sides();
        route.corners.push_back(box.minimum + RyGeVector3d{between(0, 1) * sides.x, between(0, 1) * sides.y,
                                                           between(0, 1) * sides.z});
    }
    // A right-angled elbow takes one bend radius from a leg, so a leg between two of them keeps at
    // least 0.4 of straight pipe.
    const double shortest = 2.0 * pipeSizes[route.size].bendRadius() + 0.4;
    for (auto legs = 2 + random_() % 3; legs > 0; --legs) {
        // Even on a logarithmic scale: before the lower limit applies, 0.5 to 1 is as likely as 2
        // to 4.
        const double length = std::max(shortest, std::exp(between(std::log(0.5), std::log(4.0))));
        route.corners.push_back(route.corners.back() + length * direction);
        // Mostly by 90 degrees; by 45 into an aslant direction and out of it again.
        const bool isAslant =
            std::max({std::abs(direction.x), std::abs(direction.y), std::abs(direction.z)}) < 0.9;
        RyGeVector3d next = anyAxis();
        // From an aslant direction only the two axes 45 degrees away will do. Otherwise the next
        // axis must be square to this one, which rules out going straight on or back; lay needs a
        // real turn to find the plane of an elbow.
        while (isAslant ? next.dotProduct(direction) < 0.5 : std::abs(next.dotProduct(direction)) > 0.5)
            next = anyAxis();
        direction = !isAslant && happens(0.12) ? (next + direction).normalized() : next;
    }
    return route;
}

bool Plant::isFree(const Route& route, const BBox& box, const Pipe* main) const
{
    constexpr double gap = 0.05;
    // Half a flange rather than the pipe's own radius, since lay may put a flange on a leg.
    const double radius = 0.5 * pipeSizes[route.size].flangeDiameter;
    BBox inner = box;
    inner.grow(-(radius + gap));
    const std::vector<RyGePoint3d>& corners = route.corners;
    for (std::size_t i = 0; i + 1 < corners.size(); ++i) {
        // A branch starts at its main pipe, so its first corner isn't held to the inner box.
        if ((!main && !inner.contains(corners[i])) || !inner.contains(corners[i + 1])) return false;
        for (const Leg& leg : taken_) {
            const double distance = DistanceOf(corners[i], corners[i + 1], leg.from, leg.to);
            // The first leg of a branch has to touch its main pipe. The main's own leg is
            // recognised by running along the same axis, at distance 0; the later legs of the
            // branch must keep clear of it.
            const bool isMain = main && i == 0 && DistanceOf(main->start, main->end, leg.from, leg.to) < 1e-6;
            if (!isMain && distance < radius + leg.radius + gap) return false;
        }
        for (const RyGePoint3d& station : place.stations) {
            if (DistanceOf(corners[i], corners[i + 1], station, station + RyGeVector3d{0, 0, 1e-3}) <
                radius + 0.5)
                return false;
        }
        // Leaves out the leg just before, which shares a corner with this one. The third leg is
        // thus compared with the first only.
        for (std::size_t j = 0; j + 1 < i; ++j) {
            if (DistanceOf(corners[i], corners[i + 1], corners[j], corners[j + 1]) < 2.0 * radius + gap)
                return false;
        }
    }
    return true;
}

// Builds the run leg by leg without testing for room. `which` drops by one at each reducer and
// stays there for the rest of the run; `taken` is what the last elbow took from the start of the
// next leg.
void Plant::lay(const Route& route)
{
    const std::vector<RyGePoint3d>& corners = route.corners;
    std::size_t which = route.size;
    double taken = 0.0;
    for (std::size_t i = 0; i + 1 < corners.size(); ++i) {
        const RyGeVector3d direction = (corners[i + 1] - corners[i]).normalized();
        const bool isLast = i + 2 == corners.size();
        // The last leg goes on in its own direction, so its turn is 0 and nothing is cut from its
        // end.
        const RyGeVector3d next = isLast ? direction : (corners[i + 2] - corners[i + 1]).normalized();
        const double turn = AngleBetween(direction, next);
        // Takes the size before any reducer on this leg, so the space is large enough for both
        // halves.
        taken_.push_back({corners[i], corners[i + 1], 0.5 * pipeSizes[which].flangeDiameter});

        const RyGePoint3d from = corners[i] + taken * direction;
        // A leg of 2.0 between two right-angled elbows of bend radius 0.1524 leaves a pipe of
        // about 1.695.
        const double length = from.distanceTo(corners[i + 1]) - CornerLength(pipeSizes[which], turn);
        const RyGePoint3d middle = from + 0.5 * length * direction;
        if (which > 0 && length > 1.0 && happens(0.3)) {
            const PipeSize &large = pipeSizes[which], &small = pipeSizes[which - 1];
            layPipe(from, middle, large.radius());
            place.world.addCone(middle, large.reducer * direction, large.radius(), small.radius());
            --which;
            // The elbow ahead now has the smaller size and takes less, so the end is worked out
            // anew.
            layPipe(middle + large.reducer * direction,
                    corners[i + 1] - CornerLength(small, turn) * direction, small.radius());
        } else {
            layPipe(from, from + length * direction, pipeSizes[which].radius());
            if (length > 0.8 && happens(0.4)) {
                // Anywhere; one in four beside an elbow.
                const double room = 2.0 * pipeSizes[which].flangeThickness;
                // The draw overshoots the pipe by 0.17 at either end, 0.34 of 1.34 in all, and the
                // clamp gathers that quarter at the ends. Pipes over 0.8 leave enough room for the
                // limits to stay in order.
                const double place = std::clamp(between(-0.17, 1.17) * length, room, length - room);
                layFlange(from + place * direction, direction, pipeSizes[which]);
            } else if (length > 0.8) {
                // Long pieces with neither flange nor reducer may get a tee. The index stays valid
                // because `pipes` only grows.
                plain_.push_back(pipes.size() - 1);
            }
        }
        if (isLast) break;

        const PipeSize& size = pipeSizes[which];
        taken = CornerLength(size, turn);
        const RyGeVector3d normal = direction.crossProduct(next).normalized();
        // Points from the centre to where the elbow begins. Going along x and then y, the normal
        // is z and this is -y times the bend radius, so the centre lies on the inner side of the
        // corner.
        const RyGeVector3d start = size.bendRadius() * direction.crossProduct(normal);
        const RyGePoint3d centre = corners[i + 1] - taken * direction - start;
        const int label = place.world.addTorus(centre, normal, start, size.radius(), turn);
        // The second index is that of a pipe not laid yet: the next leg begins with layPipe, which
        // fills it. Nothing may add a pipe in between.
        elbows.push_back({label, centre, normal, start, turn, size.radius(), pipes.size() - 1, pipes.size()});
    }
    ++runCount_;
}

void Plant::layAside()
{
    constexpr double height = 0.3;
    const RyGePoint3d& station = place.stations.front();
    const RyGeVector3d across = {station.x - place.target.x, station.y - place.target.y, 0};
    const RyGeVector3d away = across.normalized(), along = {-away.y, away.x, 0};
    const RyGePoint3d behind = RyGePoint3d{station.x, station.y, 0} + between(0.7, 1.0) * away;

    const PipeSize& size = pipeSizes[anySize(1, 4)];
    const RyGePoint3d start = behind + RyGeVector3d{0, 0, height};
    const double length = between(1.5, 2.5);
    // Must come before layPipe, while the size is still the index of the pipe to come.
    flanged = pipes.size();
    layPipe(start, start + length * along, size.radius());
    ++runCount_;
    for (const double share : {0.25, 0.5, 0.75})
        layFlange(start + (share + between(-0.05, 0.05)) * length * along, along, size);

    const double radius = between(0.03, 0.05);
    // A pitch above two radii keeps neighbouring turns from touching. The coil reaches at most
    // 0.45 from its middle, so at 0.6 to the side it stays clear of the flanged pipe.
    const double pitch = between(2.1, 3.5) * radius, coilRadius = between(5.0, 8.0) * radius;
    layCoil(behind - 0.6 * along, coilRadius, radius, pitch);
}

void Plant::layCoil(const RyGePoint3d& foot, double coilRadius, double radius, double pitch)
{
    // Each piece is the arc that touches the coil halfway.
    constexpr int turns = 5, perTurn = 8;
    // A coil bends a little less than a flat circle of its radius, hence the factor. `turn` is the
    // length of an eighth of a winding divided by this bend radius.
    const double slope = pitch / (2.0 * pi * coilRadius), bendRadius = coilRadius * (1.0 + slope * slope);
    const double turn = 2.0 * pi / perTurn / std::sqrt(1.0 + slope * slope);
    // `done` counts windings at the middle of each piece: 1/16, 3/16 and so on up to 79/16, which
    // makes 40 pieces.
    for (double done = 0.5 / perTurn; done < turns; done += 1.0 / perTurn) {
        const double angle = 2.0 * pi * done;
        const RyGeVector3d outwards = {std::cos(angle), std::sin(angle), 0};
        const RyGeVector3d forwards = RyGeVector3d{-outwards.y, outwards.x, slope}.normalized();
        const RyGeVector3d normal = outwards.crossProduct(forwards);
        // Shifted past the coil's axis by the difference of the radii, so that the middle of the
        // arc lies exactly at `coilRadius`. The added `radius` keeps the pipe above the floor.
        const RyGePoint3d centre =
            foot + RyGeVector3d{0, 0, radius + pitch * done} - (bendRadius - coilRadius) * outwards;
        const RyGeVector3d start =
            bendRadius * (std::cos(0.5 * turn) * outwards - std::sin(0.5 * turn) * forwards);
        const int label = place.world.addTorus(centre, normal, start, radius, turn);
        // The two zeros don't refer to any pipe.
        coil.push_back({label, centre, normal, start, turn, radius, 0, 0});
    }
}

void Plant::layPipe(const RyGePoint3d& from, const RyGePoint3d& to, double radius)
{
    // Enters the pipe under the current run but neither ends the run nor reserves space; callers
    // see to both.
    const int label = place.world.addCylinder(from, to - from, radius);
    pipes.push_back({label, from, to, radius, runCount_});
}

void Plant::layFlange(const RyGePoint3d& centre, const RyGeVector3d& axis, const PipeSize& size)
{
    constexpr double gasket = 0.003;
    const double radius = 0.5 * size.flangeDiameter, hub = 1.25 * size.radius();
    // Two mirrored halves, 3 mm apart, each with a hub that narrows to the pipe. They get no entry
    // in `pipes`, and the pipe runs through them as one piece.
    for (const RyGeVector3d& away : {axis, -axis}) {
        const RyGePoint3d face = centre + 0.5 * gasket * away, back = face + size.flangeThickness * away;
        place.world.addCylinder(face, size.flangeThickness * away, radius);
        place.world.addDisc(face, axis, radius);
        place.world.addDisc(back, axis, radius);
        place.world.addCone(back, 1.5 * size.flangeThickness * away, hub, size.radius());
    }
}
