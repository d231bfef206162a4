/*
 * Turns a first set of fitted clusters into the lines and arcs of a profile by region growing in
 * the plane. `GrowPieces` builds a `PieceGrower`, which works out a tolerance and the linked
 * neighbours of each point, and then runs its `grow` once. There the given pieces take up free
 * points and neighbours, new pieces start where points are still free, needless ones are given up,
 * and lines are joined across gaps or parted where other pieces fill them. These steps share the
 * list of pieces and the table that names the piece of each point, which must change together.
 */
#include "norvane/Algorithm/profile/ProfileGrowth.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <set>
#include <span>
#include <utility>

#include "norvane/Algorithm/profile/CurveFitting2D.h"
#include "norvane/Algorithm/profile/ProfileNoise.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/numeric/Diagonal.h"

namespace Norvane::Ko::detail {

namespace {

// The table names a point's piece by its index in `pieces_`. For that reason a piece that is given
// up leaves an empty slot without a curve instead of being erased, and code that walks over the
// pieces has to expect such slots.
class PieceGrower {
public:
    PieceGrower(const std::vector<RyGePoint2d>& points, const NearestPoints& nearest, double spacing,
                double joinDistance)
        : points_(points), pieceOfPoint_(points.size(), none), links_(points.size())
    {
        constexpr double deviations = 3.0, leastTolerance = 0.15;  // the latter in spacings
        const ProfileNoise noise(points);
        for (std::size_t i = 0; i < points.size(); ++i) {
            const std::span<const int> around = nearest.of(i);
            // The last neighbour is taken for the farthest, so the lists must be in order of
            // distance. With a reach of 1.0, a tolerance of 0.1 and a join distance of 0.3,
            // neighbours up to 0.5 away are linked.
            const double reach = around.empty() ? 0.0 : points[i].distanceTo(points[around.back()]);
            tolerances_.push_back(std::max(deviations * noise.at(points[i]), leastTolerance * spacing));
            // Along a line, half of them on either side reach half as far. Beyond that is a gap, unless the
            // points form a band.
            const double farthest = std::max({0.5 * reach, tolerances_.back(), joinDistance});
            for (const int j : around) {
                if (points[i].distanceTo(points[j]) <= farthest) links_[i].push_back(j);
            }
        }
    }

    std::vector<FittedCluster> grow(std::vector<FittedCluster> pieces, std::size_t fewestPoints,
                                    double widestGap)
    {
        for (FittedCluster& piece : pieces) {
            if (!piece.curve || !isFollowed(*piece.curve, piece.points)) continue;
            // The others may be those of pilasters along a wall.
            std::erase_if(piece.points, [&](int i) { return !isNear(*piece.curve, i); });
            piece.curve = curveThrough(piece.points);
            add(std::move(piece));
        }
        growLargestFirst();
        // Large neighbourhoods come first and so have the first choice of the free points. With
        // `fewestPoints` at 12, only 40 and 20 are tried.
        for (const std::size_t count : {40, 20, 10, 5}) {
            if (count >= fewestPoints) startPieces(count);
        }
        for (std::size_t i = 0; i < pieces_.size(); ++i) {
            if (isNeedless(static_cast<int>(i))) release(static_cast<int>(i));
        }
        growLargestFirst();
        for (std::size_t i = 0; i < pieces_.size(); ++i) {
            // Each success moves the ends of the piece, so the search begins anew; it comes to an
            // end because each one empties another slot.
            while (uniteAcrossGap(static_cast<int>(i), widestGap))
                ;
        }
        // The count is taken beforehand because splitting appends the parts at the end, and these
        // need no second look.
        for (std::size_t i = 0, count = pieces_.size(); i < count; ++i)
            splitWhereOthersAre(static_cast<int>(i));
        // Erasing shifts the indices, after which `pieceOfPoint_` no longer fits, so this has to
        // come last. The list is then moved out, which leaves the grower spent after one call.
        std::erase_if(pieces_,
                      [&](const FittedCluster& piece) { return piece.points.size() < fewestPoints; });
        return std::move(pieces_);
    }

private:
    static constexpr int none = -1;

