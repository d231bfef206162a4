#include "norvane/core/data/PCDataDefault.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

#include "norvane/core/data/SampledSpacing.h"
#include "norvane/core/neighbours/HostIndex.h"
#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

constexpr std::size_t defaultK = 10;

std::vector<Point3d> Positions(const std::vector<PCPoint>& records)
{
    std::vector<Point3d> points;
    points.reserve(records.size());
    for (const PCPoint& record : records)
        points.push_back(record.position);
    return points;
}

std::vector<PCPoint> MakeRecords(const std::vector<Point3d>& points, const KnownPointData& known)
{
    std::vector<PCPoint> records(points.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
        PCPoint& record = records[i];
        record.position = points[i];
        if (known.values != nullptr) record.value = (*known.values)[i];
        if (known.intensities != nullptr) record.intensity = (*known.intensities)[i];
        if (known.classes != nullptr) record.classCode = (*known.classes)[i];
        if (known.words != nullptr) record.word = (*known.words)[i];
    }
    return records;
}

/// Hosts may give vectors of any length, and no numbers for points without a normal. These have the zero
/// vector here. Nothing when no point has a normal, as in files that only have room for them.
std::vector<Vector3d> UnitNormals(std::vector<Vector3d> normals)
{
    constexpr double rounding = 1e-6;  // of single precision
    for (Vector3d& normal : normals) {
        const RyGeVector3d v = ToRyGeVector3d(normal);
        const double length = v.length();
        if (!std::isfinite(length)) {
            normal = {};
        } else if (std::abs(length - 1.0) > rounding) {
            normal = ToVector3d(v.normalized());
        }
    }
    const auto isMissing = [](const Vector3d& normal) { return ToRyGeVector3d(normal) == RyGeVector3d(); };
    if (std::ranges::all_of(normals, isMissing)) normals.clear();
    return normals;
}

}  // namespace

PCDataDefault::PCDataDefault(std::vector<Point3d> points) : points_(std::move(points))
{
    setK(defaultK);
}

PCDataDefault::PCDataDefault(const std::vector<PCPoint>& records) : PCDataDefault(Positions(records))
{
    records_ = records;
}

PCDataDefault::PCDataDefault(std::vector<Point3d> points, const KnownPointData& known)
    : PCDataDefault(std::move(points))
{
    if (known.normals != nullptr && known.normals->size() == size()) normals_ = UnitNormals(*known.normals);
    if (known.values != nullptr || known.intensities != nullptr || known.classes != nullptr ||
        known.words != nullptr)
    {
        records_ = MakeRecords(points_, known);
    }
    if (known.index != nullptr) {
        // The host hands its index over as constant, although another K changes it.
        index_ = std::make_unique<HostIndex>(const_cast<KNNBase&>(*known.index), size());
        indexBuilt_ = true;
    }
}

PCDataDefault::~PCDataDefault() = default;

ErrorCode PCDataDefault::prepare(Progress& progress, bool orient, std::size_t k, bool plainPlaneFit)
{
    const ProgressTicker completion(progress, 1);
    const ErrorCode result = prepareBase(progress, k);
    if (result != ErrorCode::Success || !needsNormals(orient)) return result;
    Progress normalProgress;
    progress.createSubProgress(0.5, normalProgress);
    hasChosenNormals_ = true;
    return estimateNormals(normalProgress, orient, plainPlaneFit, k_);
}

ErrorCode PCDataDefault::prepare(Progress& progress, bool orient)
{
    const ProgressTicker completion(progress, 1);
    const ErrorCode result = prepareBase(progress, defaultK);
    if (result != ErrorCode::Success || !needsNormals(orient)) return result;
    Progress normalProgress;
    progress.createSubProgress(0.5, normalProgress);
    return estimateNormals(normalProgress, orient, true, neighboursForNormals());
}

/// As many as the data answers, or more where noise asks for them.
std::size_t PCDataDefault::neighboursForNormals()
{
    const SurfaceNoise noise = surfaceNoise();
    return noise.deviation > 0.0 ? noise.neighbours : k_;
}

