#pragma once

#include <memory>
#include <vector>

#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/kernel/BBox.h"

namespace Norvane::Ko::detail {

/// A link of a chain, or what an interval holds of it.
struct ChainPart {
    int link;
    RyGeInterval interval;                  // in parameters of the link
    const RyGeImpCurve3d* curve;            // for that interval
    std::unique_ptr<RyGeImpCurve3d> piece;  // that curve, unless it is the whole link
};

/// A box around what the part holds; without end for an unbounded one.
BBox BoxOf(const ChainPart& part);

/// A curve as what it consists of, end to end: the components of a composite curve, the segments of its
/// polylines or, for any other curve, that curve itself. It lives no longer than the curve.
class CurveChain {
public:
    struct Link {
        const RyGeImpCurve3d* curve;
        RyGeInterval interval;  // of `curve`
        double from, to;        // the same in parameters of the whole
        bool isTied;            // goes on with the curve of the link before it
    };

    explicit CurveChain(const RyGeImpCurve3d& curve);

    int count() const { return static_cast<int>(links_.size()); }
    const Link& operator[](int i) const { return links_[i]; }
    bool isClosed() const { return isClosed_; }
    /// The length of its parameter range.
    double range() const { return links_.empty() ? 0.0 : links_.back().to - links_.front().from; }

    /// The parameter of the whole for one of a link, and the way back.
    double paramAt(int link, double paramOfLink) const;
    double paramOfLink(int link, double param) const;

    /// What lies within an interval of the whole.
    std::vector<ChainPart> partsWithin(const RyGeInterval& interval) const;

    /// Whether link `next` follows on link `i`, as the first one does on the last one of a closed chain.
    bool isNext(int i, int next) const
    {
        return next == i + 1 || (isClosed_ && next == 0 && i == count() - 1);
    }

    /// The same, and whether there is no gap between them.
    bool isJoined(int i, int next, const RyGeTol& tol) const
    {
        return isNext(i, next) && pointAt({i, links_[i].interval.upper})
                                      .isEqualTo(pointAt({next, links_[next].interval.lower}), tol);
    }

    /// A place on one of the links.
    struct Place {
        int link;
        double param;  // of the link
        friend bool operator==(const Place&, const Place&) = default;
    };
    /// The ends of the links that meet at a place; twice the place itself where there is no joint.
    struct Joint {
        Place before, behind;

        bool isJoint() const { return before != behind; }
        friend bool operator==(const Joint&, const Joint&) = default;
    };
    RyGePoint3d pointAt(const Place& place) const { return links_[place.link].curve->evalPoint(place.param); }
    Joint jointAt(const Place& place, const RyGePoint3d& point, const RyGeTol& tol) const;

private:
    void append(const RyGeImpCurve3d& curve, double from, double to, bool isTied);

    std::vector<Link> links_;
    std::vector<std::unique_ptr<RyGeImpCurve3d>> segments_;  // of the polylines
    bool isClosed_ = false;
};

}  // namespace Norvane::Ko::detail
