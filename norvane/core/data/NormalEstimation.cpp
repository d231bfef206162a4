#include "norvane/core/data/NormalEstimation.h"

#include <algorithm>
#include <optional>
#include <span>
#include <utility>

#include "norvane/core/data/NeighbourCountScope.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/neighbours/PointTree.h"
#include "norvane/core/neighbours/ScanLines.h"
#include "norvane/core/orientation/NormalAdjuster.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// The positions of neighbours, for a fit.
void CollectPoints(const std::vector<Point3d>& points, const std::vector<std::size_t>& indices,
                   std::vector<RyGePoint3d>& out)
{
    out.clear();
    for (const std::size_t i : indices)
        out.push_back(ToRyGePoint3d(points[i]));
}

}  // namespace

/// What the orientation of normals works on. It numbers the points in spatial order: neighbours are then
/// close in memory too.
struct PCDataDefault::OrientationInput {
    OrientationInput(const std::vector<std::size_t>& order, std::size_t k)
        : places(order.size()), neighbours(order.size(), k)
    {
        fits.reserve(order.size());
        for (std::size_t place = 0; place < order.size(); ++place)
            places[order[place]] = static_cast<int>(place);
    }

    /// Takes the points in spatial order.
    void add(const PlaneFitRecord& fit, const std::vector<std::size_t>& neighboursOfPoint)
    {
        for (const std::size_t neighbour : neighboursOfPoint)
            neighbours.add(places[neighbour]);
        neighbours.endList();
        fits.push_back(fit);
    }

    std::vector<int> places;
    std::vector<PlaneFitRecord> fits;
    NeighbourLists neighbours;
};

/// The neighbours of a point, nearest first, and the plane through them.
struct PCDataDefault::Neighbourhood {
    std::size_t point;
    std::vector<std::size_t> neighbours;
    PlaneFitRecord fit;
    /// In which all of them lie, if any.
    std::optional<ScanLine> line;
};

/// Fits planes to the neighbours of points, one part of the scan after the other: whether a scanner set its
/// points in lines doesn't show at a single one.
class PCDataDefault::PlaneFitter {
public:
    static constexpr std::size_t partSize = 1000;

    PlaneFitter(PCDataDefault& data, bool plainPlaneFit)
        : data_(data), plainPlaneFit_(plainPlaneFit), neighbourhoods_(partSize)
    {
    }

    /// What was fitted since the last call of `beginPart`.
    std::span<Neighbourhood> part() { return std::span(neighbourhoods_).first(count_); }
    void beginPart() { count_ = 0; }
    void fit(std::size_t i)
    {
        Neighbourhood& own = neighbourhoods_[count_++];
        own.point = i;
        own.neighbours.clear();
        data_.getNearestOfIndex(i, own.neighbours);
        CollectPoints(data_.points_, own.neighbours, around_);
        own.line = LineThrough(ToRyGePoint3d(data_.points_[i]), around_);
        fitPlane(own);
    }

    /// Where the part was taken in lines, fits the planes to the next lines as well, and notes what lies on
    /// these. `onNextLines` holds nothing before the first such part.
    void reachNextLines(std::vector<NeighboursOnNextLines>& onNextLines)
    {
        const std::size_t inLine = std::ranges::count_if(
            part(), [](const Neighbourhood& own) { return own.line && own.line->isNarrow; });
        // The index of a host may search slowly.
        if (!IsTakenInLines(inLine, count_) || data_.ownIndex() == nullptr) return;
        onNextLines.resize(data_.size(), noNeighbours);
        for (Neighbourhood& own : part()) {
            if (own.line) onNextLines[own.point] = reachNextLines(own);
        }
    }

private:
    NeighboursOnNextLines reachNextLines(Neighbourhood& own)
    {
        const PointTree& tree = data_.ownIndex()->tree();
        const std::vector<NextLines::PointBeside>& found = nextLines_.find(
            *own.line,
            [&](double radius, const auto& visit) { tree.forEachWithin(own.line->point, radius, visit); });
        if (found.empty()) return noNeighbours;
        CollectPoints(data_.points_, own.neighbours, around_);
        for (const NextLines::PointBeside& point : found)
            around_.push_back(point.position);
        fitPlane(own);
        return NearestOf(found);
    }

