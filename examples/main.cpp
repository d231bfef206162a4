// A host program: takes a scan and prints what the library finds in it, one function a topic.

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <exception>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "ConsoleProgress.h"
#include "PointFile.h"
#include "RoomScan.h"
#include "norvane/geometry/kernel/BoundBlock.h"

using namespace Norvane::Ko;

namespace {

/// The length of a scan's unit in metres.
double ReadUnit(std::string_view text)
{
    // The whole text has to be a number: "0.3048ft" is refused, as are "0", "-1" and "inf". A unit
    // of zero would collapse the scan into one point.
    double unit = 0.0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), unit);
    if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(unit) || unit <= 0.0)
        throw std::runtime_error("the length of the unit must be a positive number");
    return unit;
}

/// Whether there is something to show about `topic`; says so when there isn't.
bool HasResult(const char* topic, ErrorCode code)
{
    // Lets a caller print its result or return at once, so that a topic without a result costs one
    // line and the next one still runs.
    if (code != ErrorCode::Success) std::printf("%s: none for these points\n", topic);
    return code == ErrorCode::Success;
}

// Takes a copy because nth_element reorders the values. There must be at least one value, or
// `middle` would point past the end. With an even number it returns the upper of the two in the
// middle: 3 for 1, 2, 3, 4.
double Median(std::vector<double> values)
{
    const auto middle = values.begin() + values.size() / 2;
    std::ranges::nth_element(values, middle);
    return *middle;
}

/// Pipes, columns and landscapes are only found in scans whose unit is the metre. Asks for the unit of a scan
/// that looks like another one.
bool HasPlausibleUnit(PCDataHandle& data)
{
    // A scan in millimetres whose neighbours are 3 cm apart shows a spacing of 30 and is held
    // back. Only the spacing is judged, so a fine scan in feet, say 0.1 apart, passes. If no
    // spacing can be found, the scan passes as well.
    constexpr double widestInMetres = 3.0;
    MeanDistanceResult spacing;
    if (FastEstimateMeanDistance(data, spacing) != ErrorCode::Success ||
        spacing.meanDistance < widestInMetres)
        return true;
    std::printf(
        "Neighbours are %.1f apart. Say how long the unit is, in metres, behind the name of the file: "
        "0.001 for millimetres, 0.3048 for feet, 1 for metres.\n",
        spacing.meanDistance);
    return false;
}

// A scan that can't be classified counts as not from the air, and main then shows the topics for
// buildings.
bool IsFromTheAir(PCDataHandle& data)
{
    LiDARTypeResult result;
    return EstimateLiDARType(data, result) == ErrorCode::Success && result.type == 1;
}

void ShowExtent(const PCDataHandle& data)
{
    const Point3d low = data.getMinPoint(), high = data.getMaxPoint();
    std::printf("Points: %zu, from (%.3f, %.3f, %.3f) to (%.3f, %.3f, %.3f)\n", data.size(), low.x, low.y,
                low.z, high.x, high.y, high.z);
}

void ShowBoundBlock(const std::vector<Point3d>& points)
{
    // The block is computed from the geometry types, so each point is converted. The number of
    // points has to fit an int.
    RyArray<RyGePoint3d> copies(static_cast<int>(points.size()));
    for (const Point3d& p : points)
        copies.append({p.x, p.y, p.z});
    const RyGeBoundBlock3d block = createBoundBlock3d(copies);
    // The sides are vectors, so their lengths give the size of the block whichever way it is
    // turned.
    const auto& [a, b, c] = block.sides();
    std::printf("Block around the points: %.3f x %.3f x %.3f\n", a.length(), b.length(), c.length());
}

void ShowSpacing(PCDataHandle& data)
{
    MeanDistanceResult result;
    if (!HasResult("Spacing", FastEstimateMeanDistance(data, result))) return;
    std::printf("Spacing: neighbours are %.4f apart\n", result.meanDistance);
}

