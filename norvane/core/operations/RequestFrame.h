#pragma once

#include <exception>

#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/platform/RuntimeRandom.h"

namespace Norvane::Ko::detail {

/// What every operation of the interface opens first: its progress, connected to the host's callback, and its
/// stage text, if it has one. However the operation ends, the progress ends at 1. Random draws start anew, so
/// that the same data gives the same answer.
class RequestFrame {
public:
    explicit RequestFrame(IProgressCallback* callback, const char* stage = nullptr)
    {
        SeedRuntimeRandom(1);
        progress_.setCallback(callback);
        if (stage != nullptr) progress_.setMessage(stage);
    }
    /// Throws what the callback throws, unless another exception is on its way.
    ~RequestFrame() noexcept(false)
    {
        try {
            progress_.setProgress(1.0);
        } catch (...) {
            if (std::uncaught_exceptions() == exceptionsBefore_) throw;
        }
    }
    RequestFrame(const RequestFrame&) = delete;
    RequestFrame& operator=(const RequestFrame&) = delete;

    Progress& progress() { return progress_; }
    bool isCancelled() const { return progress_.isCancelled(); }

    /// The data of `handle`, prepared with 10 neighbours within the next `weight` of the progress; null when
    /// that fails.
    PCDataBase* prepare(PCDataHandle& handle, double weight, bool orient = false)
    {
        Progress preparation(progress_, weight);
        return GetPreparedPCData(handle, preparation, orient);
    }
    /// What to answer when `prepare` found no data: a stop that the host asked for is no failure.
    ErrorCode codeWithoutData() const { return isCancelled() ? ErrorCode::Cancelled : ErrorCode::Failed; }

private:
    Progress progress_;
    int exceptionsBefore_ = std::uncaught_exceptions();
};

}  // namespace Norvane::Ko::detail
