#pragma once

#include <cstdint>
#include <exception>
#include <memory>
#include <string>
#include <utility>

#include "norvane/Export.h"
#include "norvane/api/Progress.h"

namespace Norvane::Ko {

/// Handle of one range of an operation's progress, from 0 to 1. An operation splits its range into weighted
/// sub-ranges; whatever moves in one of them moves the whole, and only the whole is reported to the host.
class NORVANE_API Progress {
public:
    class Impl;

    /// A range of its own, without callback.
    Progress();
    /// The next part of `whole`, as `createSubProgress` makes it.
    Progress(Progress& whole, double weight) : Progress() { whole.createSubProgress(weight, *this); }
    /// Finishes the range. What the callback throws here comes from the next question or report.
    virtual ~Progress();
    Progress(const Progress&) = delete;
    Progress& operator=(const Progress&) = delete;

    virtual void setProgress(double value);
    /// Gives `child` the next part of this range, as wide as `weight`. The part that `child` covered before
    /// is completed first.
    virtual void createSubProgress(double weight, Progress& child);

    /// These concern the whole operation, whichever range they are asked of.
    void setCallback(IProgressCallback* callback);
    void setMessage(const std::string& text);
    /// Whether the host asked to stop. Each operation decides where it looks.
    bool isCancelled() const;

    Impl& node() { return *node_; }

private:
    std::shared_ptr<Impl> node_;
};

class RootProgress;

/// One range in the tree behind the handles. A range keeps the one above it alive.
class Progress::Impl {
public:
    virtual ~Impl() = default;

    virtual void setProgress(double value) = 0;
    /// Ends the range; from then on it reports nothing.
    virtual void finish() = 0;

    /// The root of the tree, which reports to the host.
    RootProgress& root() { return *root_; }

protected:
    explicit Impl(RootProgress* root) : root_(root) {}

    friend class SubProgress;
    RootProgress* root_;
    double position_ = 0.0;
    bool finished_ = false;
};

class RootProgress final : public Progress::Impl {
public:
    RootProgress();

    void setProgress(double value) override;
    void finish() override { finished_ = true; }

    double getProgress() const { return position_; }
    /// Remembers the answer: a host may say it only once, and each loop that runs asks again.
    bool isCancelled();
    /// For destructors, which can't pass on what the callback throws: the next question does.
    void throwLater(std::exception_ptr thrown) { thrown_ = std::move(thrown); }
    void notify();

    void setMessage(const std::string& text);
    const std::string& getMessage() const { return message_; }
    IProgressCallback* getCallback() const { return callback_; }
    void setCallback(IProgressCallback* callback)
    {
        callback_ = callback;
        isCancelled_ = false;
    }

    void restartTimer();
    double elapsedSeconds() const;
    /// Seconds still needed if the rest goes on as fast as the part done.
    double estimateRemaining() const;

private:
    std::string message_;
    double startMilliseconds_;
    IProgressCallback* callback_ = nullptr;
    bool isCancelled_ = false;
    std::exception_ptr thrown_;
};

class SubProgress final : public Progress::Impl {
public:
    SubProgress(double weight, std::shared_ptr<Progress::Impl> parent);

    void setProgress(double value) override;
    /// Completes the range first, unless it or one above it is finished already.
    void finish() override;

private:
    std::shared_ptr<Progress::Impl> parent_;
    double weight_;
};

/// Takes every report and passes none on: for algorithms that are called without a progress.
class NORVANE_API DummyProgress final : public Progress {
public:
    static DummyProgress& instance();

    void setProgress(double) override {}
    void createSubProgress(double, Progress&) override {}
};

/// Reports a loop over `total` items about a hundred times, and completes the progress at the end of its
/// scope.
class NORVANE_API ProgressTicker {
public:
    ProgressTicker(Progress& progress, std::uint64_t total);
    /// What the callback throws here comes from the next question or report.
    ~ProgressTicker();
    ProgressTicker(const ProgressTicker&) = delete;
    ProgressTicker& operator=(const ProgressTicker&) = delete;

    /// Whether the host asked to stop; it is asked, and told the progress, at every hundredth of the loop.
    bool tick(std::uint64_t count) { return count % step_ == 0 && report(count); }

private:
    bool report(std::uint64_t count);

    Progress* progress_;
    std::uint64_t total_;
    std::uint64_t step_;
};

}  // namespace Norvane::Ko
