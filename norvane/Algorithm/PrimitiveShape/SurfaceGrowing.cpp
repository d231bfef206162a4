/*
 * Grows surfaces over a point cloud: starting from a seed or a sample, free neighbours that lie on
 * a surface join its region until no more are found, with refits in between. `FreePoints` records
 * which points are taken, and a region carries the border from which the next round goes on. Other
 * functions judge whether a region really has the shape fitted to it, mostly by comparing sums of
 * distances with those of rival surfaces. Many of these work on an excerpt, which bounds their
 * cost for large regions.
 */
#include "norvane/Algorithm/PrimitiveShape/SurfaceGrowing.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>
#include <initializer_list>
#include <limits>
#include <numbers>
#include <numeric>
#include <tuple>
#include <utility>

#include "norvane/Algorithm/PrimitiveShape/ConePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/PlanePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/RadiusStep.h"
#include "norvane/Algorithm/PrimitiveShape/SpherePrimitive.h"
#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/grids/BoxWithoutStrays.h"
#include "norvane/core/neighbours/ScanLines.h"
#include "norvane/core/numeric/MatrixRoutines.h"
#include "norvane/core/numeric/PlaneFrame.h"
#include "norvane/core/numeric/RandomDraws.h"
#include "norvane/core/operations/DataAccess.h"

