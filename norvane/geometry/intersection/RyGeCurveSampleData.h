#pragma once

#include "norvane/geometry/curves/RyGeImpCurve3d.h"
#include "norvane/geometry/intersection/CurveSearchNode.h"

/// How the search for intersections sees a curve.
struct SampleFrame {
    RyGeMatrix3d transform;  // applied to the curve
    int dimension = 3;       // 2 for a curve that then lies in the plane z = `planeHeight`
    double planeHeight = 0.0;

    friend bool operator==(const SampleFrame&, const SampleFrame&) = default;
};

/// The samples of a curve over an interval, and what the search for intersections has found out about them.
class RyGeCurveSampleData final : public RyGeImpObject {
public:
    /// Takes nine samples of each stretch, which tell how the curve runs there.
    RyGeCurveSampleData(const RyGeImpCurve3d& curve, const RyGeInterval& interval, const SampleFrame& frame);

    SampleList samples;
    int firstSamples = 0;  // how many there were before searches added more
    CurveSearchNode root;  // its range is the interval

    const SampleFrame& frame() const { return frame_; }
    /// Turns samples, bounds and cones to another frame instead of finding them again.
    void reframe(const SampleFrame& frame);

    bool isKindOf(int kind, bool) const override
    {
        return kind == EntityKind::curveSampleData || kind == EntityKind::anyObject;
    }
    int type(bool) const override { return EntityKind::curveSampleData; }
    /// Null: sample data belongs to one curve.
    std::unique_ptr<RyGeImpObject> copy() const override { return nullptr; }

    /// The samples of a curve that changed are worth nothing.
    void onLinkedModified(RyGeObjectLink& link) override { Norvane::Ko::detail::RemoveLink(link); }

private:
    void sample(const RyGeImpCurve3d& curve, std::span<const double> ends, CurveSearchNode& node);

    SampleFrame frame_;
};

/// While this is set, sample data stays with its curve. Joined offsets set it: they intersect the same curves
/// again and again.
inline thread_local bool RyGeJoinedOffsetBusy = false;

namespace Norvane::Ko::detail {

/// Sample data of the curve over the interval: what its last user gave up, or else a new one. Give it up with
/// `ReleaseIfUnowned`, so that the next user can have it.
///
/// A line without bounds is sampled from -1,000,000 to 1,000,000.
std::unique_ptr<RyGeCurveSampleData> BuildCurveSampleData(const RyGeImpCurve3d& curve, RyGeInterval interval,
                                                          const SampleFrame& frame = {});

}  // namespace Norvane::Ko::detail
