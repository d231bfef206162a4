#include "tests/support/DetachedHouse.h"

#include <algorithm>

DetachedHouse::DetachedHouse(SeenFrom from, unsigned seed) : RandomScene(seed)
{
    storeys_ = static_cast<int>(1 + random_() % 4);
    storeyHeight_ = between(2.7, 3.3);
    windowWidth_ = between(0.9, 1.5);
    windowHeight_ = between(1.2, 1.6);
    windowGap_ = between(0.9, 1.6);
    sill_ = between(0.8, 0.95);
    hasBrightPanes_ = oneIn(2);

    const double width = between(9.0, 18.0), depth = between(7.0, 11.0);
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
        outline = {{0, 0}, {width, 0}, {width, behind}, {wing, behind}, {wing, depth}, {0, depth}};
        place.world.addRectangle({0, behind, height}, {wing, 0, 0}, {0, depth - behind, 0});
        depth = behind;
    }
    place.world.addRectangle({0, 0, height}, {width, 0, 0}, {0, depth, 0});
    addInnerWalls(width, depth);
    for (std::size_t i = 0; i < outline.size(); ++i)
        addWall(outline[i], outline[(i + 1) % outline.size()]);
}

void DetachedHouse::addGable(double width, double depth)
{
    const double height = storeys_ * storeyHeight_, slope = between(0.5, 0.9);
    // They end above the windows.
    const double eaves = std::min(between(0.3, 0.6), (storeyHeight_ - sill_ - windowHeight_ - 0.1) / slope);
    const double middle = 0.5 * depth, ridge = slope * middle, run = middle + eaves;
    const std::vector<RyGePoint2d> corners = {{0, 0}, {width, 0}, {width, depth}, {0, depth}};
    for (std::size_t i = 0; i < corners.size(); ++i)
        addWall(corners[i], corners[(i + 1) % corners.size()]);
    const RyGeVector3d along = {width + 2.0 * eaves, 0, 0};
    place.world.addRectangle({-eaves, -eaves, height - slope * eaves}, along, {0, run, slope * run});
    place.world.addRectangle({-eaves, depth + eaves, height - slope * eaves}, along, {0, -run, slope * run});
    for (const double x : {0.0, width}) {
        for (const double half : {-middle, middle})
            place.world.addTriangle({x, middle, height}, {0, half, 0}, {0, 0, ridge});
    }
    addInnerWalls(width, depth);
    outline = {
        {-eaves, -eaves}, {width + eaves, -eaves}, {width + eaves, depth + eaves}, {-eaves, depth + eaves}};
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
    const int columns = static_cast<int>((length - windowGap_) / step);
    const double first = 0.5 * (length - columns * step + windowGap_);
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
    constexpr double depth = 0.14;
    wall.openings.push_back(opening);
    const double length = wall.along.length(), height = wall.up.length();
    place.world.cutOpening(wall.label, {opening.from / length, opening.low / height},
                           {opening.to / length, opening.high / height});
    const RyGeVector3d along = (opening.to - opening.from) / length * wall.along;
    const RyGeVector3d up = {0, 0, opening.high - opening.low};
    const RyGeVector3d inwards = depth * RyGeVector3d{0, 0, 1}.crossProduct(wall.along).normalized();
    const RyGePoint3d corner =
        wall.corner + opening.from / length * wall.along + RyGeVector3d{0, 0, opening.low};
    place.world.addRectangle(corner, inwards, up);
    place.world.addRectangle(corner + along, inwards, up);
    place.world.addRectangle(corner, along, inwards);
    place.world.addRectangle(corner + up, along, inwards);
    if (hasBrightPanes_) place.world.addRectangle(corner + inwards, along, up);
}
