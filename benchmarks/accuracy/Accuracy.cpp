/*
 * Gathers the verdicts on a scene and, if something went wrong, a picture of it as SVG text. A
 * sketch stores strokes in the units of the scene and fits them to the page when it is written
 * out. Answers must be counted with `right` before `draw` is called, since `draw` goes by the
 * counts.
 */
#include "benchmarks/accuracy/Accuracy.h"

#include <algorithm>
#include <cmath>
#include <sstream>

void Sketch::points(const std::vector<RyGePoint2d>& points, const std::string& colour)
{
    strokes_.push_back({points, colour, true});
}

void Sketch::line(const RyGePoint2d& from, const RyGePoint2d& to, const std::string& colour)
{
    path({from, to}, colour);
}

void Sketch::path(const std::vector<RyGePoint2d>& corners, const std::string& colour)
{
    strokes_.push_back({corners, colour, false});
}

std::string Sketch::svg() const
{
    constexpr double width = 1200.0;
    constexpr std::size_t mostDots = 20'000;
    RyGePoint2d low = {1e300, 1e300}, high = {-1e300, -1e300};
    for (const Stroke& stroke : strokes_) {
        for (const RyGePoint2d& p : stroke.corners) {
            low = {std::min(low.x, p.x), std::min(low.y, p.y)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y)};
        }
    }
    // The longer side gets 1200 units: a plan of 12 by 8 has a scale of 100 and a view of 1220 by
    // 820 with its margins. The tiny last value avoids a division by zero when all points
    // coincide.
    const double scale = width / std::max({high.x - low.x, high.y - low.y, 1e-300});
    std::ostringstream out;
    out << "<svg xmlns='http://www.w3.org/2000/svg' viewBox='-10 -10 " << scale * (high.x - low.x) + 20.0
        << ' ' << scale * (high.y - low.y) + 20.0
        << "'>\n<rect x='-10' y='-10' width='100%' height='100%' fill='white'/>\n";
    // SVG counts y downwards, so heights are taken from the top. Rounding to tenths keeps the text
    // short.
    const auto place = [&](const RyGePoint2d& p) {
        out << std::round(10.0 * scale * (p.x - low.x)) / 10.0 << ' '
            << std::round(10.0 * scale * (high.y - p.y)) / 10.0;
    };
    for (const Stroke& stroke : strokes_) {
        out << "<path fill='none' stroke-linecap='round' stroke='" << stroke.colour << "' stroke-width='"
            << (stroke.isDots ? 1.5 : 2.5) << "' d='";
        // Thins large clouds to at most 20,000 dots: 50,000 points give a step of 3. Lines keep
        // all their corners.
        const std::size_t step = stroke.isDots ? 1 + stroke.corners.size() / mostDots : 1;
        for (std::size_t i = 0; i < stroke.corners.size(); i += step) {
            out << (stroke.isDots || i == 0 ? 'M' : 'L');
            place(stroke.corners[i]);
            // A line of no length, which the round caps turn into a dot.
            if (stroke.isDots) out << "h0";
        }
        out << "'/>\n";
    }
    out << "</svg>\n";
    return out.str();
}

void Judgement::right(bool isRight, const std::string& why)
{
    ++count;
    rightCount += isRight;
    if (!isRight && !why.empty()) reasons += (reasons.empty() ? "" : "; ") + why;
}

void Judgement::draw(const std::function<void(Sketch&)>& draw)
{
    // The counts are also equal before anything was judged, so a call that comes too early draws
    // nothing.
    if (!wantsPicture || rightCount == count) return;
    Sketch sketch;
    draw(sketch);
    picture = sketch.svg();
}
