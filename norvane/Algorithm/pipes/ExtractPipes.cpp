#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/ConePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/PlanePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/QuadricSurfacePropagate.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "norvane/Algorithm/pipes/PipeElements.h"
#include "norvane/Algorithm/pipes/QuadricSegment.h"
#include "norvane/api/Pipes.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/LinesInSpace.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

using Shapes = std::vector<std::unique_ptr<PrimitiveShape>>;

void AppendPipeElements(const Shapes& shapes, Pipe& pipe)
{
    for (const std::unique_ptr<PrimitiveShape>& shape : shapes) {
        if (const auto* cylinder = dynamic_cast<const CylinderShape*>(shape.get()))
            AppendPipeElement(pipe.elements, cylinder->record);
        else if (const auto* torus = dynamic_cast<const TorusShape*>(shape.get()))
            AppendPipeElement(pipe.elements, torus->record);
    }
}

/// Whether an elbow is one. The least standard one turns by 45 degrees, and corrected pipes go straight on
/// where they turn by less than half of that. The widest one turns back; noise makes that a little longer.
bool Turns(const PipeElement& elbow)
{
    constexpr double leastTurn = std::numbers::pi / 8.0, mostTurn = 1.03 * std::numbers::pi;
    const double turn = std::abs(elbow.endAngle - elbow.startAngle);
    return leastTurn < turn && turn < mostTurn;
}

/// Where a straight piece passes into an elbow: the place on its axis nearest to the centre of the bend.
struct Seam {
    PipeElement* piece;
    RyGePoint3d position;
    /// From the end that was measured.
    double distance;
    bool isStart;
};

/// The seams of an elbow with the pieces that run along its bend, the likeliest first.
std::vector<Seam> SeamsOf(const PipeElement& elbow, std::span<PipeElement> pieces)
{
    const RyGePoint3d centre = ToRyGePoint3d(elbow.point);
    std::vector<Seam> seams;
    for (PipeElement& piece : pieces) {
        if (piece.kind != PipeElement::straight) continue;
        const RyGePoint3d start = ToRyGePoint3d(piece.point);
        const RyGePoint3d end = RyGeOrigin3d + ToRyGeVector3d(piece.vector);
        RyGePoint3d position;
        const double radius = ProjectPointOnLine(centre, start, (end - start).normalized(), position);
        const double height = (position - centre).dotProduct(ToRyGeVector3d(elbow.vector));
        const double fromStart = position.distanceTo(start), fromEnd = position.distanceTo(end);
        const double distance = std::min(fromStart, fromEnd);
        if (std::abs(radius - elbow.bendRadius) < elbow.radius && std::abs(height) < elbow.radius &&
            distance < elbow.bendRadius)
            seams.push_back({&piece, position, distance, fromStart <= fromEnd});
    }
    std::ranges::sort(seams, {}, &Seam::distance);
    return seams;
}

/// Whether an elbow is the rim of a flange, which bends around a straight piece.
bool IsRim(const PipeElement& elbow, std::span<const PipeElement> pieces)
{
    constexpr double parallel = 0.9, atCentre = 0.5;
    return std::ranges::any_of(pieces, [&](const PipeElement& piece) {
        if (piece.kind != PipeElement::straight) return false;
        const RyGePoint3d start = ToRyGePoint3d(piece.point);
        const RyGeVector3d along = (RyGeOrigin3d + ToRyGeVector3d(piece.vector) - start).normalized();
        RyGePoint3d nearest;
        return std::abs(along.dotProduct(ToRyGeVector3d(elbow.vector))) > parallel &&
               ProjectPointOnLine(ToRyGePoint3d(elbow.point), start, along, nearest) <
                   atCentre * elbow.bendRadius;
    });
}

