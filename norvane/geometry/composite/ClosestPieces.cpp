#include "norvane/geometry/composite/BoxRow.h"
#include "norvane/geometry/composite/CurveChain.h"
#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/splines/RyGeImpSplineEnt3d.h"

namespace Norvane::Ko::detail {
namespace {

/// What a curve consists of within its interval: whole curves, the segments of polylines and the polynomials
/// of splines. It lives no longer than the curve.
class CurvePieceRow {
public:
    explicit CurvePieceRow(const RyGeImpCurve3d& curve)
        : chain_(curve), parts_(chain_.partsWithin(curve.getInterval()))
    {
        for (std::size_t i = 0; i < parts_.size(); ++i) {
            if (parts_[i].curve->isKindOf(EntityKind::spline, false))
                appendPolynomials(i);
            else
                append(i, parts_[i].interval, BoxOf(parts_[i]));
        }
    }

    const std::vector<BBox>& boxes() const { return boxes_; }

    /// Until the next call.
    const RyGeImpCurve3d& operator[](std::size_t i)
    {
        ChainPart& part = parts_[pieces_[i].part];
        if (RyGeIntervalEquals(part.curve->getInterval(), pieces_[i].interval)) return *part.curve;
        if (!part.piece) part.piece = CopyOf<RyGeImpCurve3d>(*part.curve);
        part.curve = part.piece.get();
        part.piece->setInterval(pieces_[i].interval, false);
        return *part.piece;
    }

    /// The place on the whole curve for one on piece `i`.
    CurvePoint onWhole(std::size_t i, const CurvePoint& onPiece) const
    {
        return {chain_.paramAt(parts_[pieces_[i].part].link, onPiece.parameter), onPiece.point};
    }

private:
    struct Piece {
        std::size_t part;
        RyGeInterval interval;
    };

    void append(std::size_t part, const RyGeInterval& interval, const BBox& box)
    {
        pieces_.push_back({part, interval});
        boxes_.push_back(box);
    }

    void appendPolynomials(std::size_t part)
    {
        const auto& spline = static_cast<const RyGeImpSplineEnt3d&>(*parts_[part].curve);
        const std::vector<double> ends = spline.getStretches();
        for (std::size_t i = 1; i < ends.size(); ++i)
            append(part, {ends[i - 1], ends[i]}, spline.boxAround(ends[i - 1], ends[i]));
    }

    CurveChain chain_;
    std::vector<ChainPart> parts_;
    std::vector<Piece> pieces_;
    std::vector<BBox> boxes_;
};

/// For curves of many pieces: only those that may be the closest ones are compared.
CurvePointPair ClosestPieces(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, const RyGeTol& tol)
{
    const double startParam = a.getInterval().lower;
    const RyGePoint3d start = a.evalPoint(startParam);
    CurvePointPair closest = {{startParam, start}, b.getClosestPointToPoint(start, tol)};
    // A curve without length has no pieces.
    if (const auto [interval, startOfB, endOfB] = b.getIntervalWithEnds(); interval.boundedBelow) {
        const CurvePoint onA = a.getClosestPointToPoint(startOfB, tol);
        if (onA.point.distanceTo(startOfB) < closest.distance()) closest = {onA, {interval.lower, startOfB}};
    }

    CurvePieceRow piecesA(a), piecesB(b);
    const BoxRow boxesA(piecesA.boxes()), boxesB(piecesB.boxes());
    boxesA.forEachNearest(boxesB, closest.distance(), [&](std::size_t i, std::size_t j) {
        const CurvePointPair pair = piecesA[i].getClosestPointsToCurve(piecesB[j], tol);
        if (pair.distance() < closest.distance())
            closest = {piecesA.onWhole(i, pair.onThis), piecesB.onWhole(j, pair.onOther)};
        return closest.distance();
    });
    return closest;
}

}  // namespace
}  // namespace Norvane::Ko::detail

using namespace Norvane::Ko::detail;

CurvePointPair RyGeImpCompositeCurve3d::getClosestPointsToCurve(const RyGeImpCurve3d& other,
                                                                const RyGeTol& tol) const
{
    return ClosestPieces(*this, other, tol);
}

CurvePointPair RyGeImpSplineEnt3d::getClosestPointsToCurve(const RyGeImpCurve3d& other,
                                                           const RyGeTol& tol) const
{
    if (IsAnsweredBy(other, *this)) return other.getClosestPointsToCurve(*this, tol).swapped();

    // The search that serves all curves looks at a few places of each, which does for a single polynomial.
    const auto isSinglePiece = [](const RyGeImpCurve3d& curve) {
        return curve.getStretches().size() <= 2 && !curve.isKindOf(EntityKind::polyline, false);
    };
    if (!isSinglePiece(*this)) return ClosestPieces(*this, other, tol);
    return isSinglePiece(other) ? RyGeImpCurve3d::getClosestPointsToCurve(other, tol)
                                : other.getClosestPointsToCurve(*this, tol).swapped();
}
