#pragma once

#include <limits>
#include <vector>

#include "norvane/Algorithm/profile/ProfileJoints.h"

namespace Norvane::Ko::detail {

/// Links the pieces of a profile into chains. Walks from each free end to the nearest end of another piece,
/// at most a few `joinDistance` away, joins the two and goes on from that piece's far end. Lines that enclose
/// less than `angleDegrees` count as parallel, and become one where they stay within `spacing`, that of the
/// points. Connectors, none longer than `longestConnector`, are appended to `curves`, and `sequences`
/// receives the ends in the order of each walk: where a piece is entered, then where it is left. False when a
/// corner couldn't be made; the joints made so far stay.
bool RegularizeProfile(CurveList& curves, double joinDistance, double angleDegrees, double spacing,
                       std::vector<std::vector<PieceEnd>>& sequences,
                       double longestConnector = std::numeric_limits<double>::infinity());

}  // namespace Norvane::Ko::detail