    std::vector<RyGePoint2d> placesOf(const std::vector<int>& points) const
    {
        std::vector<RyGePoint2d> places;
        for (const int i : points)
            places.push_back(points_[i]);
        return places;
    }
    bool isNear(const PrimitiveCurve& curve, int point, double tolerances = 1.0) const
    {
        return std::abs(curve.Distance(points_[point])) <= tolerances * tolerances_[point];
    }
    double shareNear(const PrimitiveCurve& curve, const std::vector<int>& points) const
    {
        const auto count = std::ranges::count_if(points, [&](int i) { return isNear(curve, i); });
        return static_cast<double>(count) / static_cast<double>(points.size());
    }
    // Without points the share is 0/0, which is not a number and fails the comparison, so an empty
    // piece does not count as followed.
    bool isFollowed(const PrimitiveCurve& curve, const std::vector<int>& points) const
    {
        constexpr double most = 0.8;
        return shareNear(curve, points) >= most;
    }
    /// A line, unless an arc is near clearly more of the points.
    std::unique_ptr<PrimitiveCurve> curveThrough(const std::vector<int>& points) const
    {
        // An arc can also fit a nearly straight row of points, often a bit better than a line.
        // When 90 % of the points are near the line, the arc must be near more than 95 %; against
        // a line near all of them it cannot win.
        constexpr double clearlyMore = 0.05;
        const std::vector<RyGePoint2d> places = placesOf(points);
        std::unique_ptr<PrimitiveCurve> line = LinePrimitive::LSFit(places);
        std::unique_ptr<ArcPrimitive> arc = ArcPrimitive::LSFit(places);
        const bool isArc = arc && arc->Radius() <= largestArcRadius * DiagonalAround(places) &&
                           shareNear(*arc, points) > shareNear(*line, points) + clearlyMore;
        return isArc ? std::move(arc) : std::move(line);
    }

    void add(FittedCluster piece)
    {
        for (const int i : piece.points)
            pieceOfPoint_[i] = static_cast<int>(pieces_.size());
        pieces_.push_back(std::move(piece));
    }

    void growLargestFirst()
    {
        std::vector<int> pieces(pieces_.size());
        std::iota(pieces.begin(), pieces.end(), 0);
        std::ranges::stable_sort(pieces, std::greater(), [&](int i) { return pieces_[i].points.size(); });
        for (const int piece : pieces)
            growPiece(piece);
    }
    // Neighbours are tried only when free points run short; a union refits the curve, which may
    // bring more free points within reach. An emptied slot has no curve, hence the test on its
    // points. Each further round uses up free points or a neighbour, so the loop ends.
    void growPiece(int piece)
    {
        while (!pieces_[piece].points.empty() && (spread(piece) || unite(piece)))
            ;
    }

    /// Takes the free points along the curve. False when there are hardly any.
    bool spread(int piece)
    {
        constexpr double hardlyAny = 0.02;
        auto& [points, curve] = pieces_[piece];
        const double before = static_cast<double>(points.size());
        // The list grows while it is read, so points just taken pass the search on to their own
        // links. Hence the index: an iterator might not survive `push_back`. The curve stays the
        // same until the search is over.
        for (std::size_t next = 0; next < points.size(); ++next) {
            for (const int i : links_[points[next]]) {
                if (pieceOfPoint_[i] != none || !isNear(*curve, i)) continue;
                pieceOfPoint_[i] = piece;
                points.push_back(i);
            }
        }
        const double added = static_cast<double>(points.size()) - before;
        if (added > 0.0) curve = curveThrough(points);
        // A few points are kept, too, but do not count as progress: for a piece of 200, 4 more are
        // too few and 5 are enough.
        return added > hardlyAny * before;
    }

    std::set<int> neighboursOf(int piece) const
    {
        std::set<int> neighbours;
        for (const int i : pieces_[piece].points) {
            for (const int j : links_[i])
                neighbours.insert(pieceOfPoint_[j]);
        }
        neighbours.erase(none);
        neighbours.erase(piece);
        return neighbours;
    }

