/*
 * Stores surfaces and finds the first one that a ray meets. Adding a surface keeps it with its
 * box, drops the tree of boxes and gives its index as the label. The next hit() builds the tree
 * again through sort() and split(), then skips the boxes that a ray misses or reaches too late,
 * and asks distanceAlong() of the surfaces left. normalAt() and distanceFrom() need only a label
 * and a point. Rays have to be of unit length, as the formulas for spheres and tori rely on it.
 */
#include "tests/support/World.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <numeric>
#include <utility>

namespace {

// Greater than each real distance, so a miss never replaces a hit.
constexpr double miss = std::numeric_limits<double>::infinity();
/// Rays don't hit what they start from.
constexpr double nearest = 1e-6;

/// Of a circle about `centre`, in a box along the axes.
BBox BoxOfCircle(const RyGePoint3d& centre, const RyGeVector3d& unitNormal, double radius)
{
    // A circle reaches radius * sqrt(1 - n * n) along an axis: nothing along its own normal, the
    // full radius across it. The maximum guards against a component that rounding has put just
    // above 1.
    const auto reach = [&](double n) { return radius * std::sqrt(std::max(0.0, 1.0 - n * n)); };
    const RyGeVector3d half = {reach(unitNormal.x), reach(unitNormal.y), reach(unitNormal.z)};
    return {centre - half, centre + half};
}

/// Where a ray enters and leaves something; it misses what it leaves first.
struct Passage {
    double enters = 0.0, leaves = miss;
};

Passage PassageThrough(const BBox& box, const RyGePoint3d& from, const RyGeVector3d& inverseRay)
{
    double enters = 0.0, leaves = miss;
    const auto clip = [&](double low, double high, double start, double inverse) {
        // The ray is between the two planes from the smaller to the larger value, whichever way it
        // runs. For planes at 2 and 4, a start at 0 and a ray along the axis, that is 2 to 4. What
        // remains of all three spans is the passage.
        const double a = (low - start) * inverse, b = (high - start) * inverse;
        enters = std::max(enters, std::min(a, b));
        leaves = std::min(leaves, std::max(a, b));
    };
    clip(box.minimum.x, box.maximum.x, from.x, inverseRay.x);
    clip(box.minimum.y, box.maximum.y, from.y, inverseRay.y);
    clip(box.minimum.z, box.maximum.z, from.z, inverseRay.z);
    return {enters, leaves};
}

/// Rays along a side of a box have no way across it, but a product that is a number.
RyGeVector3d InverseOf(const RyGeVector3d& ray)
{
    // With infinity, a start exactly on a side would give 0 times infinity, which is not a number.
    // With 1e300 it gives 0, and a start outside gives values so large that the box is missed.
    const auto inverse = [](double x) { return x != 0.0 ? 1.0 / x : 1e300; };
    return {inverse(ray.x), inverse(ray.y), inverse(ray.z)};
}

/// Through the ellipsoid that fills a box.
Passage PassageThroughEllipsoid(const BBox& box, const RyGePoint3d& from, const RyGeVector3d& ray)
{
    const RyGeVector3d half = 0.5 * box.sides(), off = from - (box.minimum + half);
    // Dividing by the half sides turns the ellipsoid into a unit sphere. Start and ray are scaled
    // alike, so the results still count in lengths of the original ray.
    const RyGeVector3d start = {off.x / half.x, off.y / half.y, off.z / half.z};
    const RyGeVector3d step = {ray.x / half.x, ray.y / half.y, ray.z / half.z};
    const double a = step.lengthSquared(), b = start.dotProduct(step);
    const double root = b * b - a * (start.lengthSquared() - 1.0);
    if (root < 0.0) return {miss, 0.0};
    // A start inside enters at 0; an ellipsoid behind the start has a negative end and so counts
    // as missed.
    return {std::max(0.0, (-b - std::sqrt(root)) / a), (-b + std::sqrt(root)) / a};
}

/// From 0 to 1: random, but the same for the same ray.
double ChanceOf(const RyGePoint3d& from, const RyGeVector3d& ray, const RyGePoint3d& goal)
{
    std::uint64_t mixed = 0;
    for (const double x : {from.x, from.y, from.z, ray.x, ray.y, ray.z, goal.x, goal.y, goal.z}) {
        mixed = (mixed ^ std::bit_cast<std::uint64_t>(x)) * 0x9e3779b97f4a7c15;
        mixed ^= mixed >> 29;
    }
    mixed *= 0xbf58476d1ce4e5b9;
    // The upper 53 bits fill a double exactly, so the result can be 0 but never 1. toLeaf() needs
    // that for its logarithm.
    return static_cast<double>((mixed ^ mixed >> 32) >> 11) * 0x1p-53;
}

}  // namespace

