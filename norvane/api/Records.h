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