    /// Whether larger neighbours follow its points, too, as where smoothing has rounded a corner.
    bool isNeedless(int piece) const
    {
        constexpr double most = 0.8;
        const std::vector<int>& points = pieces_[piece].points;
        std::set<int> others = neighboursOf(piece);
        // Only strictly larger ones count, so two pieces of equal size cannot both give way to
        // each other.
        std::erase_if(others, [&](int other) { return pieces_[other].points.size() <= points.size(); });
        const auto isFollowed = [&](int point) {
            return std::ranges::any_of(others,
                                       [&](int other) { return isNear(*pieces_[other].curve, point); });
        };
        const auto count = std::ranges::count_if(points, isFollowed);
        // Different neighbours may account for different points. Of 10 points, 9 must be near one
        // of them; 8 are not enough. An empty piece compares 0 with 0 and is left alone.
        return static_cast<double>(count) > most * static_cast<double>(points.size());
    }
    void release(int piece)
    {
        for (const int i : pieces_[piece].points)
            pieceOfPoint_[i] = none;
        pieces_[piece] = {};
    }

    std::vector<int> pointsOfBoth(int piece, int other) const
    {
        std::vector<int> both = pieces_[piece].points;
        both.insert(both.end(), pieces_[other].points.begin(), pieces_[other].points.end());
        return both;
    }
    /// Takes a neighbour with which it forms one line or arc. False when there is none.
    bool unite(int piece)
    {
        for (const int other : neighboursOf(piece)) {
            std::unique_ptr<PrimitiveCurve> whole = curveThrough(pointsOfBoth(piece, other));
            if (!isFollowedByBoth(*whole, piece, other)) continue;
            take(other, piece, std::move(whole));
            return true;
        }
        return false;
    }
    // Each is tested on its own, so that a large piece cannot outvote a small one: with 1000
    // points and 20, a curve near only the 1000 would still be near 98 % of them together.
    bool isFollowedByBoth(const PrimitiveCurve& curve, int piece, int other) const
    {
        return isFollowed(curve, pieces_[piece].points) && isFollowed(curve, pieces_[other].points);
    }
    /// Makes `other` a part of `piece`, which becomes the `whole`.
    void take(int other, int piece, std::unique_ptr<PrimitiveCurve> whole)
    {
        std::vector<int>&points = pieces_[piece].points, &more = pieces_[other].points;
        for (const int i : more)
            pieceOfPoint_[i] = piece;
        points.insert(points.end(), more.begin(), more.end());
        pieces_[piece].curve = std::move(whole);
        pieces_[other] = {};
    }

    const LinePrimitive* lineOf(int piece) const
    {
        // Null for an arc and for an empty slot alike, as `dynamic_cast` passes a null pointer on.
        return dynamic_cast<const LinePrimitive*>(pieces_[piece].curve.get());
    }
    /// A stretch of a line, by its parameters.
    struct Gap {
        double from, to;
        double width() const { return to - from; }
    };
    /// Whether the profile goes another way there, as around a pilaster.
    bool isFilledByOthers(const Gap& gap, int piece) const
    {
        constexpr std::ptrdiff_t fewest = 5;
        const LinePrimitive& line = *lineOf(piece);
        const auto isBeside = [&](int i) {
            const double place = line.ParameterOf(points_[i]);
            // For a gap 2 wide, this takes in the points over it that lie less than 2 away on
            // either side.
            return place > gap.from && place < gap.to && line.Distance(points_[i]) < gap.width();
        };
        std::ptrdiff_t count = 0;
        for (std::size_t i = 0; i < points_.size() && count < fewest; ++i) {
            const bool isOther = pieceOfPoint_[i] != none && pieceOfPoint_[i] != piece;
            count += isOther && isBeside(static_cast<int>(i));
        }
        return count == fewest;
    }

