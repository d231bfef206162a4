#pragma once

#include <array>
#include <cstddef>

#include "norvane/api/Records.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {

/// A floor (label 0), a post on it (1) with a cone (2) and a ball (3) on top, and an elbow from the floor to
/// the post (4): each touches the next. One point in a hundred is clutter.
Scene TouchingSurfaces(double spacing);

/// Picks points of that scene as a user does, and judges the answers.
class PickJudge {
public:
    explicit PickJudge(const Scene& scene);

    /// Whether the point's surface is found when it is asked for, with at least 95 % of its points and at
    /// most 2 % others. In clutter nothing may be found.
    bool isRight(std::size_t point);

private:
    ErrorCode pick(int label, const Point3d& p);
    bool isWhole(int label, const Point3d& p);

    const Scene& scene_;
    TestData data_;
    std::array<std::size_t, 5> sizes_ = {};
};

}  // namespace Norvane::Ko
