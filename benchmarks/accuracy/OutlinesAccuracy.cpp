/*
 * Judges offsets of outlines and splines fitted to strokes, on drawings whose true shape is known,
 * and adds these checks to the table. An OutlineToMove settles outline, place and distance from
 * kind and seed; its judges then draw further random numbers from it, so their input also depends
 * on the rows that ran before. Offsets of curves with doubled points are held against the outline
 * or spline without them, while fitted splines have to follow the strokes they came from.
 */
#include <cmath>

#include "benchmarks/accuracy/Accuracy.h"
#include "norvane/api/Splines.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"
#include "tests/support/DrawnOutlines.h"
#include "tests/support/DrawnStrokes.h"

namespace {

using namespace Norvane::Ko;

/// What is drawn or surveyed.
enum class OutlineKind { parcel, plate, chords, arcs, room };

std::string_view NameOf(OutlineKind kind)
{
    // In the order of the enumerators, which serve as indices here and in the list of makers
    // below. A new kind needs an entry at the same position in both.
    constexpr std::string_view names[] = {"parcel", "plate", "chords", "arcs", "room"};
    return names[static_cast<int>(kind)];
}

/// An outline with corners that are there twice, at the origin, in millimetres or in map coordinates, and an
/// offset of it. Every other plane is tilted.
struct OutlineToMove {
    // The remainders of the seed combine independently. Seed 5 gives map coordinates (5 % 3 is 2),
    // a tilted plane (5 % 2 is 1) and, for arcs, a road (5 % 5 is 0).
    OutlineToMove(OutlineKind kind, unsigned seed) : random{std::mt19937(seed)}
    {
        // Some of the arcs are those of a road, with straights and splines between them.
        const bool isRoad = kind == OutlineKind::arcs && seed % 5 < 2;
        const double size = kind == OutlineKind::plate  ? random.magnitudeBetween(0.1, 5.0)
                            : isRoad                    ? random.magnitudeBetween(100.0, 3000.0)
                            : kind == OutlineKind::room ? random.between(2.0, 20.0)
                                                        : random.magnitudeBetween(5.0, 500.0);
        // Pointers to member functions, called on this scene's own generator so that the same seed
        // draws the same outline.
        DrawnOutline (DrawnOutlines::* const makers[])(double) = {
            &DrawnOutlines::parcel, &DrawnOutlines::plate, &DrawnOutlines::smooth, &DrawnOutlines::arcs,
            &DrawnOutlines::room};
        outline = isRoad ? random.road(size) : (random.*makers[static_cast<int>(kind)])(size);
        const double scale = seed % 3 == 1 ? 1000.0 : 1.0;
        if (seed % 3 == 2) place = RyGeMatrix3d::makeTranslation({512345.678, 5234567.891, 0.0});
        if (seed % 2 == 1) place = place.productOf(RyGeMatrix3d::makeRotation(1.0, {1.0, 2.0, 3.0}, {}));
        for (DrawnOutline::Corner& corner : outline.corners)
            corner.point *= scale;
        // Grows with the outline: a size of 10 at a scale of 1000 gives 1 to 2000. The sign
        // chooses the side.
        distance =
            random.magnitudeBetween(1e-4, 0.2) * size * scale * (random.engine() % 2 == 0 ? 1.0 : -1.0);
    }

    DrawnOutlines random;
    DrawnOutline outline;
    RyGeMatrix3d place;
    double distance;

