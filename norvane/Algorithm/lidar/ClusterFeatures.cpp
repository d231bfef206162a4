#include "norvane/Algorithm/lidar/ClusterFeatures.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <tuple>

#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/data/PointAccess.h"
#include "norvane/core/data/PointRecords.h"
#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

namespace {

constexpr float featureScale = 255.0F;

/// Records come from the host, who may have put anything there.
float NumberOrZero(float value)
{
    return std::isfinite(value) ? value : 0.0F;
}

struct Range {
    float low = 1e10F, high = -1e10F;

    void enclose(float value)
    {
        low = std::min(low, value);
        high = std::max(high, value);
    }

    /// Where a value lies between the ends, from 0 to 255. A range of mere rounding errors tells nothing.
    float scaled(float value) const
    {
        constexpr float shortest = 1e-3F;
        return high - low > shortest ? (value - low) * featureScale / (high - low) : 0.0F;
    }
};

/// The heights from the lowest one up to the first ten metres that hardly any sample lies in.
Range UsualHeights(const std::vector<float>& heights)
{
    constexpr int binCount = 100, fewSamples = 10;
    constexpr float binHeight = 10.0F;
    std::array<int, binCount> bins{};
    for (const float height : heights)
        ++bins[static_cast<int>(std::clamp(height / binHeight, 0.0F, binCount - 1.0F))];
    const auto gap = std::ranges::find_if(bins, [](int count) { return count < fewSamples; });
    const float cut = binHeight * static_cast<float>(gap == bins.end() ? -1 : gap - bins.begin());

    Range usual;
    for (const float height : heights) {
        if (height < cut) usual.enclose(height);
    }
    return usual;
}

/// Finds the points above and below others.
class Columns {
public:
    explicit Columns(PCDataBase& data)
        : index_(PlanOf(data)), spacing_(MeanSpacing(data, SpacingBy::five)), radius_(2.1 * spacing_)
    {
    }

    const std::vector<std::size_t>& around(std::size_t point)
    {
        found_.clear();
        index_.ProduceFRKNN(point, radius_, found_, false);
        if (found_.size() > 100) ++overfullCount_;
        return found_;
    }

    /// Dense scans are looked at in thinner columns.
    void narrowWhenOverfull()
    {
        if (overfullCount_ <= 10 || radius_ <= 0.5 * spacing_) return;
        radius_ -= 0.25 * spacing_;
        overfullCount_ = 0;
    }

private:
    static KNNProducer PlanOf(PCDataBase& data)
    {
        const PointAccess points(data);
        std::vector<RyGePoint3d> plan;
        plan.reserve(points.size());
        for (std::size_t i = 0; i < points.size(); ++i)
            plan.push_back({points[i].x, points[i].y, 0.0});
        return KNNProducer(&plan);
    }

