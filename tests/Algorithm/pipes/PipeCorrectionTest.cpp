/*
 * Tests the step that turns measured pieces into a connected pipe: CorrectPipe, the two handler
 * classes, and the functions that correct diameters, angles and common planes. CorrectPipe takes
 * straight pieces and possibly elbows, whose order and direction need not follow the pipe, and
 * moves their ends until they meet. Its flag chooses between snapping to nominal sizes with
 * standard elbows and averaging similar sizes while keeping the measured elbows. The handlers are
 * called in the order Correct, ConstructPipeLine, GetPipe. The three separate functions change
 * their arguments in place and return InvalidInput for data they cannot use.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "norvane/Algorithm/pipes/PipeCorrectHandler.h"
#include "norvane/api/Pipes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/PipeRoute.h"
#include "tests/support/ProgressRecorder.h"

namespace Norvane::Ko {
namespace {

constexpr double pi = std::numbers::pi;
constexpr double inch = 0.0254;

// Goes through PipeRoute so that the element is laid out exactly as in the expected routes. Equal
// points give a piece of length zero with a zero direction, which EveryPieceOnce needs.
PipeElement Piece(const RyGePoint3d& start, const RyGePoint3d& end, double radius)
{
    return PipeRoute(start, end - start, radius).straight(start.distanceTo(end)).pipe().elements.front();
}

Pipe Corrected(const Pipe& pipe, bool standard)
{
    Pipe result;
    EXPECT_EQ(CorrectPipe(pipe, standard, result, nullptr), ErrorCode::Success);
    return result;
}

// The default tolerance suits coordinates of a few metres that were computed, not measured.
void ExpectPoint(const RyGePoint3d& p, const RyGePoint3d& expected, double tolerance = 1e-9)
{
    EXPECT_LE(p.distanceTo(expected), tolerance)
        << "(" << p.x << ", " << p.y << ", " << p.z << ") instead of (" << expected.x << ", " << expected.y
        << ", " << expected.z << ")";
}

TEST(CorrectPipe, StandardElbow)
{
    // The axes meet at {1.05, 0, 0}, but neither piece reaches that point. The diameter of 0.0524
    // is 2.06 inches and should become 2.
    const Pipe measured = {
        {Piece({0, 0, 0}, {1, 0, 0}, 0.0262), Piece({1.05, 0.05, 0}, {1.05, 1, 0}, 0.0262)}};
    ProgressRecorder host;
    Pipe pipe;
    ASSERT_EQ(CorrectPipe(measured, true, pipe, &host), ErrorCode::Success);
    EXPECT_EQ(host.messages, std::vector<std::string>{"Pipe Correcting"});
    EXPECT_TRUE(host.isComplete());
    ASSERT_EQ(pipe.elements.size(), 3U);

    // For a right angle the elbow takes up its own radius on both sides of the corner, here
    // 0.0945. The first piece is therefore cut back from 1 to 0.9555, and the last one starts at y
    // = 0.0945 instead of 0.05.
    const double bendRadius = 3.72 * inch;
    const PipeElement &first = pipe.elements[0], &elbow = pipe.elements[1], &last = pipe.elements[2];
    ExpectPoint(StartOf(first), {0, 0, 0});
    ExpectPoint(EndOf(first), {1.05 - bendRadius, 0, 0});
    ExpectPoint(StartOf(last), {1.05, bendRadius, 0});
    ExpectPoint(EndOf(last), {1.05, 1, 0});
    ASSERT_EQ(elbow.kind, PipeElement::elbow);
    ExpectPoint(ToRyGePoint3d(elbow.point), {1.05 - bendRadius, bendRadius, 0});
    // Adding the vector to the origin lets ExpectPoint compare a direction.
    ExpectPoint(RyGeOrigin3d + ToRyGeVector3d(elbow.vector), {0, 0, 1});
    ExpectPoint(RyGeOrigin3d + ToRyGeVector3d(elbow.refDirection), {1, 0, 0});
    // Angles count from refDirection, which is x, around the vector z. At 1.5 pi the elbow is
    // below its centre, where the first piece ends, and at 2 pi it is to the right, where the last
    // one starts.
    EXPECT_NEAR(elbow.startAngle, 1.5 * pi, 1e-9);
    EXPECT_NEAR(elbow.endAngle, 2.0 * pi, 1e-9);
    EXPECT_NEAR(elbow.bendRadius, bendRadius, 1e-9);
    for (const PipeElement& element : pipe.elements)
        EXPECT_NEAR(element.radius, inch, 1e-12);
}

/// How far the pieces from `start` on lie from those of `run`, which they may follow either way.
double Deviation(const Pipe& pipe, std::size_t start, const Pipe& run)
{
    // One direction must suit the whole run: the errors are gathered separately for both, and the
    // smaller maximum wins. Going backwards, piece 0 of three is compared with element 2 from end
    // to start. A pipe that is too short makes at() throw, which fails the test, and pieces after
    // the run are ignored.
    const std::size_t count = run.elements.size();
    double forwards = 0.0, backwards = 0.0;
    for (std::size_t k = 0; k < count; ++k) {
        const PipeElement& piece = pipe.elements.at(start + k);
        const PipeElement &same = run.elements[k], &opposite = run.elements[count - 1 - k];
        forwards = std::max(
            {forwards, StartOf(piece).distanceTo(StartOf(same)), EndOf(piece).distanceTo(EndOf(same))});
        backwards = std::max({backwards, StartOf(piece).distanceTo(EndOf(opposite)),
                              EndOf(piece).distanceTo(StartOf(opposite))});
    }
    return std::min(forwards, backwards);
}

/// The widest gap between pieces that follow each other.
double WidestGap(const Pipe& pipe, std::size_t start, std::size_t count)
{
    // Looks at the pairs inside the range, so start 3 and count 3 compare pieces 3 with 4 and 4
    // with 5. A single piece has no gap and gives 0.
    double widest = 0.0;
    for (std::size_t k = start + 1; k < start + count; ++k)
        widest = std::max(widest, EndOf(pipe.elements.at(k - 1)).distanceTo(StartOf(pipe.elements.at(k))));
    return widest;
}

// The runs are the expected result. Their order matters, because the corrected pipe is expected to
// list them one after the other in the same order.
struct Layout {
    const char* what;
    std::vector<PipeRoute> runs;
};

/// Pipes of nominal sizes with standard elbows.
std::vector<Layout> StandardLayouts(const RyGePoint3d& o)
{
    const RyGeVector3d x = {1, 0, 0}, y = {0, 1, 0}, z = {0, 0, 1};
    const double small = 1.0 * inch, large = 2.0 * inch;
    // The bend radius belongs to the pipe size: 3.72 inches go with a pipe radius of 1 inch and
    // 6.97 with 2 inches. If they are changed separately, the layouts no longer match what the
    // correction inserts.
    const double bend = 3.72 * inch, largeBend = 6.97 * inch;
    const double bendOf45 = 1.97 * inch / std::tan(pi / 8);
    // The runs side by side are 0.1 apart, while the two ends that belong to one elbow are 0.0945
    // * sqrt(2) = 0.134 apart. Joining whatever is nearest would therefore connect the wrong
    // pipes.
    const auto corner = [&](const RyGePoint3d& start, double length) {
        return PipeRoute(start, x, small).straight(length).bend(y, bend).straight(length);
    };
    return {
        {"zigzag", {PipeRoute(o, x, small).straight(1).bend(y, bend).straight(1).bend(x, bend).straight(1)}},
        {"45 and 90 degrees",
         {PipeRoute(o, x, small)
              .straight(2)
              .bend(x + y, bendOf45)
              .straight(1)
              .bend(y, bendOf45)
              .straight(0.4)
              .bend(-x, bend)
              .straight(2)}},
        {"in space",
         {PipeRoute(o, x, large)
              .straight(2)
              .bend(y, largeBend)
              .straight(1)
              .bend(z, largeBend)
              .straight(3)
              .bend(-x, largeBend)
              .straight(1)
              .bend(-y, largeBend)
              .straight(2)}},
        {"reducer",
         {PipeRoute(o, x, large).straight(2).reduceTo(small).straight(1).bend(y, bend).straight(2)}},
        {"side by side", {corner(o, 3), corner(o + 0.1 * y, 2.9), corner(o + 0.1 * z, 3)}},
    };
}

TEST(CorrectPipe, RunsOfMeasuredPieces)
{
    // Two places, five layouts and twenty seeds make 200 corrections. A result may be off by ten
    // times the error put into the pieces.
    constexpr double error = 0.002;
    for (const RyGePoint3d& place : {RyGePoint3d{0, 0, 0}, RyGePoint3d{500000, 5000000, 100}}) {
        for (const Layout& layout : StandardLayouts(place)) {
            for (unsigned seed = 1; seed <= 20; ++seed) {
                SCOPED_TRACE(testing::Message() << layout.what << " at x = " << place.x << ", seed " << seed);
                Pipe measured;
                for (const PipeRoute& run : layout.runs) {
                    const Pipe pieces = MeasuredPieces(run.pipe(), error, seed);
                    measured.elements.insert(measured.elements.end(), pieces.elements.begin(),
                                             pieces.elements.end());
                }
                const Pipe pipe = Corrected(measured, true);
                std::size_t start = 0;
                for (const PipeRoute& run : layout.runs) {
                    const std::size_t count = run.pipe().elements.size();
                    ASSERT_LE(start + count, pipe.elements.size());
                    // Near 5,000,000 neighbouring doubles are about 1e-9 apart. The limit of 1e-8
                    // leaves room for some rounding there, where the 1e-9 used in other tests
                    // would not.
                    EXPECT_LE(WidestGap(pipe, start, count), 1e-8);
                    EXPECT_LE(Deviation(pipe, start, run.pipe()), 10.0 * error);
                    start += count;
                }
                // By now start is the sum over the runs, so any additional piece shows up here.
                EXPECT_EQ(pipe.elements.size(), start);
            }
        }
    }
}

TEST(CorrectPipe, BranchesEndOnTheAxisOfTheMainPipe)
{
    // In the second case the main pipe has a gap of 0.12 at the branch. In the oblique case the
    // axis of the branch reaches y = 0 near x = 1.0004, so the same foot point can be expected for
    // all three.
    const double r = inch;
    const std::pair<const char*, std::vector<PipeElement>> cases[] = {
        {"main in one piece", {Piece({0, 0, 0}, {3, 0, 0}, r), Piece({1.002, 0.04, 0.003}, {1, 1, 0}, r)}},
        {"main in two pieces",
         {Piece({0, 0, 0}, {0.94, 0, 0}, r), Piece({1.06, 0, 0}, {3, 0, 0}, r),
          Piece({1.002, 0.04, 0.003}, {1, 1, 0}, r)}},
        {"oblique", {Piece({0, 0, 0}, {3, 0, 0}, r), Piece({1.04, 0.04, 0.003}, {2, 1.01, 0}, r)}}};
    for (const auto& [what, pieces] : cases) {
        SCOPED_TRACE(what);
        const Pipe pipe = Corrected({pieces}, true);
        ASSERT_EQ(pipe.elements.size(), pieces.size()) << "no elbows";
        // The branch is the last piece. With two pieces the index is 0, so first and last are the
        // same element; with three it is 1, the second half of the main pipe.
        const PipeElement &first = pipe.elements.front(), &last = pipe.elements[pieces.size() - 2];
        EXPECT_NEAR(StartOf(first).distanceTo(EndOf(last)), 3.0, 1e-6) << "the main pipe stays whole";
        // Leaves out the branch, which does not continue the main pipe. In the case with two
        // halves this shows that the gap was closed.
        EXPECT_LE(WidestGap(pipe, 0, pieces.size() - 1), 1e-9);

        const RyGeVector3d main = (EndOf(last) - StartOf(first)).normalized();
        const RyGePoint3d start = StartOf(pipe.elements.back());
        // The length of the cross product with a unit vector is the distance from the axis.
        // Position along the axis is checked separately and less strictly, because the branch was
        // measured with an error.
        EXPECT_LE((start - StartOf(first)).crossProduct(main).length(), 1e-9);
        EXPECT_NEAR(start.x, 1.0, 0.01);
    }
}

TEST(CorrectPipe, EveryPieceOnce)
{
    struct Case {
        const char* what;
        std::vector<PipeElement> pieces;
        // The number of elbows that standard mode adds to the pieces. None of these cases contains
        // a measured elbow, so the other mode must add nothing.
        std::size_t standardElbows;
    };
    const double r = inch;
    const PipeElement piece = Piece({0, 0, 0}, {1, 0, 0}, r);
    // In the H every joint is a tee, hence no elbow, while the ring has four corners. In the last
    // case the corners are at {1.05, 0, 0} and {1.05, 0.15, 0}. Two elbows need 2 * 0.0945 = 0.189
    // there but have 0.15, and still both must be inserted without a gap.
    const Case cases[] = {
        {"one piece", {piece}, 0},
        {"three in line", {piece, Piece({1.02, 0, 0}, {2, 0, 0}, r), Piece({2.02, 0, 0}, {3, 0, 0}, r)}, 0},
        {"an H",
         {Piece({0, 0.1, 0}, {0, 1, 0}, r), Piece({0, -0.1, 0}, {0, -1, 0}, r),
          Piece({1, 0.1, 0}, {1, 1, 0}, r), Piece({1, -0.1, 0}, {1, -1, 0}, r),
          Piece({0.05, 0, 0}, {0.95, 0, 0}, r)},
         0},
        {"a closed ring",
         {piece, Piece({1.1, 0.1, 0}, {1.1, 1, 0}, r), Piece({1, 1.1, 0}, {0, 1.1, 0}, r),
          Piece({-0.1, 1, 0}, {-0.1, 0.1, 0}, r)},
         4},
        {"the same piece twice", {piece, piece}, 0},
        {"a piece without length", {piece, Piece({1.1, 0, 0}, {1.1, 0, 0}, r)}, 0},
        {"elbows without room between them",
         {piece, Piece({1.05, 0.05, 0}, {1.05, 0.1, 0}, r), Piece({1.1, 0.15, 0}, {2, 0.15, 0}, r)},
         2},
    };
    for (const auto& [what, pieces, standardElbows] : cases) {
        SCOPED_TRACE(what);
        EXPECT_EQ(Corrected({pieces}, false).elements.size(), pieces.size()) << "no elbow was measured";
        const Pipe pipe = Corrected({pieces}, true);
        EXPECT_EQ(pipe.elements.size(), pieces.size() + standardElbows);
        // Compares neighbours in the list, so for the ring the place where the last piece meets
        // the first is not covered.
        if (standardElbows > 0) {
            EXPECT_LE(WidestGap(pipe, 0, pipe.elements.size()), 1e-9);
        }
        // A piece without length has no direction to normalize. Dividing by its length would leave
        // NAN in the ends, which this catches.
        for (const PipeElement& element : pipe.elements)
            EXPECT_TRUE(std::isfinite(EndOf(element).distanceTo(StartOf(element))));
    }
    // From end to end.
    const Pipe straight = Corrected({cases[1].pieces}, true);
    // These are the three pieces in line, taken by their index in cases, so a case inserted before
    // them changes what is tested. The gaps at 1 and 2 close while the outer ends stay where they
    // were.
    ExpectPoint(StartOf(straight.elements[0]), {0, 0, 0});
    ExpectPoint(EndOf(straight.elements[2]), {3, 0, 0});
    EXPECT_LE(WidestGap(straight, 0, 3), 1e-9);
}

TEST(CorrectPipe, MeasuredElbowsWithoutStandardSizes)
{
    // All about 5 % too large for their nominal size; the last corner has no elbow.
    const RyGeVector3d x = {1, 0, 0}, y = {0, 1, 0};
    const Pipe route = PipeRoute({5, 5, 0}, x, 0.053)
                           .straight(1)
                           .bend(y, 0.3)
                           .straight(0.5)
                           .bend(x + y, 0.2)
                           .straight(1)
                           .pipe();
    // The radii 0.052, 0.053 and 0.054 are close enough to form one group with the mean 0.053.
    // Exchanging an end piece with an elbow checks that the order is found from the geometry and
    // not taken from the list.
    Pipe measured = route;
    measured.elements[0].radius = 0.052;
    measured.elements[4].radius = 0.054;
    std::swap(measured.elements[0], measured.elements[3]);
    const Pipe pipe = Corrected(measured, false);
    ASSERT_EQ(pipe.elements.size(), 5U);
    EXPECT_LE(Deviation(pipe, 0, route), 1e-9);
    for (const PipeElement& element : pipe.elements)
        EXPECT_NEAR(element.radius, 0.053, 1e-12);

    // The scanner saw half of the first elbow, and not where the pipe goes on.
    Pipe partly = route;
    partly.elements[1].endAngle *= 0.5;
    // The piece runs along y, so the shift moves it along its own axis. The line is still right
    // and only the ends are wrong; they have to be found again from the elbows on both sides.
    partly.elements[2].point.y += 0.2;
    EXPECT_LE(Deviation(Corrected(partly, false), 0, route), 1e-9);

    // After the exchange above, index 1 still holds the first elbow. Its corner must not get a new
    // one, because without standard sizes there is no measured radius to use.
    measured.elements.erase(measured.elements.begin() + 1);
    EXPECT_EQ(Corrected(measured, false).elements.size(), 4U) << "the corner without elbow stays one";
}

TEST(CorrectPipe, NoElbowJoinsAPipeToAMuchThinnerOne)
{
    // The thick pipe has 6 inches. With 4 inches on the other side, a ratio of 1.5, an elbow is
    // inserted and makes three elements. With 3 inches, a ratio of 2, the two pieces stay as they
    // are.
    const auto elementsWith = [](double radius) {
        const Pipe measured = {
            {Piece({0, 0, 0}, {1, 0, 0}, 0.0762), Piece({1.1, 0.1, 0}, {1.1, 1, 0}, radius)}};
        return Corrected(measured, true).elements.size();
    };
    EXPECT_EQ(elementsWith(0.0508), 3U);
    EXPECT_EQ(elementsWith(0.0381), 2U);
}

TEST(CorrectPipe, ATeeIsNoElbowWhereTheBranchReachesToTheAxis)
{
    // The branch starts on the axis itself, 0.04 before the second half of the main pipe. These
    // two ends are so close that they could pass for a corner, although the pipe goes on straight.
    constexpr double radius = 0.0762;
    const Pipe measured = {{Piece({0, 0, 0}, {1, 0, 0}, radius), Piece({1.2, 0, 0}, {2, 0, 0}, radius),
                            Piece({1.16, 0, 0}, {1.16, 1, 0}, radius)}};
    for (const PipeElement& element : Corrected(measured, true).elements)
        EXPECT_EQ(element.kind, PipeElement::straight);
}

TEST(CorrectPipe, MeasuredHalfTurn)
{
    const RyGeVector3d x = {1, 0, 0}, y = {0, 1, 0};
    const Pipe route =
        PipeRoute({5, 5, 0}, x, 0.05).straight(1).bend(y, 0.2).bend(-x, 0.2).straight(1.5).pipe();
    // The route describes the turn by two quarter elbows. Leaving out the second and ending the
    // first at pi makes one elbow of 180 degrees.
    Pipe measured = {{route.elements[0], route.elements[1], route.elements[3]}};
    measured.elements[1].endAngle = pi;
    // The offsets of 1 and 2 mm add up to 2.2 mm, which fits into the 3 mm allowed below. The legs
    // are parallel, so there is no corner where their axes meet and the elbow has to tell where
    // they end.
    measured.elements[2].point.y += 0.001;
    measured.elements[2].point.x += 0.002;
    const Pipe pipe = Corrected(measured, false);
    ASSERT_EQ(pipe.elements.size(), 3U);
    EXPECT_LE(WidestGap(pipe, 0, 3), 1e-9);
    EXPECT_LE(Deviation(pipe, 0, measured), 0.003);
    // Standard mode does not keep the measured elbow, and for this turn it puts nothing in its
    // place.
    EXPECT_EQ(Corrected(measured, true).elements.size(), 2U) << "no standard elbow turns back";
}

TEST(CorrectPipe, NothingToCorrect)
{
    // Unlike ExtractPipe, which appends, CorrectPipe replaces its output. With standard sizes an
    // empty input fails and leaves the output alone; with measured sizes it succeeds and the old
    // element disappears.
    Pipe output = {{Piece({0, 0, 0}, {1, 0, 0}, 1)}};
    EXPECT_EQ(CorrectPipe({}, true, output, nullptr), ErrorCode::Failed);
    EXPECT_EQ(output.elements.size(), 1U);
    EXPECT_EQ(CorrectPipe({}, false, output, nullptr), ErrorCode::Success);
    EXPECT_TRUE(output.elements.empty());
}

TEST(CorrectPipe, RefusesPiecesWithoutSizeOrPlace)
{
    const PipeElement good = Piece({0, 0, 0}, {1, 0, 0}, 0.05);
    // Starts from four good copies and breaks one property in each. A radius of zero is refused,
    // whereas a length of zero is accepted in EveryPieceOnce.
    std::vector<PipeElement> refused(4, good);
    refused[0].radius = NAN;
    refused[1].radius = 0.0;
    refused[2].radius = -1.0;
    refused[3].vector.y = NAN;
    for (const PipeElement& piece : refused) {
        for (const bool standard : {false, true}) {
            Pipe output;
            // One bad piece is enough to refuse the whole input, even though the piece before it
            // is usable.
            EXPECT_EQ(CorrectPipe({{good, piece}}, standard, output, nullptr), ErrorCode::InvalidInput);
            EXPECT_TRUE(output.elements.empty());
        }
    }
}

TEST(PipeCorrectHandler, FromFittedShapes)
{
    // A quarter turn from the end of one cylinder to the start of the other.
    PrimitiveShapesNS::Cylinder first, second;
    // The axis point of a cylinder is its middle. With length 1 the first reaches from x = 0 to 1
    // and the second from y = 0.2 to 1.2.
    first.radius = second.radius = 0.05;
    first.length = second.length = 1.0;
    first.axisPoint = {0.5, 0, 0};
    first.axis = {1, 0, 0};
    second.axisPoint = {1.2, 0.7, 0};
    second.axis = {0, 1, 0};
    PrimitiveShapesNS::Torus bend;
    bend.majorRadius = 0.2;
    bend.minorRadius = 0.05;
    bend.centre = {1, 0.2, 0};
    bend.axis = {0, 0, 1};
    // From +Y towards +X.
    bend.startAngle = 0.5 * pi;
    // The start angle is at {1.2, 0.2, 0}, where the second cylinder begins, and the end angle at
    // {1, 0, 0}, where the first one ends. The torus thus runs against the order of the pipe, and
    // the handler has to turn it round.
    bend.endAngle = pi;
    CylinderPrimitive a(first), b(second);
    TorusPrimitive torus(bend);
    std::vector<Primitive*> shapes = {&a, &torus, &b};

    NonStandardPipeCorrectHandler measured(shapes);
    // The handler refers to the caller's vector and makes no copy of it, so the vector and the
    // shapes in it must outlive the handler.
    EXPECT_EQ(measured.GetShapes(), &shapes);
    ASSERT_TRUE(measured.Correct());
    // The pipe is built from the corrected pieces, so this has to come after Correct and before
    // GetPipe.
    ASSERT_TRUE(measured.ConstructPipeLine());
    const Pipe pipe = measured.GetPipe();
    ASSERT_EQ(pipe.elements.size(), 3U);
    EXPECT_NEAR(pipe.elements[1].bendRadius, 0.2, 1e-12);
    EXPECT_LE(WidestGap(pipe, 0, 3), 1e-12);
    ExpectPoint(EndOf(pipe.elements[2]), {1.2, 1.2, 0});

    StandardPipeCorrectHandler standard(shapes);
    ASSERT_TRUE(standard.Correct() && standard.ConstructPipeLine());
    // The same shapes now give the elbow that belongs to 4 inches, 0.177 instead of the fitted
    // 0.2.
    EXPECT_NEAR(standard.GetPipe().elements.at(1).bendRadius, 6.97 * inch, 1e-12);
}

TEST(PipeCorrectHandler, KeepsTheOrderThatItIsTold)
{
    // The nearest ends are those of the first and the last piece.
    const std::vector<RyGePoint3d> centres = {{0.5, 0, 0}, {3, 0, 0}, {3.7, 0.7, 0}, {1.5, 0, 0}};
    // Directions need not have unit length or point along the pipe: the second piece points
    // backwards and the last has length 2.
    const std::vector<RyGeVector3d> directions = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, 2, 0}};
    const std::vector<double> radii(4, inch);
    StandardPipeCorrectHandler handler(centres, directions, radii, {1, 1, 1, 1});
    // Links each piece to the one before it in the list, instead of searching for the nearest
    // ends.
    EXPECT_TRUE(handler.SetSequentPredecessor());
    ASSERT_TRUE(handler.Correct() && handler.ConstructPipeLine());
    const Pipe pipe = handler.GetPipe();
    ASSERT_EQ(pipe.elements.size(), 5U);
    // Four elements cover the first three pieces and the elbow between the second and the third.
    // The last piece is parallel to the third, so it is listed but not required to join.
    EXPECT_LE(WidestGap(pipe, 0, 4), 1e-12);
    EXPECT_EQ(pipe.elements[2].kind, PipeElement::elbow);

    // One length for four pieces: the constructor accepts it, and Correct is what reports the
    // mismatch.
    EXPECT_FALSE(StandardPipeCorrectHandler(centres, directions, radii, {1}).Correct());
}

TEST(PipeDiametersCorrection, GroupsAndNominalSizes)
{
    struct Case {
        std::vector<double> measured, means, nominal;
    };
    const double fourInches = 4 * inch, mean = 0.307 / 3;
    // A value joins a group if it differs by less than about 5 % from the earlier one. In the
    // second case 0.104 joins 0.100, but 0.106 is 6 % away and stays alone, though it is close to
    // 0.104. The pair 0.0952 and 0.1 differs by 0.0048: that is 5.04 % of the first, yet 4.8 %
    // when the order is reversed. Means are formed before snapping, so 0.0952 gives 3.5 inches
    // alone and 4 inches in the group.
    const Case cases[] = {
        {{0.100, 0.104, 0.103}, {mean, mean, mean}, {fourInches, fourInches, fourInches}},
        {{0.100, 0.2, 0.106, 0.104},
         {0.102, 0.2, 0.106, 0.102},
         {fourInches, 8 * inch, fourInches, fourInches}},
        // The difference counts relative to the earlier one.
        {{0.0952, 0.1}, {0.0952, 0.1}, {3.5 * inch, fourInches}},
        {{0.1, 0.0952}, {0.0976, 0.0976}, {fourInches, fourInches}},
        {{0.08}, {0.08}, {3 * inch}},
        {{0.086}, {0.086}, {3.5 * inch}},
        {{3.5 * inch}, {3.5 * inch}, {3.5 * inch}},
        {{0.35}, {0.35}, {0.35}},
        {{0.005}, {0.005}, {0.5 * inch}},
        {{0, 0}, {0, 0}, {0.5 * inch, 0.5 * inch}},
    };
    for (const auto& [measured, means, nominal] : cases) {
        SCOPED_TRACE(testing::PrintToString(measured));
        for (const bool snap : {false, true}) {
            // The function overwrites its argument, so both modes need a fresh copy.
            std::vector<double> diameters = measured;
            EXPECT_EQ(PipeDiametersCorrection(diameters, snap), ErrorCode::Success);
            const std::vector<double>& expected = snap ? nominal : means;
            for (std::size_t k = 0; k < measured.size(); ++k)
                EXPECT_NEAR(diameters[k], expected[k], 1e-12) << k << (snap ? " snapped" : "");
        }
    }
    // Zero is not among these: it is accepted above and snaps to the smallest size expected there,
    // half an inch.
    std::vector<double> refused[] = {{}, {0.1, NAN}, {INFINITY}, {0.1, -0.1}};
    for (std::vector<double>& diameters : refused)
        EXPECT_EQ(PipeDiametersCorrection(diameters, true), ErrorCode::InvalidInput);
}

TEST(PipeAngleCorrection, SnapsTo0And45And90Degrees)
{
    // The limits are not half way between the targets. 65 degrees are nearer to 45 than to 90 and
    // still become 90, while 55 become 45.
    for (const auto& [measured, corrected] : {std::pair{80, 90}, {65, 90}, {55, 45}, {40, 45}, {20, 0}}) {
        SCOPED_TRACE(measured);
        std::vector<Point3d> points = {{1, 2, 3}, {3, 3, 3}};
        const double angle = measured * pi / 180, expected = corrected * pi / 180;
        // Both lead away from the other piece at first.
        std::vector<Vector3d> directions = {{-2, 0, 0}, {-std::cos(angle), -std::sin(angle), 0}};
        ASSERT_EQ(PipeAngleCorrection(points, directions, 0, 1), ErrorCode::Success);
        // The first direction is turned round and normalized but keeps its line. Only the second
        // one changes its angle, and the points are left in place.
        EXPECT_EQ(directions[0].x, 1.0);
        EXPECT_NEAR(std::atan2(directions[1].y, directions[1].x), expected, 1e-12);
        EXPECT_EQ(points[1].x, 3.0);
    }
    std::vector<Point3d> points(2);
    std::vector<Vector3d> directions(2), tooFew(1);
    // Index 2 is one past the end of two pieces. The next call has a valid index but fewer
    // directions than points.
    EXPECT_EQ(PipeAngleCorrection(points, directions, 0, 2), ErrorCode::InvalidInput);
    EXPECT_EQ(PipeAngleCorrection(points, tooFew, 0, 0), ErrorCode::InvalidInput);
}

TEST(PipeCoPlanarCorrection, BringsGroupsIntoTheirPlanes)
{
    // One row for each piece and one column for each possible group, so three pieces need nine
    // flags. A true at the start of every row puts all pieces into the first group.
    const std::vector<bool> allInFirst = {true, false, false, true, false, false, true, false, false};
    // A zigzag, whose middles lie on a line: in z = 0, where the plane contains the origin, and elsewhere.
    for (const double z : {0.0, 100.0}) {
        // The middles advance by {0.5, 0.5} from piece to piece and so do not determine a plane by
        // themselves. The directions have to contribute to it.
        std::vector<Point3d> points = {{0.5, 0, z + 0.01}, {1, 0.5, z - 0.01}, {1.5, 1, z}};
        std::vector<Vector3d> directions = {{1, 0, 0.01}, {0, 1, -0.01}, {1, 0, 0}};
        ASSERT_EQ(PipeCoPlanarCorrection(points, directions, allInFirst), ErrorCode::Success);
        const RyGeVector3d normal =
            ToRyGeVector3d(directions[0]).crossProduct(ToRyGeVector3d(directions[1])).normalized();
        // The plane may tilt by at most about 2.6 degrees, since the input is off by 0.01. Within
        // the plane found, directions and points must then fit to 1e-12.
        EXPECT_GT(std::abs(normal.z), 0.999);
        EXPECT_NEAR(normal.dotProduct(ToRyGeVector3d(directions[2])), 0.0, 1e-12);
        for (const Point3d& p : points)
            EXPECT_NEAR(normal.dotProduct(ToRyGePoint3d(p) - ToRyGePoint3d(points[0])), 0.0, 1e-12);
    }

    // Of two pieces that cross the second moves, whatever the angle; two side by side are in one plane
    // already.
    const std::vector<bool> bothInFirst = {true, false, true, false};
    for (const Vector3d& second : {Vector3d{0, 3, 0}, Vector3d{1, 0.5, 0}, Vector3d{-1, 0.1, 0}}) {
        // The first piece and the two directions determine the plane z = 0, so only the height of
        // the second piece changes, from 1 to 0. Its direction keeps its length, even where that
        // is 3.
        std::vector<Point3d> crossing = {{0, 0, 0}, {5, 5, 1}};
        std::vector<Vector3d> crossed = {{1, 0, 0}, second};
        EXPECT_EQ(PipeCoPlanarCorrection(crossing, crossed, bothInFirst), ErrorCode::Success);
        ExpectPoint(ToRyGePoint3d(crossing[0]), {0, 0, 0});
        ExpectPoint(ToRyGePoint3d(crossing[1]), {5, 5, 0});
        EXPECT_NEAR((ToRyGeVector3d(crossed[0]) - RyGeVector3d{1, 0, 0}).length(), 0.0, 1e-12);
        EXPECT_NEAR((ToRyGeVector3d(crossed[1]) - ToRyGeVector3d(second)).length(), 0.0, 1e-12);
    }
    // Opposite directions span no plane, but two parallel lines already have one in common, so the
    // height of 1 stays.
    std::vector<Point3d> parallel = {{0, 0, 0}, {5, 5, 1}};
    std::vector<Vector3d> same = {{1, 0, 0}, {-1, 0, 0}};
    EXPECT_EQ(PipeCoPlanarCorrection(parallel, same, bothInFirst), ErrorCode::Success);
    ExpectPoint(ToRyGePoint3d(parallel[1]), {5, 5, 1});
    // The legs of a U-turn, as measured, stay apart.
    same[1] = {-1, 0.002, 0.01};
    // The directions differ by only 0.6 degrees. Taken as crossing, they would span a plane that
    // is nearly upright, and moving the second leg into it would change its y from 5 to about 0.4.
    EXPECT_EQ(PipeCoPlanarCorrection(parallel, same, bothInFirst), ErrorCode::Success);
    EXPECT_NEAR(parallel[1].y - parallel[0].y, 5.0, 0.1);

    // Two pieces need four flags.
    EXPECT_EQ(PipeCoPlanarCorrection(parallel, same, {true}), ErrorCode::InvalidInput);
    // A single value that is not finite makes both functions refuse the input.
    same[1].z = std::numeric_limits<double>::infinity();
    EXPECT_EQ(PipeCoPlanarCorrection(parallel, same, bothInFirst), ErrorCode::InvalidInput);
    EXPECT_EQ(PipeAngleCorrection(parallel, same, 0, 1), ErrorCode::InvalidInput);
}

}  // namespace
}  // namespace Norvane::Ko