/// Finds bounds and neighbour index.
ErrorCode PCDataDefault::prepareBase(Progress& progress, std::size_t k)
{
    if (k == 0) return ErrorCode::InvalidInput;
    if (size() < 2 || !computeBounds()) return ErrorCode::Failed;
    setK(k);
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    progress.setProgress(0.2);
    if (indexBuilt_) return ErrorCode::Success;
    Progress indexProgress;
    progress.createSubProgress(0.3, indexProgress);
    return buildKnnIndex(indexProgress);
}

SurfaceNoise PCDataDefault::surfaceNoise()
{
    // The index of a host may answer any number of neighbours slowly, or not at all.
    if (!hasIndex() || ownIndex() == nullptr) return {};
    return EstimateSurfaceNoise(size(), [&](std::size_t i, std::size_t count, auto& nearest) {
        findNearest(ToRyGePoint3d(points_[i]), count, nearest);
    });
}

PCPoint& PCDataDefault::getPCPoint(std::size_t i)
{
    if (records_.empty()) records_ = MakeRecords(points_, {});
    return records_.at(i);
}

std::vector<Vector3d>& PCDataDefault::getNormals()
{
    if (!hasNormals()) {
        buildKnnIndex(DummyProgress::instance());
        estimateNormals(DummyProgress::instance(), false, true, neighboursForNormals());
    }
    return normals_;
}

bool PCDataDefault::buildIndex(std::size_t k)
{
    if (indexBuilt_ && k == k_ && size() > 1) return true;
    indexBuilt_ = false;
    if (k == 0 || size() < 2) return false;
    setK(k);
    return buildKnnIndex(DummyProgress::instance()) == ErrorCode::Success;
}

bool PCDataDefault::getKNN(const Point3d& q, std::vector<std::size_t>& out, bool includeSelf)
{
    return hasIndex() && index_->ProduceKNN(ToRyGePoint3d(q), out, includeSelf);
}

bool PCDataDefault::getKNNOfIndex(std::size_t i, std::vector<std::size_t>& out)
{
    if (!getNearestOfIndex(i, out)) return false;
    if (!onNextLines_.empty()) AddNextLines(onNextLines_[i], out);
    return true;
}

bool PCDataDefault::getNearestOfIndex(std::size_t i, std::vector<std::size_t>& out)
{
    return hasIndex() && index_->ProduceKNN(i, out, false);
}

bool PCDataDefault::getRadiusNeighbours(std::size_t i, double radius, std::vector<std::size_t>& out)
{
    return hasIndex() && index_->ProduceFRKNN(i, radius, out, false);
}

std::size_t PCDataDefault::getNearestPointIndex(const Point3d& q)
{
    const RyGePoint3d query = ToRyGePoint3d(q);
    const auto coincides = [&](std::size_t i) { return ToRyGePoint3d(points_[i]) == query; };
    std::vector<std::size_t> nearest;
    getKNN(q, nearest, true);
    const auto found = std::ranges::find_if_not(nearest, coincides);
    if (found != nearest.end()) return *found;

    Neighbour best{std::numeric_limits<double>::infinity(), ~std::size_t{0}};
    if (nearest.empty()) return best.index;
    // More points lie on the query than the index answers neighbours, as where scans were merged.
    for (std::size_t i = 0; i < size(); ++i) {
        if (!coincides(i)) best = std::min(best, {(ToRyGePoint3d(points_[i]) - query).lengthSquared(), i});
    }
    return best.index;
}

void PCDataDefault::findNearest(const RyGePoint3d& q, std::size_t count, std::vector<RyGePoint3d>& found)
{
    found.clear();
    if (!hasIndex()) return;
    if (const KNNProducer* index = ownIndex()) {
        std::vector<Neighbour> neighbours;
        index->findNearest(q, count, neighbours);
        for (const Neighbour& neighbour : neighbours)
            found.push_back(ToRyGePoint3d(points_[neighbour.index]));
    } else {
        std::vector<std::size_t> neighbours;
        index_->QueryNeighbours(q, neighbours, count);
        found.push_back(q);
        for (const std::size_t neighbour : neighbours)
            found.push_back(ToRyGePoint3d(points_[neighbour]));
    }
}

