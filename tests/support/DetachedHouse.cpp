/*
 * Builds a random house out of rectangles, triangles and boxes, and places scanner stations around
 * it or along the street. The constructor draws the sizes shared by all windows first, since
 * addWall() reads them, and then picks a flat roof or gables. Either way the walls go round
 * counterclockwise from the origin, starting with the front: the door, the attic and the direction
 * of the window recesses rely on that. Each wall passes its openings through addOpening(), which
 * cuts the surface, to addWindow(), which records and lines them.
 */
#include "tests/support/DetachedHouse.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// On each half of a stepped gable. The attic also takes its margin below the slope from it.
constexpr int gableSteps = 5;

}  // namespace

DetachedHouse::DetachedHouse(SeenFrom from, unsigned seed) : RandomScene(seed)
{
    storeys_ = static_cast<int>(1 + random_() % 4);
    storeyHeight_ = between(2.7, 3.3);
    windowWidth_ = between(0.9, 1.5);
    windowHeight_ = between(1.2, 1.6);
    windowGap_ = between(0.9, 1.6);
    sill_ = between(0.8, 0.95);
    panes_ = std::array{Panes::clear, Panes::bright, Panes::dusty}[random_() % 3];
    dust_ = between(0.005, 0.03);

    const double width = between(9.0, 18.0), depth = between(7.0, 11.0);
    // Gables are only for one or two storeys; above that the roof is flat.
    if (storeys_ <= 2 && oneIn(2)) {
        addGable(width, depth);
    } else {
        addFlatRoof(width, depth);
    }

    constexpr double garden = 15.0;
    const RyGeVector3d x = {width + 2.0 * garden, 0, 0}, y = {0, depth + 2.0 * garden, 0};
    lawn = place.world.addRectangle({-garden, -garden, 0}, x, y);

    const double away = between(6.0, 10.0), eye = between(1.5, 1.8);
    const double left = -away, right = width + away, front = -away, back = depth + away;
    place.target = {0.5 * width, 0, 1.5};
    if (from == SeenFrom::street) {
        place.stations = {{between(0.35, 0.65) * width, front, eye}, {0, front, eye}, {width, front, eye}};
        place.way = {{-garden, front, 2.0}, {width + garden, front, 2.0}};
        // `front` is negative, so this is between the wall and the stations: for -8, from -2 to
        // -3.2.
        if (oneIn(2)) addTree({between(0.2, 0.8) * width, between(0.25, 0.4) * front, 0});
    } else {
        place.fitsOneTripod = false;
        place.stations = {{left, front, eye}, {right, front, eye}, {right, back, eye}, {left, back, eye}};
        place.way = {{left, front, 2.0},
                     {right, front, 2.0},
                     {right, back, 2.0},
                     {left, back, 2.0},
                     {left, front, 2.0}};
    }
}

void DetachedHouse::addFlatRoof(double width, double depth)
{
    const double height = storeys_ * storeyHeight_;
    outline = {{0, 0}, {width, 0}, {width, depth}, {0, depth}};
    if (oneIn(2)) {
        const double wing = between(0.4, 0.6) * width, behind = between(0.5, 0.65) * depth;
        // An L: the main part over the full width up to `behind`, and the wing on the left from
        // there to `depth`.
        outline = {{0, 0}, {width, 0}, {width, behind}, {wing, behind}, {wing, depth}, {0, depth}};
        place.world.addRectangle({0, behind, height}, {wing, 0, 0}, {0, depth - behind, 0});
        // Only after the outline and the wing's roof have used the full depth. The main roof and
        // the inner walls must stay within the front part.
        depth = behind;
    }
    place.world.addRectangle({0, 0, height}, {width, 0, 0}, {0, depth, 0});
    addInnerWalls(width, depth);
    for (std::size_t i = 0; i < outline.size(); ++i)
        addWall(outline[i], outline[(i + 1) % outline.size()]);
}

