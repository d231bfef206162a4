#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <string>
#include <typeindex>
#include <utility>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"
#include "tests/support/ScanKinds.h"

/// How often each operation is right, on each kind of scan. A topic adds its rows:
///
///     void AddPlaneRows(AccuracyTable& table)
///     {
///         table.add<FurnishedRoom>(indoorKinds, {
///             {"AutoExtractPlane", [](FurnishedRoom& room, Judgement& judgement) {
///                  ...
///                  judgement.right(found, "no ceiling");
///              }},
///         });
///     }
///
/// A scene is made once from its kind and seed, and then judged by the rows below it. Each scene is judged in
/// a process of its own: a crash, or an answer that doesn't come in time, counts as wrong.

/// A picture of what went wrong, in the plan of the scene or in any plane.
class Sketch {
public:
    void points(const std::vector<RyGePoint2d>& points, const std::string& colour);
    void line(const RyGePoint2d& from, const RyGePoint2d& to, const std::string& colour);
    void path(const std::vector<RyGePoint2d>& corners, const std::string& colour);
    std::string svg() const;

private:
    struct Stroke {
        std::vector<RyGePoint2d> corners;
        std::string colour;
        bool isDots = false;
    };
    std::vector<Stroke> strokes_;
};

/// What a row says of one scene.
class Judgement {
public:
    /// Counts one answer. A row may judge several of a scene, such as picks. `why` is told of wrong ones.
    void right(bool isRight, const std::string& why = {});
    /// Draws when a picture is wanted and an answer was wrong.
    void draw(const std::function<void(Sketch&)>& draw);

    /// Of the answers so far.
    int rightCount = 0, count = 0;
    std::string reasons;
    std::string picture;
    bool wantsPicture = false;
};

class AccuracyTable {
public:
    template <class Scene>
    struct Row {
        std::string operation;
        std::function<void(Scene&, Judgement&)> judge;
    };

    /// Rows over scenes of one type, which are made by Scene(kind, seed). Cells of other kinds stay empty.
    /// `Kind` is `ScanKind`, or an enumeration with a `NameOf` of its own, whose rows form a table by
    /// themselves.
    template <class Scene, class Kind>
    void add(const std::vector<Kind>& kinds, const std::vector<Row<Scene>>& rows)
    {
        Group group{typeid(Kind), {}, {}, {}};
        for (const Kind kind : kinds)
            group.kinds.emplace_back(NameOf(kind));
        group.make = [kinds](std::size_t kind, unsigned seed) -> std::shared_ptr<void> {
            return std::make_shared<Scene>(kinds[kind], seed);
        };
        for (const Row<Scene>& row : rows) {
            group.rows.push_back({row.operation, [judge = row.judge](void* scene, Judgement& judgement) {
                                      judge(*static_cast<Scene*>(scene), judgement);
                                  }});
        }
        groups_.push_back(std::move(group));
    }

    struct AnyRow {
        std::string operation;
        std::function<void(void*, Judgement&)> judge;
    };
    struct Group {
        std::type_index table;
        std::vector<std::string> kinds;
        std::vector<AnyRow> rows;
        std::function<std::shared_ptr<void>(std::size_t kind, unsigned seed)> make;
    };
    const std::vector<Group>& groups() const { return groups_; }

private:
    std::vector<Group> groups_;
};

// The topics, each in a source file of its own.
void AddBuildingRows(AccuracyTable& table);
void AddLandscapeRows(AccuracyTable& table);
void AddOutlineRows(AccuracyTable& table);
void AddPipeRows(AccuracyTable& table);
void AddPlaneRows(AccuracyTable& table);
void AddPointRows(AccuracyTable& table);
void AddSectionRows(AccuracyTable& table);
void AddShapeRows(AccuracyTable& table);
