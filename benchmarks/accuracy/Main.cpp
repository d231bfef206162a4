// How often each operation is right, on each kind of scan: operations down, kinds across, in per cent.

#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <iostream>
#include <map>
#include <regex>
#include <thread>
#include <utility>

#include "benchmarks/accuracy/Accuracy.h"

namespace {

// The name of a picture joins operation, kind and seed, so it is the --pictures folder alone that
// has to exist beforehand: Judge opens the files but makes no folder.
constexpr const char* usage =
    "norvane_accuracy [OPTIONS]: how often each operation is right, in per cent\n"
    "  --rows=PATTERN        only operations with a part that matches\n"
    "  --kinds=PATTERN       only kinds of scan with a part that matches\n"
    "  --seeds=FIRST-LAST    random scenes of each kind; 0-9 by default\n"
    "  --jobs=COUNT          how many scenes at a time; as many as there are cores by default\n"
    "  --why                 tells what went wrong, scene by scene\n"
    "  --times               processor time of each operation instead, in seconds for a scene\n"
    "  --pictures=FOLDER     draws what went wrong as SVG, where a row can draw\n";

struct Settings {
    std::regex rows{""}, kinds{""};
    unsigned firstSeed = 0, lastSeed = 9;
    // hardware_concurrency may answer 0 when it can't tell. With 0 jobs Measure would wait for a
    // child that it never started.
    unsigned jobs = std::max(1u, std::thread::hardware_concurrency());
    bool tellsWhy = false, tellsTimes = false;
    std::string pictures;
};

Settings SettingsOf(int argc, char** argv)
{
    Settings settings;
    for (int i = 1; i < argc; ++i) {
        const std::string argument = argv[i], name = argument.substr(0, argument.find('='));
        // The min keeps the start within the text, as substr throws beyond its end: "--why" has 5
        // characters, and name.size() + 1 would be 6. Such an option gets an empty value.
        const std::string value = argument.substr(std::min(argument.size(), name.size() + 1));
        const auto number = [](const std::string& text) { return static_cast<unsigned>(std::stoul(text)); };
        if (name == "--rows") {
            settings.rows = std::regex(value);
        } else if (name == "--kinds") {
            settings.kinds = std::regex(value);
        } else if (name == "--seeds") {
            settings.firstSeed = number(value);
            const std::size_t dash = value.find('-');
            // stoul stops at the first character that is no digit, so "3-7" gives 3 above and 7
            // here. A single number, as in "4", means the scenes from 4 to 4.
            settings.lastSeed =
                dash == std::string::npos ? settings.firstSeed : number(value.substr(dash + 1));
        } else if (name == "--jobs") {
            settings.jobs = std::max(1u, number(value));
        } else if (name == "--why") {
            settings.tellsWhy = true;
        } else if (name == "--times") {
            settings.tellsTimes = true;
        } else if (name == "--pictures") {
            settings.pictures = value;
        } else {
            std::cerr << usage;
            std::exit(name == "--help" ? 0 : 2);
        }
    }
    return settings;
}

/// Some rows of one scene, judged in a process of their own.
struct Task {
    // Points into the table, as the keys of Cells do, so the table must outlive the tasks and must
    // not grow while they exist.
    const AccuracyTable::Group* group;
    std::size_t kind;
    unsigned seed;
    // Indices into the rows of the group. Judge writes one line for each in this order, and
    // Collect reads them back by position.
    std::vector<std::size_t> rows;
    // Opened by Measure before the fork, written by the child, then read and closed by the parent.
    std::FILE* answers = nullptr;
};

struct Cell {
    int right = 0, count = 0, scenes = 0;
    double seconds = 0.0;
};

/// Ends the process unless it asks again within so much processor time: an operation that takes longer is no
/// use to anybody.
void LimitTime()
{
    // With its interval empty the timer fires once, and SIGPROF ends a process that doesn't handle
    // it. It counts processor time, not waiting, so other jobs don't use up the limit. A fork
    // doesn't pass it on, which is why the child sets it itself.
    constexpr itimerval limit = {{}, {.tv_sec = 60, .tv_usec = 0}};
    setitimer(ITIMER_PROF, &limit, nullptr);
}

// Runs in the child. The rows share one scene, so a row may find random numbers drawn and results
// kept by the rows before it.
void Judge(const Task& task, const Settings& settings)
{
    const std::string& kind = task.group->kinds[task.kind];
    LimitTime();
    const std::shared_ptr<void> scene = task.group->make(task.kind, task.seed);
    for (const std::size_t row : task.rows) {
        const std::string& operation = task.group->rows[row].operation;
        // Starts the minute anew, so that neither making the scene nor an earlier row takes time
        // from this one.
        LimitTime();
        const std::clock_t start = std::clock();
        Judgement judgement;
        judgement.wantsPicture = !settings.pictures.empty();
        task.group->rows[row].judge(scene.get(), judgement);
        const double seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
        std::fprintf(task.answers, "%d %d %g\n", judgement.rightCount, judgement.count, seconds);
        // Whatever is still in the buffer is lost when a later row crashes, and _Exit doesn't
        // write it either. Collect would then blame a row that had done its work.
        std::fflush(task.answers);
        if (settings.tellsWhy && judgement.rightCount < judgement.count) {
            std::fprintf(stderr, "%s, %s, seed %u: %d of %d: %s\n", operation.c_str(), kind.c_str(),
                         task.seed, judgement.rightCount, judgement.count, judgement.reasons.c_str());
        }
        if (!judgement.picture.empty()) {
            std::string name = operation + "-" + kind + "-" + std::to_string(task.seed) + ".svg";
            // A slash would be taken for a folder. "CorrectPipe, elbows" becomes
            // "CorrectPipe__elbows".
            std::ranges::replace_if(name, [](char c) { return c == ' ' || c == '/' || c == ','; }, '_');
            std::ofstream(settings.pictures + "/" + name) << judgement.picture;
        }
    }
}

using Cells = std::map<std::pair<const AccuracyTable::AnyRow*, std::string>, Cell>;

/// Adds the answers of a task, and answers the rows that are left because a row ended the process.
std::vector<std::size_t> Collect(const Task& task, Cells& cells)
{
    // Parent and child share one position in the file, which stands behind the last answer by now.
    std::rewind(task.answers);
    for (std::size_t i = 0; i < task.rows.size(); ++i) {
        Cell& cell = cells[{&task.group->rows[task.rows[i]], task.group->kinds[task.kind]}];
        ++cell.scenes;
        int right = 0, count = 0;
        double seconds = 0.0;
        // The first row without a complete line is the one in which the child ended. If the scene
        // itself can't be made, this blames one row in each round until none is left.
        if (std::fscanf(task.answers, "%d %d %lf", &right, &count, &seconds) != 3) {
            std::fprintf(stderr, "%s, %s, seed %u: crashed or took too long\n",
                         task.group->rows[task.rows[i]].operation.c_str(),
                         task.group->kinds[task.kind].c_str(), task.seed);
            // Counts as one wrong answer, however many checks the row would have made. With rows
            // 0, 1 and 2 and a line for 0 only, row 1 gets 0 of 1 and row 2 is returned.
            ++cell.count;
            return {task.rows.begin() + static_cast<std::ptrdiff_t>(i) + 1, task.rows.end()};
        }
        cell.right += right;
        cell.count += count;
        cell.seconds += seconds;
    }
    return {};
}

std::vector<Task> TasksOf(const AccuracyTable& table, const Settings& settings)
{
    std::vector<Task> tasks;
    for (unsigned seed = settings.firstSeed; seed <= settings.lastSeed; ++seed) {
        for (const AccuracyTable::Group& group : table.groups()) {
            std::vector<std::size_t> rows;
            for (std::size_t i = 0; i < group.rows.size(); ++i) {
                if (std::regex_search(group.rows[i].operation, settings.rows)) rows.push_back(i);
            }
            // Without a matching row there is no task, as its process would make a scene for
            // nothing.
            for (std::size_t kind = 0; kind < group.kinds.size() && !rows.empty(); ++kind) {
                if (std::regex_search(group.kinds[kind], settings.kinds))
                    tasks.push_back({&group, kind, seed, rows});
            }
        }
    }
    return tasks;
}

// Starts children until all jobs are taken, and only then waits for one to end. The tasks come by
// value because the list grows with the rows that a crash left over.
Cells Measure(std::vector<Task> tasks, const Settings& settings)
{
    Cells cells;
    std::map<pid_t, Task> running;
    for (std::size_t next = 0; next < tasks.size() || !running.empty();) {
        if (next < tasks.size() && running.size() < settings.jobs) {
            Task& task = tasks[next++];
            task.answers = std::tmpfile();
            const pid_t child = fork();
            if (child == 0) {
                Judge(task, settings);
                // Leaves without running destructors or writing out stdio buffers that were copied
                // from the parent, whose text would otherwise appear twice.
                std::_Exit(0);
            }
            // Keeps a copy, since push_back below may move the tasks in memory.
            running.emplace(child, task);
            continue;
        }
        const auto ended = running.find(wait(nullptr));
        Task task = ended->second;
        running.erase(ended);
        task.rows = Collect(task, cells);
        std::fclose(std::exchange(task.answers, nullptr));
        // The rest gets a process of its own. Each round drops at least the row that ended the
        // last one, so this comes to an end.
        if (!task.rows.empty()) tasks.push_back(task);
    }
    return cells;
}

void Print(const AccuracyTable& table, const Cells& cells, const Settings& settings)
{
    std::vector<std::type_index> tables;
    for (const AccuracyTable::Group& group : table.groups()) {
        if (std::ranges::find(tables, group.table) == tables.end()) tables.push_back(group.table);
    }
    for (const std::type_index& which : tables) {
        std::vector<std::string> kinds;
        std::vector<const AccuracyTable::AnyRow*> rows;
        for (const AccuracyTable::Group& group : table.groups()) {
            if (group.table != which) continue;
            for (const AccuracyTable::AnyRow& row : group.rows) {
                bool isMeasured = false;
                for (const std::string& kind : group.kinds) {
                    if (!cells.contains({&row, kind})) continue;
                    isMeasured = true;
                    // Groups in one table may have different kinds: the columns are all that were
                    // measured, in the order in which they first appear.
                    if (std::ranges::find(kinds, kind) == kinds.end()) kinds.push_back(kind);
                }
                if (isMeasured) rows.push_back(&row);
            }
        }
        if (rows.empty()) continue;
        std::printf("\n| |");
        for (const std::string& kind : kinds)
            std::printf(" %s |", kind.c_str());
        std::printf("\n|---|");
        for (std::size_t i = 0; i < kinds.size(); ++i)
            std::printf("---|");
        for (const AccuracyTable::AnyRow* row : rows) {
            std::printf("\n| %s |", row->operation.c_str());
            for (const std::string& kind : kinds) {
                const auto cell = cells.find({row, kind});
                // Blank where the row doesn't have this kind, or where it found nothing to judge,
                // which would also divide by zero below.
                if (cell == cells.end() || cell->second.count == 0) {
                    std::printf(" |");
                } else if (settings.tellsTimes) {
                    std::printf(" %.2f |", cell->second.seconds / cell->second.scenes);
                } else {
                    // Whole numbers round down: 299 of 300 gives 99, so 100 means that nothing
                    // went wrong.
                    std::printf(" %d |", 100 * cell->second.right / cell->second.count);
                }
            }
        }
        std::printf("\n");
    }
}

}  // namespace

int main(int argc, char** argv)
{
    const Settings settings = SettingsOf(argc, argv);
    AccuracyTable table;
    // All rows have to be added before TasksOf runs, because tasks and cells hold the addresses of
    // groups and rows.
    AddBuildingRows(table);
    AddLandscapeRows(table);
    AddOutlineRows(table);
    AddPipeRows(table);
    AddPlaneRows(table);
    AddPointRows(table);
    AddSectionRows(table);
    AddShapeRows(table);
    Print(table, Measure(TasksOf(table, settings), settings), settings);
}
