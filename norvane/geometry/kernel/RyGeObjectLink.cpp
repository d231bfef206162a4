/*
 * Ties objects in pairs through shared link records and carries news of changes along them. A link
 * between two objects sits in the lists of both, and remembers its place in each so that it can be
 * removed without a search. Handlers that are told of a change may remove links, which can in turn
 * destroy an object that a link held. An object given up by its owner is handed to a link with a
 * follower that still needs it, and is destroyed when there is none.
 */
#include "norvane/geometry/kernel/RyGeObjectLink.h"

#include <vector>

#include "norvane/geometry/kernel/RyGeImpObject.h"

bool RyGeObjectLink::isFollowed(const RyGeImpObject& member) const
{
    const bool firstFollows = rule != RelationRule::tiedCurve;
    const bool secondFollows = rule == RelationRule::polylineOfCurve ||
                               rule == RelationRule::boundBlockOfCurve ||
                               rule == RelationRule::samplesOfCurve || rule == RelationRule::externalTwin;
    return (&member == second && firstFollows) || (&member == first && secondFollows);
}

std::unique_ptr<RyGeLinkList>& RyGeObjectLink::linksOf(const RyGeImpObject& object)
{
    return object.links_;
}

namespace Norvane::Ko::detail {

namespace {

constexpr int highestRule = 14;

const RyGeLinkList& LinksOf(const RyGeImpObject& object)
{
    static const RyGeLinkList none;
    const std::unique_ptr<RyGeLinkList>& links = RyGeObjectLink::linksOf(object);
    return links ? *links : none;
}

RyGeLinkList& MakeLinksOf(const RyGeImpObject& object)
{
    std::unique_ptr<RyGeLinkList>& links = RyGeObjectLink::linksOf(object);
    if (!links) links = std::make_unique<RyGeLinkList>();
    return *links;
}

/// Calls `tell` with each follower and its link. The links stay allocated until all are told, so a handler
/// may remove any of them; the removed ones are passed over.
template <class Tell>
void TellFollowers(const RyGeImpObject& object, Tell tell)
{
    std::vector<std::shared_ptr<RyGeObjectLink>> followed;
    // Followers are gathered before the first one is told, so a link that a handler adds meanwhile
    // is not part of this round.
    for (const std::shared_ptr<RyGeObjectLink>& link : LinksOf(object)) {
        if (link->isFollowed(object)) followed.push_back(link);
    }
    for (const std::shared_ptr<RyGeObjectLink>& link : followed) {
        if (!link->isRemoved()) tell(link->other(object), *link);
    }
}

}  // namespace

bool LinkObjects(const RyGeImpObject& first, const RyGeImpObject& second, int rule)
{
    // Only the range is checked. A number without a name, such as 4, passes too, and then the
    // first member follows the second.
    if (rule < 1 || rule > highestRule) return false;

    const auto link = std::make_shared<RyGeObjectLink>();
    link->first = const_cast<RyGeImpObject*>(&first);  // to be followed is no change of an object
    link->second = const_cast<RyGeImpObject*>(&second);
    link->rule = rule;

    // All memory is there before anything is tied.
    RyGeLinkList& linksOfFirst = MakeLinksOf(first);
    RyGeLinkList& linksOfSecond = MakeLinksOf(second);
    // The splices below move these ready nodes without allocating, so a failure can't leave the
    // link in one list only. List iterators survive changes to other nodes, which is why the
    // places can be stored.
    RyGeLinkList inFirst{link}, inSecond{link};
    linksOfFirst.splice(linksOfFirst.begin(), inFirst);
    link->placeInFirst = linksOfFirst.begin();
    // A link of an object to itself is listed once and has no second place; RemoveLink makes the
    // same distinction.
    if (&first != &second) {
        linksOfSecond.splice(linksOfSecond.begin(), inSecond);
        link->placeInSecond = linksOfSecond.begin();
    }
    return true;
}

bool UnlinkObjects(const RyGeImpObject& first, const RyGeImpObject& second, int rule)
{
    RyGeObjectLink* link = FindLink(first, rule);
    while (link != nullptr && (link->first != &first || link->second != &second))
        link = FindLink(first, rule, link);
    if (link != nullptr) RemoveLink(*link);
    return link != nullptr;
}

RyGeObjectLink* FindLink(const RyGeImpObject& object, int rule, const RyGeObjectLink* previous)
{
    const RyGeLinkList& links = LinksOf(object);
    RyGeLinkList::const_iterator place = links.begin();
    // The search goes on from the stored place, so `previous` must still be linked. Fetch the next
    // link before removing the one at hand.
    if (previous != nullptr)
        place = std::next(&object == previous->first ? previous->placeInFirst : previous->placeInSecond);
    while (place != links.end() && (*place)->rule != rule)
        ++place;
    return place == links.end() ? nullptr : place->get();
}

void RemoveLink(RyGeObjectLink& link)
{
    // The lists own the link, so without this copy erasing its entries could destroy it while it
    // is still used below.
    const std::shared_ptr<RyGeObjectLink> keepAlive = *link.placeInFirst;
    if (link.second != link.first) RyGeObjectLink::linksOf(*link.second)->erase(link.placeInSecond);
    RyGeObjectLink::linksOf(*link.first)->erase(link.placeInFirst);
    // Marks the link as removed for a TellFollowers round that still has it. This has to precede
    // the release, which may destroy the held object and so call further handlers.
    link.first = link.second = nullptr;
    if (link.held) ReleaseIfUnowned(std::move(link.held));
}

void NotifyModified(const RyGeImpObject& object)
{
    TellFollowers(object,
                  [](RyGeImpObject& follower, RyGeObjectLink& link) { follower.onLinkedModified(link); });
}

void NotifyErased(const RyGeImpObject& object)
{
    TellFollowers(object,
                  [](RyGeImpObject& follower, RyGeObjectLink& link) { follower.onLinkedErased(link); });
}

void NotifyTransformed(const RyGeImpObject& object, const RyGeMatrix3d& transform)
{
    TellFollowers(object, [&transform](RyGeImpObject& follower, RyGeObjectLink& link) {
        follower.onLinkedTransformed(link, transform);
    });
}

void NotifyIntervalChanged(const RyGeImpObject& object)
{
    TellFollowers(object, [](RyGeImpObject& follower, RyGeObjectLink& link) {
        follower.onLinkedIntervalChanged(link);
    });
}

bool ReleaseIfUnowned(std::unique_ptr<RyGeImpObject> object)
{
    for (const std::shared_ptr<RyGeObjectLink>& link : LinksOf(*object)) {
        // A follower that waits on the same link to be released needs nobody.
        const RyGeImpObject& follower = link->other(*object);
        // Two objects that follow each other would otherwise keep each other alive. If a curve
        // already waits in the link to its polyline, giving up the polyline passes over that link
        // and destroys the polyline; its destructor removes the link, which then gives up the
        // curve.
        if (!link->isFollowed(*object) || &follower == object.get() || link->held.get() == &follower)
            continue;
        link->held = std::move(object);
        return false;
    }
    return true;
}

std::unique_ptr<RyGeImpObject> ClearLinkHoldFlags(const RyGeImpObject& object)
{
    for (const std::shared_ptr<RyGeObjectLink>& link : LinksOf(object)) {
        // Moving the pointer out empties `held`, so a later removal of the link no longer releases
        // the object.
        if (link->held.get() == &object) return std::move(link->held);
    }
    return nullptr;
}

}  // namespace Norvane::Ko::detail
