#pragma once

#include <utility>
#include <vector>

#include "norvane/geometry/intersection/CurvePairSolver.h"
#include "norvane/geometry/intersection/RyGeCurveSampleData.h"

namespace Norvane::Ko::detail {

/// A curve and its samples, both in the frame of the search.
struct SampledCurve {
    CurveAt at;
    RyGeCurveSampleData& data;

    SampledCurve(const RyGeImpCurve3d& curve, RyGeCurveSampleData& samples) : at{curve, {}}, data(samples)
    {
        at.record.transform = samples.frame().transform;
    }
};

/// A parameter of each curve.
using ParamPairs = std::vector<std::pair<double, double>>;

/// Finds the places at which two curves meet, some of them more than once. The search goes down the trees of
/// the samples: pieces that lie apart are left out, and those that are nearly straight solved.
ParamPairs DescendCurvePair(SampledCurve& a, SampledCurve& b, double tol);

/// The same for a curve with itself. `paramTol` is the length of the shortest pieces, in the parameter.
ParamPairs DescendCurveSelf(SampledCurve& curve, double tol, double paramTol);

/// While one lives, the searches of its thread belong together: after some that had to give up, the others do
/// so earlier. Where two curves can't be told apart, each of their pieces asks the same again.
class SearchSeries {
public:
    SearchSeries();
    ~SearchSeries();
    SearchSeries(const SearchSeries&) = delete;
    SearchSeries& operator=(const SearchSeries&) = delete;

private:
    int givenUp_ = 0;
    int* outer_;
};

}  // namespace Norvane::Ko::detail
