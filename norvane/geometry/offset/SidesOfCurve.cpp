#include "norvane/geometry/offset/SidesOfCurve.h"

#include <algorithm>

#include "norvane/geometry/composite/CurveParts.h"
#include "norvane/geometry/curves/IntersectionRecordList.h"

namespace Norvane::Ko::detail {
namespace {

/// One of the two ways through a place at which a curve crosses itself.
struct Pass {
    double param;
    int crossing;
    bool otherLeadsLeft;  // whether the other way goes on to the left of this one
    int other = 0;        // its index
};

/// In the order of the curve.
std::vector<Pass> PassesOf(const IntersectionRecordList& meetings)
{
    using namespace IntersectionCode;
    std::vector<Pass> passes;
    for (int i = 0; i < meetings.recordCount(); ++i) {
        const IntersectionRecord meeting = meetings.getRecord(i);
        if (meeting.codeThis != crossingPositive && meeting.codeThis != crossingNegative) continue;
        passes.push_back({meeting.paramThis, i, meeting.codeThis == crossingPositive});
        passes.push_back({meeting.paramOther, i, meeting.codeThis == crossingNegative});
    }
    std::ranges::stable_sort(passes, {}, &Pass::param);
    std::vector<int> first(meetings.recordCount(), -1);
    for (int i = 0; i < static_cast<int>(passes.size()); ++i) {
        int& known = first[passes[i].crossing];
        if (known < 0) {
            known = i;
        } else {
            passes[i].other = known;
            passes[known].other = i;
        }
    }
    return passes;
}

class BorderFinder {
public:
    BorderFinder(const RyGeImpCompositeCurve3d& curve, std::vector<Pass> passes, bool onLeft)
        : curve_(curve), passes_(std::move(passes)), onLeft_(onLeft), isUsed_(passes_.size())
    {
    }

    std::vector<std::unique_ptr<RyGeImpCurve3d>> run()
    {
        std::vector<std::unique_ptr<RyGeImpCurve3d>> borders;
        for (int i = 0; i < count(); ++i) {
            if (isUsed_[i]) continue;
            const std::vector<Span> border = borderFrom(i);
            double along = 0.0;
            for (const Span& span : border)
                along += span.isForward ? lengthOf(span.pass) : -lengthOf(span.pass);
            if (along > 0.0) borders.push_back(curveOf(border));
        }
        return borders;
    }

private:
    /// The way from a pass to the next one, or back.
    struct Span {
        int pass;
        bool isForward;
        friend bool operator==(const Span&, const Span&) = default;
    };

    int count() const { return static_cast<int>(passes_.size()); }
    int next(int pass) const { return pass + 1 < count() ? pass + 1 : 0; }
    int previous(int pass) const { return pass > 0 ? pass - 1 : count() - 1; }

    /// The last span leads over the seam.
    double lengthOf(int pass) const
    {
        const double length = passes_[next(pass)].param - passes_[pass].param;
        return pass + 1 < count() ? length : length + RyGeCurveLength(curve_);
    }

    /// Follows the area beside a span, at each crossing round the nearest bend.
    std::vector<Span> borderFrom(int pass)
    {
        const Span first = {pass, true};
        std::vector<Span> border;
        Span span = first;
        do {
            border.push_back(span);
            if (span.isForward) isUsed_[span.pass] = true;
            const Pass& end = passes_[span.isForward ? next(span.pass) : span.pass];
            const bool isForward = (end.otherLeadsLeft == span.isForward) == onLeft_;
            span = {isForward ? end.other : previous(end.other), isForward};
        } while (span != first);
        return border;
    }

    std::unique_ptr<RyGeImpCurve3d> curveOf(const std::vector<Span>& border) const
    {
        auto result = std::make_unique<RyGeImpCompositeCurve3d>();
        if (curve_.is2d()) result->setTypeCode(-EntityKind::compositeCurve2d);
        const RyGeInterval interval = curve_.getInterval();
        for (const auto& [pass, isForward] : border) {
            const double from = passes_[pass].param, to = passes_[next(pass)].param;
            const auto append = [&](double lower, double upper) {
                AppendPart(*result, curve_, isForward ? lower : upper, isForward ? upper : lower);
            };
            if (pass + 1 < count()) {
                append(from, to);
            } else if (isForward) {
                append(from, interval.upper);
                append(interval.lower, to);
            } else {
                append(interval.lower, to);
                append(from, interval.upper);
            }
        }
        return result;
    }

    const RyGeImpCompositeCurve3d& curve_;
    const std::vector<Pass> passes_;
    const bool onLeft_;
    std::vector<bool> isUsed_;  // forwards
};

}  // namespace

std::vector<std::unique_ptr<RyGeImpCurve3d>> BordersOnSideOf(const RyGeImpCurve3d& curve, bool onLeft,
                                                             const RyGeVector3d& normal, const RyGeTol& tol)
{
    // Its parameter is the length of the way, whatever the curve is.
    RyGeImpCompositeCurve3d path;
    if (curve.is2d()) path.setTypeCode(-EntityKind::compositeCurve2d);
    path.appendExpanded(curve);
    IntersectionRecordList meetings;
    path.getIntersectionsWithCurve(path, normal, meetings, tol);
    std::vector<Pass> passes = PassesOf(meetings);
    if (passes.empty()) return {};
    return BorderFinder(path, std::move(passes), onLeft).run();
}

}  // namespace Norvane::Ko::detail
