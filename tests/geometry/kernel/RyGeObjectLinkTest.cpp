/*
 * Checks the links between objects: who is told of changes and deletions, and who keeps whom
 * alive. LinkObjects takes the follower first and the object it depends on second, and a rule
 * decides which side hears of the other. An object given up by its owner lives on while a follower
 * needs it and goes with the last one. The tests let listeners notify, unlink and delete in the
 * middle of a notification, because the walk over the links has to survive that.
 */
#include "norvane/geometry/kernel/RyGeObjectLink.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <random>
#include <string>

#include "norvane/geometry/kernel/RyGeImpObject.h"

using namespace Norvane::Ko::detail;

namespace {

/// Reports what it hears and lives as long as somebody needs it.
class Listener : public RyGeImpObject {
public:
    explicit Listener(std::string name = "") : name_(std::move(name)) { ++alive; }
    ~Listener() override { --alive; }

    bool isKindOf(int kind, bool) const override { return kind == EntityKind::anyObject; }
    int type(bool) const override { return EntityKind::anyObject; }
    std::unique_ptr<RyGeImpObject> copy() const override { return nullptr; }

    void onLinkedModified(RyGeObjectLink&) override { hear("modified"); }
    void onLinkedErased(RyGeObjectLink&) override { hear("erased"); }
    void onLinkedIntervalChanged(RyGeObjectLink&) override { hear("interval"); }

    // Counts the listeners not yet destroyed, whoever owns them, so a leak shows even when no
    // pointer is left.
    static inline int alive = 0;
    // One log for all listeners, so that it shows the order in which they are told.
    static inline std::string heard;
    // Called after each message is logged. It may change links or delete objects, this one
    // included.
    std::function<void()> reaction;

private:
    void hear(const char* what)
    {
        // Logged before the reaction runs: afterwards the object may be gone, and nothing here may
        // touch its members.
        heard += name_ + " " + what + "; ";
        // The reaction may delete this object, and its own function with it.
        if (const std::function<void()> react = reaction) react();
    }

    std::string name_;
};

class ObjectLinks : public testing::Test {
protected:
    void SetUp() override { Listener::heard.clear(); }
    // Runs after the locals of the test are destroyed, so whatever still counts as alive was left
    // behind by the links.
    void TearDown() override { EXPECT_EQ(Listener::alive, 0); }
};

TEST_F(ObjectLinks, RulesSayWhoHearsOfWhom)
{
    Listener a("a"), b("b");
    struct Case {
        int rule;
        const char* whenFirstChanges;
        const char* whenSecondChanges;
    };
    // A derived curve hears of its base but not the reverse, the second rule works both ways, and
    // a tied curve is told nothing.
    const Case cases[] = {
        {RelationRule::derivedCurve, "", "a modified; "},
        {RelationRule::boundBlockOfCurve, "b modified; ", "a modified; "},
        {RelationRule::tiedCurve, "", ""},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.rule);
        ASSERT_TRUE(LinkObjects(a, b, c.rule));
        NotifyModified(a);
        // Takes the log and empties it for the next step.
        EXPECT_EQ(std::exchange(Listener::heard, ""), c.whenFirstChanges);
        NotifyModified(b);
        EXPECT_EQ(std::exchange(Listener::heard, ""), c.whenSecondChanges);
        // A link has a direction, so the swapped pair isn't found.
        EXPECT_FALSE(UnlinkObjects(b, a, c.rule));
        EXPECT_TRUE(UnlinkObjects(a, b, c.rule));
        EXPECT_EQ(FindLink(a, c.rule), nullptr);
    }
    // Rules out of range are refused on either side.
    EXPECT_FALSE(LinkObjects(a, b, 0));
    EXPECT_FALSE(LinkObjects(a, b, 15));
}

TEST_F(ObjectLinks, NestedNotificationSkipsWhatWasDeletedMeanwhile)
{
    Listener object("object"), a("a");
    auto b = std::make_unique<Listener>("b"), c = std::make_unique<Listener>("c");
    // The newest link is told first, so a, linked last, hears before b, and b before c.
    LinkObjects(*c, object, RelationRule::derivedCurve);
    LinkObjects(*b, object, RelationRule::derivedCurve);
    LinkObjects(a, object, RelationRule::derivedCurve);
    a.reaction = [&] {
        // Without this the nested notification would call the reaction again without end.
        a.reaction = nullptr;
        NotifyModified(object);
    };
    b->reaction = [&] { c.reset(); };
    NotifyModified(object);
    // The inner round tells a and b, and b deletes c. The outer round goes on with b, and must
    // notice that c, which it hadn't reached yet, is gone.
    EXPECT_EQ(Listener::heard, "a modified; a modified; b modified; b modified; ");
}

