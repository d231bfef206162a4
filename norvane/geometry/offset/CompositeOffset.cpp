/*
 * Makes the offset of a composite curve or polyline section by section and joins the results into
 * one composite curve. `SectionsOf` copies the parts, `OffsetOf` turns each into pieces or a
 * point, and the joints between neighbours then get a tie or a filler. `Assemble` strings pieces
 * and fillers together in curve order and carries along the stretches that run backward,
 * converting their parameters at each level. If nothing with a length is left, the result is a
 * single position; if one section has no offset, the whole result is empty.
 */
#include <algorithm>
#include <cmath>
#include <list>

#include "norvane/geometry/composite/CurveChain.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/offset/OffsetCornerJoin.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

namespace Norvane::Ko::detail {
namespace {

/// A part of the curve, of which the offset is made. It is a copy: an offset may follow its base, but the
/// joints between offsets are made for the curve as it is now.
struct Section {
    std::unique_ptr<RyGeImpCurve3d> curve;
    bool isTied;  // goes on with the curve of the section before it

    RyGeCurveEvalRecord evaluateEnd(bool atStart) const
    {
        const RyGeInterval interval = curve->getInterval();
        RyGeCurveEvalRecord at;
        at.moveTo(atStart ? interval.lower : interval.upper);
        curve->evaluate(2, at);
        return at;
    }
    /// Whether the curve is closed by a corner. Its offset would bring a joint of its own there.
    bool isClosedByCorner() const
    {
        // A full circle, whose directions agree at both ends, doesn't count; a loop that ends in a
        // tip does.
        return curve->isClosed() &&
               !evaluateEnd(true).derivatives[0].isCodirectionalWithin(evaluateEnd(false).derivatives[0]);
    }
};

std::vector<Section> SectionsOf(const RyGeImpCurve3d& curve)
{
    const CurveChain chain(curve);
    std::vector<Section> sections;
    for (ChainPart& part : chain.partsWithin(curve.getInterval())) {
        const auto copy = [&part] { return CopyOf<RyGeImpCurve3d>(*part.curve); };
        sections.push_back({copy(), chain[part.link].isTied});
        if (!sections.back().isClosedByCorner()) continue;
        // Halving turns the closing corner into an ordinary joint between two sections. An
        // interval from 0 to 4 gives 0 to 2 and 2 to 4. The second half is a fresh copy of the
        // part, since the first one has been cut already, and it is not tied, so the joint in the
        // middle is handled like others.
        const double middle = 0.5 * (part.interval.lower + part.interval.upper);
        sections.back().curve->setInterval({part.interval.lower, middle});
        sections.push_back({copy(), false});
        sections.back().curve->setInterval({middle, part.interval.upper});
    }
    return sections;
}

/// A component of the result.
struct Piece {
    std::unique_ptr<RyGeImpCurve3d> curve;
    ComponentMark mark = ComponentMark::none;
    bool isTied = false;
    std::vector<RyGeInterval> backward = {};  // in its own parameters
};

/// The offset of a section; without pieces when it has shrunk to a point.
struct SectionOffset {
    std::list<Piece> pieces;
    RyGePoint3d point;  // to which it has shrunk