int World::add(Surface surface, const BBox& box)
{
    surface.box = box;
    // The box of a flat surface may have no thickness; the margin keeps rounding from losing rays
    // that meet it.
    surface.box.grow(nearest);
    surfaces_.push_back(std::move(surface));
    // An empty tree tells hit() to sort again; the old one wouldn't contain this surface.
    nodes_.clear();
    return size() - 1;
}

int World::addRectangle(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2)
{
    BBox box;
    for (const RyGePoint3d& p : {corner, corner + side1, corner + side2, corner + side1 + side2})
        box.enclose(p);
    return add({.kind = Kind::rectangle, .start = corner, .side1 = side1, .side2 = side2}, box);
}

int World::addTriangle(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2)
{
    const int label = addRectangle(corner, side1, side2);
    // The triangle keeps the box of the whole rectangle, which is larger than needed but still
    // encloses it. toRectangle() leaves out the other half.
    surfaces_.back().kind = Kind::triangle;
    return label;
}

int World::addPane(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2,
                   double dust)
{
    const int label = addRectangle(corner, side1, side2);
    surfaces_.back().dust = dust;
    return label;
}

void World::cutOpening(int rectangle, const RyGePoint2d& from, const RyGePoint2d& to)
{
    // Openings are pairs of corners in shares of the two sides, not in lengths: on a side of 4, an
    // opening from 1 to 2 runs from 0.25 to 0.5. The box stays as it is, so the tree remains
    // valid.
    std::vector<RyGePoint2d>& openings = surfaces_[static_cast<std::size_t>(rectangle)].openings;
    openings.insert(openings.end(), {from, to});
}

int World::addBox(const RyGePoint3d& low, const RyGePoint3d& high)
{
    const RyGeVector3d x = {high.x - low.x, 0, 0}, y = {0, high.y - low.y, 0}, z = {0, 0, high.z - low.z};
    // The order is low x, high x, low y, high y, low z, high z, with labels in a row from the one
    // returned. Callers count on it to find a side.
    const int first = addRectangle(low, y, z);
    addRectangle(low + x, y, z);
    addRectangle(low, x, z);
    addRectangle(low + y, x, z);
    addRectangle(low, x, y);
    addRectangle(low + z, x, y);
    return first;
}

int World::addDisc(const RyGePoint3d& centre, const RyGeVector3d& normal, double radius)
{
    const RyGeVector3d axis = normal.normalized();
    return add({.kind = Kind::disc, .start = centre, .side1 = axis, .radius = radius},
               BoxOfCircle(centre, axis, radius));
}

int World::addCylinder(const RyGePoint3d& base, const RyGeVector3d& axis, double radius)
{
    // With equal radii the cone doesn't widen, and its formulas give a cylinder.
    return addCone(base, axis, radius, radius);
}

int World::addCone(const RyGePoint3d& base, const RyGeVector3d& axis, double baseRadius, double endRadius)
{
    const double height = axis.length();
    const RyGeVector3d unit = 1.0 / height * axis;
    // The body lies between its two end circles, so their joined boxes enclose it. The axis can't
    // be zero, as its length divides.
    BBox box = BoxOfCircle(base, unit, baseRadius);
    box.join(BoxOfCircle(base + axis, unit, endRadius));
    return add({.kind = Kind::cone,
                .start = base,
                .side1 = unit,
                .radius = baseRadius,
                .radius2 = endRadius,
                .height = height},
               box);
}

int World::addSphere(const RyGePoint3d& centre, double radius)
{
    const RyGeVector3d half = {radius, radius, radius};
    return add({.kind = Kind::sphere, .start = centre, .radius = radius}, {centre - half, centre + half});
}

