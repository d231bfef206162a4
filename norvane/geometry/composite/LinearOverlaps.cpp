/*
 * Finds stretches on which straight components of two curves coincide, from nothing but the
 * records of where they meet. OverlapSearch first sorts the records by pairs of components; run
 * then takes each record as a possible start, findStretches looks for the end that fits,
 * isContradicted rejects what other records disprove, and append stores the overlap and rewrites
 * the codes at both ends. Records are addressed by their position in the list, which curves_,
 * recordsOn_ and isInside_ share, so inner records are just marked during the search and removed
 * at its end.
 */
#include "norvane/geometry/composite/LinearOverlaps.h"

#include <algorithm>
#include <array>
#include <map>
#include <utility>

namespace Norvane::Ko::detail {
namespace {

using Curve = const RyGeImpCurve3d*;

int CodeOfStretchStart(int code)
{
    using namespace IntersectionCode;
    switch (code) {
        case crossingPositive:
        case contactOnLeft:
            return stretchBeginsPositive;
        case crossingNegative:
        case contactOnRight:
            return stretchBeginsNegative;
        // A record that already ends one stretch and now starts another becomes the plain
        // stretchEnd, which names no side.
        case stretchEndsNegative:
        case stretchEndsPositive:
            return stretchEnd;
        default:
            return code;
    }
}

// The mirror image of CodeOfStretchStart: crossings keep their sign, but contacts swap it, so
// contactOnLeft begins a stretch as positive and ends one as negative.
int CodeOfStretchEnd(int code)
{
    using namespace IntersectionCode;
    switch (code) {
        case crossingPositive:
        case contactOnRight:
            return stretchEndsPositive;
        case crossingNegative:
        case contactOnLeft:
            return stretchEndsNegative;
        case stretchBeginsPositive:
        case stretchBeginsNegative:
            return stretchEnd;
        default:
            return code;
    }
}

/// A record as seen from one of its curves: what is on this curve, and on the other one.
struct View {
    double param, paramOther;
    Curve before, behind, beforeOther, behindOther;

    bool isAtJoint() const { return before != behind || beforeOther != behindOther; }
    /// Whether the record can lie on a stretch that two components share.
    bool isOn(Curve line, Curve other, bool sameDirection) const
    {
        // A line that ends at the record needs a partner that ends there too if both run the same
        // way, but one that begins there if they run against each other. The second half is the
        // same for a line that begins at the record.
        return (before == line && (sameDirection ? beforeOther : behindOther) == other) ||
               (behind == line && (sameDirection ? behindOther : beforeOther) == other);
    }
};

struct Stretch {
    Curve line, other;
    bool sameDirection;
    RyGeInterval onLine, onOther;
    RyGePoint3d start, end;
};

class OverlapSearch {
public:
    OverlapSearch(IntersectionRecordList& list, const std::vector<CurvesAtRecord>& curves, const RyGeTol& tol)
        : list_(list), curves_(curves), tol_(tol), isInside_(curves.size(), false)
    {
        for (int i = 0; i < static_cast<int>(curves.size()); ++i) {
            const CurvesAtRecord& at = curves[i];
            for (const Curve a : {at.beforeThis, at.behindThis}) {
                for (const Curve b : {at.beforeOther, at.behindOther}) {
                    std::vector<int>& records = recordsOn_[std::minmax(a, b)];
                    // Away from a joint all four pairs are the same, so without this test the
                    // record would be listed four times. Looking at the last entry is enough,
                    // because i only grows.
                    if (records.empty() || records.back() != i) records.push_back(i);
                }
            }
        }
    }

    void run()
    {
        for (int i = 0; i < static_cast<int>(curves_.size()); ++i) {
            const Curve line = curves_[i].behindThis;
            // The code is read from the list again each time, so a start that append has set
            // earlier in this loop counts as well.
            if (!line->isKindOf(EntityKind::linearEntity, false) || beginsStretch(i)) continue;
            const View start = viewOf(i, true);
            // Running the same way, the other line also begins at this record; running backwards,
            // it ends here.
            findStretches(i, line, start.behindOther, true);
            findStretches(i, line, start.beforeOther, false);
        }
        // Going from the back keeps the positions of the records still to be visited unchanged.
        for (int i = static_cast<int>(curves_.size()) - 1; i >= 0; --i) {
            if (isInside_[i]) list_.removeAt(i);
        }
    }

private:
    View viewOf(int i, bool fromThis) const
    {
        const IntersectionRecord record = list_.getRecord(i);
        const CurvesAtRecord& at = curves_[i];
        if (fromThis)
            return {record.paramThis, record.paramOther, at.beforeThis,
                    at.behindThis,    at.beforeOther,    at.behindOther};
        return {record.paramOther, record.paramThis, at.beforeOther,
                at.behindOther,    at.beforeThis,    at.behindThis};
    }

    bool beginsStretch(int i) const
    {
        using namespace IntersectionCode;
        const int code = list_.getRecord(i).codeThis;
        // CodeOfStretchStart gives stretchEnd to a record between two stretches, so that code also
        // stands for a beginning.
        return code == stretchBeginsPositive || code == stretchBeginsNegative || code == stretchEnd;
    }

