#pragma once

#include <vector>

#include "norvane/Algorithm/profile/ProfileJoints.h"

namespace Norvane::Ko::detail {

/// Makes one closed way of the chains of a profile, with a straight connector from each to the nearest end of
/// another and from the last back to the first. Chains farther away than the start of the way are left out,
/// and so is everything beside a chain that closes by itself, unless it is a small one.
///
/// `curves` becomes the pieces of the way, each running along it. False, with `curves` unchanged, without
/// chains, when an end comes twice and when a chain holds only one end of a piece.
bool LinkBoundaryCurves(CurveList& curves, std::vector<std::vector<CurveEnd>> chains);

}  // namespace Norvane::Ko::detail