    void fitPlane(Neighbourhood& own) const
    {
        own.fit = {};
        if (plainPlaneFit_) {
            FitPlane(own.fit, around_.data(), around_.size());
        } else {
            FitPlaneRobust(own.fit, ToRyGePoint3d(data_.points_[own.point]), around_);
        }
    }

    PCDataDefault& data_;
    bool plainPlaneFit_;
    std::vector<Neighbourhood> neighbourhoods_;
    std::size_t count_ = 0;
    std::vector<RyGePoint3d> around_;
    NextLines nextLines_;
};

/// Fits a plane to so many neighbours of each point. Normals that exist already stay.
ErrorCode PCDataDefault::estimateNormals(Progress& progress, bool orient, bool plainPlaneFit,
                                         std::size_t neighbourCount)
{
    const ProgressTicker completion(progress, 1);
    const std::vector<std::size_t> order = spatialOrder();
    std::optional<OrientationInput> orientation;
    const std::size_t k = k_;
    if (orient) orientation.emplace(order, k);
    std::vector<Vector3d> normals(size());
    std::vector<double> residuals(size());
    std::vector<NeighboursOnNextLines> onNextLines;
    {
        std::optional<NeighbourCountScope> morePoints;
        if (neighbourCount != k) morePoints.emplace(*this, neighbourCount);
        Progress fitProgress;
        progress.createSubProgress(0.3, fitProgress);
        ProgressTicker ticker(fitProgress, size());
        PlaneFitter planes(*this, plainPlaneFit);
        for (std::size_t done = 0; done < size();) {
            planes.beginPart();
            for (const std::size_t end = std::min(done + planes.partSize, size()); done < end; ++done) {
                if (ticker.tick(done)) return ErrorCode::Cancelled;
                planes.fit(order[done]);
            }
            planes.reachNextLines(onNextLines);
            for (Neighbourhood& own : planes.part()) {
                normals[own.point] = ToVector3d(own.fit.normal);
                residuals[own.point] = own.fit.residual;
                if (!orient) continue;
                own.neighbours.resize(std::min(own.neighbours.size(), k));
                if (!onNextLines.empty()) AddNextLines(onNextLines[own.point], own.neighbours);
                orientation->add(own.fit, own.neighbours);
            }
        }
    }
    if (!hasNormals()) normals_ = std::move(normals);
    residuals_ = std::move(residuals);
    onNextLines_ = std::move(onNextLines);
    return orient ? orientNormals(progress, *orientation) : ErrorCode::Success;
}

ErrorCode PCDataDefault::orientNormals(Progress& progress, OrientationInput& input)
{
    for (std::size_t i = 0; i < size(); ++i)
        input.fits[input.places[i]].normal = ToRyGeVector3d(normals_[i]);
    Progress orientation;
    progress.createSubProgress(0.5, orientation);
    const ErrorCode result = OrientNormals(input.fits, input.neighbours, orientation);
    if (result != ErrorCode::Success) return result;
    for (std::size_t i = 0; i < size(); ++i)
        normals_[i] = ToVector3d(input.fits[input.places[i]].normal);
    normalsOriented_ = true;
    return ErrorCode::Success;
}

namespace detail {

bool EstimateNormalsViaPCData(const std::vector<RyGePoint3d>& points, std::vector<RyGeVector3d>& normals)
{
    constexpr std::size_t fewestPoints = 3, neighbours = 10;
    if (points.size() < fewestPoints) return false;
    PCDataDefault data(ToPoint3dVector(points));
    if (data.prepare(DummyProgress::instance(), false, neighbours, true) != ErrorCode::Success) return false;
    normals = ToRyGeVector3dVector(data.getNormals());
    return true;
}

}  // namespace detail
}  // namespace Norvane::Ko