/// What curvatures go by.
double PCDataDefault::surfaceSpacing()
{
    return getDensity(100, 6);
}

bool PCDataDefault::computeCurvatures()
{
    if (points_.empty() || !hasIndex()) return false;
    ScannedSurface surface(points_, surfaceSpacing());
    const std::vector<Curvatures> found = surface.curvatures(DummyProgress::instance());
    curvatures_.clear();
    curvatures_.reserve(size());
    for (const std::uint32_t place : surface.placeOfPoint())
        curvatures_.push_back(found[place]);
    return true;
}

/// The curvatures of a point as seen from the side of its normal. Until the normals are oriented, any side
/// will do.
Curvatures PCDataDefault::curvaturesAt(std::size_t i) const
{
    if (i >= curvatures_.size()) return {-1.0, -1.0, {}};
    const Curvatures& own = curvatures_[i];
    if (!normalsOriented_) return own;
    const auto& [x, y, z] = own.normal;
    const bool isOtherSide = ToRyGeVector3d(normals_[i]).dotProduct({x, y, z}) < 0.0;
    return isOtherSide ? Curvatures{-own.min, -own.max, {-x, -y, -z}} : own;
}

double PCDataDefault::getDensity(std::size_t samples, std::size_t k)
{
    return SampledSpacing(
        size(), samples, k, [&](std::size_t i) { return ToRyGePoint3d(points_[i]); },
        [&](const RyGePoint3d& p, std::size_t count, auto& nearest) { findNearest(p, count, nearest); });
}

/// False, without bounds, when a coordinate is not finite, and when all points lie so close together that
/// products of their distances vanish.
bool PCDataDefault::computeBounds()
{
    constexpr double smallestExtent = 1e-50;
    if (!std::all_of(points_.begin(), points_.end(), IsFinite)) return false;
    DataBounds bounds = DataBounds::Empty();
    for (const Point3d& p : points_)
        bounds.enclose(p);
    if (bounds.maxExtent() > 0.0 && bounds.maxExtent() < smallestExtent) return false;
    bounds_ = bounds;
    const Vector3d sides = bounds_.sides();
    bounds_.setScale(std::min({sides.x, sides.y, sides.z}), size());
    hasBounds_ = true;
    return true;
}

/// At least one neighbour, and no more than there are other points.
void PCDataDefault::setK(std::size_t k)
{
    k = std::clamp<std::size_t>(k, 1, std::max<std::size_t>(size(), 2) - 1);
    if (k != k_ && ownIndex() != nullptr) ownIndex()->SetK(k);
    k_ = k;
}

ErrorCode PCDataDefault::buildKnnIndex(Progress& progress)
{
    const ProgressTicker completion(progress, 1);
    if (indexBuilt_) return ErrorCode::Success;
    // A host's index that can't answer as many neighbours gives way to one that can.
    const bool isRefused = hasHostIndex() && !index_->SetK(k_);
    if (index_ == nullptr || isRefused) index_ = std::make_unique<KNNProducer>(&points_);
    indexBuilt_ = index_->SetK(k_);
    return indexBuilt_ ? ErrorCode::Success : ErrorCode::Failed;
}

/// Builds the index when there is none. False for points that are no numbers.
bool PCDataDefault::hasIndex()
{
    return indexBuilt_ || buildKnnIndex(DummyProgress::instance()) == ErrorCode::Success;
}

/// Null when there is none, or when it is the host's.
KNNProducer* PCDataDefault::ownIndex() const
{
    return dynamic_cast<KNNProducer*>(index_.get());
}

std::vector<std::size_t> PCDataDefault::spatialOrder() const
{
    std::vector<std::size_t> order;
    if (ownIndex() != nullptr) order = ownIndex()->spatialOrder();
    if (order.empty()) {
        order.resize(size());
        std::iota(order.begin(), order.end(), std::size_t{0});
    }
    return order;
}

}  // namespace Norvane::Ko
