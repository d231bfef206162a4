/*
 * Finds points that stand apart from their neighbours, in two ways. The first compares the density
 * around each point with that around its neighbours, in three passes that each need the complete
 * result of the one before. The second lets every neighbourhood vote for those of its members that
 * lie at a usual distance. Both walk the points in spatial order through one shared neighbourhood
 * object, and report indices without removing anything.
 */
#include "norvane/core/operations/OutlierRemover.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "norvane/api/PointDataOperations.h"
#include "norvane/core/data/NeighbourCountScope.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/StandardDeviation.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// The neighbourhoods of all points, `k` neighbours each.
class Neighbourhoods {
public:
    // `order_` stays empty when the neighbour count can't be set, so callers must check `areReady`
    // before they use the neighbourhoods.
    Neighbourhoods(PCDataDefault& data, std::size_t k) : data_(data), count_(data, k)
    {
        if (count_.isSet()) order_ = data.spatialOrder();
    }

    bool areReady() const { return count_.isSet(); }
    /// All points, in the order in which their neighbours are found fastest.
    const std::vector<std::size_t>& order() const { return order_; }

    /// The neighbours of point `i`, until the next call.
    const std::vector<std::size_t>& of(std::size_t i)
    {
        data_.getNearestOfIndex(i, list_);
        return list_;
    }
    double distance(std::size_t i, std::size_t j) const
    {
        const std::vector<Point3d>& points = data_.getPoints();
        return ToRyGePoint3d(points[i]).distanceTo(ToRyGePoint3d(points[j]));
    }

private:
    PCDataDefault& data_;
    NeighbourCountScope count_;
    std::vector<std::size_t> order_;
    // Refilled by each call of `of`. A function that asked for another neighbourhood while walking
    // through one would overwrite the list under its feet.
    std::vector<std::size_t> list_;
};

/// `valueOf`(i, neighbours) of every point i, computed within the next `weight` of the progress; nothing when
/// cancelled.
template <class ValueOf>
std::vector<double> ForEachPoint(Neighbourhoods& neighbourhoods, Progress& progress, double weight,
                                 ValueOf valueOf)
{
    Progress part(progress, weight);
    std::vector<double> values(neighbourhoods.order().size());
    ProgressTicker ticker(part, values.size());
    std::size_t done = 0;
    for (const std::size_t i : neighbourhoods.order()) {
        // An empty result is how callers recognise that the user cancelled.
        if (ticker.tick(done++)) return {};
        // Stored by point index and not by position in the visiting order, since later passes look
        // values up by neighbour index.
        values[i] = valueOf(i, neighbourhoods.of(i));
    }
    return values;
}

/// Mean of `term`(j) over all neighbours j.
template <class Term>
double Mean(const std::vector<std::size_t>& neighbours, Term term)
{
    double sum = 0.0;
    for (std::size_t j : neighbours)
        sum += term(j);
    return sum / static_cast<double>(neighbours.size());
}

/// Of two densities, either of which may be infinite.
double Ratio(double a, double b)
{
    // When a point and its neighbours all coincide, the mean distance is 0 and the density
    // infinite. Infinity over infinity would be NaN; equal densities should count as 1.
    return std::isinf(a) && std::isinf(b) ? 1.0 : a / b;
}

}  // namespace