int World::addTorus(const RyGePoint3d& centre, const RyGeVector3d& axis, const RyGeVector3d& start,
                    double tubeRadius, double sweep)
{
    const RyGeVector3d unit = axis.normalized();
    // `start` gives both the direction of the first end and, by its length, the radius of the
    // ring. It has to be at right angles to the axis.
    const double radius = start.length();
    // This encloses the full ring, even if the sweep covers only a part.
    BBox box = BoxOfCircle(centre, unit, radius);
    box.grow(tubeRadius);
    return add({.kind = Kind::torus,
                .start = centre,
                .side1 = unit,
                .side2 = 1.0 / radius * start,
                .radius = radius,
                .radius2 = tubeRadius,
                .sweep = sweep},
               box);
}

int World::addCrown(const BBox& box, double density)
{
    return add({.kind = Kind::crown, .start = box.minimum, .side1 = box.sides(), .density = density}, box);
}

int World::addHedge(const BBox& box, double density)
{
    return add({.kind = Kind::hedge, .start = box.minimum, .side1 = box.sides(), .density = density}, box);
}

int World::addGround(const std::function<double(double x, double y)>& height, const BBox& box,
                     double steepest)
{
    // `steepest` has to be at least the greatest slope of the ground, or toGround() may step
    // through a hill.
    return add({.kind = Kind::ground, .steepest = steepest, .ground = height}, box);
}

BBox World::box() const
{
    BBox box;
    for (const Surface& surface : surfaces_)
        box.join(surface.box);
    return box;
}

void World::sort() const
{
    // Only the labels are put in order, never the surfaces, so labels given out before stay valid.
    order_.resize(surfaces_.size());
    std::iota(order_.begin(), order_.end(), 0);
    if (!surfaces_.empty()) split(0, surfaces_.size());
}

/// Adds the node of some surfaces, and those of its halves.
void World::split(std::size_t first, std::size_t count) const
{
    constexpr std::size_t fewest = 2;
    const auto boxOf = [&](int label) { return surfaces_[static_cast<std::size_t>(label)].box; };
    // An index rather than a reference, since the calls below add nodes and may move them all.
    const std::size_t node = nodes_.size();
    nodes_.push_back({{}, first, count, 0});
    BBox middles;
    for (std::size_t i = first; i < first + count; ++i) {
        const BBox box = boxOf(order_[i]);
        nodes_[node].box.join(box);
        // The middles decide the axis, so that one large surface doesn't hide how the others are
        // spread.
        middles.enclose(box.minimum + 0.5 * box.sides());
    }
    if (count <= fewest) return;
    const RyGeVector3d sides = middles.sides();
    const auto axis = sides.x >= sides.y && sides.x >= sides.z ? &RyGePoint3d::x
                      : sides.y >= sides.z                     ? &RyGePoint3d::y
                                                               : &RyGePoint3d::z;
    const auto begin = order_.begin() + static_cast<std::ptrdiff_t>(first);
    const std::size_t half = count / 2;
    // Puts the half with the lower middles first without sorting fully. The sum of both ends is
    // twice the middle, which orders just as well. Halving by count leaves neither part empty: 3
    // surfaces become 1 and 2.
    std::nth_element(begin, begin + static_cast<std::ptrdiff_t>(half),
                     begin + static_cast<std::ptrdiff_t>(count), [&](int a, int b) {
                         const BBox boxA = boxOf(a), boxB = boxOf(b);
                         return boxA.minimum.*axis + boxA.maximum.*axis <
                                boxB.minimum.*axis + boxB.maximum.*axis;
                     });
    // A count of 0 marks a node with halves. The first half follows its parent directly at node +
    // 1, so only the place of the second one is stored, which is known once the first is complete.
    nodes_[node].count = 0;
    split(first, half);
    nodes_[node].second = nodes_.size();
    split(first + half, count - half);
}

World::Hit World::hit(const RyGePoint3d& from, const RyGeVector3d& ray, double dense) const
{
    // The tree is made on first use although the method is const, so the first call after a change
    // must not run alongside another one.
    if (nodes_.empty()) sort();
    const RyGeVector3d inverse = InverseOf(ray);
    Hit hit;
    const auto visit = [&](std::size_t index, const auto& visitNext) -> void {
        const Node& node = nodes_[index];
        const Passage passage = PassageThrough(node.box, from, inverse);
        // A box at exactly the distance of the best hit is still searched, since it may hold a
        // coinciding surface with a lower label.
        if (passage.enters > std::min(passage.leaves, hit.distance)) return;
        for (std::size_t i = node.first; i < node.first + node.count; ++i) {
            const int label = order_[i];
            const double distance =
                surfaces_[static_cast<std::size_t>(label)].distanceAlong(from, ray, dense);
            // Where surfaces coincide, the first one is seen.
            if (distance < hit.distance || (distance == hit.distance && label < hit.label))
                hit = {label, distance};
        }
        if (node.count > 0) return;
        visitNext(index + 1, visitNext);
        visitNext(node.second, visitNext);
    };
    if (!nodes_.empty()) visit(0, visit);
    return hit;
}