    KNNProducer index_;
    double spacing_, radius_;
    int overfullCount_ = 0;
    std::vector<std::size_t> found_;
};

/// Turns normals to the side of one of them and moves those within 45 degrees of it to the front. Answers how
/// many these are. No two of them are more than 90 degrees apart.
std::size_t GatherAlike(std::span<RyGeVector3d> normals)
{
    // Unknown normals are zero. They go with any other, but give no direction.
    std::swap(normals.front(), *std::ranges::max_element(normals, {}, &RyGeVector3d::lengthSquared));
    const RyGeVector3d axis = normals.front();
    const double halfOfSquare = 0.5 * axis.lengthSquared();
    const auto isAlike = [&](RyGeVector3d& normal) {
        const double product = axis.dotProduct(normal);
        if (product < 0.0) normal = -normal;
        return product * product >= halfOfSquare * normal.lengthSquared();
    };
    const auto others = std::partition(normals.begin() + 1, normals.end(), isAlike);
    return static_cast<std::size_t>(others - normals.begin());
}

/// Sum of the dot products of all pairs, without going through the pairs: columns in a wall hold thousands of
/// points.
double SumOfProducts(std::span<const RyGeVector3d> normals)
{
    RyGeVector3d sum;
    double squares = 0.0;
    for (const RyGeVector3d& normal : normals) {
        sum += normal;
        squares += normal.lengthSquared();
    }
    return 0.5 * (sum.lengthSquared() - squares);
}

/// What the columns around the samples tell, one entry a sample.
struct ColumnValues {
    std::vector<float> heightRanges, consistencies;
};

ErrorCode MeasureColumns(PCDataBase& data, const std::vector<int>& indices, ColumnValues& values,
                         Progress& progress)
{
    // Thousands of points in one place, where scanners put what they missed, would each find all the others.
    // They share what the first one finds: its sample by the place.
    constexpr std::size_t crowded = 1000;
    std::map<std::tuple<double, double, double>, std::size_t> crowds;
    const std::span<const PCPoint> records = RecordsOf(data);
    const PointAccess points(data);
    Columns columns(data);
    std::vector<RyGeVector3d> normals;
    ProgressTicker ticker(progress, indices.size());
    for (std::size_t sample = 0; sample < indices.size(); ++sample) {
        if (ticker.tick(sample)) return ErrorCode::Cancelled;
        const std::size_t point = indices[sample];
        const RyGePoint3d position = points[point];
        const std::tuple place(position.x, position.y, position.z);
        if (const auto crowd = crowds.find(place); crowd != crowds.end()) {
            values.heightRanges.push_back(values.heightRanges[crowd->second]);
            values.consistencies.push_back(values.consistencies[crowd->second]);
            continue;
        }
        double lowest = NumberOrZero(records[point].heightAboveGround), highest = lowest;
        normals.clear();
        for (const std::size_t i : columns.around(point)) {
            const double height = NumberOrZero(records[i].heightAboveGround);
            lowest = std::min(lowest, height);
            highest = std::max(highest, height);
            normals.push_back(ToRyGeVector3d(data.normalAt(i)));
        }
        if (normals.size() > crowded) crowds.emplace(place, sample);
        columns.narrowWhenOverfull();
        values.heightRanges.push_back(static_cast<float>(highest - lowest));
        values.consistencies.push_back(static_cast<float>(featureScale * ComputeNormalConsistency(normals)));
    }
    return ErrorCode::Success;
}

}  // namespace

double ComputeNormalConsistency(std::span<RyGeVector3d> normals)
{
    const auto n = static_cast<double>(normals.size());
    if (n < 4) return 0.0;
    double sum = 0.0;
    while (!normals.empty()) {
        const std::size_t alike = GatherAlike(normals);
        const std::span<const RyGeVector3d> group = normals.first(alike), others = normals.subspan(alike);
        sum += SumOfProducts(group);
        for (const RyGeVector3d& a : group) {
            for (const RyGeVector3d& b : others)
                sum += std::abs(a.dotProduct(b));
        }
        normals = normals.subspan(alike);
    }
    return sum / (0.5 * n * (n - 1.0));
}

ErrorCode ComputeClusterFeatures(PCDataBase& data, const std::vector<int>& indices, ClusterFeatures& features,
                                 Progress& progress)
{
    ColumnValues columns;
    const ErrorCode code = MeasureColumns(data, indices, columns, progress);
    if (code != ErrorCode::Success) return code;

    const std::span<const PCPoint> records = RecordsOf(data);
    std::vector<float> heights;
    heights.reserve(indices.size());
    float highestIntensity = -1e8F;
    for (const int i : indices) {
        heights.push_back(NumberOrZero(records[i].heightAboveGround));
        highestIntensity = std::max(highestIntensity, NumberOrZero(records[i].intensity));
    }
    const bool hasIntensity = std::abs(highestIntensity) >= 1e-6F;

    const Range usualHeights = UsualHeights(heights);
    Range heightRanges, consistencies;
    for (std::size_t sample = 0; sample < indices.size(); ++sample) {
        heightRanges.enclose(columns.heightRanges[sample]);
        consistencies.enclose(columns.consistencies[sample]);
    }
    // Height ranges share their upper end with the heights.
    heightRanges.high = usualHeights.high;

    const auto upToTop = [](const Range& range, float value) {
        return value > range.high ? featureScale : range.scaled(value);
    };
    features.samples.reserve(indices.size());
    for (std::size_t sample = 0; sample < indices.size(); ++sample) {
        const double intensity = NumberOrZero(records[indices[sample]].intensity);
        features.samples.push_back(
            {upToTop(usualHeights, heights[sample]), upToTop(heightRanges, columns.heightRanges[sample]),
             consistencies.scaled(columns.consistencies[sample]),
             hasIntensity ? static_cast<float>(std::min(intensity, 255.0) * 1.2) : 0.0F, 0.0F});
    }
    for (const ClusterFeature& sample : features.samples) {
        for (std::size_t i = 0; i < sample.size(); ++i) {
            if (sample[i] != 0.0F) features.upperBounds[i] = featureScale;
        }
    }
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
