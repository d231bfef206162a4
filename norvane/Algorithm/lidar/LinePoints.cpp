/*
 * Marks the cells of an image that lie on bright or dark lines, row by row. CodesOf condenses the
 * derivatives at a cell into a response, the angle of the line's normal and an offset along it.
 * The normal comes from SymmetricEigen2x2, as the direction in which the image bends most.
 * GradientCode keeps the slope as well when it is wanted.
 */
#include "norvane/Algorithm/lidar/LinePoints.h"

#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/lidar/SmoothedDerivatives.h"

namespace Norvane::Ko::detail {

namespace {

/// Codes of one cell from the derivatives there. The line runs where the image is brightest, or darkest,
/// across it.
LinePointCodes CodesOf(const SmoothedDerivatives& image, int column, LINE_MODE mode)
{
    const double rr = image.rr[column], rc = image.rc[column], cc = image.cc[column];
    const double sign = mode == LINE_MODE::Bright ? -1.0 : 1.0;
    // The larger eigenvalue has the sign of their sum. Most cells end here, which is much faster.
    if (sign * (rr + cc) < 0.0) return {};
    const Eigen2x2 eigen = SymmetricEigen2x2(rr, rc, cc);
    const double strength = sign * eigen.values[0];
    if (!(strength > 0.0)) return {};

    LinePointCodes codes;
    // At least 1, since 0 means no line: a strength of 0.02 gives 1, one of 3.27 gives 32, and
    // from 25.5 up it is 255.
    codes.response = static_cast<std::uint8_t>(std::clamp(10.0 * strength, 1.0, 255.0));
    const auto [u, v] = eigen.vectors[0];
    const double bend = rr * u * u + 2.0 * rc * u * v + cc * v * v;
    if (bend == 0.0) return codes;
    // A Newton step to where the slope along the normal is 0. With the normal (1, 0), a slope of
    // 0.4 and a bend of -2, the line passes 0.2 cells on.
    const double offset = -(image.r[column] * u + image.c[column] * v) / bend;
    constexpr double farthest = 0.6;  // from the middle of the cell, along either side
    // The cell keeps its response, but angle and offset stay 0, which LineLinker::isLinePoint
    // turns down.
    if (std::abs(offset * u) > farthest || std::abs(offset * v) > farthest) return codes;

    const double angle = std::atan2(v, u) / decodingPi;
    if (std::abs(angle) <= 1.0) codes.angle = static_cast<std::int8_t>(angle * codeScale);
    if (std::abs(offset) <= 1.0) codes.offset = static_cast<std::int8_t>(offset * codeScale);
    return codes;
}

std::uint16_t GradientCode(double r, double c)
{
    return static_cast<std::uint16_t>(std::clamp(1000.0 * std::sqrt(r * r + c * c), 1.0, 65535.0));
}

}  // namespace

ErrorCode DetectLinePoints(const Raster<unsigned char>& image, double sigma, LINE_MODE mode,
                           bool wantGradient, LinePointRasters& found, Progress& progress)
{
    ProgressTicker ticker(progress, image.rows());
    found.points = Raster<LinePointCodes>(image.rows(), image.columns());
    if (wantGradient) found.gradient = Raster<std::uint16_t>(image.rows(), image.columns(), 1);

    SmoothedDerivatives derivatives(image, sigma);
    for (int row = 0; row < image.rows(); ++row) {
        if (ticker.tick(row)) return ErrorCode::Cancelled;
        // The derivatives hold one row at a time, so this must come before CodesOf reads them.
        derivatives.computeRow(row);
        for (int column = derivatives.begin(); column < derivatives.end(); ++column) {
            found.points[row][column] = CodesOf(derivatives, column, mode);
            if (wantGradient)
                found.gradient[row][column] = GradientCode(derivatives.r[column], derivatives.c[column]);
        }
    }
    return ErrorCode::Success;
}

Eigen2x2 SymmetricEigen2x2(double rr, double rc, double cc)
{
    double cosine = 1.0, sine = 0.0, first = rr, second = cc;
    if (rc != 0.0) {
        // One Jacobi rotation clears rc. Taking the smaller root for the tangent keeps the turn
        // within 45 degrees. For (2 1; 1 2) theta is 0, the tangent 1, and the values are 1 and 3.
        const double theta = 0.5 * (cc - rr) / rc;
        const double size = 1.0 / (std::abs(theta) + std::sqrt(theta * theta + 1.0));
        const double tangent = theta < 0.0 ? -size : size;
        cosine = 1.0 / std::sqrt(tangent * tangent + 1.0);
        sine = tangent * cosine;
        first = rr - tangent * rc;
        second = cc + tangent * rc;
    }
    const double firstSize = std::abs(first), secondSize = std::abs(second);
    if (firstSize > secondSize || (firstSize == secondSize && first < second))
        return {{first, second}, {{cosine, -sine}, {sine, cosine}}};
    return {{second, first}, {{sine, cosine}, {cosine, -sine}}};
}

}  // namespace Norvane::Ko::detail