// Finds the surfaces that a plane may cut. Rectangles are tested by their own corners, all others
// by their boxes, so some that the plane just passes can be among them. Only signs count, so the
// normal needs no unit length.
std::vector<int> World::cutBy(const RyGePoint3d& point, const RyGeVector3d& normal) const
{
    std::vector<int> cut;
    for (int label = 0; label < size(); ++label) {
        const Surface& surface = surfaces_[static_cast<std::size_t>(label)];
        const bool isFlat = surface.kind == Kind::rectangle;
        const RyGePoint3d corner = isFlat ? surface.start : surface.box.minimum;
        const RyGeVector3d sides = surface.box.sides();
        const std::vector<RyGeVector3d> edges =
            isFlat ? std::vector{surface.side1, surface.side2}
                   : std::vector<RyGeVector3d>{{sides.x, 0, 0}, {0, sides.y, 0}, {0, 0, sides.z}};
        double low = (corner - point).dotProduct(normal), high = low;
        for (const RyGeVector3d& edge : edges) {
            // Edges that run against the normal lower the least height over the plane, the others
            // raise the greatest. A corner at -1 with edges of +3 and -0.5 spans -1.5 to 2, so the
            // plane cuts it.
            low += std::min(0.0, edge.dotProduct(normal));
            high += std::max(0.0, edge.dotProduct(normal));
        }
        if (low <= 0.0 && high >= 0.0) cut.push_back(label);
    }
    return cut;
}

RyGeVector3d World::normalAt(int label, const RyGePoint3d& p) const
{
    const Surface& surface = surfaces_[static_cast<std::size_t>(label)];
    const RyGeVector3d offset = p - surface.start, axis = surface.side1;
    // Used for cones and tori only, where side1 is a unit axis.
    const RyGeVector3d across = offset - offset.dotProduct(axis) * axis;
    switch (surface.kind) {
        case Kind::rectangle:
        case Kind::triangle:
            return axis.crossProduct(surface.side2).normalized();
        case Kind::disc:
            return axis;
        case Kind::cone:
            // Leans towards the narrower end: radii 2 and 1 over a height of 1 give 45 degrees,
            // equal radii none.
            return (across.normalized() + (surface.radius - surface.radius2) / surface.height * axis)
                .normalized();
        case Kind::sphere:
            return offset.normalized();
        case Kind::torus:
            // Points away from the nearest point of the ring in the middle of the tube.
            return (offset - surface.radius * across.normalized()).normalized();
        case Kind::crown:
        case Kind::hedge:
            return (offset - 0.5 * surface.side1).normalized();
        case Kind::ground:
            break;
    }
    constexpr double step = 0.01;
    const auto slope = [&](double dx, double dy) {
        // The difference over 0.02 around the point. A ground that rises by 0.5 per unit of x
        // gives the normal (-0.5, 0, 1) before scaling.
        return (surface.ground(p.x + dx, p.y + dy) - surface.ground(p.x - dx, p.y - dy)) / (2.0 * step);
    };
    return RyGeVector3d{-slope(step, 0), -slope(0, step), 1.0}.normalized();
}

// Measures to the surface as if it had no ends: the rim of a disc, the openings of a wall and the
// sweep of a torus don't count.
double World::distanceFrom(int label, const RyGePoint3d& p) const
{
    const Surface& surface = surfaces_[static_cast<std::size_t>(label)];
    const RyGeVector3d offset = p - surface.start, normal = normalAt(label, p);
    switch (surface.kind) {
        case Kind::sphere:
            return std::abs(offset.length() - surface.radius);
        case Kind::torus:
            return std::abs(surface.distanceFromRing(p));
        case Kind::cone:
            // The point of the base circle on the same side as p lies on the surface; this is the
            // distance from p to the tangent plane there.
            return std::abs(
                offset.dotProduct(normal) -
                surface.radius *
                    normal.dotProduct(
                        (offset - offset.dotProduct(surface.side1) * surface.side1).normalized()));
        case Kind::ground:
            // The upright gap times the normal's z is the distance from a plane of that slope: 1
            // above a slope of 45 degrees is about 0.71 away.
            return std::abs(normal.z * (p.z - surface.ground(p.x, p.y)));
        case Kind::crown:
        case Kind::hedge:
            return 0.0;  // rays end anywhere among leaves
        case Kind::rectangle:
        case Kind::triangle:
        case Kind::disc:
            break;
    }
    return std::abs(offset.dotProduct(normal));
}

