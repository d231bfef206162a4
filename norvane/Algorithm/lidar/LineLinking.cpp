#include "norvane/Algorithm/lidar/LineLinking.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <numbers>
#include <optional>
#include <utility>

namespace Norvane::Ko::detail {

namespace {

constexpr double pi = std::numbers::pi;

double AngleBelowTwoPi(double angle)
{
    return angle >= 2.0 * pi ? angle - 2.0 * pi : angle;
}

/// The angle in [0, pi) of the same line as `angle`, which lies between -pi and 2 pi.
double AngleOfLine(double angle)
{
    if (angle < 0.0) angle += 2.0 * pi;
    return angle >= pi ? angle - pi : angle;
}

/// Between two lines without direction.
double AngleBetweenLines(double a, double b)
{
    const double difference = std::abs(a - b);
    return difference >= pi / 2.0 ? pi - difference : difference;
}

/// `angle`, in [0, pi), or its opposite, whichever is closer to `previous`.
double AngleTurnedTo(double previous, double angle)
{
    const auto distance = [previous](double other) {
        const double difference = std::abs(other - previous);
        return difference >= pi ? 2.0 * pi - difference : difference;
    };
    return distance(angle) < distance(angle + pi) ? angle : angle + pi;
}

/// What an angle code says about the line there.
struct Direction {
    double cosine, sine;  // of the normal
    double normal;        // in [0, pi)
    double line;          // in [0, pi)
    int octant;           // of the line, 0 to 3
};

const Direction& DirectionOf(std::int8_t angleCode)
{
    static const auto directions = [] {
        std::array<Direction, 256> all;
        for (int code = -128; code < 128; ++code) {
            const double angle = code / codeScale * decodingPi;
            const double cosine = std::cos(angle), sine = std::sin(angle);
            const double line = AngleOfLine(std::atan2(cosine, -sine));
            const int octant = static_cast<int>(std::floor(4.0 / pi * line + 0.5)) % 4;
            all[code + 128] = {cosine, sine, AngleOfLine(std::atan2(sine, cosine)), line, octant};
        }
        return all;
    }();
    return directions[angleCode + 128];
}

/// From a cell on a line that runs in the direction of an octant: the cells in which the line may go on, the
/// likeliest first, and those beside it that may show the same line once more.
struct OctantNeighbours {
    RasterCell next[3], beside[2];
};
constexpr OctantNeighbours octantNeighbours[8] = {
    {{{1, 0}, {1, -1}, {1, 1}}, {{0, 1}, {0, -1}}},    {{{1, 1}, {1, 0}, {0, 1}}, {{-1, 1}, {1, -1}}},
    {{{0, 1}, {1, 1}, {-1, 1}}, {{-1, 0}, {1, 0}}},    {{{-1, 1}, {0, 1}, {-1, 0}}, {{-1, -1}, {1, 1}}},
    {{{-1, 0}, {-1, 1}, {-1, -1}}, {{0, -1}, {0, 1}}}, {{{-1, -1}, {-1, 0}, {0, -1}}, {{1, -1}, {-1, 1}}},
    {{{0, -1}, {-1, -1}, {1, -1}}, {{1, 0}, {-1, 0}}}, {{{1, -1}, {0, -1}, {1, 0}}, {{1, 1}, {-1, -1}}},
};

/// Of the two octants in which a line without direction runs, the one that goes on from `previous`.
int OctantAfter(int previous, int octant)
{
    const int turn = (previous - octant + 8) % 8;
    return turn >= 3 && turn <= 5 ? octant + 4 : octant;
}

RasterCell operator+(const RasterCell& a, const RasterCell& b)
{
    return {a.row + b.row, a.column + b.column};
}

bool IsSamePlace(const LinePoint& a, const LinePoint& b)
{
    return a.row == b.row && a.column == b.column;
}

/// A line that others meet on the way, at one of its points.
struct Meeting {
    std::size_t line, position;
};

class LineLinker {
public:
    explicit LineLinker(const Raster<LinePointCodes>& points)
        : points_(points), owners_(points.rows(), points.columns(), nobody)
    {
    }

    std::vector<RasterLine> link(Progress& progress);

private:
    enum class Pass { First, Second };
    static constexpr std::uint32_t nobody = 0xffffffff;
    /// Of cells that were on a line too short to keep. Lines may still run through them, but none starts
    /// there.
    static constexpr std::uint32_t released = nobody - 1;

    bool isLinePoint(const RasterCell& cell) const;
    const Direction& directionAt(const RasterCell& cell) const { return DirectionOf(points_[cell].angle); }
    LinePoint pointAt(const RasterCell& cell, double angle) const;
    std::vector<RasterCell> cellsByResponse() const;

    void traceFrom(const RasterCell& seed);
    void follow(const RasterCell& seed, Pass pass);
    std::optional<RasterCell> nextCell(const RasterCell& cell, int octant) const;
    void claim(const RasterCell& cell) { owners_[cell] = static_cast<std::uint32_t>(lines_.size()); }
    void claimBeside(const RasterCell& cell, int octant);
    void release(const RasterCell& seed);

