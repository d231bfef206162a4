/*
 * Samples a ray-traced world the way different scanners would and gives each point the label of
 * what it lies on. TakeScan makes one Scanner, TakePoints runs the capture that fits the kind, and
 * the result is then turned, scaled and moved into the host's coordinates. Captures append to
 * points and labels in parallel and thin compacts both alike, so an index means the same point in
 * both. The random numbers come from one seeded generator, so adding, dropping or reordering a
 * draw changes the rest of the scan.
 */
#include "tests/support/ScanKinds.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <unordered_map>

#include "norvane/core/data/ValueConversions.h"

namespace {

using namespace Norvane::Ko;

constexpr double pi = std::numbers::pi;

/// Takes the points of one scan in the coordinates of its place.
class Scanner {
public:
    Scanner(const ScanPlace& place, unsigned seed, const ScanSize& size) : place_(place), random_(seed)
    {
        // Even in the logarithm, so small and large scans are equally likely by factor: between
        // 60,000 and 400,000, half of the seeds want fewer than about 155,000 points. The fewest
        // must be above zero.
        wanted_ = std::exp(between(std::log(size.fewest), std::log(size.most)));
        most_ = size.most;
        noise_ = between(0.001, 0.002);
    }

    void fromTripods(std::size_t stationCount, double share = 1.0);
    void inLines();
    void handHeld();
    void depthCamera();
    void airborne();
    void dronePhotos();

    /// Keeps one point in each cell, or their middle.
    void thin(double cell, bool toMiddle = false);
    void addMixedPixels(double share);

    double between(double low, double high)
    {
        return std::uniform_real_distribution<double>(low, high)(random_);
    }
    std::mt19937& random() { return random_; }

    std::vector<RyGePoint3d> points;
    std::vector<int> labels;
    double noise() const { return noise_; }
    double lineDistance = 0.0;

private:
    // Two neighbouring points of one row whose distances differ much, in the order they were
    // taken, so either may be the nearer one. They are copies, not indices, and stay valid when
    // the points are thinned.
    struct Jump {
        RyGePoint3d edge, behind;
    };
    struct Step {
        RyGePoint3d position;
        RyGeVector3d direction;
    };

    double deviation() { return normal_(random_); }
    // Three normal deviations have no preferred direction, so the result is even over the sphere;
    // three even numbers would favour the corners of a cube.
    RyGeVector3d anyDirection() { return RyGeVector3d{deviation(), deviation(), deviation()}.normalized(); }
    RyGeVector3d anyShift(double least, double most)
    {
        const RyGeVector3d direction = anyDirection();
        return between(least, most) * direction;
    }
    double lengthOfWay() const;
    RyGePoint3d placeOnWay(double metres) const;
    /// Where the scanner is after some metres, and where it goes. It turns slowly.
    Step onWay(double metres) const;
    /// Adds what a laser sees; noise grows with the way and where it falls flat.
    World::Hit addLaserPoint(const RyGePoint3d& from, const RyGeVector3d& ray,
                             const RyGeVector3d& moved = {});
    void fromTripod(const RyGePoint3d& station, double step, const RyGeVector3d& moved);
    double stepForPoints(std::size_t stationCount, double count) const;
    /// A place somewhere below all ground.
    RyGePoint3d anyPlaceBelow();
    /// One pulse of a laser, which leaves let through in part.
    void addEchoes(const RyGePoint3d& from, const RyGeVector3d& ray);
    /// Keeps as many points as are wanted, and answers how far apart they are.
    double spreadEvenly(double finest);
    /// As hosts are advised to prepare points whose noise is larger than their spacing.
    void averageNoise() { thin(4.0 * noise_, true); }

