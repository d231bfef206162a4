/*
 * Checks the tree that KdTreeBuilder writes into a node file and a leaf file and that KdTree loads
 * and searches. KdTreeTest gives each test a temporary folder, with build and load using the same
 * file names, so a test can also read or damage the files in between. Search results are compared
 * with a plain look at all points, and the file format byte by byte. Further tests cover failed
 * builds, a rebuild under a tree that is still loaded, and files with false contents, where a
 * search must end and return no more points than exist.
 */
#include "norvane/core/outofcore/KdTree.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <limits>
#include <random>
#include <string>
#include <vector>

#include "norvane/core/outofcore/KdTreeBuilder.h"
#include "norvane/core/progress/Progress.h"
#include "tests/support/Bytes.h"
#include "tests/support/FileSizeLimit.h"
#include "tests/support/TemporaryFolder.h"

namespace Norvane::Ko {
namespace {

std::vector<Point3d> RandomPoints(std::size_t count, const Point3d& corner, const Point3d& size)
{
    // The seed is fixed, so equal arguments give equal points. The braces below are evaluated from
    // left to right, which also fixes which draw becomes x, y and z.
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> share(0.0, 1.0);
    std::vector<Point3d> points(count);
    for (Point3d& p : points)
        p = {corner.x + size.x * share(engine), corner.y + size.y * share(engine),
             corner.z + size.z * share(engine)};
    return points;
}

double Distance(const Point3d& a, const Point3d& b)
{
    return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z);
}

/// Distances of the `k` nearest points, found by a look at all.
std::vector<double> NearestDistances(const std::vector<Point3d>& points, const Point3d& q, std::size_t k,
                                     bool withCoinciding)
{
    std::vector<double> distances;
    for (const Point3d& p : points)
        if (withCoinciding || Distance(p, q) > 0.0) distances.push_back(Distance(p, q));
    std::sort(distances.begin(), distances.end());
    if (distances.size() > k) distances.resize(k);
    return distances;
}

class KdTreeTest : public testing::Test {
protected:
    ErrorCode build(const std::vector<Point3d>& points) const
    {
        return KdTreeBuilder().buildTree(points, folderName.c_str(), L"t");
    }
    ErrorCode load(KdTree& tree) const { return tree.load(folderName.c_str(), L"t"); }

    /// All points in the order of their numbers.
    static std::vector<Point3d> PointsOf(const KdTree& tree)
    {
        std::vector<Point3d> points;
        std::vector<KdLeafData> leaves;
        for (std::int64_t block = 0; block < tree.getLeafStream().blockCount(); ++block) {
            EXPECT_TRUE(tree.getLeafStream().readBlock(block, leaves));
            for (const KdLeafData& leaf : leaves) {
                for (int i = 0; i < leaf.count; ++i) {
                    // Numbers must run on without a gap from leaf to leaf and block to block. The
                    // tests rely on this when they use a number as an index into the returned
                    // list.
                    EXPECT_EQ(leaf.points[i].number, static_cast<std::int32_t>(points.size()));
                    points.push_back(leaf.points[i]);
                }
            }
        }
        return points;
    }

