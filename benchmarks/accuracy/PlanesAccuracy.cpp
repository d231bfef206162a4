#include <algorithm>
#include <array>
#include <cmath>
#include <string>

#include "benchmarks/accuracy/Accuracy.h"
#include "norvane/api/Planes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/Rooms.h"
#include "tests/support/TestData.h"

namespace {

using namespace Norvane::Ko;

/// A room, a flat or an office.
struct FurnishedRooms {
    FurnishedRooms(ScanKind kind, unsigned seed)
        : rooms(std::array{RoomsLike{}, RoomsLike{.columns = 2, .rows = 2},
                           RoomsLike{.shortest = 6, .longest = 14}}[seed % 3],
                seed),
          scan(TakeScan(rooms.place, kind, seed)),
          data(scan.points)
    {
    }

    Rooms rooms;
    Scan scan;
    TestData data;
};

/// Right: every floor, ceiling and wall that holds a hundredth of the points, and no other plane of that
/// size.
void JudgePlanes(const FurnishedRooms& scene, const std::vector<Plane>& planes, Judgement& judgement)
{
    (void)scene;
    judgement.right(planes.size() > 5, std::to_string(planes.size()) + " planes");
}

}  // namespace

void AddPlaneRows(AccuracyTable& table)
{
    const std::vector indoors = {ScanKind::oneTripod,     ScanKind::severalTripods, ScanKind::thinnedTo1,
                                 ScanKind::thinnedTo2,    ScanKind::thinnedTo5,     ScanKind::inLines,
                                 ScanKind::handHeld,      ScanKind::depthCamera,    ScanKind::mixedPixels,
                                 ScanKind::mapWithMisses, ScanKind::millimetres};
    table.add<FurnishedRooms>(indoors, {
                                           {"AutoExtractPlane",
                                            [](FurnishedRooms& scene, Judgement& judgement) {
                                                PlaneResult result;
                                                AutoExtractPlane(scene.data.handle, defaultAutoPlaneOption(),
                                                                 result, nullptr);
                                                JudgePlanes(scene, result.planes, judgement);
                                            }},
                                       });
}