    // Held by reference, so the place must outlive the scanner.
    const ScanPlace& place_;
    std::mt19937 random_;
    std::normal_distribution<double> normal_;
    double wanted_, most_, noise_;
    std::vector<Jump> jumps_;
};

RyGeVector3d Ray(double turn, double height)
{
    return {std::cos(height) * std::cos(turn), std::cos(height) * std::sin(turn), std::sin(height)};
}

// A ray that ends beyond sight adds no point and answers an empty hit, which fromTripod tells by
// its label. A point is added exactly when a hit with a distance within sight is answered.
World::Hit Scanner::addLaserPoint(const RyGePoint3d& from, const RyGeVector3d& ray, const RyGeVector3d& moved)
{
    World::Hit hit = place_.world.hit(from, ray);
    if (hit.distance > place_.sight) return {};
    const RyGePoint3d p = from + hit.distance * ray;
    const double cosine = std::abs(place_.world.normalAt(hit.label, p).dotProduct(ray));
    // At 30 m, hit squarely, the noise is doubled; with a cosine of 0.25 it doubles again. The
    // floor of 0.1 keeps grazing rays from dividing by nearly zero and limits that factor to about
    // 3.2.
    const double spread = noise_ * (1.0 + hit.distance / 30.0) / std::sqrt(std::max(cosine, 0.1));
    points.push_back(p + spread * deviation() * ray + moved);
    labels.push_back(hit.label);
    return hit;
}

// Rays start 60 degrees below the horizon, which leaves a blind cone of 30 degrees around the
// plumb line under the tripod.
constexpr double lowestRay = -pi / 3.0;

/// How far apart the rays of so many tripods are for `count` points in all.
double Scanner::stepForPoints(std::size_t stationCount, double count) const
{
    constexpr double coarse = 0.05;
    double hits = 0.0;
    for (std::size_t i = 0; i < stationCount; ++i) {
        for (double height = lowestRay; height < pi / 2.0; height += coarse) {
            for (double turn = 0.0; turn < 2.0 * pi; turn += coarse)
                hits += place_.world.hit(place_.stations[i], Ray(turn, height)).distance <= place_.sight;
        }
    }
    return coarse * std::sqrt(std::max(hits, 1.0) / count);
}

void Scanner::fromTripod(const RyGePoint3d& station, double step, const RyGeVector3d& moved)
{
    constexpr double smallestJump = 0.03;
    // One random start serves both angles, so the grids of several stations don't share the same
    // rays.
    const double start = between(0.0, step);
    for (double height = lowestRay + start; height < pi / 2.0; height += step) {
        // Begins anew in each row, so that the end of one row and the start of the next don't
        // count as neighbours.
        World::Hit last;
        for (double turn = start; turn < 2.0 * pi; turn += step) {
            const World::Hit hit = addLaserPoint(station, Ray(turn, height), moved);
            // Both rays must have hit, which also ensures that the last two points are theirs. The
            // distances compared are those before noise, so noise alone can't make a jump.
            const bool jumps = hit.label != World::nothing && last.label != World::nothing &&
                               std::abs(hit.distance - last.distance) > smallestJump;
            if (jumps) jumps_.push_back({points[points.size() - 2], points.back()});
            last = hit;
        }
    }
}

void Scanner::fromTripods(std::size_t stationCount, double share)
{
    // Lets callers ask for all stations with a huge number, and keeps the loops inside the list.
    stationCount = std::min(stationCount, place_.stations.size());
    const double step = stepForPoints(stationCount, share * wanted_);
    for (std::size_t i = 0; i < stationCount; ++i) {
        // The first station stays put and each later one is shifted as a whole, as after an
        // imperfect alignment. Two later stations may thus be up to 16 mm apart, if their shifts
        // are opposite.
        const RyGeVector3d moved = i > 0 ? anyShift(0.003, 0.008) : RyGeVector3d{};
        fromTripod(place_.stations[i], step, moved);
    }
}

double Scanner::lengthOfWay() const
{
    double length = 0.0;
    for (std::size_t i = 1; i < place_.way.size(); ++i)
        length += (place_.way[i] - place_.way[i - 1]).length();
    return length;
}

// Needs a way of at least two points. It uses up whole pieces until the rest falls into one: with
// pieces of 3 m and 4 m, 5 metres end 2 m into the second. Values before the start or past the end
// give the first or last point, which onWay relies on when it looks beyond the ends.
RyGePoint3d Scanner::placeOnWay(double metres) const
{
    std::size_t next = 1;
    const auto piece = [&] { return place_.way[next] - place_.way[next - 1]; };
    for (; next + 1 < place_.way.size() && metres > piece().length(); ++next)
        metres -= piece().length();
    return place_.way[next - 1] + std::clamp(metres, 0.0, piece().length()) * piece().normalized();
}

Scanner::Step Scanner::onWay(double metres) const
{
    constexpr double halfTurn = 0.8;
    // The direction is that of the chord from 0.8 m behind to 0.8 m ahead, so at a corner it
    // swings round over 1.6 m instead of jumping.
    const RyGeVector3d ahead = placeOnWay(metres + halfTurn) - placeOnWay(metres - halfTurn);
    return {placeOnWay(metres), ahead.normalized()};
}

void Scanner::inLines()
{
    // The beam turns in an upright plane, aslant to the way.
    const double aslant = between(0.5, 0.8), length = lengthOfWay();
    // Has length 1 where the way is level, because left then has length 1 and stands square to it.
    const auto rayAt = [&](const Step& step, double turn) {
        const RyGeVector3d way = step.direction, left = {-way.y, way.x, 0.0};
        const RyGeVector3d aside = std::cos(aslant) * left + std::sin(aslant) * way;
        return std::cos(turn) * aside + RyGeVector3d{0, 0, std::sin(turn)};
    };

    // Trial rays from random places tell how far away surfaces typically are and what part of a
    // turn hits something; both are needed to choose the distance of the lines.
    constexpr int tries = 2000;
    std::vector<double> distances;
    for (int i = 0; i < tries; ++i) {
        const Step step = onWay(between(0.0, length));
        const World::Hit hit = place_.world.hit(step.position, rayAt(step, between(0.0, 2.0 * pi)));
        if (hit.distance <= place_.sight) distances.push_back(hit.distance);
    }
    // Without a hit there is no median and no step to derive, so the scan stays empty and
    // lineDistance stays 0.
    if (distances.empty()) return;
    std::ranges::sort(distances);
    const double typical = distances[distances.size() / 2], ratio = between(5.0, 15.0);
    const double seen = 2.0 * pi * static_cast<double>(distances.size()) / tries;
    // Solves lines times points per line = wanted_ for the distance of the lines. With 20 m of
    // way, surfaces 3 m away, 5 radians seen, a ratio of 10 and 75,000 points, it is sqrt(20 * 3 *
    // 5 * 10 / 75,000) = 0.2 m. The turn step is then 0.2 / 10 / 3 radians, or 2 cm on the
    // surface: 100 lines of 750 points.
    lineDistance = std::sqrt(length * typical * seen * ratio / wanted_);
    const double turnStep = lineDistance / ratio / typical;
    for (double at = between(0.0, lineDistance); at < length; at += lineDistance) {
        for (double turn = between(0.0, turnStep); turn < 2.0 * pi; turn += turnStep) {
            // The scanner moves on by one line distance during each turn, so the lines form a
            // screw rather than separate rings.
            const Step step = onWay(at + lineDistance * turn / (2.0 * pi));
            addLaserPoint(step.position, rayAt(step, turn));
        }
    }
}

void Scanner::handHeld()
{
    // It sees everything near the way many times, and keeps points evenly spread.
    constexpr double reach = 12.0, rays = 4.0;
    const double length = lengthOfWay();
    // Points are first taken exactly on their surfaces, so that thinning sees no noise; the bend
    // and noise are added below, once the spacing is settled.
    noise_ = 0.0;
    for (std::size_t i = 0; i < static_cast<std::size_t>(rays * wanted_); ++i) {
        const RyGeVector3d aside = anyShift(0.0, 0.4);
        const RyGePoint3d from = onWay(between(0.0, length)).position + aside;
        const RyGeVector3d ray = anyDirection();
        // The reach is shorter than the default sight, so it is tested here first; addLaserPoint
        // casts the same ray again and applies the sight of the place as well.
        if (place_.world.hit(from, ray).distance < reach) addLaserPoint(from, ray);
    }
    const double spacing = spreadEvenly(0.01);

    noise_ = between(0.005, 0.015);
    const double bend = between(0.003, 0.01), wave = 2.0 * pi / between(2.0, 5.0), phase = between(0.0, 6.0);
    for (std::size_t i = 0; i < points.size(); ++i) {
        RyGePoint3d& p = points[i];
        // The wave is the same for neighbouring points and bends whole walls, while the deviation
        // differs from point to point. The label still belongs to the point at this index, because
        // thinning moves both together.
        const double off =
            bend * std::sin(phase + wave * (p.x + 1.3 * p.y + 0.7 * p.z)) + noise_ * deviation();
        p += off * place_.world.normalAt(labels[i], p);
    }
    if (noise_ > spacing) averageNoise();
}

void Scanner::depthCamera()
{
    // 640 x 480 pixels. Distances are rounded ever more coarsely the farther away they are; beyond 3.5 m such
    // images are of little use.
    constexpr double focalLength = 525.0, rounding = 0.0028, farthest = 3.5;
    // Needs at least one station, away from the target and not straight above or below it, since
    // the cross product for right would vanish there. A station 6 m away puts the eye halfway, at
    // 3 m; one 2 m away is used as it is.
    const RyGeVector3d back = place_.stations.front() - place_.target;
    const RyGePoint3d eye = place_.target + std::min(1.0, 3.0 / back.length()) * back;
    const RyGeVector3d ahead = -1.0 * back.normalized();
    const RyGeVector3d right = ahead.crossProduct({0, 0, 1}).normalized(), down = ahead.crossProduct(right);
    double noise = 0.0, area = 0.0;
    for (int y = 0; y < 480; ++y) {
        for (int x = 0; x < 640; ++x) {
            // Has a part of exactly 1 along ahead, so multiplying it by a depth gives the point at
            // that depth. Depth is thus measured along the view, not along the ray, which is why
            // the hit distance is divided by the length below.
            const RyGeVector3d pixel =
                ahead + (x - 319.5) / focalLength * right + (y - 239.5) / focalLength * down;
            const World::Hit hit = place_.world.hit(eye, pixel.normalized());
            const double depth = hit.distance / pixel.length();
            if (depth < 0.5 || depth > farthest) continue;
            // Whole steps of inverse depth make the rounding grow with the square of the depth:
            // near 2 m neighbouring steps lie about 11 mm apart, near 3.5 m about 34 mm. The limit
            // on depth keeps the steps near 102 or above, so the division below can't meet zero.
            const double steps = std::round(1.0 / depth / rounding + 0.3 * deviation());
            points.push_back(eye + 1.0 / (steps * rounding) * pixel);
            labels.push_back(hit.label);
            // Far pixels cover more of a surface.
            area += depth * depth;
            // A third of a rounding step at this depth, about 3.7 mm at 2 m, weighted by the same
            // squared depth as the area.
            noise += depth * depth * rounding * depth * depth / 3.0;
        }
    }
    // Must be set before averaging, which takes its cell from it. If no pixel was kept, the noise
    // and the cell are 0, but thin then has no point to divide by it.
    noise_ = noise / std::max(1.0, area);
    averageNoise();
}

RyGePoint3d Scanner::anyPlaceBelow()
{
    const BBox box = place_.world.box();
    return {between(box.minimum.x, box.maximum.x), between(box.minimum.y, box.maximum.y), box.minimum.z};
}

void Scanner::addEchoes(const RyGePoint3d& from, const RyGeVector3d& ray)
{
    // Echoes from places closer to each other come as one.
    constexpr double pulseLength = 1.0, partThrough = 0.5;
    constexpr int mostEchoes = 4;
    RyGePoint3d at = from;
    // Starts at a full pulse length so that the first surface gives an echo.
    double sinceEcho = pulseLength;
    for (int echoes = 0; echoes < mostEchoes;) {
        const World::Hit hit = place_.world.hit(at, ray);
        if (hit.label == World::nothing) return;
        at += hit.distance * ray;
        // Adds up across surfaces too close for an echo of their own: after an echo, leaves 0.4 m
        // on give none, but others 0.7 m behind those do, as 1.1 m have passed.
        sinceEcho += hit.distance;
        if (sinceEcho >= pulseLength) {
            points.push_back(at + noise_ * deviation() * ray);
            labels.push_back(hit.label);
            ++echoes;
            sinceEcho = 0.0;
            if (between(0.0, 1.0) > partThrough) return;
        }
        // Also ends the pulse at solid surfaces that gave no echo of their own.
        if (!place_.world.isLeafy(hit.label)) return;
    }
}

void Scanner::airborne()
{
    constexpr double height = 1000.0, farthestAside = 200.0, offInHeight = 0.03;
    noise_ = between(0.02, 0.05);
    const BBox box = place_.world.box();
    const double area = box.sides().x * box.sides().y;
    // Limits the pulses, not the points: 40,000 square metres and at most 400,000 points allow 10
    // pulses per square metre, yet a pulse in leaves may give up to four points.
    const double perSquareMetre = std::min(std::exp(between(std::log(0.5), std::log(20.0))), most_ / area);
    // Strips of up to two flights lie over each other.
    const int flights = 1 + static_cast<int>(random_() % 2);
    for (int flight = 0; flight < flights; ++flight) {
        const double line = between(box.minimum.x - farthestAside, box.maximum.x + farthestAside);
        const RyGeVector3d off = {0, 0, offInHeight * deviation()};
        // Marks where this flight begins, so that its error in height moves its own points and not
        // those of an earlier flight.
        const std::size_t first = points.size();
        for (int pulses = static_cast<int>(perSquareMetre * area) / flights; pulses > 0; --pulses) {
            const RyGePoint3d below = anyPlaceBelow();
            const RyGePoint3d from = {line, below.y, below.z + height};
            addEchoes(from, (below - from).normalized());
        }
        for (std::size_t i = first; i < points.size(); ++i)
            points[i] += off;
    }
}

void Scanner::dronePhotos()
{
    // Photos show the outside of crowns, and surfaces with bumps.
    constexpr double height = 300.0, slope = 1.5, denseLeaves = 20.0;
    noise_ = between(0.02, 0.04);
    const double bump = between(0.0, 0.05), wave = 2.0 * pi / between(3.0, 8.0);
    for (auto rays = static_cast<std::size_t>(4.0 * wanted_); rays > 0; --rays) {
        const RyGeVector3d ray =
            RyGeVector3d{between(-slope, slope), between(-slope, slope), -1.0}.normalized();
        // ray.z is negative, so this steps back along the ray to a start 300 m above the bottom of
        // the box, and the ray aims at the chosen place.
        const RyGePoint3d from = anyPlaceBelow() + height / ray.z * ray;
        const World::Hit hit = place_.world.hit(from, ray, denseLeaves);
        if (hit.label == World::nothing) continue;
        const RyGePoint3d p = from + hit.distance * ray;
        points.push_back(p +
                         (noise_ * deviation() + bump * std::sin(wave * p.x) * std::sin(wave * p.y)) * ray);
        labels.push_back(hit.label);
    }
    spreadEvenly(0.03);
}

double Scanner::spreadEvenly(double finest)
{
    double cell = finest;
    // Thins before the first test and again after each enlargement, so the answer is the cell last
    // used: 0.01, then 0.012, then 0.0144. Each pass works on what the previous one kept.
    for (thin(cell); static_cast<double>(points.size()) > wanted_; thin(cell))
        cell *= 1.2;
    return cell;
}

void Scanner::thin(double cell, bool toMiddle)
{
    struct Kept {
        std::size_t place;
        RyGeVector3d sum;
        double count;
    };
    std::unordered_map<std::uint64_t, Kept> cells;
    cells.reserve(points.size());
    std::size_t kept = 0;
    // Gives each coordinate 21 bits, so three fit into one 64-bit key. Cells from -1,048,576 to
    // 1,048,575 stay distinct, about 10 km either way at 1 cm; farther ones wrap round. Rounding
    // down rather than towards zero keeps the cells on both sides of zero from merging.
    const auto key = [&](double x) {
        return static_cast<std::uint64_t>(static_cast<std::int64_t>(std::floor(x / cell)) + (1 << 20)) &
               0x1fffff;
    };
    for (std::size_t i = 0; i < points.size(); ++i) {
        const RyGePoint3d p = points[i];
        const auto [found, isNew] =
            cells.try_emplace(key(p.x) << 42 | key(p.y) << 21 | key(p.z), Kept{kept, {}, 0.0});
        // Comes before the test for a new cell, so that the first point counts towards the middle
        // too.
        found->second.sum += p.asVector();
        found->second.count += 1.0;
        if (!isNew) continue;
        // Compacts in place: kept never passes i, so no unread point is overwritten. The label is
        // that of the first point in the cell, even if the point later moves to the middle.
        points[kept] = p;
        labels[kept++] = labels[i];
    }
    points.resize(kept);
    labels.resize(kept);
    if (!toMiddle) return;
    for (const auto& [place, all] : cells)
        points[all.place] = RyGePoint3d{} + 1.0 / all.count * all.sum;
}

void Scanner::addMixedPixels(double share)
{
    // Jumps are recorded by fromTripod alone, so after other captures this adds nothing.
    if (jumps_.empty()) return;
    const auto count = static_cast<std::size_t>(share * static_cast<double>(points.size()));
    for (std::size_t i = 0; i < count; ++i) {
        const Jump& jump = jumps_[random_() % jumps_.size()];
        points.push_back(jump.edge + between(0.0, 1.0) * (jump.behind - jump.edge));
        labels.push_back(Scan::inTheAir);
    }
}

void TakePoints(Scanner& scanner, const ScanPlace& place, ScanKind kind)
{
    constexpr std::size_t all = ~std::size_t{0};
    switch (kind) {
        case ScanKind::oneTripod:
            return scanner.fromTripods(1);
        case ScanKind::severalTripods:
            return scanner.fromTripods(all);
        case ScanKind::thinnedTo1:
        case ScanKind::thinnedTo2:
        case ScanKind::thinnedTo5: {
            // Raw scans are much larger.
            const double cell = kind == ScanKind::thinnedTo1   ? 0.01
                                : kind == ScanKind::thinnedTo2 ? 0.02
                                                               : 0.05;
            // Asks for three times the points so that many cells hold several; the final number
            // follows from the cell and isn't held to the wanted one.
            scanner.fromTripods(all, 3.0);
            return scanner.thin(cell);
        }
        case ScanKind::inLines:
            return scanner.inLines();
        case ScanKind::handHeld:
            return scanner.handHeld();
        case ScanKind::depthCamera:
            return scanner.depthCamera();
        case ScanKind::airborne:
            return scanner.airborne();
        case ScanKind::dronePhotos:
            return scanner.dronePhotos();
        case ScanKind::mixedPixels:
        case ScanKind::mapWithMisses:
        case ScanKind::millimetres:
            break;
    }
    // About half of the seeds use one tripod where the place allows it. The random number is drawn
    // first in either case.
    scanner.fromTripods(scanner.random()() % 2 == 0 && place.fitsOneTripod ? 1 : all);
    if (kind == ScanKind::mixedPixels) scanner.addMixedPixels(0.01);
}

}  // namespace

