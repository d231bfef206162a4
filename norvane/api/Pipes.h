#pragma once

#include <cstddef>
#include <vector>

#include "norvane/Export.h"
#include "norvane/api/PointData.h"
#include "norvane/api/Progress.h"
#include "norvane/api/Records.h"
#include "norvane/api/Shapes.h"

namespace Norvane::Ko {

// Pipes are found in any unit. Nominal sizes and fittings are in metres, so corrections want metres, too.
// Angles are in radians.
//
// A pipe shows when its diameter is at least six times the point spacing there; where a scanner on a vehicle
// set the points in lines, also twice the distance of the lines. Depth cameras show pipes up to 2 m away;
// farther off, their distances are too coarse.

/// A straight piece of a pipe, or an elbow.
struct PipeElement {
    static constexpr int straight = 1;
    static constexpr int elbow = 2;

    int kind = 0;
    /// Of the tube.
    double radius = 0.0;
    /// Straight piece: the start of its axis. Elbow: the centre of the bend.
    Point3d point;
    /// Straight piece: the position where its axis ends. Elbow: the unit normal n of the bend's plane.
    Vector3d vector;

    // Elbows only. Their centre line runs through `point` + `bendRadius` (cos t r + sin t (n x r)) from
    // `startAngle` to `endAngle`, which may be the smaller one.

    /// The unit direction r from the centre at angle 0.
    Vector3d refDirection;
    double startAngle = 0.0;
    double endAngle = 0.0;
    double bendRadius = 0.0;
};

/// Runs of pipe, piece after piece. A new run begins with a straight piece that neither follows an elbow nor
/// starts where the one before ends.
struct Pipe {
    std::vector<PipeElement> elements;
};

/// Follows the pipe on which the point of the scan nearest to `seed` lies, from piece to piece, and appends
/// its straight pieces and elbows in the order in which they are found; `CorrectPipe` orders and joins them.
/// Where something hides the pipe, such as a flange, a support or a shadow, it goes on behind it, up to 0.8
/// times the length of the piece or elbow before. Stretches of fewer than 200 points are missed, such as the
/// elbows of small pipes: `CorrectPipe` with `standard` puts these back. When no surface shows at `seed` or
/// beside it, the search goes on from random points, and may answer another pipe of the scan. Of the option
/// it reads `distanceFactor`, `normalThreshold` and `minSupport`. Success also when there is no pipe; Failed
/// when there is no such point, Cancelled when the callback asked to stop.
NORVANE_API ErrorCode ExtractPipe(PCDataHandle& data, Point3d seed, const QuadricOption& option, Pipe& pipe,
                                  IProgressCallback* callback);

/// Appends the straight pieces of all pipes of a scan, each of more than 300 points; where something hides a
/// pipe, a new piece begins. `CorrectPipe` with `standard` joins them and puts the elbows between them. In
/// scans from tripods `DetectCylinders` finds more small ones. Reads the same fields of the option. Failed
/// when there are none, Cancelled when the callback asked to stop; nothing is appended then.
NORVANE_API ErrorCode DetectPipe(PCDataHandle& data, const QuadricOption& option, Pipe& pipe,
                                 IProgressCallback* callback);

/// Makes a regular pipe of measured pieces: pieces of about the same diameter get the same, runs that are
/// about flat become flat, joints turn by 0, 45 or 90 degrees, and the pieces end where they meet the next
/// one, its elbow or, at a tee, the axis of the main pipe. Each run starts at the free end of the piece that
/// comes first in `input`.
///
/// 45 degrees stand for any turn of 30 to 60, and less becomes straight. Where a pipe really turns by some
/// other angle, such as 20 or 30 degrees, what follows behind another bend moves by up to half a metre.
///
/// `standard` gives pipes the nearest nominal size from 1/2 to 12 inches, and elbows the dimensions of
/// standard fittings of that size, which bend by some 1.6 to 2 diameters, smaller only where there is no
/// room. Welded elbows are often tighter: the pieces beside them then come out too short. The nominal size
/// counts as the diameter. Steel pipes measure more, and would get the next size as often as their own. For
/// these, first set each `radius` to half the nominal size whose outer diameter is nearest to the measured
/// one, and in the output the other way round:
///
///     inches       1/2   3/4     1 1 1/4 1 1/2     2 2 1/2     3 3 1/2     4     5     6     8    10    12
///     outer (mm)  21.3  26.7  33.4  42.2  48.3  60.3  73.0  88.9 101.6 114.3 141.3 168.3 219.1 273.1 323.9
///
/// Without `standard` the measured sizes stay, and there are elbows where `input` has some.
///
/// The pieces should belong together: leave out tanks and specks, which `DetectPipe` also finds. Ends whose
/// axes meet are joined across gaps of up to 0.8 times the length of the longer piece, also between pipes
/// that have nothing to do with each other. No elbow leads to a pipe of less than 0.6 times the diameter.
///
/// `output` stays unchanged with Failed, when `standard` is set and there is no straight piece, and with
/// InvalidInput, when a radius isn't positive or a position is no number.
NORVANE_API ErrorCode CorrectPipe(const Pipe& input, bool standard, Pipe& output,
                                  IProgressCallback* callback);

// Single steps of that correction, for lists of straight pieces. They change the lists in place and answer
// InvalidInput, with the lists unchanged, when a list is empty or holds what is no number, or when the
// arguments don't fit together.

/// Gives diameters that differ by at most 5 % their mean; `snap` makes it the nearest nominal size.
/// 0 stands for an unknown diameter; InvalidInput also for what is negative or no number.
NORVANE_API ErrorCode PipeDiametersCorrection(std::vector<double>& diameters, bool snap);

/// Brings groups of pieces, each given by the middle and the direction of its axis, into one plane each. Of
/// two pieces that aren't parallel only the second moves, until its axis meets the first; none turns.
/// `groups` holds n x n bits for n pieces: bit k n + c says whether piece k belongs to group c.
NORVANE_API ErrorCode PipeCoPlanarCorrection(std::vector<Point3d>& points, std::vector<Vector3d>& directions,
                                             const std::vector<bool>& groups);

/// Turns piece `j` so that it encloses 0, 45 or 90 degrees with piece `i`, whichever is nearest. Both
/// directions then lead from `i` towards `j`; that of `j` need not be of unit length.
NORVANE_API ErrorCode PipeAngleCorrection(std::vector<Point3d>& points, std::vector<Vector3d>& directions,
                                          std::size_t i, std::size_t j);

}  // namespace Norvane::Ko
