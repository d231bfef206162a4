/*
 * Carries progress from nested ranges up to one root, which alone talks to the host's callback. A
 * report climbs from a handle's node through its parents, scaled by the weight of each range, and
 * moves the root by what remains. An exception from a destructor's last report waits in the root
 * until the next question, which throws it once.
 */
#include "norvane/core/progress/Progress.h"

#include <algorithm>
#include <cmath>

#include "norvane/platform/Clock.h"

namespace Norvane::Ko {

Progress::Progress() : node_(std::make_shared<RootProgress>()) {}

Progress::~Progress()
{
    try {
        node_->finish();
    } catch (...) {
        node_->root().throwLater(std::current_exception());
    }
}

void Progress::setProgress(double value)
{
    node_->setProgress(value);
}

void Progress::createSubProgress(double weight, Progress& child)
{
    // Must precede the replacement: the old node still has to report the rest of its part to its
    // own parents.
    child.node_->finish();
    child.node_ = std::make_shared<SubProgress>(weight, node_);
}

void Progress::setCallback(IProgressCallback* callback)
{
    node_->root().setCallback(callback);
}

void Progress::setMessage(const std::string& text)
{
    node_->root().setMessage(text);
}

bool Progress::isCancelled() const
{
    return node_->root().isCancelled();
}

RootProgress::RootProgress() : Impl(this), startMilliseconds_(detail::SteadyMilliseconds()) {}

void RootProgress::setProgress(double value)
{
    position_ = std::min(value, 1.0);
    // `isCancelled()` stands first so that a stored exception surfaces even without a callback or
    // after the end.
    if (isCancelled() || finished_ || callback_ == nullptr) return;
    callback_->setProgress(position_);
    callback_->setRemainingTime(estimateRemaining());
}

bool RootProgress::isCancelled()
{
    if (thrown_) std::rethrow_exception(std::exchange(thrown_, nullptr));
    isCancelled_ = isCancelled_ || (callback_ != nullptr && callback_->isCancelled());
    return isCancelled_;
}

void RootProgress::notify()
{
    if (callback_ != nullptr) callback_->notify();
}

void RootProgress::setMessage(const std::string& text)
{
    message_ = text;
    if (callback_ != nullptr) callback_->setMessage(text);
}

void RootProgress::restartTimer()
{
    startMilliseconds_ = detail::SteadyMilliseconds();
}

double RootProgress::elapsedSeconds() const
{
    return position_ == 0.0 ? 0.0 : (detail::SteadyMilliseconds() - startMilliseconds_) / 1000.0;
}

double RootProgress::estimateRemaining() const
{
    // With a quarter done after 10 s, 10 * 0.75 / 0.25 gives 30 s.
    return position_ == 0.0 ? 0.0 : elapsedSeconds() * (1.0 - position_) / position_;
}

// Bases are initialised before members, so `parent` is read before it is moved.
SubProgress::SubProgress(double weight, std::shared_ptr<Progress::Impl> parent)
    : Impl(&parent->root()), parent_(std::move(parent)), weight_(weight)
{
}

void SubProgress::setProgress(double value)
{
    double change = value - position_;
    // With weight 0.5 inside weight 0.2, a step of 0.4 moves the parent by 0.2 and the root by
    // 0.04. The cast gives null at the root, which ends the climb.
    for (SubProgress* range = this; range != nullptr;
         range = dynamic_cast<SubProgress*>(range->parent_.get()))
    {
        // The cap holds for the range's own position: the ranges above still move by the whole change.
        range->position_ = std::min(range->position_ + change, 1.0);
        change *= range->weight_;
    }
    root().setProgress(root().getProgress() + change);
}

void SubProgress::finish()
{
    bool finished = root().finished_;
    // A finished sub-range above was already moved to 1, so completing this one would count its
    // part twice.
    for (const SubProgress* range = this; range != nullptr && !finished;
         range = dynamic_cast<const SubProgress*>(range->parent_.get()))
    {
        finished = range->finished_;
    }
    if (!finished) setProgress(1.0);
    finished_ = true;
}

DummyProgress& DummyProgress::instance()
{
    static DummyProgress progress;
    return progress;
}

// A total of 250 gives a step of 3; the minimum of 1 keeps `tick()` from dividing by zero when the
// total is 0.
ProgressTicker::ProgressTicker(Progress& progress, std::uint64_t total)
    : progress_(&progress),
      total_(total),
      step_(std::max<std::uint64_t>(
          1, static_cast<std::uint64_t>(std::ceil(static_cast<double>(total) / 100.0))))
{
}

ProgressTicker::~ProgressTicker()
{
    try {
        progress_->setProgress(1.0);
    } catch (...) {
        progress_->node().root().throwLater(std::current_exception());
    }
}

bool ProgressTicker::report(std::uint64_t count)
{
    const double done = total_ == 0 ? 1.0 : static_cast<double>(count) / static_cast<double>(total_);
    progress_->setProgress(std::min(done, 1.0));
    return progress_->isCancelled();
}

}  // namespace Norvane::Ko
