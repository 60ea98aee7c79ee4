#include "importer/readers/reader_fbx.h"

#include "core/text/format.h"
#include "importer/readers/fbx/mesh.h"
#include "importer/readers/fbx/skeleton.h"
#include "importer/readers/fbx/skin.h"
#include "importer/readers/model_limits.h"
#include "importer/warnings.h"
#include "plug/fbx/scene.h"
#include "plug/model/mesh/transform.h"
#include "plug/model/model_lod_mesh.h"

#include <algorithm>
#include <map>

namespace {

constexpr u32 kMaxPlaces = 8; // how often one object is shown at most: each parent of a node shows it again
constexpr u32 kMaxInfluences = 8;

class CFbxModelReader {
public:
    CFbxModelReader(const CFbxScene& scene, const SFbxImportParams& params, const CPlugSkel* skel,
                    CFastStringInt* error)
        : m_Scene(scene), m_Params(params), m_Skel(skel), m_Error(error)
    {
    }

    CMwNodRef<CPlugModelTree> ReadNode(const SFbxObject& object, const SFbxPlace& place, u32 depth = 0);

private:
    CMwNodRef<CPlugModelMesh> ReadMesh(const SFbxObject& object);
    bool ReadSkin(const SFbxObject& object, CPlugModelMesh& mesh) const;

    const CFbxScene& m_Scene;
    const SFbxImportParams& m_Params;
    const CPlugSkel* const m_Skel;
    CFastStringInt* const m_Error;
    std::map<const SFbxObject*, u32> m_Places;
    size_t m_ElementCount = 0;