/// Around a seam the points fit both pieces, so that their surfaces reach into each other or leave a gap.
/// Here they get a common end, unless the elbow doesn't turn between its pieces.
void JoinAtSeams(PipeElement& elbow, std::span<PipeElement> pieces)
{
    const std::vector<Seam> seams = SeamsOf(elbow, pieces);
    if (seams.empty() && IsRim(elbow, pieces)) elbow.endAngle = elbow.startAngle;
    if (seams.size() < 2) return;
    const RyGePoint3d centre = ToRyGePoint3d(elbow.point);
    const RyGeVector3d a = seams[0].position - centre, b = seams[1].position - centre;
    elbow.endAngle = -std::atan2(a.crossProduct(b).length(), a.dotProduct(b));
    if (!Turns(elbow)) return;
    // From the seam from which the bend runs clockwise, like all extracted elbows.
    const bool isClockwise = a.crossProduct(b).dotProduct(ToRyGeVector3d(elbow.vector)) <= 0.0;
    elbow.refDirection = ToVector3d((isClockwise ? a : b).normalized());
    elbow.bendRadius = 0.5 * (a.length() + b.length());
    for (const auto& [piece, position, distance, isStart] : {seams[0], seams[1]}) {
        if (isStart)
            piece->point = ToPoint3d(position);
        else
            piece->vector = ToVector3d(position.asVector());
    }
}

/// Joins what was found from `first` on. Where a pipe only narrows, and around its flanges, elbows may have
/// been found that don't turn; they are left out.
void JoinPieces(std::vector<PipeElement>& elements, std::size_t first)
{
    const std::span<PipeElement> pieces = std::span(elements).subspan(first);
    for (PipeElement& piece : pieces) {
        if (piece.kind == PipeElement::elbow) JoinAtSeams(piece, pieces);
    }
    const auto start = elements.begin() + static_cast<std::ptrdiff_t>(first);
    elements.erase(std::remove_if(start, elements.end(),
                                  [](const PipeElement& piece) {
                                      return piece.kind == PipeElement::elbow && !Turns(piece);
                                  }),
                   elements.end());
}

}  // namespace

ErrorCode ExtractPipe(PCDataHandle& handle, Point3d seed, const QuadricOption& option, Pipe& pipe,
                      IProgressCallback* callback)
{
    RequestFrame frame(callback, "Pipe extracting");
    // No surface depends on the sides of the normals, which take longer to agree upon than a pipe to grow.
    PCDataBase* data = frame.prepare(handle, 0.5);
    if (data == nullptr) return frame.codeWithoutData();
    const std::size_t nearest = data->getNearestPointIndex(seed);
    if (nearest >= data->size()) return ErrorCode::Failed;

    CylinderPrimitive cylinder;
    TorusPrimitive torus;
    // Walls and floors that the pipe touches take their points, and are no pipes.
    PlanePrimitive plane;
    ConePrimitive cone;
    QuadricSegment segment({DistanceTolerance(*data, option), option.normalThreshold},
                           static_cast<std::size_t>(option.minSupport));
    segment.AddPrimitive(&cylinder);
    segment.AddPrimitive(&torus);
    segment.AddPrimitive(&plane);
    segment.AddPrimitive(&cone);
    Progress search(frame.progress(), 0.5);
    const Shapes found = segment.Detect(*data, nearest, search);
    if (frame.isCancelled()) return ErrorCode::Cancelled;
    const std::size_t before = pipe.elements.size();
    AppendPipeElements(found, pipe);
    JoinPieces(pipe.elements, before);
    return ErrorCode::Success;
}

ErrorCode DetectPipe(PCDataHandle& handle, const QuadricOption& option, Pipe& pipe,
                     IProgressCallback* callback)
{
    RequestFrame frame(callback, "Pipe detecting");
    PCDataBase* data = frame.prepare(handle, 0.5);
    if (data == nullptr) return frame.codeWithoutData();

    CylinderPrimitive cylinder;
    const auto minSupport = static_cast<std::size_t>(option.minSupport);
    const QSDetectSetup setup = {
        &cylinder, {DistanceTolerance(*data, option), option.normalThreshold, minSupport}, minSupport};
    Progress search(frame.progress(), 0.5);
    Shapes found;
    const ErrorCode code = QuadricSurfacePropagate::DetectAll(setup, data, found, search);
    if (code != ErrorCode::Success) return code;
    if (found.empty()) return ErrorCode::Failed;
    AppendPipeElements(found, pipe);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