void ShowNormals(PCDataHandle& data, ConsoleProgress& progress)
{
    NormalEstimationResult result;
    if (!HasResult("Normals", CalcNormals(data, defaultNormalEstimationOption(), result, &progress))) return;

    // The z of a unit normal is the cosine of its angle to the vertical. Above 0.9962 the surface
    // is within 5 degrees of level, below 0.0872 within 5 degrees of upright. Steeper or gentler
    // slopes in between count as neither, so the two shares needn't add up to 100.
    constexpr double sineOf5Degrees = 0.0872, cosineOf5Degrees = 0.9962;
    int level = 0, upright = 0;
    for (const Vector3d& normal : result.normals) {
        // The absolute value makes it irrelevant to which side a normal points. The comparison
        // adds 1 or 0.
        level += std::abs(normal.z) > cosineOf5Degrees;
        upright += std::abs(normal.z) < sineOf5Degrees;
    }
    // The number of points in one percent: of 5000 points it is 50, so 2000 level ones are shown
    // as 40 %.
    const double percent = static_cast<double>(result.normals.size()) / 100.0;
    std::printf("Normals: %.0f %% of the points lie on level surfaces, %.0f %% on upright ones\n",
                level / percent, upright / percent);
}

void ShowStrayPoints(PCDataHandle& data, ConsoleProgress& progress)
{
    const OutlierRemovalOption option = {.k = 10, .threshold = 3.0};
    OutlierRemovalResult result;
    if (!HasResult("Stray points", RemovePCSparseOutliers(data, option, result, &progress))) return;
    std::printf("Stray points: %zu lie apart from all others\n", result.outlierIndices.size());
}

void ShowSmoothing(PCDataHandle& data, ConsoleProgress& progress)
{
    SmoothOption option;
    SmoothedResult result;
    if (!HasResult("Smoothing", SmoothPointCloud(data, option, result, &progress))) return;

    // Old and new points are compared by index, so the smoothed points must come in the same order
    // and number as those in `data`. The median keeps a few large shifts from dominating the
    // figure.
    std::vector<double> shifts(data.size());
    for (std::size_t i = 0; i < shifts.size(); ++i) {
        const Point3d before = data.pointAt(i), after = result.points[i];
        shifts[i] = std::hypot(after.x - before.x, after.y - before.y, after.z - before.z);
    }
    std::printf("Smoothing: moves half of the points by less than %.4f\n", Median(shifts));
}

// Looks for openings in the points of one plane, for which it needs a data set of their own. It
// returns without a word on failure, because many planes, such as a table top, aren't walls with
// openings.
void ShowOpenings(const Plane& wall)
{
    PCDataHandle data;
    const ScopeDataHandle owner(data);
    HoleInfoResult result;
    if (PCDataFactory::getFactory().initializePCData(data, wall.points, false, nullptr) !=
            ErrorCode::Success ||
        ExtractFacade(data, {}, result, nullptr) != ErrorCode::Success)
        return;
    // Entry i of both lists describes one opening, as two opposite corners in the coordinates of
    // the wall. Their differences are lengths already, so no transform to the scan is needed.
    for (std::size_t i = 0; i < result.openingMin.size(); ++i)
        std::printf("    with an opening of %.2f x %.2f\n", result.openingMax[i].x - result.openingMin[i].x,
                    result.openingMax[i].y - result.openingMin[i].y);
}

void ShowPlanes(PCDataHandle& data, ConsoleProgress& progress)
{
    PlaneDetectOption option = defaultPlaneDetectOption({0, 0, 1}, 0.01);
    option.filterSmallPlanes = true;
    // Turned off so that the direction (0, 0, 1) given to the defaults doesn't restrict the search
    // to level planes; walls are wanted too.
    option.useDirection = false;
    PlaneResult result;
    std::vector<PlaneEdge> edges;
    if (!HasResult("Planes", DetectPlanes(data, option, result, edges, &progress))) return;
    std::printf("Planes: %zu\n", result.planes.size());
    for (const Plane& plane : result.planes) {
        std::printf("  %zu points around (%.2f, %.2f, %.2f), normal (%.2f, %.2f, %.2f)\n",
                    plane.points.size(), plane.centre.x, plane.centre.y, plane.centre.z, plane.normal.x,
                    plane.normal.y, plane.normal.z);
        // Prints below the line of its plane, so the call has to follow that line.
        ShowOpenings(plane);
    }
}

