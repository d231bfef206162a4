#pragma once

#include <cstdio>
#include <string>

#include "norvane/Ko.h"

/// Prints each stage of a long operation on a line of its own, with a dot for every tenth of the operation.
class ConsoleProgress final : public Norvane::Ko::IProgressCallback {
public:
    void setMessage(std::string text) override
    {
        endLine();
        std::printf("  %s ", text.c_str());
        lineIsOpen_ = true;
        dots_ = 0;
    }
    void setProgress(double value) override
    {
        if (!lineIsOpen_) return;
        for (; dots_ < static_cast<int>(value * 10.0); ++dots_)
            std::printf(".");
        std::fflush(stdout);
        if (value >= 1.0) endLine();
    }
    /// Once this answers true, the operation stops.
    bool isCancelled() override { return false; }
    void notify() override {}
    void setRemainingTime(double) override {}

private:
    void endLine()
    {
        if (lineIsOpen_) std::printf("\n");
        lineIsOpen_ = false;
    }

    bool lineIsOpen_ = false;
    int dots_ = 0;
};
