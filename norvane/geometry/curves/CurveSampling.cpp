/*
 * Fills a list with points and directions of a curve, first as a coarse run and then, call by
 * call, with samples midway between those already there.
 */
#include "norvane/geometry/curves/CurveSampling.h"

#include <algorithm>

namespace Norvane::Ko::detail {

void SampleCurveToList(const RyGeImpCurve3d& curve, RyGeCurveEvalRecord& at, double lower, double upper,
                       int dimension, SampleList& list, int first, int last)
{
    const auto insertSample = [&](double param) {
        at.moveTo(param);
        curve.evaluate(2, at);
        // Where the curve stands still, the second derivative tells where it goes.
        RyGeVector3d direction = {1.0, 0.0, 0.0};
        // The first derivative comes last and so wins when it is long enough; if both are too
        // short, the x axis stays.
        for (const int order : {1, 0}) {
            if (at.derivatives[order].length() >= RyGeDefaultTol.vectorTol) direction = at.derivatives[order];
        }
        double sample[6];
        // The buffer has room for a `dimension` of at most 3.
        std::copy_n(&at.point.x, dimension, sample);
        std::copy_n(&direction.x, dimension, sample + dimension);
        list.insertAfterCurrent({sample, 2 * static_cast<std::size_t>(dimension)});
    };

    if (list.count() == 0 || last == SampleList::none) {
        constexpr int steps = 8;
        list.setCurrent(list.tail());
        for (int i = 0; i <= steps; ++i)
            insertSample(lower + i * ((upper - lower) / steps));
        return;
    }
    const int steps = list.countNodes(first, last) - 1;
    const double step = (upper - lower) / steps;
    int node = first;
    for (int i = 0; i < steps; ++i) {
        list.setCurrent(node);
        // The next node is read before the insertion, so new samples are stepped over. Nine nodes
        // from 0 to 8 gain 0.5, 1.5 and so on up to 7.5.
        node = list.next(node);
        insertSample(lower + (i + 0.5) * step);
    }
}

}  // namespace Norvane::Ko::detail
