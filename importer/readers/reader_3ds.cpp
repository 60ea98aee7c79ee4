#include "importer/readers/reader_3ds.h"

#include "importer/readers/material_text.h"
#include "importer/readers/model_limits.h"
#include "importer/warnings.h"
#include "plug/model/conversion/model_tree_copy.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "system/archive_nod.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <set>
#include <unordered_map>

namespace {

constexpr u32 kRoot = 0xFFFFFFFF;
constexpr s32 kNoNode = 0xFFFF;
constexpr std::string_view kDummy = "$$$DUMMY"; // a node without a mesh

// A list of values that stays in the bytes of the file, where it may begin at any address.
template <class T> class C3dsList {
public:
    C3dsList(std::span<const u8> bytes = {}) : m_Bytes(bytes) {}
    u32 size() const { return u32(m_Bytes.size() / sizeof(T)); }
    T operator[](size_t index) const
    {
        T value;
        std::memcpy(&value, &m_Bytes[index * sizeof value], sizeof value);
        return value;
    }

private:
    std::span<const u8> m_Bytes;
};

// The bytes of a chunk. Reading beyond them throws, because the file is damaged then.
class C3dsChunk {
public:
    explicit C3dsChunk(std::span<const u8> bytes) : m_Bytes(bytes) {}

    u16 Id = 0;

