/*
 * Draws random strokes, scatters noisy points along them and tells whether fitted curves follow
 * the strokes. The constructor draws and turns the strokes, measures them, derives the spacing
 * from their length and picks the points from dense copies. The check needs that length and
 * spacing for its tolerance, and compares dense copies of strokes and curves in both directions.
 * One engine serves all draws in turn, so an added or moved draw changes what each seed gives.
 */
#include "tests/support/DrawnStrokes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"

namespace {

using Point = std::complex<double>;
using Stroke = DrawnStrokes::Stroke;
using Norvane::Ko::BSpline;

constexpr double pi = std::numbers::pi;

/// Points so dense that the nearest one tells the distance.
Stroke Dense(const Stroke& corners, double step)
{
    Stroke result;
    // Each side leaves out its end, which the next one begins with; the last is added below. A
    // side of length 1 and a step of 0.3 give four steps of 0.25, and a side without length gives
    // none. At least one corner is needed.
    for (std::size_t i = 1; i < corners.size(); ++i) {
        const Point way = corners[i] - corners[i - 1];
        const double steps = std::ceil(std::abs(way) / step);
        for (double k = 0.0; k < steps; ++k)
            result.push_back(corners[i - 1] + k / steps * way);
    }
    result.push_back(corners.back());
    return result;
}

template <class PointAt>
Stroke Along(const PointAt& pointAt)
{
    constexpr double steps = 400.0;
    Stroke result;
    for (double i = 0.0; i <= steps; ++i)
        result.push_back(pointAt(i / steps));
    return result;
}

std::vector<Stroke> Draw(StrokeKind kind, std::mt19937& engine)
{
    const auto between = [&](double low, double high) {
        return std::uniform_real_distribution<double>(low, high)(engine);
    };
    const double a = between(3.0, 7.0), b = between(3.0, 7.0);
    const unsigned which = engine();
    switch (kind) {
        case StrokeKind::corners:
            if (which % 3 == 0) return {{{0, 0}, {a, 0}, {a, b}, {0, b}, {0, 0}}};
            if (which % 3 == 1) return {{{0, 0}, {10, 0}, {10, a}, {b, a}, {b, 10}, {0, 10}, {0, 0}}};
            return {{{0, 0}, {a, 0}, {a, 0.2 * b}, {a + b, 0.2 * b}}};
        case StrokeKind::bends:
            if (which % 2 == 0) {  // a river, of as few as ten points a bend
                const double bends = std::round(a + b);
                return {
                    Along([&](double t) { return Point(40 * t, 20 / bends * std::sin(pi * bends * t)); })};
            }
            // The other half of the bends share the shapes of the dashes, but keep their own kind
            // and so have no gaps.
            [[fallthrough]];
        case StrokeKind::dashes:
            if (which % 3 == 0) {
                return {Along(
                    [&](double t) { return std::polar(a + 0.1 * b * std::cos(6 * pi * t), 2 * pi * t); })};
            }
            return {Along([&](double t) { return Point(40 * t, 0.3 * a * std::sin(3 * b * t)); })};
        case StrokeKind::loop:
            if (which % 2 == 0) {  // a figure of eight, whose ends may stop just short of its middle
                const double open = which % 4 == 0 ? 0.005 * a : 0.0;
                return {Along([&](double t) {
                    const double turn = 2 * pi * std::lerp(open, 1.0 - open, t);
                    return Point(a * std::sin(turn), b * std::sin(2 * turn));
                })};
            }
            // The way back, 0.35 * a, is at least 1.05 and so outweighs the way forward where turn
            // is 0 or 2 pi. There the curve runs backwards and makes its two loops.
            return {Along([&](double t) {
                const double turn = pi * (4 * t - 1);
                return Point(turn - 0.35 * a * std::sin(turn), -0.35 * a * std::cos(turn));
            })};
        case StrokeKind::apart:
            return {{{0, 0}, {10, 0}, {10, a}},
                    Along([&](double t) { return Point(20, 0) + std::polar(0.5 * b, 2 * pi * t); }),
                    {{0, 20}, {a, 20 + b}}};
        case StrokeKind::branches:
            break;
    }
    switch (which % 7) {
        case 0:  // X
            return {{{0, 0}, {10, 2 * a}}, {{0, 2 * a}, {10, 0}}};
        case 1:  // Y
            return {{{0, 10}, {5, a}, {10, 10}}, {{5, 0}, {5, a}}};
        case 2:  // H
            return {{{0, 0}, {0, 10}}, {{b, 0}, {b, 10}}, {{0, a}, {b, a}}};
        case 3:  // E
            return {{{5, 0}, {0, 0}, {0, 10}, {5, 10}}, {{0, a}, {4, a}}};
        case 4:  // a hash
            return {
                {{a, 0}, {a, 12}}, {{a + 2, 0}, {a + 2, 12}}, {{0, b}, {12, b}}, {{0, b + 2}, {12, b + 2}}};
        case 5:  // a room with a wall inside
            return {{{0, 0}, {10, 0}, {10, 8}, {0, 8}, {0, 0}}, {{a, 0}, {a, b}}};
        // The side road leaves the main one at (b, 0) in its very direction and turns left by 90
        // degrees, so there is no angle at the junction.
        default:  // a side road
            return {{{-20, 0}, {20, 0}}, Along([&](double t) {
                        return Point(b, 2 * a) - 2 * a * std::polar(1.0, pi / 2 * (1 + t));
                    })};
    }
}

/// From the points of one curve to the nearest ones of another.
struct Distances {
    Distances(const Stroke& from, const Stroke& to)
    {
        for (const Point& p : from) {
            // Squares are compared and just the smallest one gets a root. If the other curve has
            // no points, the distance stays infinite.
            double nearest = HUGE_VAL;
            for (const Point& q : to)
                nearest = std::min(nearest, std::norm(p - q));
            nearest = std::sqrt(nearest);
            largest = std::max(largest, nearest);
            mean += nearest / static_cast<double>(from.size());
        }
    }
    double mean = 0.0, largest = 0.0;
};

}  // namespace

