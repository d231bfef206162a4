#pragma once

#include <string>

namespace Norvane::Ko {

/// What a host implements to follow a long operation and to stop it. Every call comes on the thread that runs
/// the operation. The library borrows the object and never destroys it.
class IProgressCallback {
public:
    /// Progress of the whole operation, from 0 to 1. A few operations of several steps count back when one of
    /// them begins, such as `ExtractMainPlane`.
    virtual void setProgress(double value) = 0;
    /// The stage that begins now.
    virtual void setMessage(std::string text) = 0;
    /// Answer true to stop the operation; it then returns `ErrorCode::Cancelled`, unless its own comment
    /// names another code.
    virtual bool isCancelled() = 0;
    /// No operation calls this one.
    virtual void notify() = 0;
    /// Estimated time still needed, in seconds.
    virtual void setRemainingTime(double seconds) = 0;

protected:
    ~IProgressCallback() = default;
};

}  // namespace Norvane::Ko