    bool IsAtEnd() const { return m_Bytes.empty(); }
    std::span<const u8> Take(size_t size)
    {
        if (size > m_Bytes.size()) throw CClassicBufferException{};
        const auto taken = m_Bytes.first(size);
        m_Bytes = m_Bytes.subspan(size);
        return taken;
    }
    template <class T> T Read() { return ReadList<T>(1)[0]; }
    template <class T> C3dsList<T> ReadList(size_t count) { return Take(count * sizeof(T)); }
    CFastString ReadText()
    {
        const auto end = std::ranges::find(m_Bytes, 0);
        CFastString text(m_Bytes.begin(), end);
        Take(std::min(text.size() + 1, m_Bytes.size()));
        return text;
    }
    C3dsChunk ReadChunk()
    {
        const u16 id = Read<u16>();
        const u32 size = Read<u32>();
        if (size < 6) throw CClassicBufferException{};
        C3dsChunk chunk(Take(size - 6));
        chunk.Id = id;
        return chunk;
    }

private:
    std::span<const u8> m_Bytes;
};

struct S3dsObject {
    CMwId Name;
    C3dsList<GmVec3> Vertices;
    C3dsList<std::array<u16, 4>> Faces; // the numbers of the three corners, then flags
    C3dsList<GmVec2> Uvs;               // one per vertex
    C3dsList<u32> SmoothingGroups;      // one per face
    struct SMaterialGroup {
        CMwId Name;
        C3dsList<u16> Faces;
    };
    std::vector<SMaterialGroup> MaterialGroups;
    GmIso4 Location;
};

struct S3dsNode {
    CFastString Name, InstanceName, ParentName; // Blender stores ParentName, other programs store ParentId
    s32 Id = -1, ParentId = kNoNode;
    GmVec3 Pivot, Position, Scale{ 1, 1, 1 };
    GmQuat Turn;
    bool HasKeys = false, IsMoving = false;
};

// Where a node stands in the scene. ByKeys comes from the key frames of the node and its parents, Tree from the
// locations of the CPlugModelTree objects that are made of these nodes.
struct S3dsPlaces {
    GmIso4 ByKeys, Tree;
    bool IsMoving = false, IsBelowCamera = false; // IsBelowCamera: below a camera or a light, without a mesh between
    bool IsOfBlender = false;                     // Blender has written the file
};

// In the file z points up, in the engine y does.
GmVec3 ToEngineAxes(const GmVec3& v) { return { v.x, v.z, -v.y }; }
GmIso4 ToEngineAxes(const GmIso4& place)
{
    GmIso4 toFile, toEngine;
    toFile.SetFromAxes({ 1, 0, 0 }, { 0, 0, 1 }, { 0, -1, 0 });
    toEngine.SetFromAxes({ 1, 0, 0 }, { 0, 0, -1 }, { 0, 1, 0 });
    return toFile.MultLeft(place).MultLeft(toEngine);
}

GmIso4 UsableOrIdentity(const GmIso4& place) { return IsUsable(place) ? place : GmIso4(); }
GmIso4 InverseOf(GmIso4 place) { return place.InvertAffine() ? place : GmIso4(); }

GmIso4 ReadMatrix(C3dsChunk& chunk)
{
    const auto lines = chunk.ReadList<GmVec3>(4);
    GmIso4 place;
    place.SetFromAxes(lines[0], lines[1], lines[2]);
    place.Transl = lines[3];
    place = UsableOrIdentity(ToEngineAxes(place));
    return GmIso4(place).InvertAffine() ? place : GmIso4();
}

void ReadFaces(C3dsChunk& chunk, S3dsObject& object)
{
    object.Faces = chunk.ReadList<std::array<u16, 4>>(chunk.Read<u16>());
    while (!chunk.IsAtEnd()) {
        C3dsChunk part = chunk.ReadChunk();
        if (part.Id == 0x4130) {
            const CMwId name(part.ReadText());
            object.MaterialGroups.push_back({ name, part.ReadList<u16>(part.Read<u16>()) });
        } else if (part.Id == 0x4150)
            object.SmoothingGroups = part.ReadList<u32>(object.Faces.size());
    }
}

// Reads a mesh. Returns false for lights and cameras, which are objects, too.
bool ReadObject(C3dsChunk& chunk, S3dsObject& object)
{
    object.Name.SetName(chunk.ReadText());
    if (chunk.IsAtEnd() || chunk.Read<u16>() != 0x4100) return false;
    chunk.Read<u32>(); // the size of the mesh does not matter: it takes the rest of the object
    while (!chunk.IsAtEnd()) {
        C3dsChunk part = chunk.ReadChunk();
        switch (part.Id) {
        case 0x4110:
            object.Vertices = part.ReadList<GmVec3>(part.Read<u16>());
            break;
        case 0x4120:
            ReadFaces(part, object);
            break;
        case 0x4140:
            object.Uvs = part.ReadList<GmVec2>(part.Read<u16>());
            break;
        case 0x4160:
            object.Location = ReadMatrix(part);
            break;
        }
    }
    return true;
}

template <class Key, class Use> void ReadTrack(C3dsChunk& chunk, Use use)
{
    chunk.Take(10);
    for (u32 count = chunk.Read<u32>(); count; --count) {
        chunk.Take(4);
        const u32 splineFlags = chunk.Read<u16>() & 31;
        chunk.Take(std::popcount(splineFlags) * sizeof(float));
        use(chunk.Read<Key>());
    }
}

S3dsNode ReadNode(C3dsChunk& chunk)
{
    S3dsNode node;
    while (!chunk.IsAtEnd()) {
        C3dsChunk part = chunk.ReadChunk();
        switch (part.Id) {
        case 0xB010:
            node.Name = part.ReadText();
            part.Take(4);
            node.ParentId = part.Read<u16>();
            break;
        case 0xB011:
            node.InstanceName = part.ReadText();
            break;
        case 0x80F0:
            node.ParentName = part.ReadText();
            break;
        case 0xB013:
            node.Pivot = part.Read<GmVec3>();
            break;
        case 0xB020:
        case 0xB022:
            ReadTrack<GmVec3>(part, [&, isFirst = true](const GmVec3& key) mutable {
                GmVec3& value = part.Id == 0xB020 ? node.Position : node.Scale;
                node.IsMoving |= !std::exchange(isFirst, false) && Length(key - value) > 0.001f;
                node.HasKeys = true;
                value = key;
            });
            break;
        case 0xB021:
            // Keys of a rotation. Each one turns the object further from where the key before has left it.
            ReadTrack<GmVec4>(part, [&, isFirst = true](const GmVec4& key) mutable {
                node.IsMoving |= !std::exchange(isFirst, false) && std::fabs(key.x) > 0.001f;
                GmVec3 axis{ key.y, key.z, key.w };
                if (!axis.Normalize()) return;
                axis *= std::sin(key.x / 2);
                node.Turn = node.Turn * GmQuat{ std::cos(key.x / 2), axis.x, axis.y, axis.z };
            });
            break;
        case 0xB030:
            node.Id = part.Read<u16>();
            break;
        }
    }
    return node;
}

GmIso4 PlaceOf(const S3dsNode& node)
{
    GmIso4 place;
    place.SetFromQuat(node.Turn).Transpose(); // inverted, because the file's rotations run clockwise
    place.Transl = node.Position;
    return UsableOrIdentity(ToEngineAxes(place));
}

// Makes the mesh of an object, with all vertices moved by `movement`. Leaves out faces whose vertices are missing or
// not finite.
CMwNodRef<CPlugModelMesh> MakeMesh(const S3dsObject& object, const GmIso4& movement, bool isImportMaterials,
                                   bool isOfBlender)
{
    CMwNodRef<CPlugModelMesh> mesh(new CPlugModelMesh);
    const u32 vertexCount = u32(object.Vertices.size());
    const bool hasUvs = object.Uvs.size() == vertexCount;
    const bool hasSmoothingGroups = object.SmoothingGroups.size() == object.Faces.size();
    mesh->NameId = object.Name;
    mesh->PolyFormat.IsMaterialIndex = isImportMaterials;
    // Blender writes no smoothing groups if all faces are flat
    mesh->PolyFormat.IsSmoothingGroup = hasSmoothingGroups || isOfBlender;
    mesh->PolyFormat.UvLayerIds.resize(hasUvs);

    std::vector<u8> isVertexUsable(vertexCount);
    std::vector<GmVec2> uvs(hasUvs ? vertexCount : 0);
    mesh->Positions.resize(vertexCount);
    for (u32 vertex = 0; vertex < vertexCount; ++vertex) {
        const GmVec3 position = ToEngineAxes(object.Vertices[vertex]).MultIso4(movement);
        isVertexUsable[vertex] = IsUsable(position);
        if (isVertexUsable[vertex]) mesh->Positions[vertex] = position;
        if (!hasUvs) continue;
        const GmVec2 uv = object.Uvs[vertex];
        if (std::isfinite(uv.x) && std::isfinite(uv.y)) uvs[vertex] = uv;
    }

    std::vector<u32> materials(object.Faces.size());
    if (isImportMaterials) {
        mesh->Materials.resize(std::max<size_t>(object.MaterialGroups.size(), 1));
        for (u32 i = 0; i < object.MaterialGroups.size(); ++i) {
            mesh->Materials[i].Name = object.MaterialGroups[i].Name;
            const C3dsList<u16>& ofGroup = object.MaterialGroups[i].Faces;
            for (u32 j = 0; j < ofGroup.size(); ++j)
                if (const u16 face = ofGroup[j]; face < materials.size()) materials[face] = i;
        }
    }

    mesh->AddPolygons(3, object.Faces.size());
    SPlugModelMeshPolyGroup& triangles = mesh->PolyGroups[0];
    const bool isMirrored = movement.IsMirroring();
    u32 count = 0;
    for (u32 face = 0; face < object.Faces.size(); ++face) {
        // The face is read only once, because another program may write the file meanwhile.
        const auto [a, b, c, flags] = object.Faces[face];
        const auto isSound = [&](u32 vertex) { return vertex < vertexCount && isVertexUsable[vertex]; };
        if (!isSound(a) || !isSound(b) || !isSound(c)) continue;
        if (hasSmoothingGroups) mesh->PolySmoothingGroups[count] = object.SmoothingGroups[face];
        if (isImportMaterials) mesh->PolyMaterialIndices[count] = materials[face];
        u32 corner = 3 * count++;
        for (const u32 vertex : { isMirrored ? c : a, b, isMirrored ? a : c }) {
            triangles.VertexIndices[corner] = vertex;
            if (hasUvs) triangles.UvsByCorner[corner] = uvs[vertex];
            ++corner;
        }
    }
    mesh->KeepPolygons(count);
    return mesh;
}

// Returns the parent of each node. A node that would come to hold itself goes to the root.
std::vector<u32> FindParents(const std::vector<S3dsNode>& nodes)
{
    std::unordered_map<s32, u32> byId;
    std::unordered_map<std::string_view, u32> byName;
    for (u32 i = 0; i < nodes.size(); ++i) {
        byId.try_emplace(nodes[i].Id, i);
        byName.try_emplace(nodes[i].Name == kDummy ? nodes[i].InstanceName : nodes[i].Name, i);
    }
    const auto find = [](const auto& places, const auto& key) {
        const auto place = places.find(key);
        return place == places.end() ? kRoot : place->second;
    };

    std::vector<u32> parents(nodes.size(), kRoot);
    const auto isWithin = [&](u32 node, u32 other) {
        for (u32 depth = 1; node != kRoot; node = parents[node], ++depth) {
            if (node == other) return true;
            if (depth > kMaxModelDepth) throw CClassicBufferException{};
        }
        return false;
    };
    for (u32 i = 0; i < nodes.size(); ++i) {
        const CFastString& name = nodes[i].ParentName;
        const u32 parent = name.empty() ? find(byId, nodes[i].ParentId) : find(byName, name);
        if (parent != kRoot && !isWithin(parent, i)) parents[i] = parent;
    }
    // Throws if the tree is too deep. The checks above can miss this, because they run before all parents are known.
    for (u32 i = 0; i < nodes.size(); ++i) isWithin(i, kRoot);
    return parents;
}

// Returns the mesh that each node shows. Files often hold one mesh that many nodes show, each at its place. Throws if
// all these copies together have more vertices or faces than a model can have.
std::vector<const S3dsObject*> FindObjects(const std::vector<S3dsNode>& nodes, const std::vector<S3dsObject>& objects)
{
    std::unordered_map<u32, const S3dsObject*> byName;
    for (const S3dsObject& object : objects) byName.try_emplace(object.Name.Value, &object);

    std::vector<const S3dsObject*> shown;
    size_t vertexCount = 0, faceCount = 0;
    for (const S3dsNode& node : nodes) {
        const auto object = byName.find(CMwId(node.Name).Value);
        shown.push_back(node.Name != kDummy && object != byName.end() ? object->second : nullptr);
        if (!shown.back()) continue;
        vertexCount += shown.back()->Vertices.size();
        faceCount += shown.back()->Faces.size();
    }
    if (std::max(vertexCount, faceCount) > kMaxVerticesOrPolygons) throw CClassicBufferException{};
    return shown;
}

// Makes the tree of a node. At the call, `places` has the places of the parent node. Afterwards it has those of this
// node.
CMwNodRef<CPlugModelTree> MakeTree(const S3dsNode& node, const S3dsObject* object, bool isImportMaterials,
                                   S3dsPlaces& places)
{
    CMwNodRef<CPlugModelTree> tree(new CPlugModelTree);
    const bool isDummy = node.Name == kDummy;
    tree->Id.SetName(isDummy ? node.InstanceName : node.Name);
    const GmIso4 place = PlaceOf(node);
    GmIso4 scale;
    scale.SetDiagTrans({ node.Scale.x, node.Scale.z, node.Scale.y }, {});
    // The keys of a camera do not tell how it is turned. So the matrix of the first mesh below it decides where the
    // parent of this mesh stands.
    if (object && node.HasKeys && std::exchange(places.IsBelowCamera, false))
        places.ByKeys = GmIso4(object->Location)
                            .MultRight(GmIso4().SetDiagTrans({ 1, 1, 1 }, ToEngineAxes(node.Pivot)))
                            .MultRight(InverseOf(GmIso4(place).MultRight(scale)));
    const GmIso4 parentByKeys = places.ByKeys;
    if (isDummy) tree->Location = place;
    // A mesh and its vertices are stored in the space of the scene. The mesh's matrix tells where the mesh stood when
    // it was made: the tree gets that place, relative to its parent.
    if (object) {
        GmIso4 origin = object->Location;
        // Blender's matrices do not tell where a child stands, but its pivot does
        if (places.IsOfBlender) origin.Transl = ToEngineAxes(node.Pivot);
        tree->Location = UsableOrIdentity(origin.MultLeft(InverseOf(places.Tree)));
    }
    places.ByKeys.MultRight(place).MultRight(scale);
    places.Tree.MultRight(tree->Location);
    places.IsMoving |= node.IsMoving;
    if (!object) return tree;

    GmIso4 movement;
    if (!places.IsOfBlender) { // files by Blender hold the vertices where they are seen, whatever their key frames say
        movement = InverseOf(object->Location);
        if (places.IsMoving) Warn("Its key frames are left out, but for the last one: delete them before the export.");
        if (!node.HasKeys && movement != GmIso4())
            Warn("It does not say where its nodes stand, like all files by assimp: import the file that it was made "
                 "from.");
        // some programs mirror the matrix, but not the keys: the mesh must not be mirrored then
        else if (movement.IsMirroring() && !places.ByKeys.IsMirroring())
            movement.MultLeft(GmIso4().SetDiagTrans({ -1, 1, 1 }, {}));
        movement.Transl -= ToEngineAxes(node.Pivot);
        movement.MultLeft(scale).MultLeft(place).MultLeft(parentByKeys);
    }
    movement.MultLeft(InverseOf(places.Tree));
    const CMwNodRef<CPlugModelMesh> mesh = MakeMesh(*object, movement, isImportMaterials, places.IsOfBlender);
    tree->LodMeshes.push_back({ new CPlugModelLodMesh(mesh.Get()), {} });
    return tree;
}

void ReadMaterialFiles(CPlugModelTree& root, const SImportedMaterialFolders& folders)
{
    for (const auto& [mesh, location] : CollectModelTreeMeshes(root))
        for (SPlugModelMeshMaterial& slot : mesh->Materials)
            if (slot.Name.IsAssigned())
                slot = { {}, ReadMaterialTextFile(Widen(slot.Name.GetText()) + u".Material.txt", folders) };
}

} // namespace

