#pragma once

#include <complex>
#include <random>
#include <string_view>
#include <vector>

#include "norvane/api/Splines.h"

/// What is drawn: the first ones are single strokes, of which the last crosses itself; then strokes that
/// cross or branch, and several apart.
enum class StrokeKind { corners, bends, dashes, loop, branches, apart };
std::string_view NameOf(StrokeKind kind);

/// Strokes, and points scattered along them in any order.
struct DrawnStrokes {
    using Stroke = std::vector<std::complex<double>>;  // a fine polyline

    DrawnStrokes(StrokeKind kind, unsigned seed);

    /// Whether curves run along the strokes, along all of them, and nowhere else.
    bool isFollowedBy(const std::vector<Norvane::Ko::BSpline>& curves) const;

    StrokeKind kind;
    std::vector<Stroke> strokes;
    std::vector<Norvane::Ko::Point2d> points;
    double length = 0.0;
    double spacing = 0.0;  // of points that follow each other
};