    /// Whether an end of one piece lies near an end of the other. Most don't, which this tells soonest.
    bool areEndsNear(int piece, int other, double distance) const
    {
        const PrimitiveCurve *a = pieces_[piece].curve.get(), *b = pieces_[other].curve.get();
        const auto isNear = [distance](const RyGePoint2d& p, const RyGePoint2d& q) {
            return (p - q).lengthSquared() <= distance * distance;
        };
        return a != nullptr && b != nullptr &&
               (isNear(a->StartPoint(), b->StartPoint()) || isNear(a->StartPoint(), b->EndPoint()) ||
                isNear(a->EndPoint(), b->StartPoint()) || isNear(a->EndPoint(), b->EndPoint()));
    }

    /// Takes a line that goes on behind a gap, as where a kerb hides the road. False when there is none.
    bool uniteAcrossGap(int piece, double widest)
    {
        for (int other = 0; other < static_cast<int>(pieces_.size()); ++other) {
            // Noise may set the ends aside, too.
            if (other == piece || !areEndsNear(piece, other, 2.0 * widest)) continue;
            const LinePrimitive *line = lineOf(piece), *next = lineOf(other);
            if (line == nullptr || next == nullptr) continue;
            // The braces matter: given a list, `std::minmax` answers values, while with two
            // arguments it would answer references to temporaries that are gone by the next line.
            const auto [start, end] =
                std::minmax({line->ParameterOf(line->StartPoint()), line->ParameterOf(line->EndPoint())});
            const auto [low, high] =
                std::minmax({line->ParameterOf(next->StartPoint()), line->ParameterOf(next->EndPoint())});
            // Both pieces are measured along `line`. If that runs from 0 to 10, one from 12 to 20
            // leaves a gap of 2, and one from -5 to -1 a gap of 1. One from 4 to 15 overlaps,
            // which gives a gap from 15 to 0, whose width of -15 rules it out.
            const Gap gap = low > end ? Gap{end, low} : Gap{high, start};
            if (gap.width() < 0.0 || gap.width() > widest) continue;
            std::unique_ptr<PrimitiveCurve> whole =
                LinePrimitive::LSFit(placesOf(pointsOfBoth(piece, other)));
            // What fills the gap may be any of the points, and takes longest to find.
            if (!isFollowedByBoth(*whole, piece, other) || isFilledByOthers(gap, piece)) continue;
            take(other, piece, std::move(whole));
            return true;
        }
        return false;
    }

    /// Parts a line where other pieces fill its gaps.
    void splitWhereOthersAre(int piece)
    {
        constexpr double longGap = 5.0;  // in mean distances from one point to the next
        const LinePrimitive* line = lineOf(piece);
        if (line == nullptr) return;
        const auto placeOf = [&](int i) { return line->ParameterOf(points_[i]); };
        std::vector<int> points = pieces_[piece].points;
        std::ranges::sort(points, {}, placeOf);
        const Gap all = {placeOf(points.front()), placeOf(points.back())};
        std::vector<std::vector<int>> parts(1);
        for (std::size_t i = 0; i < points.size(); ++i) {
            const Gap gap = {placeOf(points[i > 0 ? i - 1 : 0]), placeOf(points[i])};
            // The mean distance is the whole width over the number of points: 100 points along 10
            // units have 0.1, so a gap is long above 0.5. The first point is compared with itself
            // and opens no new part.
            const bool isLong = gap.width() * static_cast<double>(points.size()) > longGap * all.width();
            if (isLong && isFilledByOthers(gap, piece)) parts.emplace_back();
            parts.back().push_back(points[i]);
        }
        if (parts.size() == 1) return;
        // Comes before the parts are added, as it would otherwise free points that already belong
        // to them. `points` is a copy and outlasts this, but `line` must not be used from here on.
        release(piece);
        for (std::vector<int>& part : parts) {
            std::unique_ptr<LinePrimitive> own = LinePrimitive::LSFit(placesOf(part));
            if (own) add({std::move(part), std::move(own)});
        }
    }

