/*
 * Builds a made-up scan of a furnished room by sampling surfaces given as functions of two
 * lengths. One Scanner collects the points while the room, the window, the furniture, the lamp and
 * the pipe are added in turn. The shapes draw from the same random engine, so a change to one of
 * them, or to their order, also shifts the random offsets of what comes later.
 */
#include "RoomScan.h"

#include <cmath>
#include <numbers>
#include <random>
#include <utility>

using Norvane::Ko::Point3d;

namespace {

constexpr double pi = std::numbers::pi;
constexpr double spacing = 0.03;
constexpr double noise = 0.001;

// Collects points from surfaces and boxes. Its engine starts from the default seed, which is why
// each new Scanner repeats the same sequence.
class Scanner {
public:
    /// Adds points of the surface `at(u, v)`, where `u` and `v` are lengths on it.
    template <class Surface>
    void scan(double width, double height, const Surface& at)
    {
        // Rounds down to whole cells and then stretches them to fill the width: 5 m give 166
        // columns of 3.01 cm. A surface narrower than the spacing still gets one column.
        const int columns = std::max(1, static_cast<int>(width / spacing));
        const int rows = std::max(1, static_cast<int>(height / spacing));
        for (int row = 0; row < rows; ++row) {
            for (int column = 0; column < columns; ++column) {
                // One point falls at random within each cell. This keeps the density even without
                // the rows of a regular grid.
                const double u = (column + fraction_(random_)) * width / columns;
                const double v = (row + fraction_(random_)) * height / rows;
                const Point3d p = at(u, v);
                points_.push_back({p.x + noise_(random_), p.y + noise_(random_), p.z + noise_(random_)});
            }
        }
    }

    /// The six sides of a box, or only the four upright ones.
    void scanBox(const Point3d& low, const Point3d& high, bool closed = true)
    {
        const double dx = high.x - low.x, dy = high.y - low.y, dz = high.z - low.z;
        // The lambda runs only during the call to scan, so it may hold the loop variable by
        // reference.
        for (const double x : {low.x, high.x})
            scan(dy, dz, [&](double u, double v) { return Point3d{x, low.y + u, low.z + v}; });
        for (const double y : {low.y, high.y})
            scan(dx, dz, [&](double u, double v) { return Point3d{low.x + u, y, low.z + v}; });
        if (!closed) return;
        for (const double z : {low.z, high.z})
            scan(dx, dy, [&](double u, double v) { return Point3d{low.x + u, low.y + v, z}; });
    }

    /// Echoes that come from no surface.
    void scanStray(const Point3d& high, int count)
    {
        // Spreads the points evenly through the box between the origin and `high`.
        for (int i = 0; i < count; ++i) {
            const double x = fraction_(random_), y = fraction_(random_), z = fraction_(random_);
            points_.push_back({x * high.x, y * high.y, z * high.z});
        }
    }

    /// Removes what lies within a box: no echo comes back from a window.
    void cutOut(const Point3d& low, const Point3d& high)
    {
        std::erase_if(points_, [&](const Point3d& p) {
            return p.x > low.x && p.x < high.x && p.y > low.y && p.y < high.y && p.z > low.z && p.z < high.z;
        });
    }

    // Leaves the scanner without its points, so this has to be the last call.
    std::vector<Point3d> takePoints() { return std::move(points_); }

private:
    std::vector<Point3d> points_;
    std::mt19937 random_;
    std::uniform_real_distribution<double> fraction_{0.0, 1.0};
    std::normal_distribution<double> noise_{0.0, noise};
};

void ScanTable(Scanner& scanner)
{
    scanner.scanBox({1.5, 1.2, 0.71}, {3.1, 2.0, 0.75});
    // The legs end at 0.71, where the top begins. They are scanned without their ends, which the
    // floor and the top hide.
    for (const double x : {1.55, 3.0}) {
        for (const double y : {1.25, 1.9})
            scanner.scanBox({x, y, 0.0}, {x + 0.06, y + 0.06, 0.71}, false);
    }
}

/// A ball on a thread from the ceiling.
void ScanLamp(Scanner& scanner)
{
    constexpr double radius = 0.2;
    // On a sphere, bands of equal height have equal areas. Even steps in height and angle
    // therefore cover the ball evenly, and the sampled area of 2 pi r by 2 r is the true surface
    // of 4 pi r * r.
    scanner.scan(2 * pi * radius, 2 * radius, [](double u, double v) {
        const double height = v - radius;
        const double ring = std::sqrt(radius * radius - height * height);
        return Point3d{2.3 + ring * std::cos(u / radius), 1.6 + ring * std::sin(u / radius), 2.0 + height};
    });
}

/// Below the ceiling along the wall y = 4, round an elbow, and down to the floor.
void ScanPipe(Scanner& scanner)
{
    constexpr double radius = 0.08, elbowRadius = 0.2;
    constexpr double y = 3.85, top = 2.4, endOfRun = 4.6;
    constexpr double circumference = 2 * pi * radius;

    // The straight part runs along x at a height of 2.4. Its far side reaches y = 3.93 and so
    // stays clear of the wall.
    scanner.scan(circumference, endOfRun, [](double u, double v) {
        return Point3d{v, y + radius * std::cos(u / radius), top + radius * std::sin(u / radius)};
    });
    // `v` is measured along the middle line of the elbow, 0.2 * pi / 2 = 0.314 long, so `turn`
    // goes from 0 to a right angle. It starts at x = 4.6 like the end of the straight part and
    // finishes at x = 4.8 and z = 2.2, where the last part takes over.
    scanner.scan(circumference, elbowRadius * pi / 2, [](double u, double v) {
        const double turn = v / elbowRadius;
        const double distance = elbowRadius + radius * std::sin(u / radius);
        return Point3d{endOfRun + distance * std::sin(turn), y + radius * std::cos(u / radius),
                       top - elbowRadius + distance * std::cos(turn)};
    });
    scanner.scan(circumference, top - elbowRadius, [](double u, double v) {
        return Point3d{endOfRun + elbowRadius + radius * std::sin(u / radius),
                       y + radius * std::cos(u / radius), v};
    });
}

}  // namespace

std::vector<Point3d> ScanRoom()
{
    Scanner scanner;
    scanner.scanBox({0.0, 0.0, 0.0}, {5.0, 4.0, 2.7});
    // The box reaches 0.1 to both sides of the wall x = 0 because noise moves points off it. Only
    // what has been scanned before is cut, so stray points added later may still lie in the
    // window.
    scanner.cutOut({-0.1, 1.4, 0.9}, {0.1, 2.8, 2.0});
    // The cabinet stands on the floor, 2 cm from the wall y = 0.
    scanner.scanBox({0.3, 0.02, 0.0}, {1.3, 0.45, 1.9});
    ScanTable(scanner);
    ScanLamp(scanner);
    ScanPipe(scanner);
    scanner.scanStray({5.0, 4.0, 2.7}, 20);
    return scanner.takePoints();
}