    // Nodes may share a mesh, each with its own materials.
    std::map<std::pair<const CFbxRecord*, std::vector<u32>>, CMwNodRef<CPlugModelMesh>> m_Meshes;
};

// Returns the name of a material up to "__", behind which copies have their number: "Wood" for "Wood__2". A name that
// begins with "__" stays whole.
CMwId GetMaterialName(std::string_view name)
{
    const size_t end = name.find("__");
    return CMwId(end ? name.substr(0, end) : name);
}

void ScaleMesh(CPlugModelMesh& mesh, float scale)
{
    for (GmVec3& position : mesh.Positions) position = IsUsable(position * scale) ? position * scale : GmVec3();
}

// Reads the skin of a mesh, unless MaxInfluenceCount is 0. If the skeleton has a Retarget, the bones get the names of
// the joints that they drive. Returns false for a kind of skin that the engine cannot play.
bool CFbxModelReader::ReadSkin(const SFbxObject& object, CPlugModelMesh& mesh) const
{
    if (m_Params.MaxInfluenceCount == 0) return true;
    if (!ReadFbxSkin(object, std::min(m_Params.MaxInfluenceCount, kMaxInfluences), mesh)) {
        *m_Error += u"Unsupported Skinning type";
        return false;
    }
    if (!m_Skel || !m_Skel->Retarget) return true;
    const std::vector<CMwId>& sources = m_Skel->Retarget->SourceJointNames;
    for (CMwId& bone : mesh.InfluenceIds)
        if (const auto source = std::ranges::find(sources, bone); source != sources.end())
            bone = m_Skel->JointNames[m_Skel->Retarget->SourceToTarget[size_t(source - sources.begin())]];
    return true;
}

// Reads a mesh with its vertices in the order of the file, because parts that show one mesh in two states are matched
// vertex by vertex.
CMwNodRef<CPlugModelMesh> CFbxModelReader::ReadMesh(const SFbxObject& object)
{
    const CFbxRecord* const record = CFbxScene::GetMesh(object);
    if (!record) return {};
    std::vector<CMwId> materials;
    std::vector<u32> names;
    for (const auto& [child, property] : object.Children)
        if (child->Class == "Material") {
            materials.push_back(GetMaterialName(child->Name));
            names.push_back(materials.back().Value);
        }
    const auto [known, isNew] = m_Meshes.try_emplace({ record, std::move(names) });
    CMwNodRef<CPlugModelMesh>& mesh = known->second;
    if (!isNew) return mesh;
    if (std::ranges::count(record->Records, "LayerElementUV", &CFbxRecord::Name) > m_Params.MaxUvLayerCount)
        Warn(Format("Only the first %u UV sets of a mesh are taken: delete those that are not for the game.",
                    m_Params.MaxUvLayerCount));
    mesh = ReadFbxMesh(m_Scene.GetDocument(), *record, materials, m_Params.MaxUvLayerCount);
    if (!mesh || !ReadSkin(object, *mesh)) return mesh = nullptr;
    if (m_Params.Scale != 1) ScaleMesh(*mesh, m_Params.Scale);
    if (m_Params.BaseTransform != GmIso4()) TransformMesh(*mesh, m_Params.BaseTransform);
    return mesh;
}

// Returns whether the axes of a place are not at right angles, so that a mesh there looks distorted. This happens if a
// node is turned, and a node above it is stretched. Blender may show the mesh undistorted, but cannot store this in the
// file.
bool IsBent(const GmIso4& place)
{
    const auto isSlanted = [](const GmVec3& a, const GmVec3& b) {
        return std::fabs(Dot(a, b)) > 0.01f * Length(a) * Length(b);
    };
    const GmVec3 x = place.GetAxisX(), y = place.GetAxisY(), z = place.GetAxisZ();
    return isSlanted(x, y) || isSlanted(y, z) || isSlanted(z, x);
}

CMwNodRef<CPlugModelTree> CFbxModelReader::ReadNode(const SFbxObject& object, const SFbxPlace& place, u32 depth)
{
    if (depth > kMaxModelDepth) throw CClassicBufferException{ 0, u"Too many levels of nodes" };
    const CMwNodRef<CPlugModelTree> tree(new CPlugModelTree);
    tree->Id.SetName(object.Name);
    GmIso4 location = (place.Global * m_Scene.GetGeometricTransform(object)).ToIso4(m_Params.Scale);
    if (!IsUsable(location)) location = {};
    if (const CMwNodRef<CPlugModelMesh> mesh = ReadMesh(object)) {
        m_ElementCount += std::max(mesh->GetVertexCount(), mesh->GetPolyCount());
        if (m_ElementCount > kMaxVerticesOrPolygons) throw CClassicBufferException{ 0, u"Too many polygons" };
        tree->LodMeshes.push_back({ new CPlugModelLodMesh(mesh.Get()), location });
        if (IsBent(location))
            Warn("\"" + object.Name +
                 "\" is distorted, because a node above it is stretched: apply the scale of that node before the "
                 "export (in Blender, Object > Apply > Scale).");
    }
    for (const auto& [child, property] : object.Children)
        if (child->Class == "Model" && property.empty() && ++m_Places[child] <= kMaxPlaces)
            tree->AddChild(ReadNode(*child, place.PlaceChild(m_Scene.GetTransform(*child)), depth + 1).Get());
    if (tree->LodMeshes.empty() && tree->Childs.empty()) return {};
    if (m_Scene.GetNumber(object, "Visibility", 1) == 0)
        Warn("Its hidden nodes are shown: leave out those that players shall not see.");
    return tree;
}

bool IsMoving(const SFbxObject& object)
{
    if (object.Class != "AnimationCurve") return false;
    const std::vector<float> values = object.Record->ReadList<float>("KeyValueFloat");
    return std::ranges::any_of(values, [&](float value) { return std::fabs(value - values[0]) > 0.001f; });
}

bool IsCageOfSmoothSurface(const SFbxObject& object)
{
    const CFbxRecord* const mesh = CFbxScene::GetMesh(object);
    const CFbxRecord* const smoothness = mesh ? mesh->Find("Smoothness") : nullptr;
    return smoothness && smoothness->GetInteger(0) > 0;
}

bool IsCurvedSurface(const SFbxObject& object) { return object.Record && object.Record->Find("NurbsSurfaceVersion"); }

// Returns whether a bone leaves the mesh as it is: because it moves no vertex, or stands where it stood when its
// skeleton got the mesh.
bool IsIdle(const SFbxMatrix& bone, const CFbxRecord& cluster)
{
    if (cluster.ReadList<double>("Weights").empty()) return true;
    const std::vector<double> rest = cluster.ReadList<double>("TransformLink"); // three axes, then the position
    const auto isNear = [](double a, double b) { return std::fabs(a - b) <= 0.001 * std::max(1.0, std::fabs(b)); };
    bool isSame = rest.size() == 16;
    for (size_t i = 0; isSame && i < 3; ++i) {
        isSame = isNear(bone.Position[i], rest[12 + i]);
        for (size_t axis = 0; axis < 3; ++axis) isSame &= isNear(bone.Linear[i][axis], rest[axis * 4 + i]);
    }
    return isSame;
}

// Returns whether other programs show the meshes of a scene otherwise than they are stored: because of a shape key, of
// a bone that has moved, or of a file with the movements of all vertices.
bool HasChangedMeshes(const CFbxScene& scene)
{
    std::vector<SFbxPlace> places;
    std::map<const SFbxObject*, SFbxMatrix> models;
    for (const auto& [model, parent] : scene.GetNodes()) {
        places.push_back(places.empty() ? SFbxPlace() : places[parent].PlaceChild(scene.GetTransform(*model)));
        models[model] = places.back().Global;
    }
    for (const SFbxObject& object : scene.GetObjects()) {
        if (object.Class != "Deformer") continue;
        const CFbxRecord* const shapeKey = object.Record->Find("DeformPercent");
        if (shapeKey && shapeKey->GetReal(0) != 0) return true;
        for (const auto& [child, property] : object.Children)
            if (child->Class == "Cache" || (child->Class == "Model" && !IsIdle(models[child], *object.Record)))
                return true;
    }
    return false;
}

// Warns the artist if other programs show the meshes of the file differently.
void NoteLeftOut(const CFbxScene& scene)
{
    const bool hasDeformers = std::ranges::count(scene.GetObjects(), "Deformer", &SFbxObject::Class);
    if (std::ranges::any_of(scene.GetObjects(), IsMoving))
        Warn(hasDeformers ? "Its key frames are left out."
                          : "Its key frames are left out: it shows the frame in which the scene was exported.");
    if (std::ranges::any_of(scene.GetObjects(), IsCageOfSmoothSurface))
        Warn("It shows the coarse meshes of surfaces that are subdivided: untick \"Subdivision Surface\" in Blender's "
             "export, or apply the modifier.");
    if (std::ranges::any_of(scene.GetObjects(), IsCurvedSurface))
        Warn("Its curved surfaces are left out: convert them to polygons before the export.");
    // Up to version 2.79, Blender also exported FBX 6.1. These files are in metres, whatever they name as their unit.
    const CFbxRecord* const creator = scene.GetDocument().Root.Find("Creator");
    const bool isInMetres =
        creator && creator->GetText(0).starts_with("Blender") && scene.GetDocument().GetVersion() < 7000;
    if (const double unit = scene.GetSetting("UnitScaleFactor", 100); !isInMetres && std::fabs(unit - 100) > 0.01)
        WarnOfFlaw(Format("Everything is %.4g times too %s, because its unit is %g cm: export in metres.",
                          unit < 100 ? 100 / unit : unit / 100, unit < 100 ? "large" : "small", unit) +
                   " In Blender's export, \"Apply Scalings\" has to be \"FBX Units Scale\", \"Apply Unit\" off, and "
                   "\"Scale\" the \"Unit Scale\" of the scene, which is mostly 1.");
    if (scene.GetSetting("UpAxis", 1) != 1)
        WarnOfFlaw("It lies on its side: export with y up.");
    else if (scene.GetSetting("UpAxisSign", 1) < 0)
        WarnOfFlaw("It stands on its head: export with y up.");
    if (hasDeformers && HasChangedMeshes(scene))
        WarnOfFlaw("Its skeletons and shape keys are left out: apply them before the export (in Blender, Object > "
                   "Apply > Visual Geometry to Mesh).");
}

} // namespace