void DetachedHouse::addGable(double width, double depth)
{
    const std::vector<RyGePoint2d> corners = {{0, 0}, {width, 0}, {width, depth}, {0, depth}};
    for (std::size_t i = 0; i < corners.size(); ++i)
        addWall(corners[i], corners[(i + 1) % corners.size()]);
    addInnerWalls(width, depth);

    const bool facesStreet = !oneIn(3), isStepped = facesStreet && oneIn(2);
    const RyGeVector3d x = {1, 0, 0}, y = {0, 1, 0}, up = {0, 0, 1};
    const RyGeVector3d along = facesStreet ? y : x, across = facesStreet ? x : y;
    const double length = facesStreet ? depth : width, half = 0.5 * (facesStreet ? width : depth);
    // Measured from the top of the walls, not from the ground.
    const double height = storeys_ * storeyHeight_, slope = between(0.5, 0.9), ridge = slope * half;
    // They end above the windows.
    const double eaves = std::min(between(0.3, 0.6), (storeyHeight_ - sill_ - windowHeight_ - 0.1) / slope);
    const double verge = isStepped ? 0.0 : eaves;
    const RyGePoint3d middle = RyGePoint3d{0, 0, height} + half * across;
    std::vector<int> gables;
    for (const double side : {-1.0, 1.0}) {
        const RyGeVector3d outwards = side * across;
        // Starts at the lower edge, outside the wall, and climbs to the ridge: -slope * eaves +
        // slope * (half + eaves) is slope * half.
        place.world.addRectangle(middle + (half + eaves) * outwards - slope * eaves * up - verge * along,
                                 (length + 2.0 * verge) * along, (half + eaves) * (slope * up - outwards));
        for (const double end : {0.0, length}) {
            // Each gable is two right-angled triangles that share the upright in its middle. Those
            // at end 0 are kept, left before right, as addAttic() expects.
            const int gable = place.world.addTriangle(middle + end * along, half * outwards, ridge * up);
            if (end == 0.0) gables.push_back(gable);
        }
        for (int i = 0; isStepped && i < gableSteps; ++i) {
            const double share = static_cast<double>(i) / gableSteps;
            // Each step has the slope as its diagonal, so one half stands above the roof and the
            // other reaches down in front of the gable. Only the end at the street gets them.
            place.world.addRectangle(middle + (1.0 - share) * half * outwards + share * ridge * up,
                                     -half / gableSteps * outwards, ridge / gableSteps * up);
        }
    }
    const double besideX = facesStreet ? eaves : verge, besideY = facesStreet ? verge : eaves;
    outline = {{-besideX, -besideY},
               {width + besideX, -besideY},
               {width + besideX, depth + besideY},
               {-besideX, depth + besideY}};
    if (facesStreet) addAttic(gables, ridge);
}

void DetachedHouse::addAttic(const std::vector<int>& gables, double ridge)
{
    constexpr double sill = 0.4;
    Wall& front = walls.front();
    // The height of the wall without its gable; it has to be read before `up` grows.
    const double floor = front.up.length(), half = 0.5 * front.along.length();
    const double top = sill + 0.7 * windowHeight_;
    // From here on `up` no longer fits the rectangle behind the label. Shares of it, as in
    // addOpening(), would cut at the wrong height.
    front.up += {0, 0, ridge};
    // Goes through a copy, because addWindow() appends to the same vector.
    for (const auto& [from, to, low, high] : std::vector(front.openings)) {
        // Shares of half the front, from -1 at the left corner over 0 in the middle to 1 at the
        // right.
        const double left = (from - half) / half, right = (to - half) / half;
        // The gable gets lower towards its corners, so the outer edge decides; the fifth taken off
        // keeps the window clear of the steps. With a ridge of 4 and edges at 0.1 and 0.3, the top
        // may reach 4 * (1 - 0.2 - 0.3) = 2.
        const bool fits = top < ridge * (1.0 - 1.0 / gableSteps - std::max(-left, right));
        // Only the top storey is carried on, so that no column gets two attic windows.
        if (high < floor - storeyHeight_ || !fits) continue;
        // Both triangles count outwards from the middle, so the left one needs the window
        // mirrored. Edges at 0.1 and 0.3 become -0.3 to -0.1 here, which is outside this half; a
        // window across the middle is cut out of both.
        place.world.cutOpening(gables[0], {-right, sill / ridge}, {-left, top / ridge});
        place.world.cutOpening(gables[1], {left, sill / ridge}, {right, top / ridge});
        addWindow(front, {from, to, floor + sill, floor + top});
    }
}