/// Follows the pipe to which the longest cylinder belongs.
void ShowPipe(PCDataHandle& data, const std::vector<Cylinder>& cylinders, ConsoleProgress& progress)
{
    // For an empty list max_element would return the end, which mustn't be read.
    if (cylinders.empty()) return;
    const auto longest = std::ranges::max_element(cylinders, {}, &Cylinder::length);
    // Works in two steps: the pieces are first measured, starting at the axis point of the longest
    // cylinder, and then corrected into a run. The second call is made only if the first
    // succeeded, so at most one message appears.
    Pipe measured, run;
    if (!HasResult("Pipe", ExtractPipe(data, longest->axisPoint, {}, measured, &progress)) ||
        !HasResult("Pipe", CorrectPipe(measured, true, run, &progress)))
        return;
    std::printf("Pipe: %zu pieces\n", run.elements.size());
    // A straight piece keeps its two ends in `point` and `vector`; the latter is a position here,
    // not a direction. An elbow is described by its bend radius instead.
    for (const PipeElement& piece : run.elements) {
        if (piece.kind == PipeElement::elbow)
            std::printf("  an elbow of radius %.2f\n", piece.bendRadius);
        else
            std::printf("  radius %.3f, from (%.2f, %.2f, %.2f) to (%.2f, %.2f, %.2f)\n", piece.radius,
                        piece.point.x, piece.point.y, piece.point.z, piece.vector.x, piece.vector.y,
                        piece.vector.z);
    }
}

void ShowCylinders(PCDataHandle& data, ConsoleProgress& progress)
{
    CylinderResult result;
    if (!HasResult("Cylinders", DetectCylinders(data, defaultAutoCylinderOption(), result, &progress)))
        return;
    std::printf("Cylinders: %zu\n", result.cylinders.size());
    for (const Cylinder& c : result.cylinders)
        std::printf("  radius %.3f, length %.2f, around (%.2f, %.2f, %.2f)\n", c.radius, c.length,
                    c.axisPoint.x, c.axisPoint.y, c.axisPoint.z);
    // Hands over all cylinders that were found, since ShowPipe chooses its starting point among
    // them.
    ShowPipe(data, result.cylinders, progress);
}

/// Grows the plane below the middle of the scan, as if a user had picked a point there.
void ShowPickedPlane(PCDataHandle& data, ConsoleProgress& progress)
{
    const Point3d low = data.getMinPoint(), high = data.getMaxPoint();
    // The middle of the lowest face needn't be a point of the scan, so the nearest real one is
    // picked. In the made-up room this is a point of the floor near (2.5, 2, 0).
    const Point3d pick = data.getNearestPoint({(low.x + high.x) / 2, (low.y + high.y) / 2, low.z});
    Plane plane;
    if (!HasResult("Picked plane", PropagatePlane(data, pick, {}, defaultPlaneOption(), plane, &progress)))
        return;
    std::printf("Picked plane: through (%.2f, %.2f, %.2f) with normal (%.2f, %.2f, %.2f)\n", pick.x, pick.y,
                pick.z, plane.normal.x, plane.normal.y, plane.normal.z);
}

void ShowSection(PCDataHandle& data, ConsoleProgress& progress)
{
    const Point3d low = data.getMinPoint(), high = data.getMaxPoint();
    // The cut is level and goes through the middle of the extent: about z = 1.35 in the made-up
    // room of 2.7 m.
    const Point3d middle = {(low.x + high.x) / 2, (low.y + high.y) / 2, (low.z + high.z) / 2};
    SliceResult slice;
    if (!HasResult("Section",
                   SlicePoints(data, {middle, {0, 0, 1}, SliceType::Projection}, slice, &progress)))
        return;

    // Splines are a result of their own: if they can't be fitted, only their line changes, and the
    // profile below is still tried on the same slice.
    std::vector<BSpline> curves;
    if (HasResult("Splines", FitSplines(slice.points2d, defaultSplineOption(), curves, &progress)))
        std::printf("Splines: %zu smooth curves follow a section halfway up\n", curves.size());

    const double* t = slice.transform;
    // Copies the 3 x 3 block out of a matrix stored with four numbers to a row, leaving out
    // entries 3, 7 and 11. The position isn't part of this frame and goes into the call separately
    // as `middle`.
    const double frame[9] = {t[0], t[1], t[2], t[4], t[5], t[6], t[8], t[9], t[10]};
    ProfileReconstructResult profile;
    if (!HasResult("Section", ProfileReconstruct(slice.points2d, frame, middle, defaultProfileReconOption(),
                                                 profile, &progress)))
        return;
    // Whatever isn't a line is reported as an arc below.
    const auto isLine = [](const CurveRecord2d& curve) { return curve.kind == CurveRecord2d::line; };
    const auto lines = std::ranges::count_if(profile.curves, isLine);
    std::printf("Section: halfway up, %td lines and %td arcs outline the scan\n", lines,
                std::ssize(profile.curves) - lines);
}

