#include "plug/model/reader_obj.h"

#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>

namespace {

enum EKind { kPosition, kUv, kNormal, kKindCount };
using CPerKind = std::array<u32, kKindCount>;
using CValues = std::array<std::vector<GmVec3>, kKindCount>; // the file's positions, texture coordinates and normals

struct SObjGroup {
    CFastString Name;
    CPerKind First = {}, Count = {}; // where the group's own values begin in the file's lists, and how many there are
    std::vector<CPerKind> Corners;   // three for each triangle; numbers from 1, 0 for none
    // Whether the file numbers the values through all groups, as most programs do, and not within each group. Only a
    // number beyond the group's own values shows this.
    bool CountsThroughFile = false;
};

// Reads up to three numbers. Values without a number stay as they are.
void ScanReals(std::string_view text, GmVec3& values)
{
    for (u32 i = 0; i < 3; ++i) {
        text = TrimLeft(text);
        if (text.starts_with('+')) text.remove_prefix(1);
        double value = 0;
        const auto [end, error] = std::from_chars(text.begin(), text.end(), value);
        if (error != std::errc() || !std::isfinite(float(value))) return;
        values[i] = float(value);
        text = { end, text.end() };
    }
}

// Takes one corner off the text: "v", "v/vt", "v//vn" or "v/vt/vn".
CPerKind ParseObjFaceItem(std::string_view& text)
{
    CPerKind corner = {};
    for (u32 kind = 0; kind < kKindCount && (kind == 0 || text.starts_with('/')); ++kind) {
        const auto [end, error] = std::from_chars(text.begin() + (kind != 0), text.end(), corner[kind]);
        if (error == std::errc::result_out_of_range) corner[kind] = 0xFFFFFFFF;
        text = { end, text.end() };
    }
    return corner;
}

class CObjReader {
public:
    void ReadLine(std::string_view line)
    {
        const auto begins = [line](std::string_view start) { return line.starts_with(start); };
        if (std::ranges::none_of(std::array{ "g ", "v ", "vt", "vn", "f ", "s ", "usemtl" }, begins)) return;
        if (Groups.empty() || (begins("g ") && !Groups.back().Corners.empty())) AddGroup();

        const std::string_view rest = line.substr(2);
        if (begins("g ")) {
            Groups.back().Name = rest.substr(0, rest.find('\r'));
            std::ranges::replace(Groups.back().Name, ' ', '_');
        } else if (begins("f "))
            AddFace(rest);
        else if (begins("v"))
            AddValue(begins("vt") ? kUv : begins("vn") ? kNormal : kPosition, rest);
    }

    CValues Values;
    std::vector<SObjGroup> Groups;

private:
    void AddGroup()
    {
        SObjGroup& group = Groups.emplace_back();
        for (u32 kind = 0; kind < kKindCount; ++kind) group.First[kind] = u32(Values[kind].size());
    }

    void AddValue(EKind kind, std::string_view text)
    {
        GmVec3 value = Groups.back().Count[kind]++ ? Values[kind].back() : GmVec3();
        ScanReals(text, value);
        const GmVec3 size = Abs(value);
        if (kind == kNormal && std::max({ size.x, size.y, size.z }) < 1e-5f) value.x = 1;
        Values[kind].push_back(value);
    }

    void AddFace(std::string_view text)
    {
        SObjGroup& group = Groups.back();
        std::vector<CPerKind> corners;
        while (!text.empty() && text[0] >= '0' && text[0] <= '9') {
            const CPerKind& corner = corners.emplace_back(ParseObjFaceItem(text));
            text.remove_prefix(!text.empty());
            for (u32 kind = 0; kind < kKindCount; ++kind)
                group.CountsThroughFile |= corner[kind] > group.Count[kind] && corner[kind] <= Values[kind].size();
        }
        for (size_t i = 2; i < corners.size(); ++i)
            group.Corners.insert(group.Corners.end(), { corners[0], corners[i - 1], corners[i] });
    }
};

// Returns the positions, texture coordinates or normals that the numbers in `group` refer to. If the numbers count
// through the whole file, returns the values of all groups, or none if no corner has a value of this kind.
std::span<const GmVec3> GetValues(const SObjGroup& group, const CValues& values, EKind kind)
{
    const std::span<const GmVec3> all = values[kind];
    if (!group.CountsThroughFile) return all.subspan(group.First[kind], group.Count[kind]);
    const bool isUsed = std::ranges::any_of(group.Corners, [kind](const CPerKind& corner) { return corner[kind]; });
    return isUsed ? all : all.first(0);
}

CMwNodRef<CPlugModelMesh> MakeMesh(const SObjGroup& group, const CValues& values)
{
    const auto positions = GetValues(group, values, kPosition);
    const auto uvs = GetValues(group, values, kUv), normals = GetValues(group, values, kNormal);
    const CMwNodRef<CPlugModelMesh> mesh = new CPlugModelMesh;
    mesh->PolyFormat.IsVertexNormal = !normals.empty();
    mesh->PolyFormat.UvLayerIds.resize(!uvs.empty());
    if (!group.CountsThroughFile) mesh->Positions.assign(positions.begin(), positions.end());
    if (positions.empty() || group.Corners.empty()) return mesh;

    std::unordered_map<u32, u32> copies;
    const auto copyVertex = [&](u32 index) {
        const auto [copy, isNew] = copies.try_emplace(index, mesh->GetVertexCount());
        if (isNew) mesh->Positions.push_back(positions[index]);
        return copy->second;
    };
    const auto indexIn = [](std::span<const GmVec3> list, u32 number) {
        return number - 1 < list.size() ? number - 1 : 0;
    };
    mesh->AddPolygons(3, u32(group.Corners.size() / 3));
    SPlugModelMeshPolyGroup& triangles = mesh->PolyGroups[0];
    for (size_t i = 0; i < group.Corners.size(); ++i) {
        const auto [position, uv, normal] = group.Corners[i];
        const u32 vertex = indexIn(positions, position);
        triangles.VertexIndices[i] = group.CountsThroughFile ? copyVertex(vertex) : vertex;
        if (uv && !uvs.empty()) triangles.UvsByCorner[i] = { uvs[indexIn(uvs, uv)].x, uvs[indexIn(uvs, uv)].y };
        if (normal && !normals.empty()) triangles.Normals[i] = normals[indexIn(normals, normal)];
    }
    return mesh;
}

} // namespace

CMwNodRef<CPlugModelTree> ReadObjModel(std::string_view text)
{
    CObjReader reader;
    for (const CFastString& line : Split(text, "\n", true))
        reader.ReadLine(TrimLeft(TrimRight(line, { " \0", 2 }), " \t"));

    const CMwNodRef<CPlugModelTree> root = new CPlugModelTree;
    root->Id.SetName("CorvaneDummy");
    for (const SObjGroup& group : reader.Groups) {
        CPlugModelTree* const node = new CPlugModelTree;
        root->AddChild(node);
        if (!group.Name.empty()) node->Id.SetName(group.Name);
        node->LodMeshes.push_back({ new CPlugModelLodMesh(MakeMesh(group, reader.Values).Get()), {} });
    }
    return root;
}