// The names stand in the order of the enumerators and are looked up by value without a check, so a
// new kind needs its name at the same position.
std::string_view NameOf(ScanKind kind)
{
    constexpr std::array<std::string_view, 13> names = {"one tripod", "several",   "1 cm",  "2 cm", "5 cm",
                                                        "lines",      "hand-held", "depth", "air",  "drone",
                                                        "mixed",      "misses",    "mm"};
    return names[static_cast<std::size_t>(kind)];
}

Scan TakeScan(const ScanPlace& place, ScanKind kind, unsigned seed, const ScanSize& size)
{
    Scanner scanner(place, seed, size);
    TakePoints(scanner, place, kind);
    Scan scan;
    scan.labels = std::move(scanner.labels);
    scan.noise = scanner.noise();
    scan.lineDistance = scanner.lineDistance;
    // The turn, scale and origin must be set before the loop below, since toHost reads them. Noise
    // and line distance stay in metres even if the points are in millimetres.
    scan.turn = scanner.between(0.0, 2.0 * pi);
    if (kind == ScanKind::millimetres) scan.scale = 1000.0;
    if (kind == ScanKind::mapWithMisses) scan.origin = {512345.0, 5412345.0, 300.0};
    scan.points.reserve(scanner.points.size());
    for (const RyGePoint3d& p : scanner.points)
        scan.points.push_back(ToPoint3d(scan.toHost(p)));

    if (kind == ScanKind::mapWithMisses) {
        const double share = std::exp(scanner.between(std::log(0.002), std::log(0.5)));
        // The share is of the finished scan, not of the hits: with 0.2 and 80,000 hits, 20,000
        // misses make 100,000 points. They are appended after the conversion, so toHost doesn't
        // move them.
        const double misses = share / (1.0 - share) * static_cast<double>(scan.points.size());
        scan.points.resize(scan.points.size() + static_cast<std::size_t>(misses));
        scan.labels.resize(scan.points.size(), Scan::missed);
    }
    return scan;
}

RyGeVector3d Scan::toHost(const RyGeVector3d& v) const
{
    const double c = std::cos(turn), s = std::sin(turn);
    return {c * v.x - s * v.y, s * v.x + c * v.y, v.z};
}

RyGePoint3d Scan::toHost(const RyGePoint3d& p) const
{
    // The origin is added after scaling and so is in the host's units. With a quarter turn and a
    // scale of 1000, (1, 2, 3) becomes (-2000, 1000, 3000) plus the origin.
    return RyGePoint3d{} + scale * toHost(p.asVector()) + origin;
}

// Turns back by the transposed rotation and, like its counterpart for directions, leaves out scale
// and origin.
RyGeVector3d Scan::toPlace(const Vector3d& v) const
{
    const double c = std::cos(turn), s = std::sin(turn);
    return {c * v.x + s * v.y, c * v.y - s * v.x, v.z};
}

RyGePoint3d Scan::toPlace(const Point3d& p) const
{
    // Undoes the steps of toHost in reverse: first the origin, then the scale, then the turn.
    const RyGeVector3d offset = 1.0 / scale * (ToRyGePoint3d(p).asVector() - origin);
    return RyGePoint3d{} + toPlace(Vector3d{offset.x, offset.y, offset.z});
}
