/*
 * Answers one request per kind of shape, each fitting a single cylinder, plane, cone, sphere or
 * torus to the whole cloud. `ReadSurface` fills a `SurfacePoints` with points and normals, and
 * `handTo` passes them to the fitter; the plane takes the points directly. Where estimate and
 * refinement are separate calls, the estimate has to come first. The caller's `result` is written
 * only after the last step that can fail, so a failed or cancelled request leaves it unchanged.
 */
#include <memory>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/ConeFitting.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderFitting.h"
#include "norvane/Algorithm/PrimitiveShape/PlanePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/ShapeResults.h"
#include "norvane/Algorithm/PrimitiveShape/SphereFitting.h"
#include "norvane/Algorithm/PrimitiveShape/TorusFitting.h"
#include "norvane/api/Shapes.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

// Each request declares this before its fitter, so the arrays outlive the fitter that got their
// addresses.
struct SurfacePoints {
    std::vector<RyGePoint3d> points;
    std::vector<RyGeVector3d> normals;

    /// Hands the fitter the points, and their normals if there are any.
    void handTo(QuadricFitting& fitter) const
    {
        // One count serves both arrays: normals, if present, must be as many as the points and in
        // the same order.
        fitter.SetData(points.data(), normals.empty() ? nullptr : normals.data(), points.size());
    }
};

/// What every fit begins with, in the first half of the progress.
ErrorCode ReadSurface(RequestFrame& frame, PCDataHandle& handle, SurfacePoints& surface)
{
    PCDataBase* data = frame.prepare(handle, 0.5);
    // Asked before the null check, so that a request stopped during preparation answers
    // `Cancelled` even when there is no data.
    if (frame.isCancelled()) return ErrorCode::Cancelled;
    if (data == nullptr) return ErrorCode::Failed;
    surface.points = ToRyGePoint3dVector(data->getPoints());
    surface.normals = ToRyGeVector3dVector(data->getNormals());
    return ErrorCode::Success;
}

}  // namespace

// Empty braces take the defaults from the option's own declaration, here and in the four functions
// below, so a default is changed there.
CylinderOption defaultCylinderOption()
{
    return {};
}

PlaneOption defaultPlaneOption()
{
    return {};
}

ConeOption defaultConeOption()
{
    return {};
}

SphereOption defaultSphereOption()
{
    return {};
}

TorusOption defaultTorusOption()
{
    return {};
}

ErrorCode ExtractCylinder(PCDataHandle& data, const CylinderOption& option, Cylinder& result,
                          IProgressCallback* callback)
{
    RequestFrame frame(callback, "Extracting cylinder");
    SurfacePoints surface;
    if (const ErrorCode code = ReadSurface(frame, data, surface); code != ErrorCode::Success) return code;
    CylinderFitting fitter;
    surface.handTo(fitter);
    // Gives `FaithfulFitting` its starting cylinder, by the method that the caller chose.
    if (!fitter.Estimate(option.initialMethod)) return ErrorCode::Failed;
    frame.progress().setProgress(0.7);
    if (!fitter.FaithfulFitting()) return ErrorCode::Failed;
    if (frame.isCancelled()) return ErrorCode::Cancelled;
    frame.progress().setProgress(0.95);
    // The extent is a step of its own that callers can leave out, and cancellation is asked again
    // only if it ran.
    if (option.computeExtent) {
        fitter.EstimateRange();
        if (frame.isCancelled()) return ErrorCode::Cancelled;
    }
    result = ToResult(fitter.cylinder);
    // Has to follow the assignment of `result`, which would overwrite the points. It holds every
    // point read, not only those close to the cylinder.
    result.points = ToPoint3dVector(surface.points);
    return ErrorCode::Success;
}

ErrorCode ExtractPlane(PCDataHandle& data, const PlaneOption& option, Plane& result,
                       IProgressCallback* callback)
{
    RequestFrame frame(callback, "Extracting plane");
    SurfacePoints surface;
    if (const ErrorCode code = ReadSurface(frame, data, surface); code != ErrorCode::Success) return code;
    PlanePrimitive plane(option.boundaryMethod);
    // The returned shape only tells whether the fit worked and is deleted at the end; the values
    // come from `plane.shape`. The normals read before stay unused.
    const std::unique_ptr<const PrimitiveShape> fit(
        plane.LSFit2(surface.points.data(), surface.points.size(), nullptr, true));
    if (!fit) return ErrorCode::Failed;
    const Plane& found = plane.shape.result;
    // Emptied first, so that no other field keeps a value from an earlier request.
    result = {};
    result.centre = found.centre;
    result.normal = found.normal;
    result.boundaryPoints = found.boundaryPoints;
    return ErrorCode::Success;
}

ErrorCode ExtractCone(PCDataHandle& data, const ConeOption&, Cone& result, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Extracting cone");
    SurfacePoints surface;
    if (const ErrorCode code = ReadSurface(frame, data, surface); code != ErrorCode::Success) return code;
    ConeFitting fitter;
    surface.handTo(fitter);
    if (!fitter.Fit()) return ErrorCode::Failed;
    // The fit is a single call, so a cancellation during it takes effect only here.
    if (frame.isCancelled()) return ErrorCode::Cancelled;
    result = ToResult(fitter.GetCone());
    return ErrorCode::Success;
}

ErrorCode ExtractSphere(PCDataHandle& data, const SphereOption&, Sphere& result, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Extracting sphere");
    SurfacePoints surface;
    if (const ErrorCode code = ReadSurface(frame, data, surface); code != ErrorCode::Success) return code;
    SphereFitting fitter;
    surface.handTo(fitter);
    Progress estimate, refinement;
    // Together with the half spent on reading, the shares 0.15 and 0.3 bring the progress to 0.95.
    frame.progress().createSubProgress(0.15, estimate);
    ErrorCode code = fitter.InitialEstimateWithProgress(estimate);
    // The fitter's own code is passed on, so the caller can tell a cancelled fit from a failed
    // one.
    if (code != ErrorCode::Success) return code;
    frame.progress().createSubProgress(0.3, refinement);
    code = fitter.FaithfulFittingWithProgress(refinement);
    if (code != ErrorCode::Success) return code;
    result = ToResult(fitter.sphere);
    return ErrorCode::Success;
}

ErrorCode ExtractTorus(PCDataHandle& data, const TorusOption&, Torus& result, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Extracting torus");
    SurfacePoints surface;
    if (const ErrorCode code = ReadSurface(frame, data, surface); code != ErrorCode::Success) return code;
    TorusFitting fitter;
    surface.handTo(fitter);
    if (!fitter.InitialEstimate()) return ErrorCode::Failed;
    frame.progress().setProgress(0.7);
    if (!fitter.FaithfulFitting()) return ErrorCode::Failed;
    if (frame.isCancelled()) return ErrorCode::Cancelled;
    frame.progress().setProgress(0.95);
    // Follows the refinement, whose torus it needs, and precedes `ToResult`. Unlike for the
    // cylinder, no option skips it.
    fitter.EstimateRange();
    result = ToResult(fitter.GetTorus());
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