CMwNodRef<CPlugModel> ImportFbxModel(std::string_view file, std::u16string_view path, const SFbxImportParams& given,
                                     CFastStringInt* error)
{
    const CMwNodRef<CPlugModel> model(new CPlugModel);
    bool isDamaged = true; // until its scene is found
    const bool isRead = ReadFbxScene(file, path, error, [&](const CFbxScene& scene) {
        isDamaged = false;
        SFbxImportParams params = given;
        if (!(params.Scale > 0))
            params.Scale = float(scene.GetSetting("UnitScaleFactor", 1) / 100); // UnitScaleFactor: centimetres per unit
        else
            NoteLeftOut(scene);
        CMwNodRef<CPlugSkel> skel;
        if (!ReadFbxSkeleton(scene, params, &skel, error)) return false;
        model->LinkedNod = skel.Get();
        model->ModelTree = CFbxModelReader(scene, params, skel.Get(), error).ReadNode(scene.GetRoot(), {});
        return bool(model->ModelTree);
    });
    if (isDamaged) WarnOfFault("It is damaged, or not an .fbx file: export it again.");
    return isRead ? model : nullptr;
}

CMwNodRef<CPlugModelTree> ReadFbxModel(std::string_view file, std::u16string_view path, CFastStringInt* error)
{
    const CMwNodRef<CPlugModel> model = ImportFbxModel(file, path, {}, error);
    return model ? model->ModelTree : nullptr;
}