    /// Whether it lies beside a piece, only a little too far.
    bool isStray(int point) const
    {
        // A piece started from such points would run closely along the one that is already there.
        constexpr double tolerances = 2.0;
        return std::ranges::any_of(links_[point], [&](int i) {
            const int piece = pieceOfPoint_[i];
            return piece != none && isNear(*pieces_[piece].curve, point, tolerances);
        });
    }

    /// Starts pieces from the straightest neighbourhoods of `count` points that are still free.
    void startPieces(std::size_t count)
    {
        std::vector<int> free;
        for (std::size_t i = 0; i < points_.size(); ++i) {
            const int point = static_cast<int>(i);
            if (pieceOfPoint_[i] == none && !isStray(point)) free.push_back(point);
        }
        if (free.size() < count) return;

        const std::vector<RyGePoint2d> places = placesOf(free);
        const KNNProducer index(&places);
        std::vector<std::pair<double, std::vector<int>>> starts;
        std::vector<Neighbour> found;
        for (const RyGePoint2d& p : places) {
            index.findNearest({p.x, p.y, 0.0}, count, found);
            std::vector<int> around;
            for (const Neighbour& neighbour : found)
                around.push_back(free[neighbour.index]);
            // A bend of at most 1 means that each point lies within its own tolerance of the line.
            if (const double bend = bendOf(around); bend <= 1.0) starts.emplace_back(bend, std::move(around));
        }
        std::ranges::stable_sort(starts, {}, &std::pair<double, std::vector<int>>::first);
        for (auto& [bend, points] : starts) {
            // Straighter starts have grown to their full extent by now and may have taken points
            // of this one.
            const bool isTaken = std::ranges::any_of(points, [&](int i) { return pieceOfPoint_[i] != none; });
            if (isTaken || !isConnected(points)) continue;
            std::unique_ptr<PrimitiveCurve> line = LinePrimitive::LSFit(placesOf(points));
            add({std::move(points), std::move(line)});
            growPiece(static_cast<int>(pieces_.size()) - 1);
        }
    }

    /// How far the points leave their line, in tolerances; infinitely far where they form a clump.
    double bendOf(const std::vector<int>& points) const
    {
        // In tolerances: three times as long as the noise is wide.
        constexpr double shortest = 6.0;
        const std::unique_ptr<LinePrimitive> line = LinePrimitive::LSFit(placesOf(points));
        // With a tolerance of 0.02, a line shorter than 0.12 marks a clump, whose direction is
        // mostly a matter of noise. Infinity fails the limit of 1 in `startPieces`.
        if (line->Length() < shortest * tolerances_[points.front()]) return HUGE_VAL;
        double bend = 0.0;
        for (const int i : points)
            bend = std::max(bend, line->Distance(points_[i]) / tolerances_[i]);
        return bend;
    }

    /// Whether no gap parts them, as between the legs of a table.
    bool isConnected(const std::vector<int>& points) const
    {
        // Walks the links from the first point, but only to points of the set, so a way round
        // through others does not count. Erasing marks a point as reached and keeps it from being
        // visited twice.
        std::set<int> others(points.begin() + 1, points.end());
        std::vector<int> reached = {points.front()};
        for (std::size_t next = 0; next < reached.size(); ++next) {
            for (const int i : links_[reached[next]]) {
                if (others.erase(i) > 0) reached.push_back(i);
            }
        }
        return others.empty();
    }

    const std::vector<RyGePoint2d>& points_;
    /// How far each point may lie from its curve.
    std::vector<double> tolerances_;
    std::vector<int> pieceOfPoint_;
    /// The points next to each point, with no gap between.
    std::vector<std::vector<int>> links_;
    std::vector<FittedCluster> pieces_;
};

}  // namespace

std::vector<FittedCluster> GrowPieces(std::vector<FittedCluster> pieces,
                                      const std::vector<RyGePoint2d>& points, const NearestPoints& nearest,
                                      double spacing, std::size_t fewestPoints, double joinDistance,
                                      double widestGap)
{
    return PieceGrower(points, nearest, spacing, joinDistance)
        .grow(std::move(pieces), fewestPoints, widestGap);
}

}  // namespace Norvane::Ko::detail
