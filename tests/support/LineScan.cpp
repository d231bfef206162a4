/*
 * Walks around a rectangle of four faces once for each scan line, moves the points off their face
 * by random noise and stores them with the normal of the face. Points and normals share an index,
 * on which isRight() relies.
 */
#include "tests/support/LineScan.h"

#include <algorithm>
#include <cmath>
#include <random>

using Norvane::Ko::Point3d;
using Norvane::Ko::Vector3d;

LineScan::LineScan(double ratio, double noise)
{
    constexpr double width = 2.0, height = 1.5, step = 0.01;
    constexpr int lineCount = 40;
    struct Face {
        Point3d start;
        Vector3d along, normal;
        double length;
    };
    const Face faces[] = {
        {{0, 0, 0}, {1, 0, 0}, {0, 0, 1}, width},
        {{width, 0, 0}, {0, 0, 1}, {1, 0, 0}, height},
        {{width, 0, height}, {-1, 0, 0}, {0, 0, 1}, width},
        {{0, 0, height}, {0, 0, -1}, {1, 0, 0}, height},
    };
    std::mt19937 random(1);
    std::normal_distribution<double> deviation;
    std::uniform_real_distribution<double> start(0.0, step);
    std::vector<std::pair<Point3d, Vector3d>> scan;
    for (int line = 0; line < lineCount; ++line) {
        // One start for the whole line, drawn anew for the next, so that points of neighbouring
        // lines are not aligned.
        const double first = start(random);
        for (const auto& [corner, along, normal, length] : faces) {
            for (double t = first; t < length; t += step) {
                const double off = noise * deviation(random);
                scan.push_back({{corner.x + t * along.x + off * normal.x, line * ratio * step,
                                 corner.z + t * along.z + off * normal.z},
                                normal});
            }
        }
    }
    // The pairs are shuffled before they are split, which keeps each normal with its point.
    std::ranges::shuffle(scan, random);
    for (const auto& [point, normal] : scan) {
        points.push_back(point);
        normals.push_back(normal);
    }
}

bool LineScan::isRight(std::size_t point, const Vector3d& normal) const
{
    // The cosine of about 10 degrees. The sign does not matter, but `normal` must have unit
    // length.
    constexpr double cosine = 0.985;
    const Vector3d& expected = normals[point];
    return std::abs(normal.x * expected.x + normal.y * expected.y + normal.z * expected.z) > cosine;
}
