// Uses every class that the installed library exports, beside what Ko.h brings. Whatever a host can't
// construct, copy or name doesn't compile or link here.

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>

#include "norvane/Algorithm/BSpline/BSplineFittingHandler.h"
#include "norvane/Algorithm/BSpline/ClosestParameter.h"
#include "norvane/Algorithm/BSpline/CurveAlgebra.h"
#include "norvane/Algorithm/BSpline/CurveEvaluation.h"
#include "norvane/Algorithm/BSpline/NurbConversion.h"
#include "norvane/Algorithm/BSpline/PointsOrdering.h"
#include "norvane/Algorithm/PrimitiveShape/ConeFitting.h"
#include "norvane/Algorithm/PrimitiveShape/ConePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderExtraction.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderFitting.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/PlanePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/SphereFitting.h"
#include "norvane/Algorithm/PrimitiveShape/SpherePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/TorusFitting.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "norvane/Algorithm/lidar/GaussConvolution.h"
#include "norvane/Algorithm/lidar/LineExtraction.h"
#include "norvane/Algorithm/lidar/RoadNetworkFilter.h"
#include "norvane/Algorithm/pipes/PipeCorrectHandler.h"
#include "norvane/Algorithm/plane/AutoExtractPlaneHelper.h"
#include "norvane/Algorithm/plane/AutoPlaneDetectHandle.h"
#include "norvane/Algorithm/plane/PlaneMerger.h"
#include "norvane/Algorithm/plane/PolyhedronModeler.h"
#include "norvane/Algorithm/plane/TangentPlane.h"
#include "norvane/Algorithm/profile/ProfileReconHandler.h"
#include "norvane/Algorithm/profile/SlicingHandler.h"
#include "norvane/Ko.h"
#include "norvane/core/diagnostics/GeometryDebugger.h"
#include "norvane/core/diagnostics/KoLogger.h"
#include "norvane/core/diagnostics/MyTimer.h"
#include "norvane/core/files/FileHelper.h"
#include "norvane/core/files/PointStream.h"
#include "norvane/core/files/PointStreamSorter.h"
#include "norvane/core/grids/PCSpace.h"
#include "norvane/core/grids/PCXYSpace.h"
#include "norvane/core/grids/PCXYSpace2D.h"
#include "norvane/core/grids/PCXYZSpace.h"
#include "norvane/core/grids/Rect2d.h"
#include "norvane/core/mesh/CReadObj.h"
#include "norvane/core/mesh/CoredMeshData.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/operations/OutlierRemover.h"
#include "norvane/core/outofcore/KdTree.h"
#include "norvane/core/outofcore/KdTreeBuilder.h"
#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/intersection/RyGeImpCurveCurveInt3d.h"
#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/splines/RyGeImpAugPolyline3d.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

using namespace Norvane::Ko;

namespace {

// Ends the program with status 1 at the first failure, so code after a call can rely on what was
// checked.
void Check(bool isRight, const char* what)
{
    if (isRight) return;
    std::printf("wrong: %s\n", what);
    std::exit(1);
}

/// Points of a surface, which a function of two parameters from 0 to 1 gives, and their normals.
struct Patch {
    // Both lists have the same length and order: normals[i] belongs to points[i].
    std::vector<RyGePoint3d> points;
    std::vector<RyGeVector3d> normals;

    template <class Surface>
    explicit Patch(const Surface& surface)
    {
        // Takes 60 * 60 = 3600 samples. The parameters stop at 59/60, so on surfaces that close
        // after a full turn the seam isn't sampled twice. The second parameter runs fastest: index
        // 100 is i = 1, j = 40.
        for (int i = 0; i < 60; ++i) {
            for (int j = 0; j < 60; ++j) {
                const auto [point, normal] = surface(i / 60.0, j / 60.0);
                points.push_back(RyGeOrigin3d + point);
                normals.push_back(normal);
            }
        }
    }

