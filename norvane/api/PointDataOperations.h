#pragma once

#include <cstddef>
#include <vector>

#include "norvane/Export.h"
#include "norvane/api/PointData.h"
#include "norvane/api/Progress.h"
#include "norvane/api/Records.h"

// What can be asked of point data as a whole. An operation that doesn't answer `ErrorCode::Success` leaves
// its result as it was, unless said otherwise. A callback may be null.

namespace Norvane::Ko {

// Normals

/// For `CalcNormals`.
struct NormalEstimationOption {
    /// 1: all neighbours count alike. Any other value: nearer neighbours count more.
    int method = 1;
    /// How many neighbours each normal is fitted to, at least 5. Noise of half the point spacing and more
    /// wants 60.
    std::size_t k = 30;
    /// Turns all normals to the side from which their surface can be seen from above: into the air outdoors,
    /// but into the walls of a room, whose ceiling then looks up. Remove stray points first.
    bool orient = false;
};
NORVANE_API NormalEstimationOption defaultNormalEstimationOption();

struct NormalEstimationResult {
    /// Unit normals in the order of the points, appended to what is there.
    std::vector<Vector3d> normals;
};

/// Normals from the 10 nearest neighbours of each point, without any effect on the data. Where noise is
/// larger than a fifth of the point spacing, as in hand-held scans and drone photos, these are too few: use
/// `CalcNormals`. `Failed` for fewer than 10 points.
NORVANE_API ErrorCode GetNormals(PCDataHandle& handle, NormalEstimationResult& result);

/// The normals that the data keeps and all later operations use. Data that has them already answers those,
/// whatever the option says. `InvalidInput` for fewer points than `k`, `Failed` when cancelled.
NORVANE_API ErrorCode CalcNormals(PCDataHandle& handle, NormalEstimationOption option,
                                  NormalEstimationResult& result, IProgressCallback* callback);

// Point spacing

struct MeanDistanceResult {
    /// In the unit of the points.
    double meanDistance = 0.0;
};

/// Mean distance of a point to its 10 nearest neighbours where the cloud, seen from above, is densest. Points
/// in one place, where scanners put what they missed, count once. Takes little more than one pass over the
/// points. `Failed` for fewer than 2 points, and when no two lie near each other, as may be the case for a
/// handful.
NORVANE_API ErrorCode FastEstimateMeanDistance(PCDataHandle& handle, MeanDistanceResult& result);

struct LiDARTypeResult {
    /// For points in metres: 1 for a sparse scan, with a mean distance above 0.5, such as one from the air;
    /// else 0.
    int type = 0;
    /// As `FastEstimateMeanDistance` answers it.
    double meanDistance = 0.0;
};

NORVANE_API ErrorCode EstimateLiDARType(PCDataHandle& handle, LiDARTypeResult& result);

// Neighbour index

/// Prepares the data for all other operations, which otherwise do so when they first need it. `Failed` for
/// fewer than 2 points and when cancelled.
NORVANE_API ErrorCode InitializePointIndex(PCDataHandle& handle, IProgressCallback* callback);

/// Replaces `indices` by the index of the point nearest to each of `positions`; -1 for a position that is no
/// number.
NORVANE_API ErrorCode CheckPointIndex(PCDataHandle& handle, const std::vector<Point3d>& positions,
                                      std::vector<int>& indices);

// Curvatures

/// For `CalcCurvatures`; nothing to choose.
struct CurvatureCalcOptions {};

/// Lets the data compute both principal curvatures of every point, once; read them with
/// `PCDataBase::maxCurvatureAt` and `minCurvatureAt`. `InvalidInput` for data that is not in memory.
///
/// They follow from all points within 20 times the mean spacing, and are right where the surface bends in a
/// radius at least as large. Down to half of it, most are right to 30 %; tighter bends may be off by 60 %. A
/// million points take some 30 seconds, also where a scan is much denser than on average, as near the
/// scanner.
NORVANE_API ErrorCode CalcCurvatures(PCDataHandle& handle, CurvatureCalcOptions& options);

// Outliers

/// For `RemovePCSparseOutliers`. What suits depends on the scan, so there is no default.
struct OutlierRemovalOption {
    /// How many neighbours each point is compared with.
    std::size_t k = 0;
    /// How many times sparser than its neighbours a point must lie to be an outlier. Points of an even
    /// surface are near 1. With a `k` of 20, 2 finds most stray points and hardly any others.
    double threshold = 0.0;
};

struct OutlierRemovalResult {
    /// In increasing order. Empty when the search fails.
    std::vector<int> outlierIndices;
};

/// Finds the points that lie apart from all others. Not among them are rays that hit nothing, which a scanner
/// puts in one place, most points that hang in the air between an edge and what is behind it, and strays as
/// close to each other as rain. The data keeps what is found: to be rid of it, make new data from the rest.
/// `Failed` for data that is not in memory, fewer than 2 points, a `k` of 0 or a threshold that is not a
/// number.
NORVANE_API ErrorCode RemovePCSparseOutliers(PCDataHandle& handle, OutlierRemovalOption option,
                                             OutlierRemovalResult& result, IProgressCallback* callback);

// Smoothing

/// For `SmoothPointCloud`; nothing to choose.
struct SmoothOption {};

struct SmoothedResult {
    /// One for each point of the data, in the same order.
    std::vector<Point3d> points;
};

/// Moves each point towards the face on which it lies, as its neighbours there suggest. That takes off about
/// half of the noise and keeps edges. The data stays as it is. `Failed` for data that is not in memory, and
/// when the callback asked to stop while it was still being prepared.
NORVANE_API ErrorCode SmoothPointCloud(PCDataHandle& handle, SmoothOption& option, SmoothedResult& result,
                                       IProgressCallback* callback);

// Lines

/// For `ExtractLine`.
struct LineOption {
    /// Points nearer to the line than this, in the unit of the points, decide where it ends. On a thick
    /// object, such as a pole, all but the farthest ones do.
    double distanceThreshold = 0.05;
};
NORVANE_API LineOption defaultLineOption();

struct Line {
    Point3d startPoint;
    Point3d endPoint;
};

/// The segment that fits data of a single long object, such as a pole or an edge. Every point counts: leave
/// out those of other things, and of rays that hit nothing. Which end is the start is open. `InvalidInput`
/// for fewer than 4 points, `Failed` when fewer than 2 lie within the threshold.
NORVANE_API ErrorCode ExtractLine(PCDataHandle& handle, const LineOption& option, Line& line,
                                  IProgressCallback* callback);

// Meshes

/// For `ReconstructMesh`.
struct MeshOption {
    double meshValue1 = 1.4;
    double meshValue2 = 145.0;
    double meshValue3 = 10.0;
};
NORVANE_API MeshOption defaultMeshOption();

struct SimpleMesh {};

/// Reserved: meshes are not reconstructed yet, and both answer `Failed` for any data.
NORVANE_API ErrorCode ReconstructMesh(PCDataHandle& handle, const MeshOption& option, SimpleMesh& mesh,
                                      IProgressCallback* callback);
NORVANE_API ErrorCode ReconstructPossionMesh(PCDataHandle& handle, SimpleMesh& mesh,
                                             IProgressCallback* callback);

}  // namespace Norvane::Ko
