#pragma once

#include <list>
#include <memory>

class RyGeImpObject;
class RyGeMatrix3d;
struct RyGeObjectLink;

/// The links of an object, the newest one first.
using RyGeLinkList = std::list<std::shared_ptr<RyGeObjectLink>>;

/// How two linked objects depend on each other. Unless stated otherwise the first one follows the second one:
/// it hears of everything that happens to it.
namespace RelationRule {
enum : int {
    pointOnCurve = 1,
    pointOnSurface = 2,
    derivedCurve = 3,       // a curve made from another one
    component = 5,          // a composite curve and a curve it consists of
    intersectedCurve = 6,   // an intersection of two curves and one of them
    polylineOfCurve = 7,    // a curve and the polyline that stands for it; each follows the other
    boundBlockOfCurve = 8,  // a curve and the bound block of an interval; each follows the other
    samplesOfCurve = 9,     // a curve and its samples; each follows the other
    arcOfComposite = 10,    // a composite curve and an arc
    externalTwin = 11,      // an entity and its external object; each follows the other
    tiedCurve = 14,         // two curves; neither follows the other
};
}  // namespace RelationRule

/// Ties two objects, so that one hears what happens to the other.
struct RyGeObjectLink {
    RyGeImpObject* first = nullptr;
    RyGeImpObject* second = nullptr;
    int rule = 0;
    std::unique_ptr<RyGeImpObject> held;  // the member that lives for the other one: see `ReleaseIfUnowned`

    RyGeLinkList::iterator placeInFirst, placeInSecond;

    bool isRemoved() const { return first == nullptr; }
    RyGeImpObject& other(const RyGeImpObject& member) const { return &member == first ? *second : *first; }
    /// Whether the other member hears what happens to `member`.
    bool isFollowed(const RyGeImpObject& member) const;

    /// Null as long as `object` never had a link.
    static std::unique_ptr<RyGeLinkList>& linksOf(const RyGeImpObject& object);
};

namespace Norvane::Ko::detail {

/// False when there is no such rule.
bool LinkObjects(const RyGeImpObject& first, const RyGeImpObject& second, int rule);
/// Removes the newest link that was made with these arguments; false when there is none.
bool UnlinkObjects(const RyGeImpObject& first, const RyGeImpObject& second, int rule);

/// The newest link of `object` under `rule`, or the newest of those older than `previous`; null at the end.
RyGeObjectLink* FindLink(const RyGeImpObject& object, int rule, const RyGeObjectLink* previous = nullptr);
/// An object that the link held goes with it, unless another link holds it too.
void RemoveLink(RyGeObjectLink& link);

/// Tell the followers of `object` what happened to it, beginning with the newest link. A follower may remove
/// links and delete objects meanwhile, `object` included.
void NotifyModified(const RyGeImpObject& object);
void NotifyErased(const RyGeImpObject& object);
void NotifyTransformed(const RyGeImpObject& object, const RyGeMatrix3d& transform);
void NotifyIntervalChanged(const RyGeImpObject& object);

/// Gives `object` up. It lives on while an object that follows it needs it, held by the link between them;
/// false then, true when it is gone.
bool ReleaseIfUnowned(std::unique_ptr<RyGeImpObject> object);
/// Takes an object back from the link that holds it; null when none does.
std::unique_ptr<RyGeImpObject> ClearLinkHoldFlags(const RyGeImpObject& object);

}  // namespace Norvane::Ko::detail