/// The way of a ray to the surface.
double World::Surface::distanceAlong(const RyGePoint3d& from, const RyGeVector3d& ray, double dense) const
{
    switch (kind) {
        case Kind::rectangle:
        case Kind::triangle:
            return toRectangle(from, ray);
        case Kind::disc:
            return toDisc(from, ray);
        case Kind::cone:
            return toCone(from, ray);
        case Kind::sphere:
            return toSphere(from, ray);
        case Kind::torus:
            return toTorus(from, ray);
        case Kind::crown:
        case Kind::hedge:
            return toLeaf(from, ray, dense);
        case Kind::ground:
            return toGround(from, ray);
    }
    return miss;
}

double World::Surface::toRectangle(const RyGePoint3d& from, const RyGeVector3d& ray) const
{
    const RyGeVector3d normal = side1.crossProduct(side2);
    const double distance = normal.dotProduct(start - from) / normal.dotProduct(ray);
    // A ray along the plane divides by zero. The negated comparison also turns a result that is
    // not a number into a miss.
    if (!(distance > nearest) || !std::isfinite(distance)) return miss;
    const RyGeVector3d hit = from + distance * ray - start;
    // Shares of the sides, right only if these are at right angles: a hit 1 along a side of 4
    // gives 4 / 16 = 0.25.
    const double u = hit.dotProduct(side1) / side1.lengthSquared();
    const double v = hit.dotProduct(side2) / side2.lengthSquared();
    if (!(u >= 0.0 && u <= 1.0 && v >= 0.0 && v <= 1.0)) return miss;
    if (kind == Kind::triangle && u + v > 1.0) return miss;
    for (std::size_t i = 0; i + 1 < openings.size(); i += 2) {
        const RyGePoint2d &low = openings[i], &high = openings[i + 1];
        // The comparisons are strict, so the edge of an opening still belongs to the wall.
        if (u > low.x && u < high.x && v > low.y && v < high.y) return miss;
    }
    // A pane returns the share `dust` of the rays, 0.1 being about one in ten, and lets the others
    // through to what is behind. At 1 the chance needn't be worked out.
    return dust == 1.0 || ChanceOf(from, ray, start) < dust ? distance : miss;
}

double World::Surface::toDisc(const RyGePoint3d& from, const RyGeVector3d& ray) const
{
    const double distance = side1.dotProduct(start - from) / side1.dotProduct(ray);
    if (!(distance > nearest) || !std::isfinite(distance)) return miss;
    return (from + distance * ray - start).length() <= radius ? distance : miss;
}

double World::Surface::toCone(const RyGePoint3d& from, const RyGeVector3d& ray) const
{
    // The radius grows with the height, and so it does along the ray.
    const double widening = (radius2 - radius) / height;
    const RyGeVector3d off = from - start;
    const double rise = ray.dotProduct(side1), begin = off.dotProduct(side1);
    const RyGeVector3d across = ray - rise * side1, offAcross = off - begin * side1;
    const double radiusAtStart = radius + widening * begin, growth = widening * rise;
    // Setting the ray's distance from the axis equal to the radius at its height gives a quadratic
    // equation, of which `b` is half the middle term.
    const double a = across.lengthSquared() - growth * growth;
    const double b = across.dotProduct(offAcross) - growth * radiusAtStart;
    const double root = b * b - a * (offAcross.lengthSquared() - radiusAtStart * radiusAtStart);
    if (a == 0.0 || root < 0.0) return miss;
    double best = miss;
    // Both solutions are tried, since the nearer one may lie beyond an end while the ray enters
    // there and meets the inside. If `a` is negative they come in reverse order, hence the
    // minimum.
    for (const double sign : {-1.0, 1.0}) {
        const double distance = (sign * std::sqrt(root) - b) / a;
        const double place = (off + distance * ray).dotProduct(side1);
        if (distance > nearest && place >= 0.0 && place <= height) best = std::min(best, distance);
    }
    return best;
}