void ShowPolyhedron(PCDataHandle& data, ConsoleProgress& progress)
{
    AutoPlaneOption option = defaultAutoPlanePreciseOption();
    option.minVoxelPoints = 10;  // the default is for scans of some million points
    PlaneResult result;
    if (!HasResult("Polyhedron", AutoExtractPlane_Precise(data, option, result, &progress))) return;
    std::printf("Polyhedron: %zu planes meet in %zu edges\n", result.planes.size(), result.edges.size());
}

// A wall runs from (d0, d1) to (d2, d3) in the plan, and each pair is swapped for printing. With
// d0 = 1, d1 = 2, d2 = 1 and d3 = 5 it is shown from (2, 1) to (5, 1).
void ShowFloorPlan(PCDataHandle& data, ConsoleProgress& progress)
{
    FloorPlanResult plan;
    if (!HasResult("Floor plan", GenerateFloorPlan(data, {}, plan, &progress))) return;
    std::printf("Floor plan: %zu walls with %zu openings\n", plan.wallLines.size(),
                plan.wallLineSegments.size());
    // The first coordinate of a plan is the y of the scan, the second its x.
    for (const CurveRecord2d& wall : plan.wallLines)
        std::printf("  from (%.2f, %.2f) to (%.2f, %.2f)\n", wall.d1, wall.d0, wall.d3, wall.d2);
}

void ShowLevels(PCDataHandle& data, ConsoleProgress& progress)
{
    LevelExtractResult result;
    if (!HasResult("Levels", ExtractLevelLocation(data, {}, result, &progress))) return;
    std::printf("Levels: floors and ceilings at heights of");
    // The heights follow each other on one line, which is closed only after the loop.
    for (const Point3d& level : result.levelPoints)
        std::printf(" %.2f", level.z);
    std::printf("\n");
}

void ShowOutline(PCDataHandle& data, ConsoleProgress& progress)
{
    OutlineResult result;
    if (!HasResult("Outline", GenerateOutline(data, {}, result, &progress))) return;
    std::printf("Outline: %zu sides, from above\n", result.outlineCurves.size());
    // The coordinates are swapped in the same way as in ShowFloorPlan, so both can be compared
    // with the scan.
    for (const CurveRecord2d& side : result.outlineCurves)
        std::printf("  from (%.2f, %.2f) to (%.2f, %.2f)\n", side.d1, side.d0, side.d3, side.d2);
}

// Asks for planes across the direction (0, 0, 1), which is why the z of the centre can stand for
// the height of the whole plane.
void ShowMainPlane(PCDataHandle& data, ConsoleProgress& progress)
{
    MainPlaneExtractResult plane;
    if (!HasResult("Largest level plane",
                   ExtractMainPlane(data, defaultPlaneOption(), {0, 0, 1}, plane, &progress)))
        return;
    std::printf("Largest level plane: at a height of %.2f, %zu points within %zu sides\n", plane.centre.z,
                plane.points.size(), plane.curves.size());
}

