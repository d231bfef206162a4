#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <vector>

#include "norvane/api/Lidar.h"

/// A scan from the air, in random order, and the class that each point should get.
struct LandscapeScan {
    std::vector<Norvane::Ko::Point3d> points;
    std::vector<std::uint8_t> classes;

    void add(const Norvane::Ko::Point3d& point, std::uint8_t pointClass)
    {
        points.push_back(point);
        classes.push_back(pointClass);
    }
};

/// `count` points, half a metre apart and off by about 2 cm. Every plot of 40 x 40 m has a house, two trees
/// and a hedge. `ground` answers the height of the ground.
LandscapeScan ScanLandscape(std::size_t count, const std::function<double(double x, double y)>& ground);

/// Adds a late echo for every 100 square metres, or so many, 2 to 40 m below the ground: half of them alone,
/// the others in clumps of up to ten that are 2 m wide.
void AddStraysBelow(LandscapeScan& scan, const std::function<double(double x, double y)>& ground,
                    double perSquareMetre = 0.01);

/// Dense woods, 150 x 150 m, of which few echoes come from the ground.
struct DenseWood {
    double pointsPerSquareMetre = 4.0, groundShare = 0.02;
    /// In degrees.
    double slope = 0.0;

    double heightAt(double x, double y) const;
};
LandscapeScan ScanDenseWood(const DenseWood& wood, unsigned seed);

/// 60 x 60 points of a gentle slope, a metre apart, and after them those of two treetops: blocks of 5 x 5 x 3
/// points, 8 m over the ground.
LandscapeScan ScanTreetops(const Norvane::Ko::Vector3d& movedBy = {});

/// The shares of the ground and of everything else that `classes` tell right.
struct ClassShares {
    double ground = 0.0, others = 0.0;
};
ClassShares CompareClasses(const LandscapeScan& scan, const std::vector<std::uint8_t>& classes);