    auto offsetOf(const RyGeImpCurve3d& curve) const
    {
        // The normal is the z axis of the drawing, turned along with it, as the outline may lie in
        // a tilted plane.
        return curve.getJoinedOffsetCurves(distance, place * RyGeVector3d{0.0, 0.0, 1.0});
    }
};

void JudgeOffset(OutlineToMove& scene, const DrawnOutline& outline, Judgement& judgement)
{
    // How far apart the two points of a doubled corner are, and what rounding may add. Near
    // 5234567.891 neighbouring doubles are about 9.3e-10 apart, so 1e-7 leaves room for about a
    // hundred such steps.
    constexpr double apart = 1e-8, rounding = 1e-7;
    // The curve has the doubled corners, but its offset is judged by the outline without them:
    // they must leave no trace.
    const auto curve = scene.random.withDoubledCorners(outline, apart).curve(scene.place);
    const std::string fault =
        FaultOfOffset(scene.offsetOf(*curve), outline, scene.place, scene.distance, apart + rounding);
    judgement.right(fault.empty(), fault);
}

/// A spline through every tenth corner or so, one of which was clicked twice, keeps its distance from the one
/// without.
void JudgeOffsetOfSpline(OutlineToMove& scene, Judgement& judgement)
{
    const std::vector<DrawnOutline::Corner>& corners = scene.outline.corners;
    // Gives at most 20 clicks: 200 corners make a step of 11 and 19 clicks, while fewer than 20
    // corners are all taken.
    const std::size_t step = 1 + corners.size() / 20;
    std::vector<RyGePoint3d> clicks;
    for (std::size_t i = 0; i < corners.size(); i += step)
        clicks.push_back(scene.place * RyGePoint3d{corners[i].point.real(), corners[i].point.imag(), 0.0});
    // Has to be built before the second click goes in, as it is the measure for the other.
    const RyGeImpNurbCurve3d expected{RyGeImpFitData3d(clicks)};
    const std::size_t twice = scene.random.engine() % clicks.size();
    // The shift is 1e-8 long, from 6e-9 and 8e-9 at a right angle: too near for a click that was
    // meant, yet not the same point.
    clicks.insert(clicks.begin() + static_cast<std::ptrdiff_t>(twice),
                  clicks[twice] + scene.place * RyGeVector3d{6e-9, -8e-9, 0});

    const auto lengthOf = [&](const RyGeImpNurbCurve3d& curve) {
        double length = 0.0;
        for (const auto& part : scene.offsetOf(curve))
            length += detail::RyGeCurveLength(*part);
        return length;
    };
    constexpr double slight = 1e-3;
    const double length = lengthOf(RyGeImpNurbCurve3d{RyGeImpFitData3d(clicks)}), wanted = lengthOf(expected);
    // Compares lengths only, as a loop or spike at the double click would add to them. For a
    // wanted length of 50 it allows 0.05.
    judgement.right(std::abs(length - wanted) <= slight * wanted,
                    std::to_string(length) + " instead of " + std::to_string(wanted));
}

/// No curve is right, too, where strokes cross or branch.
void JudgeSpline(DrawnStrokes& drawing, Judgement& judgement)
{
    BSpline curve;
    const bool isFound = ExtractSpline(drawing.points, {}, curve, nullptr) == ErrorCode::Success;
    const bool mayFail = drawing.kind == StrokeKind::branches || drawing.kind == StrokeKind::loop;
    // mayFail excuses only that no curve was found. One that was found has to follow the strokes
    // on every kind.
    judgement.right(isFound ? drawing.isFollowedBy({curve}) : mayFail,
                    isFound ? "leaves the strokes" : "none");
}

void JudgeSplines(DrawnStrokes& drawing, Judgement& judgement)
{
    std::vector<BSpline> curves;
    const bool isFound = FitSplines(drawing.points, {}, curves, nullptr) == ErrorCode::Success;
    const bool mayFail = drawing.kind == StrokeKind::branches || drawing.kind == StrokeKind::loop;
    judgement.right(
        isFound ? drawing.isFollowedBy(curves) : mayFail,
        std::to_string(curves.size()) + " curves for " + std::to_string(drawing.strokes.size()) + " strokes");
}

}  // namespace

void AddOutlineRows(AccuracyTable& table)
{
    using enum OutlineKind;
    table.add<OutlineToMove>(std::vector{parcel, plate, chords, arcs, room},
                             {
                                 {"joined offset of an outline",
                                  [](OutlineToMove& scene, Judgement& judgement) {
                                      JudgeOffset(scene, scene.outline, judgement);
                                  }},
                                 {"joined offset of an open line",
                                  [](OutlineToMove& scene, Judgement& judgement) {
                                      JudgeOffset(scene, scene.random.opened(scene.outline), judgement);
                                  }},
                                 {"joined offset of a spline through a double click", JudgeOffsetOfSpline},
                             });
    using enum StrokeKind;
    // ExtractSpline answers a single curve and FitSplines a list, so their kinds differ: dashes
    // are asked only here, strokes that lie apart only below.
    table.add<DrawnStrokes>(std::vector{corners, bends, dashes, loop, branches},
                            {{"ExtractSpline on strokes", JudgeSpline}});
    table.add<DrawnStrokes>(std::vector{corners, bends, loop, branches, apart},
                            {{"FitSplines on strokes", JudgeSplines}});
}