void ShowPickedWall(PCDataHandle& data, ConsoleProgress& progress)
{
    const Point3d low = data.getMinPoint(), high = data.getMaxPoint();
    // Lies on the side with the lowest x, halfway along y and a fifth of the way up. In the
    // made-up room this is a height of 0.54, below the window that begins at 0.9, so there is wall
    // around it.
    const Point3d belowTheWindow = {low.x, (low.y + high.y) / 2, low.z + 0.2 * (high.z - low.z)};
    const ExtendPerpendicularPlaneOption option =
        defaultExtendPerpendicularPlaneOption(belowTheWindow, {1, 0, 0}, 0.02);
    ExtendPerpendicularPlaneResult wall;
    const ErrorCode code = ExtendPerpendicularPlane(data, option, wall, &progress);
    // It has no points where the wall doesn't face along x.
    if (!HasResult("Picked wall", wall.points.empty() ? ErrorCode::Failed : code)) return;
    std::printf("Picked wall: %zu points around x = %.2f\n", wall.points.size(), wall.centre.x);
}

void ShowSegments(PCDataHandle& data, ConsoleProgress& progress)
{
    std::vector<PCDataHandle> segments;
    if (!HasResult("Segments", SegmentPoints(data, defaultSegmentOption(), segments, &progress))) return;
    std::size_t largest = 0;
    // These handles have no ScopeDataHandle, so each is destroyed by hand. Its size has to be read
    // before that. The vector keeps its length, so the number of segments can still be printed
    // afterwards.
    for (PCDataHandle& segment : segments) {
        largest = std::max(largest, segment.size());
        PCDataFactory::getFactory().destroyPCData(segment);
    }
    std::printf("Segments: %zu smooth surfaces, the largest of %zu points\n", segments.size(), largest);
}

void ShowScene(PCDataHandle& data, ConsoleProgress& progress)
{
    ObjectSegmentResult result;
    if (!HasResult("Scene", SceneSegment(data, {}, result, &progress))) return;
    // The first segment is the ground and each further one an object, hence the 1 that is taken
    // off. This relies on a successful result holding at least one segment.
    std::printf("Scene: %zu points lie on the ground; objects on it: %zu\n", result.segments[0].size(),
                result.segments.size() - 1);
}

void ShowObjects(PCDataHandle& data, ConsoleProgress& progress)
{
    // Used for buildings and landscapes alike. The voxel size is a length in the unit of the
    // points, so it relies on main having turned them into metres.
    LiDARObjectSegmentOption option = defaultLiDARObjectSegmentOption();
    option.voxelSize = 0.2;
    option.filterGround = 0;
    LiDARDataSegmentResult result;
    if (!HasResult("Objects",
                   LiDARDataSegmentEx(data, defaultGroundFilterOption(), option, result, &progress)))
        return;
    std::printf("Objects: %zu, and %zu level pieces of ground\n", result.objects.size(),
                result.groundSegments.size());
}

void ShowKinds(PCDataHandle& data, ConsoleProgress& progress)
{
    CategoryClusteringOption option = defaultCategoryClusteringOption();
    option.filterGroundFirst = false;
    ClusterResult result;
    if (!HasResult("Kinds of points",
                   UnSupervisedClusteringEx(data, defaultGroundFilterOption(), option, result, &progress)))
        return;
    // Clusters carry no names, so all that can be shown is how many points each one holds.
    std::printf("Kinds of points:");
    for (const std::vector<int>& cluster : result.clusters)
        std::printf(" %zu", cluster.size());
    std::printf("\n");
}

void ShowRoads(PCDataHandle& data, ConsoleProgress& progress)
{
    RoadFeatureResult result;
    if (!HasResult("Roads",
                   RoadNetworkFilteringEx(data, defaultRoadNetworkFilterOption(), result, &progress)))
        return;
    // The list of centre lines may hold empty ones. Only lines with points count as roads.
    const auto isFound = [](const std::vector<Point3d>& line) { return !line.empty(); };
    std::printf("Roads: %td\n", std::ranges::count_if(result.centerLines, isFound));
}