    // Copies the points into the type that the host-facing calls take, such as initializePCData
    // and buildTree.
    std::vector<Point3d> forHosts() const
    {
        std::vector<Point3d> copies;
        for (const RyGePoint3d& p : points)
            copies.push_back({p.x, p.y, p.z});
        return copies;
    }
};

using Place = std::pair<RyGeVector3d, RyGeVector3d>;

// Unit vector in the xy plane after a share of a full turn: 0.25 gives (0, 1, 0) up to rounding.
RyGeVector3d Around(double share)
{
    return {std::cos(2 * M_PI * share), std::sin(2 * M_PI * share), 0.0};
}

// A flat square at z = 0 with points 0.1 apart, from 0 to 5.9 in x and y. It also becomes the
// point data that main hands to the plane and grid checks.
const Patch floorPatch([](double u, double v) { return Place{{6 * u, 6 * v, 0}, {0, 0, 1}}; });
// Radius 0.5 around the z axis, with normals pointing outwards.
const Patch pillar([](double u, double v) {
    return Place{0.5 * Around(u) + RyGeVector3d{0, 0, 3 * v}, Around(u)};
});
const Patch ball([](double u, double v) {
    // The heights run from -0.99 to about 0.977, so the root stays above zero and no sample falls
    // on a pole, where 60 of them would coincide. On a unit sphere around the origin the point is
    // also its own outward normal.
    const double height = 2 * v - 0.99, ring = std::sqrt(1 - height * height);
    const RyGeVector3d outwards = ring * Around(u) + RyGeVector3d{0, 0, height};
    return Place{outwards, outwards};
});
const Patch funnel([](double u, double v) {
    // The radius equals the height, which makes a cone with its tip at the origin and sides at 45
    // degrees. The heights start at 1, so the tip, where no normal exists, is left out. Along the
    // side the direction is Around(u) + z, and its product with Around(u) - z is 1 - 1 = 0, so the
    // normal is perpendicular.
    const double height = 1 + v;
    return Place{height * Around(u) + RyGeVector3d{0, 0, height},
                 (Around(u) - RyGeVector3d{0, 0, 1}).normalized()};
});
const Patch ring([](double u, double v) {
    // Unit vector from the centre of the tube to its surface. It serves both as the offset from
    // the circle of radius 3 and as the normal, since the tube has radius 1.
    const RyGeVector3d across =
        std::cos(2 * M_PI * v) * Around(u) + RyGeVector3d{0, 0, std::sin(2 * M_PI * v)};
    return Place{3.0 * Around(u) + across, across};
});

// Works for fittings that offer SetData, Fit and a copy constructor. The pointers given to SetData
// stay valid throughout, because the patches live as long as the program.
template <class Fitting>
void CheckFitting(const Patch& patch, const char* what)
{
    Fitting fitting;
    fitting.SetData(patch.points.data(), patch.normals.data(), patch.points.size());
    Check(fitting.Fit(), what);
    // Copied after the fit, so that the copy constructor meets a filled object. The cast only
    // keeps the compiler from warning about an unused variable.
    const Fitting copy = fitting;
    static_cast<void>(copy);
}

template <class Shape>
void CheckPrimitive(const Patch& patch, const char* what)
{
    Shape primitive;
    // FitPoints and Clone return raw pointers that the caller owns, so both go straight into a
    // unique_ptr.
    const std::unique_ptr<Primitive> fitted(
        primitive.FitPoints(patch.points.data(), patch.normals.data(), patch.points.size()));
    Check(fitted != nullptr, what);
    // The clone is taken from primitive, not from fitted, so the distance is measured with what
    // FitPoints left in the object it was called on. The sample point was part of the fit and must
    // lie on the shape.
    const std::unique_ptr<Primitive> copy(primitive.Clone());
    Check(std::abs(copy->SignedDistance(patch.points[100])) < 1e-6, what);
}

void UseShapes()
{
    CylinderFitting cylinder;
    cylinder.SetData(pillar.points.data(), pillar.normals.data(), pillar.points.size());
    // This fitting has two steps instead of one Fit. The && keeps their order and skips the
    // refinement if there is no estimate to start from.
    Check(cylinder.Estimate(CynFitInitType::GaussMap) && cylinder.FaithfulFitting(), "cylinder fitting");
    CheckFitting<ConeFitting>(funnel, "cone fitting");
    CheckFitting<SphereFitting>(ball, "sphere fitting");
    CheckFitting<TorusFitting>(ring, "torus fitting");
    CheckPrimitive<PlanePrimitive>(floorPatch, "plane");
    CheckPrimitive<CylinderPrimitive>(pillar, "cylinder");
    CheckPrimitive<ConePrimitive>(funnel, "cone");
    CheckPrimitive<SpherePrimitive>(ball, "sphere");
    CheckPrimitive<TorusPrimitive>(ring, "torus");

    Progress progress;
    CylinderExtraction extraction;
    Check(extraction.Extract(pillar.points, pillar.normals, progress) == ErrorCode::Success,
          "cylinder extraction");
    // The arc range is asked of the copy, so the copy has to be usable without the original.
    const CylinderExtraction copiedExtraction = extraction;
    double start = 0.0, end = 0.0;
    Check(copiedExtraction.EstimateArcRange(pillar.points, start, end), "covered turn");

    Pipe run;
    // Two straight pipes whose axes meet at (1, 0, 0) at 45 degrees. The second direction isn't of
    // unit length: (1, 1, 0) has length 1.41.
    run.elements = {{.kind = PipeElement::straight, .radius = 0.05, .point = {0, 0, 0}, .vector = {1, 0, 0}},
                    {.kind = PipeElement::straight, .radius = 0.05, .point = {1, 0, 0}, .vector = {1, 1, 0}}};
    Check(StandardPipeCorrectHandler(run).Correct(), "standard pipes");
    Check(NonStandardPipeCorrectHandler(run).Correct(), "other pipes");
}

// Runs on the flat floor. Results feed later steps: the detected planes go into the polyhedron,
// and the slice supplies both points and frame of the profile, so the order matters.
void UsePlanesAndSections(PCDataBase& data)
{
    Progress progress;
    std::vector<PlaneInfo> planes;
    Check(AutoPlaneDetectHandle::DetectAll(data, defaultAutoPlaneOption(), true, planes, progress) ==
              ErrorCode::Success,
          "plane detection");
    AutoExtractPlaneHelper helper;
    // The tolerances are set before ExtractPlane, which takes only the data and the picked point.
    // That point, (3, 3, 0), is itself a sample of the floor.
    helper.SetPlanarTol(0.01);
    helper.SetPointOnPlaneThreshDistance(0.01);
    helper.SetCoplanarTol(5);
    PlaneInfo plane;
    Check(helper.ExtractPlane(data, {3, 3, 0}, plane) == ErrorCode::Success, "picked plane");
    std::vector<LineInterval> edges;
    // A single floor encloses no body, so the edges aren't checked; the call only has to link and
    // return.
    PolyhedronModeler::PolyhedronRecon(&data, planes, edges, defaultAutoPlaneOption(), progress);
    // The same points twice are coplanar groups by construction.
    std::vector<std::vector<RyGePoint3d>> groups = {floorPatch.points, floorPatch.points};
    PlaneMerger::MergeCoplanarPlanes(groups, 0.01, 5, 0.01);
    const detail::PlaneFrame frame({0, 0, 1}, {0, 0, 1});
    // The frame starts at z = 1 with its normal along z, so the point at z = 3 has height 3 - 1 =
    // 2.
    Check(frame.height({0, 0, 3}) == 2, "frame");
    // A fitted normal may point up or down, hence std::abs.
    Check(std::abs(TangentPlane(floorPatch.points).GetNormal().z) > 0.99, "tangent plane");

    SlicingHandler slicing;
    // The cut at x = 3 stands upright on the floor, so what it takes from it lies along a line in
    // y.
    Check(slicing.SlicingPointCloud_Single(data, {3, 3, 0}, {1, 0, 0}, progress, SliceType::Projection) ==
              ErrorCode::Success,
          "slicing");
    ProfileReconHandler profile;
    Check(profile.Reconstruct(slicing.GetPointsOnPlane_2D(), slicing.GetFrame(),
                              defaultProfileReconOption()) == ErrorCode::Success,
          "profile");
    const ProfileReconHandler copy = profile;
    // The copy is made after the reconstruction and must hold as many curves as its source.
    Check(copy.GetReconstructCurves().size() == profile.GetReconstructCurves().size(), "copied profile");

    std::vector<int> outliers;
    OutlierRemover remover;
    Check(remover.RemoveSparseOutlier(&data, outliers, 10, 3.0, &progress) == ErrorCode::Success, "outliers");
    RoadNetworkFilter roads(defaultRoadNetworkFilterOption());
    RoadNetworkFilter::Polylines centres, left, right;
    roads.Extraction(data, centres, left, right, progress);
    Check(GaussConvolution::GaussValue(0.0, 1.0) > 0.0, "Gauss");
    LineExtraction::Offset offsets[100];
    long count = 0;
    LineExtraction::bresenham(0, 0, 1, 1, 5, offsets, count);
}

// Builds the grids over the same data and fills single cells by hand.
void UseGrids(PCDataBase& data)
{
    PCXYZSpace cubes;
    cubes.BuildGrid(data, 1.0);
    // The floor is flat, so its cubes are in the lowest layer, hence the third index 0.
    Check(cubes.GetGrid(1, 1, 0) != nullptr, "cubes");
    PCXYSpace columns;
    columns.BuildGrid(data, 1.0);
    PCXYSpace2D columnsOfPlane;
    columnsOfPlane.BuildGrid(std::vector<RyGePoint2d>{{0, 0}, {3, 4}}, 1.0);
    PCSpace space;
    space.BuildGrid(data, 50);
    PCGrid cell;
    cell.PushBack({1, 2, 3});
    PCIndexGrid indexCell;
    indexCell.PushBack(7);
    Check(!cell.IsEmpty() && !indexCell.IsEmpty(), "cells");
    const Rect2d rectangle;
    static_cast<void>(rectangle);

    // Takes a pointer to the points, which must outlive the producer; floorPatch does.
    KNNProducer neighbours(&floorPatch.points);
    std::vector<std::size_t> nearest;
    // std::size_t{0} states that the argument is an index, where a plain 0 would be an int. The 10
    // isn't set anywhere here, so it is the producer's own default.
    Check(neighbours.ProduceKNN(std::size_t{0}, nearest, false) && nearest.size() == 10, "neighbours");
}

// Writes to a folder under the system's temporary directory and reads back from there. The tree
// must be built before it is loaded, from the same folder and under the same name.
void UseFiles()
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "norvane-classes";
    // Also succeeds if the folder is still there, for example after a run that Check ended before
    // remove_all.
    std::filesystem::create_directories(folder);
    Check(FileHelper::dirExists(folder.wstring().c_str()), "file helper");
    PointStream points;
    Check(points.open((folder / "points").wstring().c_str()) == ErrorCode::Success, "point file");
    points.write({1, 2, 3, 4});
    points.close();
    PointStreamSorter sorter;
    Check(sorter.setRootPath(folder.wstring().c_str()) == ErrorCode::Success, "sorter");
    KdTreeBuilder builder;
    Check(builder.buildTree(floorPatch.forHosts(), folder.wstring().c_str(), L"tree") == ErrorCode::Success,
          "builder");
    KdTree tree;
    std::vector<KdPoint> nearest;
    Check(tree.load(folder.wstring().c_str(), L"tree") == ErrorCode::Success, "tree");
    tree.search({1, 1, 0}, 5, nearest);
    // The floor has 3600 points, so a search for 5 must find exactly 5.
    Check(nearest.size() == 5, "search");
    // The stream is a temporary, destroyed at the end of this statement. That flushes and closes
    // the file before CReadObj opens it; a named stream would still hold the text in its buffer.
    std::ofstream(folder / "mesh.obj") << "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n";
    CReadObj mesh;
    Check(mesh.Load((folder / "mesh.obj").c_str()) && mesh.GetTriangleNum() == 1, "mesh");
    CoredVectorMeshData triangles;
    triangles.addOutOfCorePoint({1, 2, 3});
    std::filesystem::remove_all(folder);