    // Null tells the joint that the section has shrunk to a point. Otherwise the pointer is
    // borrowed: the piece keeps the curve.
    RyGeImpCurve3d* first() { return pieces.empty() ? nullptr : pieces.front().curve.get(); }
    RyGeImpCurve3d* last() { return pieces.empty() ? nullptr : pieces.back().curve.get(); }
};

/// The components of an offset that is a composite curve itself, or that offset.
std::list<Piece> PiecesOf(std::unique_ptr<RyGeImpCurve3d> offset, const std::vector<RyGeInterval>& backward)
{
    std::list<Piece> pieces;
    if (!offset->isKindOf(EntityKind::compositeCurve, false)) {
        // The offset is the piece itself, so its stretches are already in the right parameters.
        pieces.push_back({std::move(offset), ComponentMark::none, false, backward});
        return pieces;
    }
    const auto& composite = static_cast<const RyGeImpCompositeCurve3d&>(*offset);
    for (int i = 0; i < composite.componentCount(); ++i) {
        const RyGeImpCurve3d& component = composite.componentAt(i);
        // Components are copied because the composite that owns them goes away at the end of this
        // function.
        pieces.push_back(
            {CopyOf<RyGeImpCurve3d>(component), composite.markAt(i), composite.isTiedToPrevious(i)});
        const double from = composite.breakAt(i), to = composite.breakAt(i + 1);
        const RyGeInterval own = component.getInterval();
        // Maps a parameter of the composite to the component's own range and cuts off what lies
        // beyond its ends. For a component that takes up 2 to 4 and runs from 0 to 1 itself, the
        // stretch 3 to 5 becomes 0.5 to 1.
        const auto paramOf = [&](double param) {
            return std::lerp(own.lower, own.upper, std::clamp((param - from) / (to - from), 0.0, 1.0));
        };
        for (const RyGeInterval& stretch : backward) {
            if (stretch.lower < to && stretch.upper > from)
                pieces.back().backward.emplace_back(paramOf(stretch.lower), paramOf(stretch.upper));
        }
    }
    return pieces;
}

/// Nothing when the section has no offset.
std::optional<SectionOffset> OffsetOf(const Section& section, double distance, const RyGeVector3d& normal,
                                      OffsetCorner corner, const RyGeTol& tol)
{
    CurveOffset offset = section.curve->makeOffsetCurve(distance, normal, corner, tol);
    // No entity means failure, unlike a point, which is a valid result without pieces.
    if (!offset.entity) return std::nullopt;
    if (!offset.entity->isKindOf(EntityKind::curve, false))
        return SectionOffset{{}, static_cast<const RyGeImpPointEnt3d&>(*offset.entity).point3d()};

    // The cast relies on the kind check above. Ownership passes from the entity pointer to the
    // curve pointer.
    std::unique_ptr<RyGeImpCurve3d> curve(static_cast<RyGeImpCurve3d*>(offset.entity.release()));
    if (curve->hasShrunkToPoint()) return SectionOffset{{}, curve->getIntervalWithEnds().start};
    return SectionOffset{PiecesOf(std::move(curve), offset.backward), {}};
}

/// Joins the pieces and merges the backward stretches that meet at their joints. Null when nothing has a
/// length.
CurveOffset Assemble(std::list<Piece> pieces, bool is2d)
{
    constexpr double touching = 1e-9;
    auto result = std::make_unique<RyGeImpCompositeCurve3d>();
    if (is2d) result->setTypeCode(-EntityKind::compositeCurve2d);
    CurveOffset offset;
    for (Piece& piece : pieces) {
        const int i = result->componentCount();
        result->append(std::move(piece.curve), piece.mark);
        // `append` can leave a curve out. Then there is no component `i` to tie or to convert
        // stretches for.
        if (result->componentCount() == i) continue;
        if (piece.isTied && i > 0) result->tieToPrevious(i);
        for (const RyGeInterval& stretch : piece.backward) {
            const double from = result->paramAt(i, stretch.lower), to = result->paramAt(i, stretch.upper);
            // Stretches arrive in the order of the pieces, so comparing with the last one is
            // enough: 1 to 2 and 2 to 3 become 1 to 3.
            if (!offset.backward.empty() && from - offset.backward.back().upper < touching)
                offset.backward.back().upper = to;
            else
                offset.backward.emplace_back(from, to);
        }
    }
    if (result->componentCount() > 0) offset.entity = std::move(result);
    return offset;
}

CurveOffset OffsetSectionBySection(const RyGeImpCurve3d& curve, double distance, const RyGeVector3d& normal,
                                   OffsetCorner corner, const RyGeTol& tol)
{
    std::vector<Section> sections = SectionsOf(curve);
    std::vector<SectionOffset> offsets;
    // Where the result goes if no piece remains. With several shrunk sections the last one
    // decides.
    RyGePoint3d shrunk = RyGeOrigin3d;
    for (const Section& section : sections) {
        std::optional<SectionOffset> offset = OffsetOf(section, distance, normal, corner, tol);
        // A gap in place of a section can't be bridged, so one failure ends it all.
        if (!offset) return {};
        if (offset->pieces.empty()) shrunk = offset->point;
        offsets.push_back(std::move(*offset));
    }

    // The joints may move or cut the pieces, also the first one again.
    std::vector<OffsetFiller> fillers(sections.size());
    for (std::size_t i = 0; i < sections.size(); ++i) {
        const std::size_t next = (i + 1) % sections.size();
        // The ends come from the sections, not from their offsets, which earlier joints may have
        // moved or cut already.
        const OffsetJoint joint = {sections[i].evaluateEnd(false),
                                   sections[next].evaluateEnd(true),
                                   distance,
                                   normal,
                                   corner,
                                   curve.is2d()};
        const RyGeTol near = TolNear(joint.before.point, joint.behind.point, tol);
        // The joint from the last section back to the first exists just where the curve closes. A
        // lone section is its own neighbour here.
        if (next == 0 && !joint.before.point.isEqualTo(joint.behind.point, near)) continue;
        // Tied sections go on smoothly in their offsets and need no filler. That takes a piece on
        // both sides: if one has shrunk away, the joint has to deal with the null pointer instead.
        if (next > 0 && sections[next].isTied && offsets[i].last() && offsets[next].first())
            offsets[next].pieces.front().isTied = true;
        else
            fillers[i] = JoinOffsetPieces(joint, offsets[i].last(), offsets[next].first(), near);
    }

    std::list<Piece> pieces;
    for (std::size_t i = 0; i < sections.size(); ++i) {
        // Filler `i` belongs behind the pieces of section `i`, so the last one closes the curve.
        // Splicing empties the lists, which is why it waits until all joints are done.
        pieces.splice(pieces.end(), offsets[i].pieces);
        if (fillers[i].curve) pieces.push_back({std::move(fillers[i].curve), fillers[i].mark});
    }
    CurveOffset result = Assemble(std::move(pieces), curve.is2d());
    if (result.entity)
        LinkObjects(*result.entity, curve, RelationRule::derivedCurve);
    else
        result.entity = std::make_unique<RyGeImpPosition3d>(shrunk);
    // The copies have to last until here, since the joints evaluate their ends and an offset may
    // follow its base.
    for (Section& section : sections)
        ReleaseIfUnowned(std::move(section.curve));
    return result;
}

}  // namespace
}  // namespace Norvane::Ko::detail

using Norvane::Ko::detail::OffsetSectionBySection;

CurveOffset RyGeImpCompositeCurve3d::makeOffsetCurve(double distance, const RyGeVector3d& normal,
                                                     OffsetCorner corner, const RyGeTol& tol) const
{
    return OffsetSectionBySection(*this, distance, normal, corner, tol);
}

CurveOffset RyGeImpPolyline3d::makeOffsetCurve(double distance, const RyGeVector3d& normal,
                                               OffsetCorner corner, const RyGeTol& tol) const
{
    return OffsetSectionBySection(*this, distance, normal, corner, tol);
}
