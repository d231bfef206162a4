/*
 * Turns points from the host into data in memory, held by a handle, and deletes it again. Each
 * `initializePCData` checks its own input first and leaves the handle untouched when that check
 * fails. `CreateInMemory` then clears the handle, builds the data and passes on ownership only at
 * the very end, so after a failure there the handle holds null.
 */
#include <memory>

#include "norvane/api/PointData.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// Whether a channel holds a value for every point, if the host gave it at all.
template <class T>
bool IsComplete(const std::vector<T>* channel, std::size_t pointCount)
{
    // A null channel counts as absent and a longer one passes, but 2 values for 3 points don't.
    return channel == nullptr || channel->size() >= pointCount;
}

/// Makes data from `input` and prepares it if asked. `imp` stays empty when that fails.
template <class... Input>
ErrorCode CreateInMemory(PCDataBase*& imp, bool prepare, IProgressCallback* callback, const Input&... input)
{
    imp = nullptr;
    // Declared outside the block so that it outlives the frame. The frame's destructor reports the
    // end of the progress and may throw what the callback throws; the data is then still owned
    // here and gets deleted, while `imp` stays null.
    std::unique_ptr<PCDataDefault> data;
    {
        RequestFrame frame(callback);
        data = std::make_unique<PCDataDefault>(input...);
        const ErrorCode result = prepare ? data->prepare(frame.progress(), false) : ErrorCode::Success;
        if (result != ErrorCode::Success) return result;
    }
    imp = data.release();
    return ErrorCode::Success;
}

}  // namespace

PCDataFactory& PCDataFactory::getFactory()
{
    // Made at the first call; the language lets only one thread do so.
    static PCDataFactory factory;
    return factory;
}

ErrorCode PCDataFactory::initializePCData(PCDataHandle& handle, const std::vector<Point3d>* points,
                                          const std::vector<Vector3d>* normals, const KNNBase* index,
                                          const std::vector<std::uint32_t>* values,
                                          const std::vector<unsigned char>* intensities,
                                          const std::vector<unsigned char>* classes,
                                          const std::vector<unsigned char>* words, bool prepare,
                                          IProgressCallback* callback)
{
    if (points == nullptr || points->empty()) return ErrorCode::Failed;
    const std::size_t n = points->size();
    if (!IsComplete(values, n) || !IsComplete(intensities, n) || !IsComplete(classes, n) ||
        !IsComplete(words, n))
        return ErrorCode::InvalidInput;
    const KnownPointData known{normals, index, values, intensities, classes, words};
    return CreateInMemory(handle.imp_, prepare, callback, *points, known);
}

ErrorCode PCDataFactory::initializePCData(PCDataHandle& handle, const std::vector<PCPoint>& records,
                                          bool prepare, IProgressCallback* callback)
{
    if (records.empty()) return ErrorCode::Failed;
    return CreateInMemory(handle.imp_, prepare, callback, records);
}

ErrorCode PCDataFactory::initializePCData(PCDataHandle& handle, const std::vector<Point3d>& points,
                                          bool prepare, IProgressCallback* callback)
{
    if (points.empty()) return ErrorCode::Failed;
    return CreateInMemory(handle.imp_, prepare, callback, points);
}

void PCDataFactory::destroyPCData(PCDataHandle& handle)
{
    // Deleting null does nothing, and the reset below lets a second call find null.
    delete handle.imp_;
    handle.imp_ = nullptr;
}

}  // namespace Norvane::Ko