namespace Norvane::Ko::detail {

namespace {

float ShareOffSurface(const Primitive& surface, const SurfaceRegion& region,
                      const SurfaceTolerance& tolerance)
{
    std::size_t off = 0;
    for (std::size_t i = 0; i < region.size(); ++i) {
        const auto [distance, cosine] = Deviation(surface, region.points[i], region.normals[i]);
        // Negating the whole condition counts a point whose deviation is NaN as off the surface.
        off += !(static_cast<float>(distance) < tolerance.distance &&
                 static_cast<float>(cosine) >= tolerance.normalThreshold);
    }
    return static_cast<float>(off) / static_cast<float>(region.size());
}

/// Whether the region lies clearly nearer to `surface` than to `other`.
bool IsClearlyNearer(const Primitive& surface, const Primitive& other, const SurfaceRegion& region)
{
    return SumOfDistances(other, region.points) > clearlyBetter * SumOfDistances(surface, region.points);
}

RyGePoint3d MiddleOf(const SurfaceRegion& region)
{
    RyGeVector3d sum;
    // Summing offsets from the first point instead of coordinates keeps precision far from the
    // origin. The region must not be empty.
    for (const RyGePoint3d& p : region.points)
        sum += p - region.points[0];
    return region.points[0] + (1.0 / static_cast<double>(region.size())) * sum;
}

/// Whether the region is a thin slice, which fits any round surface, unless it is at least `lowest` high. It
/// may be a line of points that bends within a plane, as scanners draw them on a ceiling right above: such
/// points may have their normals along the plane. The best plane through a short line may stand upright; that
/// in which it bends shows in its normals.
bool IsThinSlice(const SurfaceRegion& region, double lowest)
{
    constexpr double thinnest = 0.15;  // as a share of its width
    Scatter normals;
    for (const RyGeVector3d& n : region.normals)
        normals.add(n);
    RyGeVector3d across;
    double spread = 0.0;
    // Gives the direction in which the normals reach least. For a slice of an upright pipe the
    // normals are all level, so this is the pipe's axis.
    PlaneNormalFromCovariance(normals.matrix().data(), across, spread);
    const RyGePoint3d middle = MiddleOf(region);
    double thickness = 0.0, width = 0.0;
    for (const RyGePoint3d& p : region.points) {
        thickness += std::abs((p - middle).dotProduct(across));
        width += p.distanceTo(middle);
    }
    // Points of an even band lie a quarter of its height from its middle.
    const double height = 4.0 * thickness / static_cast<double>(region.size());
    // Both sums run over the same points, so their ratio is that of the means. With a mean offset
    // of 0.01 the band is 0.04 high; it is thin if the mean distance from the middle is above
    // 0.067 and `lowest` above 0.04.
    return thickness < thinnest * width && height < lowest;
}

/// Behind a reducer a cylinder grows on along the next pipe, whose radius may differ by less than the
/// tolerance. Leaves it the pipe of its seed, which comes first in the region.
void KeepOneSize(FreePoints& points, CylinderPrimitive& cylinder, GrowingRegion& region)
{
    // Repeats because the part that is kept may itself contain another step.
    while (LiesAround(cylinder, region.points, leastTurnOfCylinder)) {
        const PrimitiveShapesNS::Cylinder whole = cylinder.shape;
        const std::optional<RadiusStep> step = FindRadiusStep(whole, region.points);
        if (!step) return;
        const auto aboveStep = [&](const RyGePoint3d& p) {
            return (p - whole.axisPoint).dotProduct(whole.axis) - step->height;
        };
        // Points are copied in order and the seed's side is kept, so the seed stays first for the
        // next round too.
        const bool isSeedAbove = aboveStep(region.points[0]) > 0.0;
        cylinder.shape = isSeedAbove ? step->above : step->below;
        GrowingRegion kept, rest;
        for (std::size_t i = 0; i < region.size(); ++i) {
            const double height = aboveStep(region.points[i]);
            const bool isKept = (height > 0.0) == isSeedAbove;
            (isKept ? kept : rest).append(region, i);
            // Points within one radius of the step join the border again: neighbours that didn't
            // lie on the common cylinder may lie on the new one.
            if (isKept && std::abs(height) < cylinder.shape.radius) kept.border.push_back(region.indices[i]);
        }
        // Must come before the old border is filtered: only then do the points given away count as
        // free and drop out of it.
        points.release(rest);
        std::ranges::copy_if(region.border, std::back_inserter(kept.border),
                             [&](std::size_t i) { return !points.isFree(i); });
        region = std::move(kept);
        FitRegion(cylinder, region);
    }
}

/// Whether the region is a square post or beam. A cylinder fits it far better than a plane does, but its
/// corners stick out, or its normals keep to right angles.
bool IsSquare(const CylinderPrimitive& cylinder, const SurfaceRegion& region)
{
    constexpr double leastHeight = 0.05;  // of the corners, in radii
    constexpr double leastShare = 0.15;   // of the squared distances that the corners explain
    // Normals spread evenly over so much of a turn reach less than half of this.
    constexpr double leastAlike = 0.5, leastTurn = 2.0 * std::numbers::pi / 3.0;
    const PlaneFrame across(cylinder.shape.axisPoint, cylinder.shape.axis);
    // Multiplies the direction's angle by four, so that directions a right angle apart coincide:
    // 0, 90, 180 and 270 degrees all become 0. Directions spread evenly over the circle cancel
    // out.
    const auto fourfold = [](double x, double y) {
        const double turn = 4.0 * std::atan2(y, x);
        return RyGeVector2d{std::cos(turn), std::sin(turn)};
    };
    RyGeVector2d corners, normals;
    double squares = 0.0;
    for (std::size_t i = 0; i < region.size(); ++i) {
        const RyGePoint2d p = across.project(region.points[i]);
        const double distance = p.asVector().length() - cylinder.shape.radius;
        corners += distance * fourfold(p.x, p.y);
        normals += fourfold(region.normals[i].dotProduct(across.u), region.normals[i].dotProduct(across.v));
        squares += distance * distance;
    }
    // If the distances swing as h cos(4 angle), their mean product with the fourfold direction has
    // length h / 2, hence the factor 2. For 100 points and a sum of length 5 the height is 0.1.
    const double count = static_cast<double>(region.size()), height = 2.0 * corners.length() / count;
    // A swing of this height explains half its square for each point. With height 0.1, radius 1
    // and 100 points that is 0.5, enough if `squares` is below 3.33.
    return (height > leastHeight * cylinder.shape.radius &&
            0.5 * height * height * count > leastShare * squares) ||
           (normals.length() > leastAlike * count && LiesAround(cylinder, region.points, leastTurn));
}

/// How far the neighbours of `p` in its own line reach. The last ones may come from the next lines.
double ReachOfLine(const FreePoints& points, const RyGePoint3d& p, const std::vector<std::size_t>& neighbours)
{
    constexpr std::size_t fromNextLines = std::tuple_size_v<NeighboursOnNextLines>;
    constexpr double widening = 1.5;  // in even scans, the last neighbours lie hardly farther away
    // With too few neighbours to tell the lines apart, the reach is unlimited, and in
    // extendBeyond() the normals alone decide.
    if (neighbours.size() <= fromNextLines) return std::numeric_limits<double>::infinity();
    // Relies on the order of the list: the neighbours from the next lines are at its end, and the
    // one just before them sets the reach.
    return widening * p.distanceTo(points.pointAt(neighbours[neighbours.size() - fromNextLines - 1]));
}

/// The length of the mean of all unit vectors along an arc.
double MeanOfArc(double angle)
{
    // Falls from near 1 for a short arc to 0.64 for half a turn and 0 for a whole one. The angle
    // must not be 0.
    return std::sin(0.5 * angle) / (0.5 * angle);
}

}  // namespace

std::pair<double, double> Deviation(const Primitive& surface, const RyGePoint3d& p, const RyGeVector3d& n)
{
    std::pair<double, double> signedDeviation;
    surface.DistanceAndNormalDeviation(p, n, &signedDeviation);
    // Without the signs it doesn't matter on which side a point lies or which way its normal was
    // turned.
    return {std::abs(signedDeviation.first), std::abs(signedDeviation.second)};
}

SurfaceRegion ExcerptOf(const SurfaceRegion& region, std::size_t mostPoints)
{
    constexpr std::size_t draws = 1000;
    if (region.size() <= mostPoints) return region;
    SurfaceRegion excerpt;
    for (std::size_t i = 0; i < mostPoints; ++i) {
        // Cuts the region into equal stretches and draws one point from each, so none is drawn
        // twice and the order is kept. Ten points cut in four give stretches starting at 0, 2, 5
        // and 7. None is empty, as the region has more than `mostPoints`.
        const std::size_t first = i * region.size() / mostPoints, next = (i + 1) * region.size() / mostPoints;
        excerpt.append(region, first + FirstDraws<draws>()[i % draws] % (next - first));
    }
    return excerpt;
}

double ReachOfNoise(PCDataBase& data)
{
    constexpr double deviations = 3.0;
    return deviations * SurfaceNoiseOf(data).deviation;
}

void FreePoints::append(std::size_t i, SurfaceRegion& region) const
{
    region.append(i, pointAt(i), normalAt(i));
}

bool FreePoints::isWithoutSurface(std::size_t i)
{
    neighbours_.clear();
    data_->getKNNOfIndex(i, neighbours_);
    const RyGePoint3d p = pointAt(i);
    // Also true when no neighbours are found.
    return std::ranges::all_of(neighbours_, [&](std::size_t neighbour) { return pointAt(neighbour) == p; });
}

GrowingRegion FreePoints::startAt(std::size_t seed)
{
    GrowingRegion region;
    // A seed that is already taken gives an empty region, from which nothing can spread.
    if (isFree(seed)) {
        take(seed, region);
        region.border.push_back(seed);
    }
    return region;
}

GrowingRegion FreePoints::startFrom(const SurfaceRegion& sample, const Primitive& surface, double distance)
{
    GrowingRegion region;
    for (std::size_t i = 0; i < sample.size(); ++i) {
        if (isFree(sample.indices[i]) && DistanceFrom(surface, sample.points[i]) < distance)
            take(sample.indices[i], region);
    }
    // No neighbour of these points has been looked at yet, so all of them form the border.
    region.border = region.indices;
    return region;
}

bool FreePoints::spread(GrowingRegion& region, Primitive& surface, const SurfaceTolerance& tolerance,
                        bool refit, const Progress& progress)
{
    // What the first, small sample told about a surface holds only near it. Fitted to fewer points than this
    // it would tell less.
    constexpr std::size_t fewestToFit = 256;
    constexpr std::size_t questionInterval = 4096;
    const std::size_t sizeBefore = region.size();
    // Serves as a queue that grows while it is walked, hence the loop by index: push_back may move
    // its contents.
    std::vector<std::size_t> frontier = std::exchange(region.border, {});
    for (std::size_t k = 0; k < frontier.size(); ++k) {
        if (k % questionInterval == 0 && progress.isCancelled()) break;
        bool isAtBorder = false;
        forEachNeighbour(frontier[k], [&](std::size_t i) {
            if (!LiesOn(surface, pointAt(i), normalAt(i), tolerance)) {
                isAtBorder = true;
                return;
            }
            take(i, region);
            frontier.push_back(i);
            // Refits at 256, 512, 1024 points and so on. As the size doubles each time, all these
            // fits together handle fewer than twice the points of the last one.
            if (refit && region.size() >= fewestToFit && std::has_single_bit(region.size()))
                FitRegion(surface, region);
        });
        // Stays in the border because the neighbour that was refused may lie on the surface after
        // the next refit.
        if (isAtBorder) region.border.push_back(frontier[k]);
    }
    return region.size() > sizeBefore;
}

void FreePoints::release(const SurfaceRegion& region)
{
    // Only the marks are cleared; the region itself keeps its points.
    for (const std::size_t i : region.indices)
        taken_[i] = false;
}

double FreePoints::extent() const
{
    const RyGeVector3d sides = BoxWithoutStrays(*data_).sides();
    return std::max({sides.x, sides.y, sides.z});
}

double FreePoints::shareOff(const SurfaceRegion& region, const Primitive& surface, double distance)
{
    std::size_t off = 0, all = 0;
    for (const std::size_t i : ExcerptOf(region).indices) {
        const std::vector<std::size_t>& around = neighboursOf(i);
        // A neighbour counts once for each excerpt point it surrounds, so it may count several
        // times.
        all += around.size();
        off += std::ranges::count_if(around, [&](std::size_t neighbour) {
            return DistanceFrom(surface, pointAt(neighbour)) > distance;
        });
    }
    return static_cast<double>(off) / static_cast<double>(all);
}

void SampleSearch::extendBeyond(std::size_t size)
{
    // The sample is its own queue: step 0 visits the seed, step k the sample's point k - 1.
    // `visited_` outlives the call, so a later call with a larger size goes on where this one
    // stopped. The sample may end up larger than asked, since a visited point adds all its
    // suitable neighbours.
    for (; sample_.size() <= size && visited_ <= sample_.size(); ++visited_) {
        const std::size_t from = visited_ == 0 ? seed_ : sample_.indices[visited_ - 1];
        const RyGePoint3d p = points_->pointAt(from);
        const RyGeVector3d normal = points_->normalAt(from);
        const std::vector<std::size_t>& around = points_->neighboursOf(from);
        const double reach = ReachOfLine(*points_, p, around);
        for (const std::size_t i : around) {
            // Only neighbours within the reach of the point's own line are refused for a turned
            // normal; those farther off, as on the next lines, may join whatever their normal.
            const bool isAcrossEdge = std::abs(points_->normalAt(i).dotProduct(normal)) < normalThreshold_ &&
                                      p.distanceTo(points_->pointAt(i)) < reach;
            // The insertion comes last, so a point refused across an edge isn't marked as found
            // and can still join from another side.
            if (points_->isFree(i) && !isAcrossEdge && found_.insert(i).second) points_->append(i, sample_);
        }
    }
}

double DistanceFrom(const Primitive& surface, const RyGePoint3d& p)
{
    // The empty normal only affects the second value, which is dropped here.
    return Deviation(surface, p, {}).first;
}

bool LiesOn(const Primitive& surface, const RyGePoint3d& p, const RyGeVector3d& n,
            const SurfaceTolerance& tolerance)
{
    const auto [distance, cosine] = Deviation(surface, p, n);
    return distance < tolerance.distance && cosine > tolerance.normalThreshold;
}

bool FitSample(Primitive& surface, const SurfaceRegion& sample, const SurfaceTolerance& tolerance,
               float mostOff)
{
    surface.Invalidate();
    // The order matters: the size is checked before fitting, and the share is measured on the
    // fitted surface. `surface` may have changed even if the answer is false.
    return sample.size() >= surface.RequiredSamples() && FitRegion(surface, sample) &&
           ShareOffSurface(surface, sample, tolerance) <= mostOff;
}

bool MayLieOn(const Primitive& surface, const SurfaceRegion& sample, const SurfaceTolerance& tolerance,
              float mostOff)
{
    constexpr std::size_t fewPoints = 100;
    // Fitted to so few, a surface may miss more of them than the sample would.
    constexpr float chance = 1.75F;
    if (sample.size() <= fewPoints) return true;
    // A cheap test ahead of a full fit. It fits a copy, so `surface` stays as it is.
    const std::unique_ptr<Primitive> trial(surface.Clone());
    // Allowing 0.2 off in the sample means allowing 0.35 off in this small excerpt.
    return FitSample(*trial, ExcerptOf(sample, fewPoints), tolerance, chance * mostOff);
}

std::unique_ptr<PrimitiveShape> FitRegion(Primitive& surface, const SurfaceRegion& region, bool range)
{
    // Callers take an empty pointer as a failed fit. The fit itself changes `surface`; the
    // returned shape belongs to the caller.
    return std::unique_ptr<PrimitiveShape>(
        surface.LSFit2(region.points.data(), region.size(), region.normals.data(), range));
}

bool GrowSurface(FreePoints& points, std::size_t seed, Primitive& surface, const SurfaceTolerance& tolerance,
                 GrowingRegion& region, const Progress& progress, bool refit)
{
    region = points.startAt(seed);
    return GrowSurface(points, surface, tolerance, region, progress, refit);
}

bool GrowSurface(FreePoints& points, Primitive& surface, const SurfaceTolerance& tolerance,
                 GrowingRegion& region, const Progress& progress, bool refit)
{
    const std::size_t fewestToFit = surface.RequiredSamples();
    // Each round starts from the border the last one left, and a round that adds nothing ends the
    // growth.
    while (points.spread(region, surface, tolerance, refit, progress)) {
        // On failure the points of the region stay taken, so the caller has to release them if it
        // gives the region up.
        if (refit && region.size() > fewestToFit && !FitRegion(surface, region)) return false;
    }
    // Comes before the size is judged, as it may give part of the region back.
    if (auto* cylinder = dynamic_cast<CylinderPrimitive*>(&surface)) KeepOneSize(points, *cylinder, region);
    return region.size() > fewestToFit;
}

double SumOfDistances(const Primitive& surface, const std::vector<RyGePoint3d>& points)
{
    // Signed distances from a cylinder are rounded to single precision. From one as huge as a wall fits, most
    // would be 0.
    const bool isRounded = surface.Identifier() == Primitive::cylinderKind;
    return std::accumulate(points.begin(), points.end(), 0.0, [&](double sum, const RyGePoint3d& p) {
        return sum + (isRounded ? Deviation(surface, p, {}).first : std::abs(surface.SignedDistance(p)));
    });
}

double LowestCylinder(PCDataBase& data)
{
    constexpr double spacings = 3.0;
    // ReachOfNoise() is already three deviations, so noise counts ninefold. A spacing of 0.01 and
    // a deviation of 0.002 give 0.03; with a deviation of 0.005 it is 0.045.
    return spacings * std::max(MeanSpacing(data, SpacingBy::six), ReachOfNoise(data));
}

bool IsClearlyCurved(const Primitive& surface, const SurfaceRegion& region, double lowest)
{
    const SurfaceRegion excerpt = ExcerptOf(region);
    PlanePrimitive plane;
    // Points through which no plane can be fitted count as curved.
    return !FitRegion(plane, excerpt) ||
           (IsClearlyNearer(surface, plane, excerpt) && !IsThinSlice(excerpt, lowest));
}

bool IsEdge(const Primitive& surface, const RyGePoint3d& onAxis, const RyGeVector3d& axis,
            const SurfaceRegion& region, double times)
{
    const SurfaceRegion excerpt = ExcerptOf(region);
    RyGeVector3d middle;
    for (const RyGePoint3d& p : excerpt.points)
        middle += p - onAxis;
    // Splits the points along the plane through the axis and their middle, so that the two faces
    // of an edge end up on different sides.
    const RyGeVector3d across = axis.crossProduct(middle);
    SurfaceRegion sides[2];
    for (std::size_t i = 0; i < excerpt.size(); ++i)
        sides[(excerpt.points[i] - onAxis).dotProduct(across) > 0.0].append(excerpt, i);
    double distances = 0.0;
    for (const SurfaceRegion& side : sides) {
        PlanePrimitive plane;
        // Without a plane on both sides there is no edge to speak of.
        if (side.size() < plane.RequiredSamples() || !FitRegion(plane, side)) return false;
        distances += SumOfDistances(plane, side.points);
    }
    // Both sums cover the same points and can be compared directly. At `times` 2, distances of 3
    // from the surface and 1 from the planes make an edge, as 3 > 2.
    return SumOfDistances(surface, excerpt.points) > times * distances;
}

bool FitsBetter(Primitive& other, const Primitive& surface, const SurfaceRegion& region, double times)
{
    const SurfaceRegion excerpt = ExcerptOf(region);
    // Leaves `other` fitted to the excerpt, whatever the answer.
    return FitRegion(other, excerpt) &&
           SumOfDistances(surface, excerpt.points) > times * SumOfDistances(other, excerpt.points);
}

bool LiesAround(const CylinderPrimitive& cylinder, const std::vector<RyGePoint3d>& points, double angle)
{
    const PrimitiveShapesNS::Cylinder& shape = cylinder.shape;
    RyGeVector3d sum;
    for (const RyGePoint3d& p : points) {
        const RyGeVector3d v = p - shape.axisPoint;
        sum += (v - v.dotProduct(shape.axis) * shape.axis).normalized();
    }
    // Directions from the axis cancel the more, the farther the points reach around. A hundred
    // points over half a turn sum to about 64, which is below the 83 of a 120 degree arc, so they
    // pass. An empty list doesn't.
    return sum.length() < MeanOfArc(angle) * static_cast<double>(points.size());
}

bool LiesAround(const TorusPrimitive& torus, const std::vector<RyGePoint3d>& points, double angle)
{
    const PrimitiveShapesNS::Torus& shape = torus.shape;
    RyGeVector3d sum;
    for (const RyGePoint3d& p : points) {
        const RyGeVector3d v = p - shape.centre;
        const double height = v.dotProduct(shape.axis);
        const double off = (v - height * shape.axis).length() - shape.majorRadius;
        // The direction within the tube's cross-section, seen from the tube's centre line. With a
        // major radius of 5, a point 6 from the axis at height 0 gives (1, 0, 0).
        sum += RyGeVector3d{off, height, 0.0}.normalized();
    }
    return sum.length() < MeanOfArc(angle) * static_cast<double>(points.size());
}

bool IsCylinder(const CylinderPrimitive& cylinder, const SurfaceRegion& region, bool isNoisy, double lowest)
{
    // Drawn once, so that all tests below judge the same points.
    const SurfaceRegion excerpt = ExcerptOf(region);
    if (!LiesAround(cylinder, excerpt.points, leastTurnOfCylinder) ||
        !IsClearlyCurved(cylinder, excerpt, lowest) ||
        IsEdge(cylinder, cylinder.shape.axisPoint, cylinder.shape.axis, excerpt,
               isNoisy ? 1.0 : clearlyBetter) ||
        IsSquare(cylinder, excerpt))
        return false;
    SpherePrimitive sphere;
    ConePrimitive cone;
    TorusPrimitive torus;
    const std::initializer_list<Primitive*> others = {&sphere, &cone, &torus};
    // Stops at the first rival that fits better; the rivals are fitted to the excerpt and then
    // dropped.
    return std::ranges::none_of(others,
                                [&](Primitive* other) { return FitsBetter(*other, cylinder, excerpt); });
}

std::size_t DrawFrom(std::vector<std::size_t>& list)
{
    // Moving the drawn entry to the end makes its removal cheap, at the price of the list's order.
    // The list must not be empty.
    std::swap(list[RandomIndex(static_cast<int>(list.size()))], list.back());
    const std::size_t drawn = list.back();
    list.pop_back();
    return drawn;
}

}  // namespace Norvane::Ko::detail