/// Curvatures take about 1,000 neighbours of each point into account, so a part of a large scan will do.
void ShowCurvatures(const std::vector<Point3d>& points)
{
    // Taking every n-th point keeps the sample at 20,000 or fewer while it still covers the whole
    // scan. With 50,000 points the step is 1 + 2 = 3, which leaves 16,667; with fewer than 20,000
    // it is 1 and all are used.
    constexpr std::size_t sampleSize = 20'000;
    std::vector<Point3d> sample;
    for (std::size_t i = 0; i < points.size(); i += 1 + points.size() / sampleSize)
        sample.push_back(points[i]);

    // The sample needs a data set of its own, since the one in main holds all points.
    PCDataHandle data;
    const ScopeDataHandle owner(data);
    PCDataFactory::getFactory().initializePCData(data, sample, false, nullptr);
    // There is no result object: the curvatures are stored with the points in `data` and read back
    // from there.
    CurvatureCalcOptions option;
    if (!HasResult("Curvatures", CalcCurvatures(data, option))) return;

    std::vector<double> radii(data.size());
    // The stronger of the two curvatures gives the tightest bend: a curvature of 5 means a radius
    // of 0.2. On a perfectly flat spot the division by zero yields infinity, which sorts behind
    // all other radii and does the median no harm.
    for (std::size_t i = 0; i < radii.size(); ++i)
        radii[i] = 1.0 / std::max(std::abs(data.getImp()->maxCurvatureAt(i)),
                                  std::abs(data.getImp()->minCurvatureAt(i)));
    std::printf("Curvatures: half of the surfaces bend round a radius of less than %.2f\n", Median(radii));
}

// The topics don't build on each other: each takes the same data and reports for itself when it
// finds nothing.
void ShowBuilding(PCDataHandle& data, ConsoleProgress& progress)
{
    ShowPlanes(data, progress);
    ShowPolyhedron(data, progress);
    ShowCylinders(data, progress);
    ShowPickedPlane(data, progress);
    ShowSection(data, progress);
    ShowFloorPlan(data, progress);
    ShowLevels(data, progress);
    ShowOutline(data, progress);
    ShowMainPlane(data, progress);
    ShowPickedWall(data, progress);
    ShowSegments(data, progress);
    ShowObjects(data, progress);
}

// Shows the topics for scans from the air, of which only ShowObjects also belongs to buildings.
void ShowLandscape(PCDataHandle& data, ConsoleProgress& progress)
{
    ShowScene(data, progress);
    ShowObjects(data, progress);
    ShowKinds(data, progress);
    ShowRoads(data, progress);
}

}  // namespace

/// norvane_demo [FILE [UNIT]]: shows what the library finds in a made-up scan, or in a file whose unit is
/// UNIT metres long.
int main(int argc, char** argv)
{
    try {
        // Without arguments the made-up room is shown, so the program also runs without a file.
        std::vector<Point3d> points = argc > 1 ? ReadPointFile(argv[1]) : ScanRoom();
        const double unit = argc > 2 ? ReadUnit(argv[2]) : 1.0;
        // The points are scaled before the library sees them. Sizes such as the voxels in
        // ShowObjects and the limit in HasPlausibleUnit are in metres, so scaling later would make
        // them wrong.
        for (Point3d& p : points)
            p = {unit * p.x, unit * p.y, unit * p.z};

        ConsoleProgress progress;
        PCDataHandle data;
        const ScopeDataHandle owner(data);
        // The index is built only if the points were accepted, and before any topic asks for
        // neighbours.
        if (PCDataFactory::getFactory().initializePCData(data, points, false, nullptr) !=
                ErrorCode::Success ||
            InitializePointIndex(data, &progress) != ErrorCode::Success)
            throw std::runtime_error("too few points to find anything");

        ShowExtent(data);
        // The unit is questioned only for a file given without one. Naming a unit, even 1, skips
        // the check, so a scan that really is this sparse can still be shown.
        if (argc == 2 && !HasPlausibleUnit(data)) return 1;
        ShowBoundBlock(points);
        if (IsFromTheAir(data))
            ShowLandscape(data, progress);
        else
            ShowBuilding(data, progress);
        ShowSpacing(data);
        ShowNormals(data, progress);
        // Takes the points rather than `data`, because it draws its own sample. They have been
        // scaled above, so the radii are in metres too.
        ShowCurvatures(points);
        ShowStrayPoints(data, progress);
        ShowSmoothing(data, progress);
    } catch (const std::exception& error) {
        // Errors of the file, the unit and the set-up all end here. They go to stderr, apart from
        // the results.
        std::fprintf(stderr, "norvane_demo: %s\n", error.what());
        return 1;
    }
}