CMwNodRef<CPlugModelTree> Read3dsModel(std::span<const u8> file, bool isImportMaterials,
                                       const SImportedMaterialFolders* materialFiles)
try {
    std::vector<S3dsObject> objects;
    std::vector<S3dsNode> nodes;
    bool isOfBlender = false;
    C3dsChunk top = C3dsChunk(file).ReadChunk();
    if (top.Id != 0x4D4D && top.Id != 0xC23D) return {};
    while (!top.IsAtEnd()) {
        C3dsChunk section = top.ReadChunk(); // the editor's objects, then the keyframer's nodes
        while ((section.Id == 0x3D3D || section.Id == 0xB000) && !section.IsAtEnd()) {
            C3dsChunk part = section.ReadChunk();
            S3dsObject object;
            if (section.Id == 0x3D3D && part.Id == 0x4000 && ReadObject(part, object))
                objects.push_back(std::move(object));
            if (section.Id == 0xB000 && part.Id == 0xB002) nodes.push_back(ReadNode(part));
            if (section.Id == 0xB000 && part.Id == 0xB00A) {
                part.Read<u16>(); // skips the revision
                isOfBlender = part.ReadText() == "Blender";
            }
        }
    }
    if (nodes.size() > kMaxNodeCount) return {};

    const std::vector<u32> parents = FindParents(nodes);
    const std::vector<const S3dsObject*> shown = FindObjects(nodes, objects);
    const std::set<const S3dsObject*> seen(shown.begin(), shown.end());
    const auto isLeftOut = [&](const S3dsObject& object) { return object.Faces.size() && !seen.contains(&object); };
    std::vector<CMwNodRef<CPlugModelTree>> trees(nodes.size());
    std::vector<S3dsPlaces> places(nodes.size(), { .IsOfBlender = isOfBlender });
    if (std::ranges::none_of(shown, [](const S3dsObject* object) { return object != nullptr; })) {
        const char* const why =
            objects.empty() ? "There is no mesh in it."
                            : "None of its meshes is shown, because it has no key frames: tick \"Animation\" in "
                              "the export (Blender 4.0 or later), or export Collada.";
        WarnOfFlaw(why);
        NoteFault(why);
    } else if (std::ranges::any_of(objects, isLeftOut))
        Warn("Some of its meshes are left out, because no node shows them, or because another mesh has the same name: "
             "give each a short name of its own, or export Collada.");
    std::vector<u32> line; // a node, then its parent, and so on
    for (u32 i = 0; i < nodes.size(); ++i) {
        for (u32 node = i; node != kRoot && !trees[node]; node = parents[node]) line.push_back(node);
        for (; !line.empty(); line.pop_back()) {
            const u32 node = line.back();
            if (parents[node] != kRoot)
                places[node] = places[parents[node]];
            else
                // A node whose parent was not read lies below a camera or a light, because only the nodes of these are
                // not read.
                places[node].IsBelowCamera = nodes[node].ParentId != kNoNode;
            trees[node] = MakeTree(nodes[node], shown[node], isImportMaterials, places[node]);
        }
    }

    CMwNodRef<CPlugModelTree> root(new CPlugModelTree);
    root->Id.SetName("CorvaneDummy");
    for (u32 i = 0; i < nodes.size(); ++i) (parents[i] == kRoot ? root : trees[parents[i]])->AddChild(trees[i].Get());
    if (materialFiles) ReadMaterialFiles(*root, *materialFiles);
    return root;
} catch (const CClassicBufferException&) {
    return {};
}