void DetachedHouse::addTree(const RyGePoint3d& foot)
{
    const double trunk = between(1.0, 2.5), crown = between(1.5, 2.5), letsThrough = between(0.12, 0.25);
    const RyGeVector3d half = {0.5 * crown, 0.5 * crown, 0.0}, up = {0, 0, trunk};
    place.world.addCylinder(foot, up, 0.03);
    place.world.addCrown({foot + up - half, foot + up + half + RyGeVector3d{0, 0, crown}},
                         -std::log(letsThrough) / crown);
}

void DetachedHouse::addInnerWalls(double width, double depth)
{
    const double corridor = between(1.5, 2.0);
    place.world.addBox({corridor, corridor, 0}, {width - corridor, depth - corridor, storeyHeight_});
}

void DetachedHouse::addWall(const RyGePoint2d& from, const RyGePoint2d& to)
{
    Wall wall;
    wall.corner = {from.x, from.y, 0};
    wall.along = {to.x - from.x, to.y - from.y, 0};
    wall.up = {0, 0, storeys_ * storeyHeight_};
    wall.label = place.world.addRectangle(wall.corner, wall.along, wall.up);

    const double length = wall.along.length(), step = windowWidth_ + windowGap_;
    // As many windows as fit with a gap on either side. A length of 10 with windows and gaps of 1
    // gives 4, from 1.5 to 8.5, with 1.5 left at both ends. A short wall may get none.
    const int columns = static_cast<int>((length - windowGap_) / step);
    const double first = 0.5 * (length - columns * step + windowGap_);
    // Only the first wall has a door; -1 matches no column. The front is at least 9 long, which is
    // room for two columns, so the remainder is never taken by zero.
    const int door = walls.empty() ? static_cast<int>(random_() % static_cast<unsigned>(columns)) : -1;
    for (int storey = 0; storey < storeys_; ++storey) {
        for (int column = 0; column < columns; ++column) {
            const double left = first + column * step, floor = storey * storeyHeight_;
            Opening opening = {left, left + windowWidth_, floor + sill_, floor + sill_ + windowHeight_};
            if (storey == 0 && column == door)
                opening = {left, left + windowWidth_, 0.0, sill_ + windowHeight_};
            addOpening(wall, opening);
        }
    }
    walls.push_back(wall);
}

void DetachedHouse::addOpening(Wall& wall, const Opening& opening)
{
    const double length = wall.along.length(), height = wall.up.length();
    // Openings are cut in shares of the wall's sides, from 0 to 1.
    place.world.cutOpening(wall.label, {opening.from / length, opening.low / height},
                           {opening.to / length, opening.high / height});
    addWindow(wall, opening);
}

void DetachedHouse::addWindow(Wall& wall, const Opening& opening)
{
    constexpr double depth = 0.14;
    wall.openings.push_back(opening);
    const double length = wall.along.length();
    const RyGeVector3d along = (opening.to - opening.from) / length * wall.along;
    const RyGeVector3d up = {0, 0, opening.high - opening.low};
    // Points into the house only because the walls run counterclockwise: for the front, z cross x
    // is y.
    const RyGeVector3d inwards = depth * RyGeVector3d{0, 0, 1}.crossProduct(wall.along).normalized();
    const RyGePoint3d corner =
        wall.corner + opening.from / length * wall.along + RyGeVector3d{0, 0, opening.low};
    place.world.addRectangle(corner, inwards, up);
    place.world.addRectangle(corner + along, inwards, up);
    place.world.addRectangle(corner, along, inwards);
    place.world.addRectangle(corner + up, along, inwards);
    // At the back of the recess. Clear panes add no surface, so rays go on to the inner walls.
    if (panes_ == Panes::bright) place.world.addRectangle(corner + inwards, along, up);
    if (panes_ == Panes::dusty) place.world.addPane(corner, along, up, dust_);
}
