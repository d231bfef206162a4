#pragma once

#include <cstddef>
#include <functional>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/Primitive.h"
#include "norvane/Algorithm/pipes/PipeJoints.h"
#include "norvane/Export.h"
#include "norvane/api/Pipes.h"

/// Makes a regular pipe of measured pieces: call `Correct`, then `ConstructPipeLine`, then take the pipe.
class NORVANE_API PipeCorrectHandler {
public:
    virtual ~PipeCorrectHandler() = default;

    /// Says that the pieces follow each other in the order in which they were given. Always true.
    bool SetSequentPredecessor();
    /// Corrects the pieces; false when there are none.
    virtual bool Correct() = 0;
    /// Writes the pieces as they are now, run after run. False, with the pipe unchanged, when there are none.
    bool ConstructPipeLine();
    Norvane::Ko::Pipe GetPipe() const { return pipe_; }

    /// The list that the handler was made from, if it was one of shapes.
    std::vector<Primitive*>* GetShapes() const { return shapes_; }

protected:
    PipeCorrectHandler() = default;
    /// Takes the straight pieces.
    explicit PipeCorrectHandler(const Norvane::Ko::Pipe& pipe);
    /// Takes the cylinders. Borrows the list.
    explicit PipeCorrectHandler(std::vector<Primitive*>& shapes);

    void addPiece(const Norvane::Ko::detail::PipeAxis& axis, double diameter);
    std::vector<Norvane::Ko::detail::PipeEnd> ends() const;

    /// The bend radius of the elbow that goes on from an end and turns by an angle of cosine `turn`; 0 for no
    /// elbow.
    using BendRadius = std::function<double(std::size_t end, double turn)>;
    /// Aligns joined pieces and ends them where they meet or where their elbow starts.
    void correctJoints(const BendRadius& bendRadius);

    std::vector<double> diameters_;
    /// For each end the one with which the pipe goes on.
    std::vector<std::size_t> next_;

private:
    /// Answers how far from the corner the elbow of each end starts.
    std::vector<double> endAtCorners(const std::vector<Norvane::Ko::detail::PipeJoint>& joints,
                                     const BendRadius& bendRadius);
    void makeRoomForElbows(std::vector<double>& tangents) const;
    void writeRun(std::size_t end, const std::vector<Norvane::Ko::detail::PipeEnd>& ends,
                  std::vector<bool>& isWritten);

    std::vector<Norvane::Ko::detail::PipeAxis> axes_;
    /// How far each end lies from the middle of its piece, and whether an elbow starts there.
    std::vector<double> reaches_;
    std::vector<bool> hasElbow_;
    std::vector<Primitive*>* shapes_ = nullptr;
    Norvane::Ko::Pipe pipe_;
};

/// For pipes of nominal sizes with standard fittings, all in metres.
class NORVANE_API StandardPipeCorrectHandler final : public PipeCorrectHandler {
public:
    explicit StandardPipeCorrectHandler(const Norvane::Ko::Pipe& pipe) : PipeCorrectHandler(pipe) {}
    explicit StandardPipeCorrectHandler(std::vector<Primitive*>& shapes) : PipeCorrectHandler(shapes) {}
    /// One entry per straight piece in each list; no pieces when they differ in length.
    StandardPipeCorrectHandler(const std::vector<RyGePoint3d>& centres,
                               const std::vector<RyGeVector3d>& directions, const std::vector<double>& radii,
                               const std::vector<double>& lengths);

    bool Correct() override;
};

/// For pipes of any size. Has elbows where the measured pipe has some.
class NORVANE_API NonStandardPipeCorrectHandler final : public PipeCorrectHandler {
public:
    explicit NonStandardPipeCorrectHandler(const Norvane::Ko::Pipe& pipe);
    explicit NonStandardPipeCorrectHandler(std::vector<Primitive*>& shapes);

    /// Finds the order of the pieces anew, whatever was said about it.
    bool Correct() override;

private:
    void addElbows(const Norvane::Ko::Pipe& pipe);

    /// An elbow between two ends.
    struct Bend {
        std::size_t first, second;
        double radius;
    };
    std::vector<Bend> bends_;
    /// All elbows at a piece, also those that were measured only in part.
    std::vector<Norvane::Ko::PipeElement> elbows_;
};