    MyTimer timer;
    timer.start();
    timer.stop();
    installGeometryDebugger(nullptr);
    uninstallGeometryDebugger();
    // Deriving from KoLogger here shows that a host can supply its own sink.
    struct Sink final : KoLogger {
        void log(void*) override {}
    } sink;
    Check(KoLogger::installLogger(&sink), "logger");
    // The sink is a local object whose address was registered, so it has to be removed before the
    // function returns.
    KoLogger::uninstallLogger(&sink);
}

void UseCurves()
{
    RyGeImpCompositeCurve3d outline;
    outline.append(RyGeSegment3d({0, 0, 0}, {2, 0, 0}));
    // The arc begins at centre plus first axis, (2, 1, 0) + (0, -1, 0) = (2, 0, 0), where the
    // segment ends, and half a turn of radius 1 adds a length of pi. Both parts are temporaries,
    // so the outline must not depend on them after append.
    outline.append(RyGeImpEllipArc3d({2, 1, 0}, {0, -1, 0}, {1, 0, 0}, 1, 1, 0, M_PI));
    const RyGeImpCompositeCurve3d copy = outline;
    // 99 lies far beyond the end, so the range has to be cut to the curve: the whole length is 2 +
    // pi.
    Check(std::abs(copy.length(0, 99) - 2 - M_PI) < 1e-9, "composite curve");
    const std::vector<RyGePoint3d> points = {{0, 0, 0}, {1, 2, 0}, {2, -1, 0}, {3, 0, 0}, {5, 1, 0}};
    const RyGeImpPolyline3d polyline(points);
    // The braces are needed: with parentheses the line would declare a function that takes a
    // parameter named points.
    const RyGeImpNurbCurve3d curve{RyGeImpFitData3d(points)};
    // The spline is fitted through the points, so an inner one must lie on it, just as a vertex
    // lies on the polyline.
    Check(curve.isOn(points[2]) && polyline.isOn(points[2]), "splines");
    const RyGeImpAugPolyline3d samples(curve, 0.0, 0.5, 0.01);
    // Index 1 needs at least two samples, and they have to lie on the curve itself, not merely
    // within the tolerance of 0.01.
    Check(samples.hasDerivatives() && curve.isOn(samples.controlPointAt(1)), "samples of a curve");
    Check(RyGeImpPlanarEnt({0, 0, 0}, RyGeVector3d{0, 0, 1}).isOn(points[1]), "plane");
    Check(RyGeImpPosition3d(points[1]).isOn(points[1]) &&
              RyGeImpPointOnCurve3d(curve, 0.1).isOn(curve.evalPoint(0.1)),
          "points");
    Check(RyGeImpBoundBlock3d(points[0], points[4]).isOn(points[0]), "block");
    Check(std::abs(RyGeCircularArc2d({}, 2).evalPoint(0).x - 2) < 1e-12, "arc");

    // The curve passes through (2, -1, 0) and (3, 0, 0), so it must cross x = 2.5 and there is a
    // record 0 to read.
    const RyGeLine3d cut({2.5, 0, 0}, {0, 1, 0});
    const RyGeImpCurveCurveInt3d meeting(curve, cut);
    Check(meeting.getRecords().getRecord(0).codeThis != 0, "intersection");

    // The record is two-dimensional. Nothing is lost here, since z is 0 at the fitted points.
    const BSplineCurve2d record = BSplineAux::NurbCurve3dToSplineCurve(curve);
    Check(BSplineAux::SplineCurveSum(record, record).has_value(), "sum");
    Check(BSplineAux::SplineCurveCurvatureAt(record, 0.5).radius > 0.0, "curvature");
    Progress refinement;
    Check(BSplineAux::RefineCurve(record, {{0.0, 0.0}, {1.0, 1.0}}, {}, refinement).has_value(),
          "refinement");
    Check(!BSplineAux::SplineCurveBezierPieces(record).empty(), "pieces");
    const BSplineAux::ClosestParameter closest(record);
    // (0, 0) is the first fitted point, where the curve begins at parameter 0.
    Check(std::abs(closest.closestParam({0, 0})) < 1e-9, "closest parameter");
    std::vector<RyGePoint2d> wave;
    // x runs from 0 to 14.95, a little over two periods of the sine, with the points already in
    // order.
    for (int i = 0; i < 300; ++i)
        wave.push_back({0.05 * i, std::sin(0.05 * i)});
    PointsOrdering ordering(wave);
    ordering.Order();
    // The caller owns the returned object, and this delete releases it.
    delete ordering.GetOrderedPoint();
    Progress progress;
    BSplineFittingHandler fitter;
    Check(fitter.BSplineFitting(wave, defaultSplineOption(), progress) == ErrorCode::Success,
          "spline fitter");
    const BSplineFittingHandler copiedFitter = fitter;
    // Order 4 means a cubic curve. It is read from the copy, so the copy must carry the fitted
    // curve.
    Check(copiedFitter.GetFitCurve()->order == 4, "copied fitter");
}

}  // namespace

int main()
{
    PCDataHandle handle;
    const ScopeDataHandle owner(handle);
    Check(PCDataFactory::getFactory().initializePCData(handle, floorPatch.forHosts(), true, nullptr) ==
              ErrorCode::Success,
          "point data");
    // getImp gives read-only access, while the functions below take a mutable reference. data
    // refers to what the handle holds, so the handle has to stay alive while it is used.
    PCDataBase& data = const_cast<PCDataBase&>(*handle.getImp());
    UseShapes();
    UsePlanesAndSections(data);
    UseGrids(data);
    UseFiles();
    UseCurves();
    // Reached only if every Check passed, since a failed one has already ended the program; main
    // then returns 0.
    std::printf("all classes\n");
}
