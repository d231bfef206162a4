// norvane_pipe_runs SCAN.xyz: lists the runs of pipe in a plant, each with its straight pieces and elbows.
// The scan is in metres.

#include <algorithm>
#include <cmath>
#include <iostream>
#include <stdexcept>

#include "PointFile.h"

using namespace Norvane::Ko;

/// How far a point lies from the axis of a straight piece.
double DistanceFrom(const PipeElement& piece, const Point3d& p)
{
    const Point3d &from = piece.point, to = {piece.vector.x, piece.vector.y, piece.vector.z};
    const Vector3d along = {to.x - from.x, to.y - from.y, to.z - from.z};
    const Vector3d offset = {p.x - from.x, p.y - from.y, p.z - from.z};
    const double product = offset.x * along.x + offset.y * along.y + offset.z * along.z;
    const double t =
        std::clamp(product / (along.x * along.x + along.y * along.y + along.z * along.z), 0.0, 1.0);
    return std::hypot(offset.x - t * along.x, offset.y - t * along.y, offset.z - t * along.z);
}

int main(int argc, char** argv)
{
    try {
        if (argc != 2) throw std::runtime_error("which scan?");
        const std::vector<Point3d> points = ReadPointFile(argv[1]);
        PCDataHandle data;
        const ScopeDataHandle owner(data);
        PCDataFactory::getFactory().initializePCData(data, points, false, nullptr);

        Pipe pieces;
        if (DetectPipe(data, {}, pieces, nullptr) != ErrorCode::Success) throw std::runtime_error("no pipes");
        std::vector<PipeElement> known;
        for (const PipeElement& piece : pieces.elements) {
            const Point3d &a = piece.point, b = {piece.vector.x, piece.vector.y, piece.vector.z};
            const Point3d middle = {(a.x + b.x) / 2, (a.y + b.y) / 2, (a.z + b.z) / 2};
            const auto isHere = [&](const PipeElement& other) {
                return DistanceFrom(other, middle) < other.radius;
            };
            if (std::ranges::any_of(known, isHere)) continue;  // its run has come before

            Pipe measured, run;
            if (ExtractPipe(data, middle, {}, measured, nullptr) != ErrorCode::Success ||
                CorrectPipe(measured, false, run, nullptr) != ErrorCode::Success)
                continue;
            std::cout << "run:";
            for (const PipeElement& element : run.elements) {
                const bool isStraight = element.kind == PipeElement::straight;
                if (isStraight) known.push_back(element);
                std::cout << (isStraight ? " pipe " : " elbow ") << std::round(2000 * element.radius)
                          << " mm";
            }
            std::cout << '\n';
        }
    } catch (const std::exception& error) {
        std::cerr << "norvane_pipe_runs: " << error.what() << '\n';
        return 1;
    }
}
