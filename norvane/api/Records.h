#pragma once

namespace Norvane::Ko {

/// A position. All coordinates of one data set are in one unit, which the host chooses.
struct Point3d {
    double x = 0.0, y = 0.0, z = 0.0;
};

/// A direction or a normal, not necessarily of unit length.
struct Vector3d {
    double x = 0.0, y = 0.0, z = 0.0;
};

/// A position in a plane.
struct Point2d {
    double x = 0.0, y = 0.0;
};

/// Takes a point of a plane, a section or a plan to its place in the world. Results have the matrix for it, 4
/// x 4 numbers, row by row.
inline Point3d ToWorld(const double (&matrix)[16], const Point2d& p, double height = 0.0)
{
    const auto row = [&](int i) {
        return matrix[i] * p.x + matrix[i + 1] * p.y + matrix[i + 2] * height + matrix[i + 3];
    };
    return {row(0), row(4), row(8)};
}

/// A line or an arc in the coordinates of its plane.
struct CurveRecord2d {
    static constexpr int line = 1;
    static constexpr int arc = 2;

    int kind = 0;
    /// Line: x and y of the start, x and y of the end, 0. Arc: x and y of the centre, start angle and end
    /// angle in radians from the x axis, radius.
    double d0 = 0.0, d1 = 0.0, d2 = 0.0, d3 = 0.0, d4 = 0.0;
    /// Arc: 1 when it runs counterclockwise from the start angle to the end angle, 0 when clockwise.
    unsigned char flag = 0;
};

/// What every operation answers.
enum class ErrorCode {
    Success = 0,
    /// The progress callback asked to stop.
    Cancelled = 100,
    /// The operation failed or found nothing.
    Failed = 101,
    /// Point data of an unsupported kind, empty input or an option out of range.
    InvalidInput = 103,
    /// A file could not be opened.
    FileOpenError = 400,
};

}  // namespace Norvane::Ko