std::string_view NameOf(StrokeKind kind)
{
    // The value of the kind is the index, so the names must stand in the order of the enumeration.
    constexpr std::string_view names[] = {"corners", "bends", "dashes", "loop", "branches", "apart"};
    return names[static_cast<int>(kind)];
}

DrawnStrokes::DrawnStrokes(StrokeKind drawn, unsigned seed) : kind(drawn)
{
    std::mt19937 engine(seed);
    strokes = Draw(kind, engine);
    std::uniform_real_distribution<double> random;
    const Point heading = std::polar(1.0, 2 * pi * random(engine));
    for (Stroke& stroke : strokes) {
        for (Point& p : stroke)
            p *= heading;
        for (std::size_t i = 1; i < stroke.size(); ++i)
            length += std::abs(stroke[i] - stroke[i - 1]);
    }

    // From 150 to 3000 points, evenly on a logarithmic scale.
    const int count = static_cast<int>(150.0 * std::pow(20.0, random(engine)));
    spacing = length / count;
    std::normal_distribution<double> noise(0.0, spacing * random(engine));
    const bool isEven = engine() % 2 == 0;
    constexpr double dashes = 8.0, gap = 0.3;
    for (const Stroke& stroke : strokes) {
        // Twenty places to a spacing, so taking each twentieth below gives one point per spacing
        // on average.
        const Stroke places = Dense(stroke, 0.05 * spacing);
        const double perPoint = 20.0;
        for (double i = 0.0; i < static_cast<double>(places.size()); i += perPoint) {
            const double place = isEven ? i : random(engine) * static_cast<double>(places.size() - 1);
            // The position within one of eight equal sections of the stroke. What lies between
            // 0.35 and 0.65 of a section is left out and makes the gap.
            const double onDash = std::fmod(dashes * place / static_cast<double>(places.size()), 1.0);
            if (kind == StrokeKind::dashes && std::abs(onDash - 0.5) < 0.5 * gap) continue;
            const Point p = places[static_cast<std::size_t>(place)];
            points.push_back({p.real() + noise(engine), p.imag() + noise(engine)});
        }
    }
    // Without this the order of the points would give away the course of the strokes.
    std::ranges::shuffle(points, engine);
}

bool DrawnStrokes::isFollowedBy(const std::vector<BSpline>& curves) const
{
    // Below 400 points the spacing decides, above it the length. A length of 40 allows 3.2 with
    // 150 points and 1.2 with 3000. Places a tenth of that apart falsify a distance by a twentieth
    // at most.
    const double off = std::max(0.03 * length, 12.0 * spacing), step = 0.1 * off;
    Stroke drawn, fitted;
    for (const Stroke& stroke : strokes)
        std::ranges::copy(Dense(stroke, step), std::back_inserter(drawn));
    for (const BSpline& curve : curves) {
        std::vector<RyGePoint3d> controlPoints;
        for (const Norvane::Ko::Point3d& p : curve.controlPoints)
            controlPoints.push_back({p.x, p.y, 0.0});
        const RyGeImpNurbCurve3d spline(3, RyGeKnotVector(curve.knots), controlPoints);
        // Four chords to each control point stand for the curve, and Dense fills them up.
        const int steps = 4 * static_cast<int>(controlPoints.size());
        Stroke places;
        for (int i = 0; i <= steps; ++i) {
            const RyGePoint3d p = spline.evalPoint(
                std::lerp(spline.startParam(), spline.endParam(), static_cast<double>(i) / steps));
            places.push_back({p.x, p.y});
        }
        std::ranges::copy(Dense(places, step), std::back_inserter(fitted));
    }
    // No curves follow nothing, and there would be no points to measure to.
    if (fitted.empty()) return false;
    const Distances ofFitted(fitted, drawn), ofDrawn(drawn, fitted);
    // Tight bends are no higher than that. A curve that passes over them is far from them in the mean.
    constexpr double farInMean = 0.06;
    if (kind == StrokeKind::bends && ofFitted.mean > farInMean * off) return false;
    // The first distance finds curves that stray from the strokes, the second finds strokes that
    // no curve covers.
    return ofFitted.largest <= off && ofDrawn.largest <= off;
}
