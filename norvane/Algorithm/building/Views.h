#pragma once

#include "norvane/Algorithm/building/LevelledCloud.h"

namespace Norvane::Ko::detail {

/// Leaves out what the scanner saw through the windows of a building: lawns, trees, and houses across the
/// street, which may be taller. Everything stays where there is no building around most of the points. `data`
/// is what the cloud is a copy of. Answers which part of the points stays.
double LeaveOutViews(LevelledCloud& cloud, PCDataBase& data, double spacing);

}  // namespace Norvane::Ko::detail
