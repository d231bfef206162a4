#include "norvane/geometry/intersection/RyGeCurveSampleData.h"

#include <algorithm>
#include <cmath>

#include "norvane/geometry/curves/CurveSampling.h"

using namespace Norvane::Ko::detail;

namespace {

/// Whether more happens between two neighbouring samples than they tell: the curve turns sharply there or
/// gets farther than its speed at both of them allows. `step` is the way from one to the next in the
/// parameter.
bool HidesATurn(const SampleList& samples, int dimension, int first, int last, double step)
{
    constexpr double mostTurn = 0.5;  // the cosine
    constexpr double mostHaste = 2.0;
    for (int node = first; node != last; node = samples.next(node)) {
        const int next = samples.next(node);
        const std::span<const double> a = samples.node(node), b = samples.node(next);
        double ab = 0.0, aa = 0.0, bb = 0.0, way = 0.0;
        for (int k = 0; k < dimension; ++k) {
            const int slope = dimension + k;
            ab += a[slope] * b[slope];
            aa += a[slope] * a[slope];
            bb += b[slope] * b[slope];
            way += (b[k] - a[k]) * (b[k] - a[k]);
        }
        // At the ends, which may be cusps, rounding decides in which of two senses the curve runs.
        if (node == first || next == last) ab = std::abs(ab);
        const double farthest = mostHaste * step;
        if (ab < mostTurn * std::sqrt(aa * bb) || way > farthest * farthest * std::max(aa, bb)) return true;
    }
    return false;
}

/// Whether the curve doesn't leave its place, as the offset of an arc around its centre. The directions at
/// the samples then say nothing of how far it gets.
bool StandsStill(const SampleList& samples, int dimension, int first, int last)
{
    const auto placeOf = [&](std::span<const double> node) {
        return RyGePoint3d{node[0], node[1], dimension > 2 ? node[2] : 0.0};
    };
    const RyGePoint3d place = placeOf(samples.node(first));
    const RyGeTol tol = TolNear(place, place, RyGeDefaultTol);
    bool isStill = true;
    samples.forEachNode(first, last, [&](auto node) { isStill &= placeOf(node).isEqualTo(place, tol); });
    return isStill;
}

}  // namespace

RyGeCurveSampleData::RyGeCurveSampleData(const RyGeImpCurve3d& curve, const RyGeInterval& interval,
                                         const SampleFrame& frame)
    : frame_(frame)
{
    std::vector<double> ends = {interval.lower};
    for (const double end : curve.getStretches()) {
        if (end > ends.back() && end < interval.upper) ends.push_back(end);
    }
    ends.push_back(interval.upper);
    sample(curve, ends, root);
    root.range = interval;
    firstSamples = samples.count();
}

/// Makes `node` the search tree of the stretches between these ends.
void RyGeCurveSampleData::sample(const RyGeImpCurve3d& curve, std::span<const double> ends,
                                 CurveSearchNode& node)
{
    node.range = RyGeInterval(ends.front(), ends.back());
    if (ends.size() > 2) {
        const std::size_t middle = ends.size() / 2;
        node.isRow = true;
        node.firstChild = std::make_unique<CurveSearchNode>();
        sample(curve, ends.first(middle + 1), *node.firstChild);
        node.secondChild = std::make_unique<CurveSearchNode>();
        sample(curve, ends.subspan(middle), *node.secondChild);
        node.first = node.firstChild->first;
        node.middle = node.secondChild->first;
        node.last = node.secondChild->last;
        return;
    }
    RyGeCurveEvalRecord at;
    at.transform = frame_.transform;
    node.first = samples.count();
    SampleCurveToList(curve, at, ends.front(), ends.back(), frame_.dimension, samples, node.first,
                      SampleList::none);
    node.last = samples.tail();
    constexpr int mostRefinements = 5;
    double step = (ends.back() - ends.front()) / (samples.countNodes(node.first, node.last) - 1);
    for (int i = 0; i < mostRefinements; ++i, step *= 0.5) {
        if (!HidesATurn(samples, frame_.dimension, node.first, node.last, step)) break;
        SampleCurveToList(curve, at, ends.front(), ends.back(), frame_.dimension, samples, node.first,
                          node.last);
    }
    node.middle = samples.middleNode(node.first, node.last);
    node.standsStill = StandsStill(samples, frame_.dimension, node.first, node.last);
}

void RyGeCurveSampleData::reframe(const SampleFrame& frame)
{
    const RyGeMatrix3d change = frame.transform.productOf(frame_.transform.inverse());
    DoubleMatrix linear(frame.dimension, frame_.dimension);
    DoubleVector offset(frame.dimension);
    for (int i = 0; i < frame.dimension; ++i) {
        for (int j = 0; j < frame_.dimension; ++j)
            linear(i, j) = change(i, j);
        offset[i] = change(i, 2) * frame_.planeHeight + change(i, 3);
    }
    samples.transformAll(linear, offset);
    root.transformAll(linear, offset);
    frame_ = frame;
}

namespace Norvane::Ko::detail {

namespace {

/// Takes the data over that interval back from the link that holds it; null when there is none.
std::unique_ptr<RyGeCurveSampleData> TakeSampleData(const RyGeImpCurve3d& curve, const RyGeInterval& interval)
{
    constexpr int rule = RelationRule::samplesOfCurve;
    for (RyGeObjectLink* link = FindLink(curve, rule); link != nullptr; link = FindLink(curve, rule, link)) {
        auto& data = static_cast<RyGeCurveSampleData&>(link->other(curve));
        if (link->held.get() != &data || !RyGeIntervalEquals(data.root.range, interval)) continue;
        static_cast<void>(link->held.release());
        return std::unique_ptr<RyGeCurveSampleData>(&data);
    }
    return nullptr;
}

}  // namespace

std::unique_ptr<RyGeCurveSampleData> BuildCurveSampleData(const RyGeImpCurve3d& curve, RyGeInterval interval,
                                                          const SampleFrame& frame)
{
    constexpr double farAway = 1e6;
    if (curve.isKindOf(EntityKind::linearEntity, false)) {
        interval = RyGeInterval(interval.boundedBelow ? interval.lower : -farAway,
                                interval.boundedAbove ? interval.upper : farAway, interval.tolerance);
    }
    if (std::unique_ptr<RyGeCurveSampleData> data = TakeSampleData(curve, interval)) {
        if (data->frame() != frame) data->reframe(frame);
        return data;
    }
    auto data = std::make_unique<RyGeCurveSampleData>(curve, interval, frame);
    if (RyGeJoinedOffsetBusy) LinkObjects(curve, *data, RelationRule::samplesOfCurve);
    return data;
}

}  // namespace Norvane::Ko::detail