    void meet(std::size_t other, Pass pass);
    void meetItself(Pass pass);
    void splitAtMeetings();
    void split(std::size_t line, const std::vector<std::size_t>& positions);

    const Raster<LinePointCodes>& points_;
    /// The number of the line that each cell belongs to.
    Raster<std::uint32_t> owners_;
    std::vector<RasterLine> lines_;
    std::vector<Meeting> meetings_;
    /// The line being traced, which will have the next number.
    RasterLine current_;
};

bool LineLinker::isLinePoint(const RasterCell& cell) const
{
    if (!points_.contains(cell)) return false;
    const LinePointCodes codes = points_[cell];
    if (codes.response == 0 || (codes.angle == 0 && codes.offset == 0)) return false;
    constexpr double farthest = 0.6;
    const Direction& direction = DirectionOf(codes.angle);
    const double offset = codes.offset / codeScale;
    return std::abs(direction.cosine * offset) <= farthest && std::abs(direction.sine * offset) <= farthest;
}

LinePoint LineLinker::pointAt(const RasterCell& cell, double angle) const
{
    const Direction& direction = directionAt(cell);
    const double offset = points_[cell].offset / codeScale;
    return {static_cast<float>(cell.row + offset * direction.cosine),
            static_cast<float>(cell.column + offset * direction.sine), static_cast<float>(angle)};
}

/// All cells on lines, the clearest first, equally clear ones row by row.
std::vector<RasterCell> LineLinker::cellsByResponse() const
{
    std::array<std::size_t, 257> starts = {};
    const auto forEachLinePoint = [this](const auto& visit) {
        for (int row = 0; row < points_.rows(); ++row) {
            for (int column = 0; column < points_.columns(); ++column) {
                if (isLinePoint({row, column})) visit(255 - points_[row][column].response, row, column);
            }
        }
    };
    forEachLinePoint([&](int rank, int, int) { ++starts[rank + 1]; });
    for (std::size_t rank = 1; rank < starts.size(); ++rank)
        starts[rank] += starts[rank - 1];
    std::vector<RasterCell> cells(starts.back());
    forEachLinePoint([&](int rank, int row, int column) { cells[starts[rank]++] = {row, column}; });
    return cells;
}

std::vector<RasterLine> LineLinker::link(Progress& progress)
{
    const std::vector<RasterCell> seeds = cellsByResponse();
    ProgressTicker ticker(progress, seeds.size());
    for (std::size_t i = 0; i < seeds.size(); ++i) {
        if (ticker.tick(i)) return {};
        if (owners_[seeds[i]] == nobody) traceFrom(seeds[i]);
    }
    splitAtMeetings();
    return std::move(lines_);
}

void LineLinker::traceFrom(const RasterCell& seed)
{
    const Direction& direction = directionAt(seed);
    current_ = {};
    current_.points.push_back(pointAt(seed, AngleBelowTwoPi(direction.line + pi / 2.0)));
    claim(seed);
    claimBeside(seed, direction.octant);
    follow(seed, Pass::First);
    std::ranges::reverse(current_.points);
    if (current_.junctions != Junction::closed) follow(seed, Pass::Second);

    if (current_.points.size() < 2) {
        release(seed);
    } else {
        lines_.push_back(std::move(current_));
    }
}

/// Goes on from cell to cell until the line ends or meets a line.
void LineLinker::follow(const RasterCell& seed, Pass pass)
{
    const Direction& start = directionAt(seed);
    int octant = start.octant + (pass == Pass::Second ? 4 : 0);
    double normal = AngleBelowTwoPi(start.line + pi / 2.0);
    RasterCell cell = seed;
    while (true) {
        octant = OctantAfter(octant, directionAt(cell).octant);
        const std::optional<RasterCell> next = nextCell(cell, octant);
        claimBeside(cell, octant);
        if (!next) return;

        cell = *next;
        normal = AngleTurnedTo(normal, directionAt(cell).normal);
        current_.points.push_back(pointAt(cell, normal));
        const std::uint32_t owner = owners_[cell];
        if (owner == lines_.size()) return meetItself(pass);
        if (owner < lines_.size()) return meet(owner, pass);
        claim(cell);
    }
}

/// The neighbour that continues the line with the least jump and turn.
std::optional<RasterCell> LineLinker::nextCell(const RasterCell& cell, int octant) const
{
    std::optional<RasterCell> best;
    double lowestCost = 0.0;
    const LinePoint here = pointAt(cell, 0.0);
    for (const RasterCell& step : octantNeighbours[octant].next) {
        const RasterCell neighbour = cell + step;
        if (!isLinePoint(neighbour)) continue;
        const LinePoint there = pointAt(neighbour, 0.0);
        const double cost = std::hypot(there.row - here.row, there.column - here.column) +
                            AngleBetweenLines(directionAt(cell).line, directionAt(neighbour).line);
        if (best && cost >= lowestCost) continue;
        best = neighbour;
        lowestCost = cost;
    }
    return best;
}

/// A line between two cells shows in both: the second one must not become a line of its own.
void LineLinker::claimBeside(const RasterCell& cell, int octant)
{
    constexpr double sameDirection = pi / 6.0;
    for (const RasterCell& step : octantNeighbours[octant].beside) {
        const RasterCell neighbour = cell + step;
        if (isLinePoint(neighbour) &&
            AngleBetweenLines(directionAt(cell).line, directionAt(neighbour).line) < sameDirection)
            claim(neighbour);
    }
}

void LineLinker::release(const RasterCell& seed)
{
    for (int row = seed.row - 1; row <= seed.row + 1; ++row) {
        for (int column = seed.column - 1; column <= seed.column + 1; ++column) {
            if (points_.contains({row, column}) && owners_[row][column] == lines_.size())
                owners_[row][column] = released;
        }
    }
}

/// Ends the current line on the line that owns its last cell.
void LineLinker::meet(std::size_t other, Pass pass)
{
    const std::vector<LinePoint>& points = lines_[other].points;
    const LinePoint last = current_.points.back();
    auto met = std::ranges::find_if(points, [&](const LinePoint& p) { return IsSamePlace(p, last); });
    if (met == points.end()) {
        met = std::ranges::min_element(points, {}, [&](const LinePoint& p) {
            return std::hypot(p.row - last.row, p.column - last.column);
        });
        const double angle = AngleTurnedTo(last.angle, AngleOfLine(met->angle));
        current_.points.push_back({met->row, met->column, static_cast<float>(angle)});
    }
    if (met == points.begin() || met + 1 == points.end()) return;
    current_.junctions |= pass == Pass::First ? Junction::atStart : Junction::atEnd;
    meetings_.push_back({other, static_cast<std::size_t>(met - points.begin())});
}

void LineLinker::meetItself(Pass pass)
{
    const std::vector<LinePoint>& points = current_.points;
    const auto met =
        std::ranges::find_if(points, [&](const LinePoint& p) { return IsSamePlace(p, points.back()); });
    if (met + 1 == points.end()) return;  // a cell beside the line, not on it
    if (met == points.begin()) {
        current_.junctions = Junction::closed;
        return;
    }
    std::size_t position = met - points.begin();
    if (pass == Pass::First) position = points.size() - 1 - position;  // the points will be reversed
    current_.junctions |= pass == Pass::First ? Junction::atStart : Junction::atEnd;
    meetings_.push_back({lines_.size(), position});
}

void LineLinker::splitAtMeetings()
{
    std::ranges::sort(meetings_, [](const Meeting& a, const Meeting& b) {
        return std::pair(a.line, a.position) < std::pair(b.line, b.position);
    });
    std::vector<std::size_t> positions;
    for (std::size_t i = 0; i < meetings_.size(); ++i) {
        positions.push_back(meetings_[i].position);
        if (i + 1 < meetings_.size() && meetings_[i + 1].line == meetings_[i].line) continue;
        split(meetings_[i].line, positions);
        positions.clear();
    }
}

/// Cuts a line at the given positions, which ascend. Every piece keeps the points at both of its ends.
void LineLinker::split(std::size_t line, const std::vector<std::size_t>& positions)
{
    RasterLine whole = std::move(lines_[line]);
    std::vector<LinePoint>& points = whole.points;
    if (positions.size() == 1 && IsSamePlace(points.front(), points.back())) {
        // A ring that one line meets starts there.
        points.pop_back();
        std::ranges::rotate(points, points.begin() + positions[0]);
        points.push_back(points.front());
        whole.junctions = Junction::atBothEnds;
        lines_[line] = std::move(whole);
        return;
    }

    std::size_t start = 0;
    for (std::size_t i = 0; i <= positions.size(); ++i) {
        const bool isFirst = i == 0, isLast = i == positions.size();
        const std::size_t end = isLast ? points.size() - 1 : positions[i];
        if (end > start) {
            RasterLine& piece = lines_.emplace_back();
            piece.points.assign(points.begin() + start, points.begin() + end + 1);
            piece.junctions = (isFirst ? whole.junctions & Junction::atStart : Junction::atStart) |
                              (isLast ? whole.junctions & Junction::atEnd : Junction::atEnd);
        }
        start = end;
    }
    lines_[line] = std::move(lines_.back());
    lines_.pop_back();
}

/// Turns the normals to one hand of the line: to rising rows where it runs to rising columns.
void OrientNormals(std::vector<LinePoint>& points)
{
    const std::size_t middle = (points.size() - 1) / 2;
    const LinePoint &a = points[middle], &b = points[middle + 1];
    if (std::cos(a.angle) * (b.column - a.column) - std::sin(a.angle) * (b.row - a.row) >= 0.0) return;
    for (LinePoint& point : points)
        point.angle = static_cast<float>(AngleBelowTwoPi(point.angle + pi));
}

}  // namespace

std::vector<RasterLine> LinkIntoContours(const Raster<LinePointCodes>& points, Progress& progress)
{
    std::vector<RasterLine> lines = LineLinker(points).link(progress);
    for (RasterLine& line : lines)
        OrientNormals(line.points);
    return lines;
}

}  // namespace Norvane::Ko::detail