    // The members below are built from `folder`, so it must stay declared before them.
    const TemporaryFolder folder;
    const std::wstring folderName = folder.path().wstring();
    const std::filesystem::path nodes = folder.path() / "t.node", leaves = folder.path() / "t.leaf";
};

TEST_F(KdTreeTest, Bytes)
{
    std::vector<Point3d> points;
    // 7 and 65 have no common divisor, so each x from 0.5 to 64.5 occurs once, but out of order.
    // 65 points are one more than a leaf takes, which gives one split and two leaves.
    for (int i = 0; i < 65; ++i)
        points.push_back({i * 7 % 65 + 0.5, 2.0, 3.0});
    ASSERT_EQ(build(points), ErrorCode::Success);

    using u32 = std::uint32_t;
    using i64 = std::int64_t;
    // The second number is the count of allocated blocks, the third the number of the last block
    // in use, the fourth the block size. One block is used here but two are allocated.
    const Bytes fileHeader = Bytes().add<u32>(16).add<u32>(2).add<u32>(0).add<u32>(65536);
    const auto blockHeader = [](u32 used, u32 capacity) {
        // Five numbers and 1,024 zeros make 1,044 bytes, which leaves 64,492 for records. That is
        // room for 474 nodes of 136 bytes or 31 leaves of 2,072 bytes, the capacities passed
        // below.
        return Bytes().add(used).add<u32>(0).add<u32>(128).add(capacity).add<u32>(65536).zeros(1024);
    };
    Bytes node = Bytes().add(fileHeader).add(blockHeader(1, 474));
    // The split is the largest x on the left side, so 0.5 to 32.5 go left and 33.5 to 64.5 go
    // right.
    node.zeros(8).add(32.5).add(0.5).add(64.5);                   // axis, split, low, high
    node.add(0.5).add(2.0).add(3.0).add(64.5).add(2.0).add(3.0);  // box
    // Each child is a pair of block and slot: (0, 0) and (0, 1) in the leaf file.
    node.add<i64>(0).add<i64>(0).add<i64>(0).add<i64>(1);         // left, right
    node.add<i64>(0).add<i64>(0).add<char>(1).add<char>(1);       // self, both are leaves
    // The rest of the block is zero, and the allocated second block has a header that counts no
    // records.
    node.zerosTo(16 + 65536).add(blockHeader(0, 474)).zerosTo(16 + 2 * 65536);
    EXPECT_TRUE(ReadFile(nodes) == node.text());

    Bytes leaf = Bytes().add(fileHeader).add(blockHeader(2, 31));
    // 33 points go into the first leaf and 32 into the second. A point's number is its place in
    // the leaves and not in the input: x = 7.5 came second but has the number 7.
    for (const auto& [slot, first, behind] : {std::array{0, 0, 33}, std::array{1, 33, 65}}) {
        leaf.add<i64>(0).add<i64>(slot).add<i64>(behind - first);
        for (int i = first; i < behind; ++i)
            leaf.add(i + 0.5).add(2.0).add(3.0).add<i64>(i);
        // A leaf takes its full 2,072 bytes, 24 for its head and 64 times 32 for points, however
        // few it holds.
        leaf.zerosTo(16 + 1044 + (slot + 1) * 2072);
    }
    leaf.zerosTo(16 + 65536).add(blockHeader(0, 31)).zerosTo(16 + 2 * 65536);
    EXPECT_TRUE(ReadFile(leaves) == leaf.text());
}

TEST(BlockStreamWriter, ExtendsFilesInSteps)
{
    // Two of these don't fit into one block, so each record opens a new block and the count of
    // records is the count of blocks.
    struct WholeBlock {
        char bytes[60'000];
    };
    struct Case {
        std::uint32_t blocks, allocated;
    };
    // The file grows by 2 blocks, then by 8 and later by 64: one block allocates 2, two allocate
    // 10, twelve 18, and 164 allocate 162 + 64 = 226.
    for (const Case& c :
         std::initializer_list<Case>{{0, 0}, {1, 2}, {2, 10}, {11, 10}, {12, 18}, {163, 162}, {164, 226}})
    {
        SCOPED_TRACE(c.blocks);
        detail::File file = detail::OpenTemporaryFile();
        detail::BlockStreamWriter<WholeBlock> writer(file);
        for (std::uint32_t i = 0; i < c.blocks; ++i)
            EXPECT_EQ(writer.add(), (NodeId{i, 0}));
        EXPECT_TRUE(writer.finish());
        detail::BlockFileHeader header;
        file.read(0, &header, sizeof header);
        EXPECT_EQ(header.allocated, c.allocated);
        EXPECT_EQ(header.lastBlock, static_cast<std::int32_t>(c.blocks) - 1);
        // The allocated count may lag one behind: with 11 blocks it is still 10. The file must
        // hold the larger of the two, after its header of 16 bytes.
        EXPECT_EQ(file.size(), 16 + std::max(c.allocated, c.blocks) * 65536);
    }
}

TEST_F(KdTreeTest, FindsTheNearestPoints)
{
    struct Case {
        const char* what;
        std::vector<Point3d> points;
    };
    std::vector<Case> cases = {
        {"one point", {{1, 2, 3}}},
        {"one leaf", RandomPoints(64, {}, {1, 1, 1})},
        {"two leaves", RandomPoints(65, {}, {1, 1, 1})},
        {"map coordinates", RandomPoints(3000, {500'000, 4'000'000, 100}, {50, 100, 5})},
        {"across the origin", RandomPoints(3000, {-1, -1, -1}, {2, 2, 2})},
        {"floor and walls", RandomPoints(3000, {}, {10, 10, 3})},
        {"coinciding", std::vector<Point3d>(300, Point3d{1, 2, 3})},
    };
    // Index 5 is "floor and walls", so a new case must not go in front of it. A third of these
    // points move onto the wall x = 0, the others onto the floor, and the last 500 stay in space.
    for (std::size_t i = 0; i < 2500; ++i)
        (i % 3 == 0 ? cases[5].points[i].x : cases[5].points[i].z) = 0.0;
    // Must follow the loop above, which would pull some of these off their common place. 200
    // coinciding points are more than a leaf holds.
    for (std::size_t i = 0; i < 200; ++i)
        cases[5].points[i] = {5, 5, 0};

    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        ASSERT_EQ(build(c.points), ErrorCode::Success);
        KdTree tree;
        ASSERT_EQ(load(tree), ErrorCode::Success);
        const std::vector<Point3d> stored = PointsOf(tree);
        EXPECT_EQ(stored.size(), c.points.size());
        // Takes about 20 points spread over the list: for 3,000 points the step is 151.
        for (std::size_t i = 0; i < c.points.size(); i += 1 + c.points.size() / 20) {
            const Point3d& p = c.points[i];
            for (const Point3d& q : {p, Point3d{p.x + 0.1, p.y - 0.2, p.z + 20.0}}) {
                for (const std::size_t k : {0, 1, 10, 250}) {
                    // True for 10 and 250, false for 0 and 1, so both ways are tried without
                    // another loop.
                    const bool withCoinciding = k % 20 == 10;
                    // search appends to what is already there. The first entry stands for earlier
                    // content and is skipped below.
                    std::vector<KdPoint> found = {{}};
                    tree.search(q, k, found, withCoinciding);
                    std::vector<double> distances;
                    for (const KdPoint& n : std::span(found).subspan(1)) {
                        distances.push_back(Distance(n, q));
                        EXPECT_EQ(Distance(n, stored.at(n.number)), 0.0);
                    }
                    // The comparison is exact and in order: points are stored unrounded, both
                    // sides use the same distance formula, and search returns the nearest first.
                    EXPECT_EQ(distances, NearestDistances(c.points, q, k, withCoinciding))
                        << i << ", k = " << k;
                }
            }
        }
    }
}

TEST_F(KdTreeTest, SplitsThroughFilesAsInMemory)
{
    // Plain random points would hardly test ties. The next loops give 3,000 points the same y and
    // put 600 of the cloud into one place, so splits have to divide equal coordinates the same way
    // on both paths.
    std::vector<Point3d> points = RandomPoints(5000, {-3, 0, 0}, {10, 10, 3});
    for (std::size_t i = 0; i < 3000; ++i)
        points[i].y = 4.0;
    for (std::size_t i = 2000; i < 2600; ++i)
        points[i] = {1, 4, 2};
    detail::TemporaryPoints file;
    ASSERT_EQ(file.file.openTemporary(), ErrorCode::Success);
    for (const Point3d& p : points)
        file.add(p);

    const auto build = [&](const char* name, std::size_t inMemory) {
        detail::KdTreeFiles files({folder.path(), name});
        EXPECT_EQ(BuildKdTree(file, files, DummyProgress::instance(), inMemory), ErrorCode::Success);
        EXPECT_TRUE(files.keep());
    };
    // The last argument is the number of points that may be split in memory. The first build does
    // it all there, the second goes through files until a part has at most 100 points.
    build("memory", points.size());
    build("files", 100);
    EXPECT_TRUE(ReadFile(folder.path() / "memory.node") == ReadFile(folder.path() / "files.node"));
    EXPECT_TRUE(ReadFile(folder.path() / "memory.leaf") == ReadFile(folder.path() / "files.leaf"));
}

TEST_F(KdTreeTest, FailuresLeaveNoFiles)
{
    constexpr double infinity = std::numeric_limits<double>::infinity();
    std::vector<Point3d> points = RandomPoints(5000, {}, {1, 1, 1});
    EXPECT_EQ(build({}), ErrorCode::Failed);
    // One bad coordinate in the middle is enough to refuse the whole cloud.
    for (const double bad : {infinity, -infinity, std::nan("")}) {
        points[2500].y = bad;
        EXPECT_EQ(build(points), ErrorCode::Failed);
    }
    // Makes the points valid again. Otherwise the checks below would fail because of the number
    // and not because of the path.
    points[2500].y = 0.0;
    EXPECT_EQ(KdTreeBuilder().buildTree(points, (folderName + L"/missing").c_str(), L"t"),
              ErrorCode::FileOpenError);
    EXPECT_EQ(KdTreeBuilder().buildTree(points, folderName.c_str(), nullptr), ErrorCode::FileOpenError);
    {
        // A file with two blocks has 131,088 bytes, so the limit stops the writing before the tree
        // is complete. The braces lift the limit before the folder is looked at.
        const FileSizeLimit limit(130'000);
        EXPECT_EQ(build(points), ErrorCode::Failed);
    }
    EXPECT_TRUE(std::filesystem::is_empty(folder.path()));

    // The folder blocks the name of the leaf file, so the node file must not be left behind alone.
    std::filesystem::create_directory(leaves);
    EXPECT_EQ(build(points), ErrorCode::FileOpenError) << "a folder has the name of a file";
    EXPECT_FALSE(std::filesystem::exists(nodes));
}

TEST_F(KdTreeTest, EarlierTreesLiveOn)
{
    ASSERT_EQ(build(RandomPoints(1000, {}, {1, 1, 1})), ErrorCode::Success);
    KdTree first, second;
    ASSERT_EQ(load(first), ErrorCode::Success);
    // Uses the same names while `first` has its files loaded, so it must replace them and not
    // write into them. `first` reads its leaves only afterwards and still has to find all 1,000
    // points.
    ASSERT_EQ(build({{7, 7, 7}}), ErrorCode::Success);
    ASSERT_EQ(load(second), ErrorCode::Success);
    EXPECT_EQ(PointsOf(first).size(), 1000U);
    EXPECT_EQ(PointsOf(second).size(), 1U);
}

/// Files that something else wrote, or that were damaged, must neither crash nor stall a search.
TEST_F(KdTreeTest, DamagedFiles)
{
    // The file header and the header of block 0 lie before the first record. Within a node, axis,
    // split, bounds and box take 80 bytes, then come left, right and self with 16 each and the two
    // leaf marks.
    constexpr std::size_t record = 16 + 1044;
    constexpr std::size_t leftChild = record + 80, rightChild = record + 96, flags = record + 128;
    // The type of `value` decides how many bytes are overwritten, so the literals in the table
    // need the width of the stored field. at() throws if the offset lies behind the end.
    const auto set = [](auto value, std::size_t offset) {
        return [=](std::string& file) { std::memcpy(&file.at(offset), &value, sizeof value); };
    };
    const auto cutTo = [](std::size_t size) { return [=](std::string& file) { file.resize(size); }; };
    struct Case {
        const char* what;
        std::filesystem::path file;
        std::function<void(std::string&)> damage;
        // True if the headers alone give the damage away, so that load fails. Otherwise load
        // succeeds and it is the search that must cope.
        bool isNoticedAtOnce;
    };
    const Case cases[] = {
        {"no header", nodes, cutTo(15), true},
        {"half a file", leaves, cutTo(100'000), true},
        {"other kind of file", leaves, set(17U, 0), true},
        {"block size 0", nodes, set(0U, 12), true},
        {"huge blocks", nodes, set(0xFFFFFFFFU, 12), true},
        {"more blocks than bytes", nodes, set(1 << 30, 8), true},
        {"negative block count", leaves, set(-5, 8), true},
        {"no leaf", leaves, set(0U, 16), true},
        {"more records than a block holds", nodes, set(475U, 16), false},
        {"more points than a leaf holds", leaves, set(std::int16_t{30'000}, record + 16), false},
        {"negative point count", leaves, set(std::int16_t{-1}, record + 16), false},
        {"unknown axis", nodes, set('\3', record), false},
        {"child is its own parent", nodes, set(NodeId{0, 0}, leftChild), false},
        {"both children are one", nodes, set(NodeId{0, 1}, rightChild), false},
        {"child of negative number", nodes, set(NodeId{-1, 1}, rightChild), false},
        {"child behind the end", nodes, set(NodeId{std::int64_t{1} << 60, 5}, rightChild), false},
        {"nodes taken for leaves", nodes, set(std::uint16_t{0x0101}, flags), false},
        {"split without order", nodes, set(std::nan(""), record + 8), false},
    };
    ASSERT_EQ(build(RandomPoints(5000, {}, {1, 1, 1})), ErrorCode::Success);
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const std::string whole = ReadFile(c.file);
        std::string damaged = whole;
        c.damage(damaged);
        // The temporary stream closes at the end of the statement, so the damaged file is fully
        // written before it is loaded.
        std::ofstream(c.file) << damaged;
        KdTree tree;
        EXPECT_EQ(load(tree), c.isNoticedAtOnce ? ErrorCode::Failed : ErrorCode::Success);
        std::vector<KdPoint> found;
        // Asks for more points than the tree has, so that no branch is skipped for being too far
        // away. A leaf visited twice could push the count over 5,000.
        tree.search({0.5, 0.5, 0.5}, 6000, found);
        EXPECT_LE(found.size(), c.isNoticedAtOnce ? 0U : 5000U);
        // Each case damages a whole file, so the next one must not find the traces of this one.
        std::ofstream(c.file) << whole;
    }
}

/// Without a check, every node that is the child of two others doubles the work of a search.
TEST_F(KdTreeTest, SharedChildren)
{
    ASSERT_EQ(build(RandomPoints(10'000, {}, {1, 1, 1})), ErrorCode::Success);
    detail::File file(nodes, detail::File::Access::ReadAndWrite);
    const detail::BlockLayout<KdSplitNodeData> layout;
    // 10,000 points need at least 156 nodes, so the 100 overwritten ones exist, fit into block 0
    // and end in real nodes.
    constexpr std::int64_t count = 100, beyondAll = 1'000'000;
    for (const std::int64_t everyOtherRight : {std::int64_t{0}, beyondAll}) {
        for (std::int64_t i = 0; i < count; ++i) {
            KdSplitNodeData node;
            node.left = {0, i + 1};
            // With 0, node i leads to i + 1 and i + 2, and the ways into a node add up from the
            // two before it, past 10 to the 20th at node 99. With `beyondAll`, odd nodes get a
            // right child that doesn't exist: node 3 points to 1,000,005. The ways then still
            // double with every second node.
            node.right = {0, i % 2 * everyOtherRight + i + 2};
            node.self = {0, i};
            file.write(layout.offsetOf(node.self), &node, sizeof node);
        }
        KdTree tree;
        ASSERT_EQ(load(tree), ErrorCode::Success);
        std::vector<KdPoint> found;
        tree.search({0.5, 0.5, 0.5}, 20'000, found);
        EXPECT_LE(found.size(), 10'000U);
    }
}

}  // namespace
}  // namespace Norvane::Ko