// Computes the local outlier factor of each point. It is about 1 inside an even cloud and grows
// where a point is lonelier than its neighbours: neighbours of density 10 around a point of
// density 2 give 5. Indices above `threshold` are appended to `outliers` in ascending order.
ErrorCode OutlierRemover::RemoveSparseOutlier_Density(PCDataBase* data, std::vector<int>& outliers,
                                                      std::size_t k, double threshold, Progress* progress)
{
    Progress& whole = progress != nullptr ? *progress : DummyProgress::instance();
    const ProgressTicker ticker(whole, 1);
    auto* inMemory = dynamic_cast<PCDataDefault*>(data);
    // No factor compares as larger than NaN, so such a threshold would pass for a cloud without
    // outliers.
    if (inMemory == nullptr || std::isnan(threshold)) return ErrorCode::Failed;
    Progress indexing(whole, 0.2);
    Neighbourhoods neighbourhoods(*inMemory, k);
    if (!neighbourhoods.areReady()) return ErrorCode::Failed;

    // Each pass asks for the neighbours anew: all lists together would take many times the cloud's memory.
    using List = std::vector<std::size_t>;
    // The distance from each point to the farthest of its neighbours.
    const auto extents = ForEachPoint(neighbourhoods, whole, 0.3, [&](std::size_t i, const List& neighbours) {
        double farthest = 0.0;
        for (std::size_t j : neighbours)
            farthest = std::max(farthest, neighbourhoods.distance(i, j));
        return farthest;
    });
    if (extents.empty()) return ErrorCode::Cancelled;
    const auto densities =
        ForEachPoint(neighbourhoods, whole, 0.3, [&](std::size_t i, const List& neighbours) {
            return 1.0 / Mean(neighbours, [&](std::size_t j) {
                       // A neighbour counts as no nearer than its own farthest neighbour: at
                       // distance 0.2 with an extent of 0.5 it counts as 0.5. This evens out
                       // chance differences among points that lie close together.
                       return std::max(neighbourhoods.distance(i, j), extents[j]);
                   });
        });
    if (densities.empty()) return ErrorCode::Cancelled;
    const auto factors = ForEachPoint(neighbourhoods, whole, 0.2, [&](std::size_t i, const List& neighbours) {
        return Mean(neighbours, [&](std::size_t j) { return Ratio(densities[j], densities[i]); });
    });
    if (factors.empty()) return ErrorCode::Cancelled;

    for (std::size_t i = 0; i < factors.size(); ++i) {
        if (factors[i] > threshold) outliers.push_back(static_cast<int>(i));
    }
    return ErrorCode::Success;
}

// A point is kept if at least one neighbourhood that contains it finds its distance within
// `stdFactor` standard deviations of the mean there. A point in nobody's list gets no vote and
// becomes an outlier.
ErrorCode OutlierRemover::RemoveSparseOutlier(PCDataBase* data, std::vector<int>& outliers, std::size_t k,
                                              double stdFactor, Progress* progress)
{
    Progress& whole = progress != nullptr ? *progress : DummyProgress::instance();
    const ProgressTicker ticker(whole, 1);
    auto* inMemory = dynamic_cast<PCDataDefault*>(data);
    if (inMemory == nullptr || std::isnan(stdFactor)) return ErrorCode::Failed;
    Progress indexing, search;
    whole.createSubProgress(0.2, indexing);
    Neighbourhoods neighbourhoods(*inMemory, k);
    if (!neighbourhoods.areReady()) return ErrorCode::Failed;

    std::vector<bool> typical(neighbourhoods.order().size());
    std::vector<double> distances;
    whole.createSubProgress(0.7, search);
    ProgressTicker searchTicker(search, typical.size());
    std::size_t done = 0;
    for (const std::size_t i : neighbourhoods.order()) {
        searchTicker.tick(done++);
        const std::vector<std::size_t>& neighbours = neighbourhoods.of(i);
        distances.clear();
        for (std::size_t j : neighbours)
            distances.push_back(neighbourhoods.distance(i, j));
        const double mean = std::accumulate(distances.begin(), distances.end(), 0.0) / distances.size();
        const double margin = StandardDeviation(distances) * stdFactor;
        for (std::size_t n = 0; n < neighbours.size(); ++n) {
            // Distances 1, 1, 1 and 5 have the mean 2 and a deviation of about 1.73. With a factor
            // of 1 the range is 0.27 to 3.73, so the fourth neighbour gets no vote here, though
            // another neighbourhood may still give it one. `distances` runs parallel to
            // `neighbours`, hence the common index.
            if (mean - margin <= distances[n] && distances[n] <= mean + margin) typical[neighbours[n]] = true;
        }
    }
    for (std::size_t i = 0; i < typical.size(); ++i) {
        if (!typical[i]) outliers.push_back(static_cast<int>(i));
    }
    return ErrorCode::Success;
}

ErrorCode RemovePCSparseOutliers(PCDataHandle& handle, OutlierRemovalOption option,
                                 OutlierRemovalResult& result, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Remove sparse outliers");
    std::vector<int> outliers;
    const ErrorCode code = OutlierRemover().RemoveSparseOutlier_Density(GetPCData(handle), outliers, option.k,
                                                                        option.threshold, &frame.progress());
    // Replaces earlier indices even after a failure or a cancellation, when the list is empty. A
    // handle without usable data ends in `Failed` through the null pointer.
    result.outlierIndices = std::move(outliers);
    return code;
}

}  // namespace Norvane::Ko