    /// The stretches of a line that begin at record `i` and lie on a component of the other curve.
    void findStretches(int i, Curve line, Curve other, bool sameDirection)
    {
        if (!other->isKindOf(EntityKind::linearEntity, false)) return;
        for (const int j : recordsOn_[std::minmax(line, other)]) {
            const IntersectionRecord start = list_.getRecord(i), end = list_.getRecord(j);
            // The pairs ignore which curve a component belongs to, so the line may arrive at
            // record j on either side. The test below drops a record where it arrives on neither.
            const bool onThis = curves_[j].beforeThis == line;
            const View view = viewOf(j, onThis);
            if (j == i || view.before != line || end.point.isEqualTo(start.point) ||
                (sameDirection ? view.beforeOther : view.behindOther) != other)
                continue;
            // The parameters on the other curve are put in rising order: running backwards from 8
            // to 5 gives the range 5 to 8. A pair that still falls does not fit the assumed
            // direction and is skipped.
            const auto [low, high] = sameDirection ? std::pair(start.paramOther, view.paramOther)
                                                   : std::pair(view.paramOther, start.paramOther);
            if (!(start.paramThis <= view.param && low <= high)) continue;
            const Stretch stretch = {line,        other,       sameDirection, {start.paramThis, view.param},
                                     {low, high}, start.point, end.point};
            if (isContradicted(stretch)) continue;
            append(stretch, i, j, onThis);
        }
    }

    /// Whether the two lines also meet elsewhere, and so don't lie on each other.
    bool isContradicted(const Stretch& stretch) const
    {
        // This leaves the longest stretch: with records at 2, 5 and 7 on the line, the one from 2
        // to 5 is contradicted by the record at 7, while the one from 2 to 7 holds and has 5
        // inside.
        return std::ranges::any_of(recordsOn_.at(std::minmax(stretch.line, stretch.other)), [&](int k) {
            const RyGePoint3d& point = list_.getRecord(k).point;
            if (point.isEqualTo(stretch.start, tol_) || point.isEqualTo(stretch.end, tol_)) return false;
            return std::ranges::any_of(std::array{true, false}, [&](bool fromThis) {
                const View view = viewOf(k, fromThis);
                return view.isOn(stretch.line, stretch.other, stretch.sameDirection) &&
                       !Contains(stretch.onLine, view.param);
            });
        });
    }

    static bool Contains(const RyGeInterval& interval, double param)
    {
        return param >= interval.lower - interval.tolerance && param <= interval.upper + interval.tolerance;
    }

    void append(const Stretch& stretch, int i, int j, bool endIsOnThis)
    {
        list_.appendOverlap(
            {stretch.onLine, stretch.onOther, stretch.start, stretch.end, stretch.sameDirection});

        // These are copies, so the new codes count only once setRecord has written them back
        // below.
        IntersectionRecord start = list_.getRecord(i), end = list_.getRecord(j);
        int& codeOnLine = endIsOnThis ? end.codeThis : end.codeOther;
        int& codeOnOther = endIsOnThis ? end.codeOther : end.codeThis;
        start.codeThis = CodeOfStretchStart(start.codeThis);
        codeOnLine = CodeOfStretchEnd(codeOnLine);
        if (stretch.sameDirection) {
            start.codeOther = CodeOfStretchStart(start.codeOther);
            codeOnOther = CodeOfStretchEnd(codeOnOther);
        } else {
            // Against the direction of the line, the other curve leaves the stretch where the line
            // enters it, so start and end swap their codes there.
            start.codeOther = CodeOfStretchEnd(start.codeOther);
            codeOnOther = CodeOfStretchStart(codeOnOther);
        }
        start.tolerance = end.tolerance = tol_.pointTol;
        list_.setRecord(i, start);
        list_.setRecord(j, end);

        for (const int k : recordsOn_.at(std::minmax(stretch.line, stretch.other))) {
            const RyGePoint3d& point = list_.getRecord(k).point;
            if (point.isEqualTo(stretch.start) || point.isEqualTo(stretch.end)) continue;
            for (const bool fromThis : {true, false}) {
                const View view = viewOf(k, fromThis);
                // A record at a joint stays even within the stretch, since it also concerns a
                // neighbouring component.
                if (!view.isAtJoint() && view.before == stretch.line && view.beforeOther == stretch.other &&
                    Contains(stretch.onLine, view.param) && Contains(stretch.onOther, view.paramOther))
                    isInside_[k] = true;
            }
        }
    }

    IntersectionRecordList& list_;
    const std::vector<CurvesAtRecord>& curves_;
    const RyGeTol& tol_;
    /// The records of each pair of components, in either order.
    std::map<std::pair<Curve, Curve>, std::vector<int>> recordsOn_;
    std::vector<char> isInside_;
};

}  // namespace

void ReconstructLinearOverlaps(IntersectionRecordList& list, const std::vector<CurvesAtRecord>& curves,
                               const RyGeTol& tol)
{
    OverlapSearch(list, curves, tol).run();
}

}  // namespace Norvane::Ko::detail
