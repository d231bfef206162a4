/*
 * Answers two requests that look for pipes in a point cloud and append the pieces to a `Pipe`.
 * `ExtractPipe` starts at the point nearest to a seed and lets cylinders, tori and planes compete,
 * while `DetectPipe` takes no seed and offers cylinders alone. Both prepare the data in the first
 * half of the progress and search in the second. `FoundShapes` holds the results until the request
 * ends.
 */
#include <memory>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/PipeElements.h"
#include "norvane/Algorithm/PrimitiveShape/PlanePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/QuadricSegment.h"
#include "norvane/Algorithm/PrimitiveShape/QuadricSurfacePropagate.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "norvane/api/Pipes.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// The surfaces that a search answers.
class FoundShapes {
public:
    // The shapes belong to this object and go on every way out of a request, cancelled ones
    // included. A copy would delete them again, so pass it by reference.
    ~FoundShapes()
    {
        for (const PrimitiveShape* shape : shapes)
            delete shape;
    }

    void appendTo(Pipe& pipe) const
    {
        // Other kinds, such as planes, are passed over. Elements already in `pipe` are not cleared
        // first.
        for (const PrimitiveShape* shape : shapes) {
            if (const auto* cylinder = dynamic_cast<const CylinderShape*>(shape))
                AppendPipeElement(pipe.elements, cylinder->record);
            else if (const auto* torus = dynamic_cast<const TorusShape*>(shape))
                AppendPipeElement(pipe.elements, torus->record);
        }
    }

    std::vector<PrimitiveShape*> shapes;
};

// The tolerance scales with the cloud: a factor of 3 and a measured 0.01 give 0.03.
float DistanceTolerance(PCDataBase& data, const QuadricOption& option)
{
    constexpr std::size_t samples = 100, neighbours = 5;
    return static_cast<float>(option.distanceFactor * data.getDensity(samples, neighbours));
}

}  // namespace

ErrorCode ExtractPipe(PCDataHandle& handle, Point3d seed, const QuadricOption& option, Pipe& pipe,
                      IProgressCallback* callback)
{
    RequestFrame frame(callback, "Pipe extracting");
    PCDataBase* data = frame.prepare(handle, 0.5, true);
    if (data == nullptr) return ErrorCode::Failed;
    const std::size_t nearest = data->getNearestPointIndex(seed);
    if (nearest >= data->size()) return ErrorCode::Failed;

    // The segment gets the addresses of the primitives, so they are declared before it and outlive
    // it.
    CylinderPrimitive cylinder;
    TorusPrimitive torus;
    // Walls and floors that the pipe touches take their points, and are no pipes.
    PlanePrimitive plane;
    QuadricSegment segment({DistanceTolerance(*data, option), option.normalThreshold},
                           static_cast<std::size_t>(option.minSupport));
    segment.AddPrimitive(&cylinder);
    segment.AddPrimitive(&torus);
    segment.AddPrimitive(&plane);
    Progress search;
    frame.progress().createSubProgress(0.5, search);
    FoundShapes found;
    segment.Detect(*data, nearest, found.shapes, search);
    // Asked before anything is appended, so a cancelled request leaves `pipe` as it was.
    if (frame.isCancelled()) return ErrorCode::Cancelled;
    // Finding no shape still counts as success here, whereas `DetectPipe` answers `Failed`.
    found.appendTo(pipe);
    return ErrorCode::Success;
}

ErrorCode DetectPipe(PCDataHandle& handle, const QuadricOption& option, Pipe& pipe,
                     IProgressCallback* callback)
{
    RequestFrame frame(callback, "Pipe detecting");
    PCDataBase* data = frame.prepare(handle, 0.5);
    if (data == nullptr) return ErrorCode::Failed;

    CylinderPrimitive cylinder;
    const auto minSupport = static_cast<std::size_t>(option.minSupport);
    const QSDetectSetup setup = {
        &cylinder, {DistanceTolerance(*data, option), option.normalThreshold, minSupport}, minSupport};
    Progress search;
    frame.progress().createSubProgress(0.5, search);
    FoundShapes found;
    const ErrorCode code = QuadricSurfacePropagate::DetectAll(setup, data, found.shapes, search);
    if (code != ErrorCode::Success) return code;
    if (found.shapes.empty()) return ErrorCode::Failed;
    found.appendTo(pipe);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