double World::Surface::toSphere(const RyGePoint3d& from, const RyGeVector3d& ray) const
{
    const RyGeVector3d off = from - start;
    const double b = off.dotProduct(ray), root = b * b - off.lengthSquared() + radius * radius;
    if (root < 0.0) return miss;
    // From inside the sphere the first solution lies behind the start, and the second is the far
    // side.
    for (const double distance : {-b - std::sqrt(root), -b + std::sqrt(root)}) {
        if (distance > nearest) return distance;
    }
    return miss;
}

double World::Surface::distanceFromRing(const RyGePoint3d& p) const
{
    const RyGeVector3d offset = p - start;
    const double height = offset.dotProduct(side1);
    // Negative inside the tube, which is why callers take the absolute value.
    return std::hypot((offset - height * side1).length() - radius, height) - radius2;
}

double World::Surface::toTorus(const RyGePoint3d& from, const RyGeVector3d& ray) const
{
    // No surface is nearer than the distance from the ring, so that far the ray may go on each time.
    constexpr double onSurface = 1e-7;
    // Search only where the ray can be within the sphere around the whole torus: with the centre
    // 10 ahead and radii 2 and 0.5, from 7.5 to 12.5.
    const double past = (start - from).dotProduct(ray) + radius + radius2;
    const RyGeVector3d quarterTurn = side1.crossProduct(side2);
    for (double distance = std::max(nearest, past - 2.0 * (radius + radius2)); distance < past;) {
        const RyGePoint3d p = from + distance * ray;
        const double gap = std::abs(distanceFromRing(p));
        if (gap > onSurface) {
            distance += gap;
            continue;
        }
        const RyGeVector3d offset = p - start;
        double turn = std::atan2(offset.dotProduct(quarterTurn), offset.dotProduct(side2));
        // atan2() gives -pi to pi, but the sweep counts from 0 at side2 up to a full turn.
        if (turn < 0.0) turn += 2.0 * std::numbers::pi;
        if (turn <= sweep) return distance;
        // This is the part that the sweep leaves out. Without a small step the gap would stay near
        // zero and the ray would go no further.
        distance += 0.01 * radius2;
    }
    return miss;
}

double World::Surface::toLeaf(const RyGePoint3d& from, const RyGeVector3d& ray, double dense) const
{
    const BBox leaves = {start, start + side1};
    const Passage passage = kind == Kind::crown ? PassageThroughEllipsoid(leaves, from, ray)
                                                : PassageThrough(leaves, from, InverseOf(ray));
    if (passage.enters >= passage.leaves) return miss;
    // The way to the first leaf follows the exponential law of a random medium: a chance of 0.5
    // and a combined density of 2 give about 0.35. A way longer than the passage means that the
    // ray gets through.
    const double way = -std::log(1.0 - ChanceOf(from, ray, start)) / (dense * density);
    const double distance = std::max(nearest, passage.enters + way);
    return distance < passage.leaves ? distance : miss;
}

double World::Surface::toGround(const RyGePoint3d& from, const RyGeVector3d& ray) const
{
    // The ground can't meet the ray sooner than at its steepest.
    constexpr double onGround = 1e-4;
    // The fastest that the gap to the ground can shrink per unit of the ray. For a level ray and a
    // steepest slope of 0.5 that is 0.5, so a gap of 1 allows a step of 2. A ray that climbs
    // faster never comes down to it.
    const double closing = steepest * std::hypot(ray.x, ray.y) - ray.z;
    if (!(closing > 0.0)) return miss;
    for (double distance = nearest;;) {
        const RyGePoint3d p = from + distance * ray;
        const double above = p.z - ground(p.x, p.y);
        if (above < onGround) return box.contains(p) ? distance : miss;
        distance += above / closing;
        // Only the sides that the ray heads for count, so one that starts outside may still come
        // in. The ground function is then asked outside its box too.
        const bool leaves = (ray.x > 0.0 ? p.x > box.maximum.x : p.x < box.minimum.x) ||
                            (ray.y > 0.0 ? p.y > box.maximum.y : p.y < box.minimum.y) ||
                            (ray.z > 0.0 && p.z > box.maximum.z);
        if (leaves) return miss;
    }
}
