#include "importer/readers/reader_fbx.h"

#include "core/text/format.h"
#include "importer/readers/fbx/mesh.h"
#include "importer/readers/model_limits.h"
#include "plug/fbx/scene.h"
#include "plug/model/mesh/cleaning.h"
#include "plug/model/mesh/materials.h"
#include "plug/model/model_lod_mesh.h"

#include <map>

namespace {

constexpr u32 kMaxPlaces = 8; // of one object: each parent of a node shows it again

class CFbxModelReader {
public:
    CFbxModelReader(const CFbxDocument& document, const CFbxScene& scene) : m_Document(document), m_Scene(scene) {}

    CMwNodRef<CPlugModelTree> ReadNode(const SFbxObject& object, const SFbxPlace& place, u32 depth = 0);

private:
    CMwNodRef<CPlugModelMesh> ReadMesh(const SFbxObject& object, float enlargement);

    const CFbxDocument& m_Document;
    const CFbxScene& m_Scene;
    std::map<const SFbxObject*, u32> m_Places;
    size_t m_ElementCount = 0;

    // Nodes may share a mesh, each with its own materials and scale.
    struct SMeshKey {
        const CFbxRecord* Record;
        float Enlargement;
        std::vector<u32> Materials;
        auto operator<=>(const SMeshKey&) const = default;
    };
    std::map<SMeshKey, CMwNodRef<CPlugModelMesh>> m_Meshes;
};

// "Wood__2" is the second copy of "Wood".
CMwId GetMaterialName(std::string_view name)
{
    const size_t end = name.find("__");
    return CMwId(end ? name.substr(0, end) : name);
}

CMwNodRef<CPlugModelMesh> CFbxModelReader::ReadMesh(const SFbxObject& object, float enlargement)
{
    const CFbxRecord* const record = CFbxScene::GetMesh(object);
    if (!record) return {};
    std::vector<CMwId> materials;
    SMeshKey key{ record, enlargement, {} };
    for (const auto& [child, property] : object.Children)
        if (child->Class == "Material") {
            materials.push_back(GetMaterialName(child->Name));
            key.Materials.push_back(materials.back().Value);
        }
    const auto [known, isNew] = m_Meshes.try_emplace(std::move(key));
    CMwNodRef<CPlugModelMesh>& mesh = known->second;
    if (isNew && (mesh = ReadFbxMesh(m_Document, *record, materials))) {
        CompactMaterials(*mesh);
        CleanMesh(*mesh, {}, enlargement);
    }
    return mesh;
}

CMwNodRef<CPlugModelTree> CFbxModelReader::ReadNode(const SFbxObject& object, const SFbxPlace& place, u32 depth)
{
    if (depth > kMaxModelDepth) throw CClassicBufferException{ 0, u"Too many levels of nodes" };
    const CMwNodRef<CPlugModelTree> tree(new CPlugModelTree);
    tree->Id.SetName(object.Name);
    GmIso4 location = (place.Global * m_Scene.GetGeometricTransform(object)).ToIso4();
    if (!IsUsable(location)) location = {};
    if (const CMwNodRef<CPlugModelMesh> mesh = ReadMesh(object, GetEnlargement(location))) {
        m_ElementCount += std::max(mesh->GetVertexCount(), mesh->GetPolyCount());
        if (m_ElementCount > kMaxModelElements) throw CClassicBufferException{ 0, u"Too many polygons" };
        tree->LodMeshes.push_back({ new CPlugModelLodMesh(mesh.Get()), location });
    }
    for (const auto& [child, property] : object.Children)
        if (child->Class == "Model" && property.empty() && ++m_Places[child] <= kMaxPlaces)
            tree->AddChild(ReadNode(*child, place.PlaceChild(m_Scene.GetTransform(*child)), depth + 1).Get());
    return tree->LodMeshes.empty() && tree->Childs.empty() ? CMwNodRef<CPlugModelTree>() : tree;
}

} // namespace

CMwNodRef<CPlugModelTree> ReadFbxModel(std::string_view file, std::u16string_view path, CFastStringInt* error)
{
    const auto fail = [&](const char* text, std::u16string_view reason) {
        *error += FormatArgs(text, { path, reason });
        return CMwNodRef<CPlugModelTree>();
    };
    try {
        const CFbxDocument document(file);
        const CFbxScene scene(document);
        if (!scene.IsEmpty()) return CFbxModelReader(document, scene).ReadNode(scene.GetRoot(), {});
    } catch (const CClassicBufferException& failure) {
        if (CFbxDocument::HasMark(file)) return fail("Unable to import file %1 .Error reported:%2", failure.Text);
    }
    return fail("Unable to initialize import for %1", {});
}
