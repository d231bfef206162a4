#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "norvane/api/Progress.h"

namespace Norvane::Ko {

/// A host that writes down what it is told, and cancels as soon as the progress reaches `cancelAt`.
class ProgressRecorder final : public IProgressCallback {
public:
    explicit ProgressRecorder(double cancelAt = 2.0) : cancelAt_(cancelAt) {}

    void setProgress(double value) override { values.push_back(value); }
    void setMessage(std::string text) override { messages.push_back(std::move(text)); }
    bool isCancelled() override { return (values.empty() ? 0.0 : values.back()) >= cancelAt_; }
    void notify() override {}
    void setRemainingTime(double) override {}

    /// Whether the progress only rose and ended at 1.
    bool isComplete() const
    {
        return std::is_sorted(values.begin(), values.end()) && !values.empty() && values.back() == 1.0;
    }

    std::vector<double> values;
    std::vector<std::string> messages;

private:
    double cancelAt_;
};

}  // namespace Norvane::Ko