TEST_F(ObjectLinks, FollowerMayDeleteTheObjectThatReports)
{
    Listener a("a"), b("b");
    auto object = std::make_unique<Listener>();
    LinkObjects(b, *object, RelationRule::derivedCurve);
    LinkObjects(a, *object, RelationRule::derivedCurve);
    a.reaction = [&] {
        a.reaction = nullptr;
        // Deletes the object while its notification is still under way. Its followers hear of the
        // end, newest first, and the outer round must stop without telling b of a change.
        object.reset();
    };
    NotifyModified(*object);
    EXPECT_EQ(Listener::heard, "a modified; a erased; b erased; ");
}

TEST_F(ObjectLinks, ReleasedObjectLivesWhileItIsNeeded)
{
    auto base = std::make_unique<Listener>("base");
    Listener* const borrowed = base.get();
    auto follower = std::make_unique<Listener>("follower");
    LinkObjects(*follower, *base, RelationRule::derivedCurve);
    // The follower still needs the base, so it isn't deleted but stays alive without an owner. The
    // plain pointer above is the only way to name it from here on.
    EXPECT_FALSE(ReleaseIfUnowned(std::move(base)));
    EXPECT_EQ(Listener::alive, 2);

    // Its owner can have it back, and give it up again.
    base.reset(static_cast<Listener*>(ClearLinkHoldFlags(*borrowed).release()));
    ASSERT_EQ(base.get(), borrowed);
    // The object has an owner again, so there is nothing to hand out a second time.
    EXPECT_EQ(ClearLinkHoldFlags(*borrowed), nullptr);
    EXPECT_FALSE(ReleaseIfUnowned(std::move(base)));

    // The base was kept only for the follower, so both go in this one call.
    EXPECT_TRUE(ReleaseIfUnowned(std::move(follower)));
    EXPECT_EQ(Listener::alive, 0);
}

TEST_F(ObjectLinks, TwoLinksBetweenObjectsThatHoldEachOther)
{
    auto a = std::make_unique<Listener>("a"), b = std::make_unique<Listener>("b");
    LinkObjects(*a, *b, RelationRule::derivedCurve);
    LinkObjects(*a, *b, RelationRule::boundBlockOfCurve);
    // A link of an object to itself must not count as a need for it, or it would never go.
    LinkObjects(*a, *a, RelationRule::derivedCurve);
    EXPECT_FALSE(ReleaseIfUnowned(std::move(b)));
    // The check is in TearDown: two objects that hold each other must still both disappear.
    ReleaseIfUnowned(std::move(a));
}

/// Objects are linked, notified, given up and deleted at random, also while others listen.
TEST_F(ObjectLinks, AnyOrderOfEventsLeavesNothingBehind)
{
    for (unsigned seed = 0; seed < 300; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 engine(seed);
        const auto below = [&engine](std::size_t n) { return engine() % n; };
        std::vector<std::unique_ptr<Listener>> objects;
        int depth = 0;
        // One random action. It is also the reaction of each listener, so actions run inside
        // notifications and deletions that are still under way.
        std::function<void()> act = [&] {
            // Limits the nesting to four actions, one within the other.
            if (depth > 3) return;
            ++depth;
            const std::size_t i = below(objects.size()), j = below(objects.size());
            // Slots stay in the vector when their objects are given up, so an index may hit an
            // empty one.
            if (objects[i] && objects[j]) {
                switch (below(6)) {
                    case 0:
                    case 1:  // who comes later follows
                        // The later slot follows the earlier one, so links form no rings except
                        // from an object to itself, which happens when i equals j.
                        LinkObjects(*objects[std::max(i, j)], *objects[std::min(i, j)],
                                    below(2) ? RelationRule::derivedCurve : RelationRule::component);
                        break;
                    case 2:
                        UnlinkObjects(*objects[std::max(i, j)], *objects[std::min(i, j)],
                                      RelationRule::component);
                        break;
                    case 3:
                        NotifyModified(*objects[i]);
                        break;
                    case 4:
                        ReleaseIfUnowned(std::move(objects[i]));
                        break;
                    default:
                        // Deletes the object even if others follow it. It is moved out of its slot
                        // first, so actions started by its end find the slot empty.
                        if (below(4) == 0) std::unique_ptr<Listener>(std::move(objects[i])).reset();
                }
            }
            --depth;
        };
        for (int i = 0; i < 12; ++i) {
            objects.push_back(std::make_unique<Listener>());
            objects.back()->reaction = act;
        }
        for (int step = 0; step < 60; ++step)
            act();
        std::shuffle(objects.begin(), objects.end(), engine);
        // From here on reactions return at once, so clearing up starts nothing new.
        depth = 100;
        for (std::unique_ptr<Listener>& object : objects) {
            if (object) ReleaseIfUnowned(std::move(object));
        }
        // Stops at the first seed that leaves something behind, as the count would spoil the later
        // ones.
        ASSERT_EQ(Listener::alive, 0);
    }
}

}  // namespace
