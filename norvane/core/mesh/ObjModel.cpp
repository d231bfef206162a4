#include "norvane/core/mesh/ObjModel.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string_view>
#include <system_error>
#include <unordered_map>
#include <unordered_set>
#include <utility>

namespace {

bool IsBlank(char c)
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}

/// Takes the first word off `line`; empty when there is none.
std::string_view TakeWord(std::string_view& line)
{
    std::size_t start = 0;
    while (start < line.size() && IsBlank(line[start]))
        ++start;
    std::size_t end = start;
    while (end < line.size() && !IsBlank(line[end]))
        ++end;
    const std::string_view word = line.substr(start, end - start);
    line.remove_prefix(end);
    return word;
}

/// Takes the next coordinate off `line`; 0 when there is no finite one.
float TakeCoordinate(std::string_view& line)
{
    std::string_view word = TakeWord(line);
    if (word.starts_with('+')) word.remove_prefix(1);
    float value = 0.0F;
    std::from_chars(word.data(), word.data() + word.size(), value);
    return std::isfinite(value) ? value : 0.0F;
}

/// How the corner of a face names its vertex, texture coordinate and normal. All corners of a face do it
/// alike.
enum class CornerForm { Vertex, VertexTexture, VertexTextureNormal, VertexNormal };

/// `rest` is what follows the number of the vertex.
CornerForm FormOf(std::string_view rest)
{
    if (!rest.starts_with('/')) return CornerForm::Vertex;
    if (rest.starts_with("//")) return CornerForm::VertexNormal;
    const bool hasNormal = rest.find('/', 1) != std::string_view::npos;
    return hasNormal ? CornerForm::VertexTextureNormal : CornerForm::VertexTexture;
}

struct Corner {
    /// Counted from 0.
    std::int32_t vertex;
    CornerForm form;
};

std::optional<Corner> TakeCorner(std::string_view& line)
{
    const std::string_view word = TakeWord(line);
    const char* const end = word.data() + word.size();
    std::int32_t vertex = 0;
    const auto [rest, error] = std::from_chars(word.data(), end, vertex);
    if (error != std::errc()) return std::nullopt;
    // The smallest number wraps around instead of overflowing.
    return Corner{static_cast<std::int32_t>(static_cast<std::uint32_t>(vertex) - 1U), FormOf({rest, end})};
}

/// Folder of `path` with its final "/"; empty when it names none.
std::string ObjDirName(const std::string& path)
{
    return path.substr(0, path.rfind('/') + 1);
}

/// Whether `name` leads to a file below the folder it is looked up in.
bool StaysBelow(const std::filesystem::path& name)
{
    return name.is_relative() && std::find(name.begin(), name.end(), "..") == name.end();
}

class ObjParser {
public:
    explicit ObjParser(std::string folder) : folder_(std::move(folder)) { selectGroup("default"); }

    /// False when the file can't be understood.
    bool parseLine(std::string_view line);
    ObjModel takeModel();

private:
    bool parseVertexLine(std::string_view keyword, std::string_view coordinates);
    void addFace(std::string_view corners);
    void selectGroup(std::string_view name);
    void readMaterials(std::string_view name);
    void checkMaterial(std::string_view name) const;

    std::string folder_;
    std::vector<Point3D<float>> vertices_;
    /// The triangles of each group, and the groups by name.
    std::vector<std::vector<TriangleIndex>> groups_;
    std::unordered_map<std::string, std::size_t> groupsByName_;
    std::size_t currentGroup_ = 0;
    std::unordered_set<std::string> materials_ = {"default"};
};

bool ObjParser::parseLine(std::string_view line)
{
    const std::string_view keyword = TakeWord(line);
    if (keyword.empty()) return true;
    switch (keyword[0]) {
        case 'v':
            return parseVertexLine(keyword, line);
        case 'f':
            addFace(line);
            return true;
        case 'g':
            selectGroup(line);
            return true;
        case 'm':
            readMaterials(TakeWord(line));
            return true;
        case 'u':
            checkMaterial(TakeWord(line));
            return true;
        default:
            return true;
    }
}

bool ObjParser::parseVertexLine(std::string_view keyword, std::string_view coordinates)
{
    if (keyword.size() == 1) {
        const float x = TakeCoordinate(coordinates), y = TakeCoordinate(coordinates),
                    z = TakeCoordinate(coordinates);
        vertices_.push_back({x, y, z});
        return true;
    }
    const bool isNormalOrTexture = keyword[1] == 'n' || keyword[1] == 't';
    if (!isNormalOrTexture)
        std::fprintf(stderr, "ObjFirstPass(): Unknown token \"%s\".\n", std::string(keyword).c_str());
    return isNormalOrTexture;
}

/// Makes a fan of triangles around the first corner, up to the first one that can't be read.
void ObjParser::addFace(std::string_view corners)
{
    const std::optional<Corner> first = TakeCorner(corners);
    std::optional<Corner> previous = TakeCorner(corners);
    if (!first || !previous || previous->form != first->form) return;

    std::vector<TriangleIndex>& triangles = groups_[currentGroup_];
    for (auto next = TakeCorner(corners); next && next->form == first->form; next = TakeCorner(corners)) {
        triangles.push_back({first->vertex, previous->vertex, next->vertex});
        previous = next;
    }
}

void ObjParser::selectGroup(std::string_view name)
{
    const auto [group, isNew] = groupsByName_.try_emplace(std::string(name), groups_.size());
    if (isNew) groups_.emplace_back();
    currentGroup_ = group->second;
}

/// A missing library is no fault, and neither is one outside the folder of the OBJ file, which isn't opened.
void ObjParser::readMaterials(std::string_view name)
{
    if (!StaysBelow(name)) return;
    std::ifstream file(folder_ + std::string(name));
    for (std::string text; std::getline(file, text);) {
        std::string_view line = text;
        if (TakeWord(line).starts_with('n')) materials_.emplace(TakeWord(line));
    }
}

void ObjParser::checkMaterial(std::string_view name) const
{
    const std::string material(name);
    if (!materials_.contains(material))
        std::fprintf(stderr, "ObjFindMaterial():  can't find material \"%s\".\n", material.c_str());
}

ObjModel ObjParser::takeModel()
{
    ObjModel model;
    model.vertices = std::move(vertices_);
    for (auto group = groups_.rbegin(); group != groups_.rend(); ++group)
        model.triangles.insert(model.triangles.end(), group->begin(), group->end());
    return model;
}

}  // namespace

std::optional<ObjModel> ObjReadFile(const std::string& path)
{
    std::ifstream file(path);
    ObjParser parser(ObjDirName(path));
    for (std::string line; std::getline(file, line);) {
        if (!parser.parseLine(line)) return std::nullopt;
    }
    // Only the end of the file is a good reason to have stopped.
    if (!file.eof() || file.bad()) {
        std::fprintf(stderr, "ObjReadFile() failed: can't open data file \"%s\".\n", path.c_str());
        return std::nullopt;
    }
    return parser.takeModel();
}
