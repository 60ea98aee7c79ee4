#include "importer/import_object.h"

#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/user_folders.h"
#include "importer/material_libraries.h"
#include "importer/model_lods.h"
#include "importer/model_to_solid2.h"
#include "importer/object_parameters.h"
#include "importer/readers/read_model.h"
#include "importer/texture_conversion.h"
#include "platform/crash_report.h"
#include "platform/files.h"
#include "plug/anim/anim_file.h"
#include "plug/model/conversion/model_tree_copy.h"
#include "plug/model/mesh/collision.h"
#include "plug/model/mesh/materials.h"
#include "plug/model/model_mesh.h"
#include "plug/physics/map_object_models.h"
#include "plug/physics/surface.h"
#include "plug/shading/material.h"
#include "system/engine.h"
#include "system/packed_date_time.h"
#include "system/paths.h"

#include <algorithm>

namespace {

// Ends the import of a file with a text for its line.
struct SFailure {};

class CObjectImport {
public:
    CObjectImport(const CFastStringInt& path, CFastStringInt& message)
        : m_Path(path), m_Stem(PathCanonical(PathStripAllExtensions(path))), m_Message(message)
    {
    }
    void Run();

private:
    [[noreturn]] void Fail(std::u16string_view text = {})
    {
        m_Message += text;
        throw SFailure();
    }
    void FindFolders();
    void CollectMaterials(const CFastStringInt& collection);
    CMwNodRef<CPlugAnimFile> LoadAnimation();
    CMwNodRef<CPlugSolid2Model> MakeSolid(const CPlugModel& model);
    void ConvertTextures(const CPlugSolid2Model& solid);
    CMwNodRef<CPlugSurface> MakeSurface(CPlugModelTree& tree);
    void SetModels(CGameCtnObjectInfo& item, const CMwNodRef<CPlugSolid2Model>& solid,
                   const CMwNodRef<CPlugSurface>& surface, const CMwNodRef<CPlugAnimFile>& animation);
    void Save(CMwNod& nod, std::u16string_view name);

    const CFastStringInt m_Path; // "Kyrel\Sub\Rock.fbx"
    const CFastStringInt m_Stem; // "Kyrel\Sub\Rock"
    CFastStringInt& m_Message;
    CSystemFids* m_Work = nullptr;
    CSystemFids* m_Blocks = nullptr;
    std::vector<SLibraryMaterial> m_Materials;
};

void CObjectImport::FindFolders()
{
    m_Work = CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(kWorkFolder);
    m_Blocks = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kBlocksFolder);
    if (!m_Work) Fail(FormatArgs("%1 folder not found in user dir", { kWorkFolder }));
    if (!m_Blocks) Fail(u"Blocks\\ folder not found in user dir");
}

// The materials that all collections share, and those of the source's own one.
void CObjectImport::CollectMaterials(const CFastStringInt& collection)
{
    for (const CFastStringInt& name : { CFastStringInt(u"Common"), collection }) {
        const SMaterialLibrary* const library = FindMaterialLibrary(ToUtf8(name));
        if (!library)
            m_Message = FormatArgs("collection %1 not found ", { name });
        else if (m_Materials.empty() || name != u"Common")
            m_Materials.insert(m_Materials.end(), library->Materials.begin(), library->Materials.end());
    }
}

CMwNodRef<CPlugAnimFile> CObjectImport::LoadAnimation()
{
    const CFastStringInt name = m_Stem + u".Anim.kvz";
    CSystemFid* const file = m_Work->GetFidByPath(name);
    if (!file) return {};
    const CMwNodRef<CPlugAnimFile> animation = LoadNodRefFromFid<CPlugAnimFile>(*file);
    if (!animation || file->HoldsMoreThanNod) Fail(FormatArgs("Failed to load animation %1", { name }));
    return animation;
}

CMwNodRef<CPlugSolid2Model> CObjectImport::MakeSolid(const CPlugModel& model)
{
    CFastStringInt error;
    const SPlugModelConvertParams params{ .IsPrepareTree = true, .DamagePartPrefix = '_' };
    const CMwNodRef<CPlugSolid2Model> solid = ConvertModelTreeToSolid2Model(model, params, m_Materials, &error);
    if (!solid) {
        m_Message =
            FormatArgs(CClassicI18n::s_Instance.Translate(u"Failed to export file \"%1\":\n%2"), { m_Path, error });
        Fail();
    }
    solid->OwnBox = solid->GetBox();
    solid->Flags.HasOwnBox = true;
    SPackedDateTime now;
    SetPackedTimeUtcNow(now);
    PackedTimeToFileTime(now, &solid->WriteTime);
    return solid;
}

STextureConversion GetConversion(ETextureKind kind)
{
    constexpr u32 kMaxSize = 8192;
    switch (kind) {
    case ETextureKind::DiffuseOpacity:
        return { EPlugImgFormat::Bc3Dxt5, kMaxSize };
    case ETextureKind::Specular:
        return { EPlugImgFormat::Bc3Dxt5, kMaxSize, true };
    case ETextureKind::Normal:
        return { EPlugImgFormat::Bc5Ati2n, kMaxSize };
    default:
        return { EPlugImgFormat::Bc1Dxt1, kMaxSize };
    }
}

// Converts what the materials ask for and the artist provides in the folder "Texture" beside the source.
void CObjectImport::ConvertTextures(const CPlugSolid2Model& solid)
{
    const CFastStringInt folder = PathGetFolder(m_Path) + u"Texture\\";
    CSystemFids* const sources = m_Work->GetFolderByPath(folder);
    if (!sources) return;
    CSystemFids& targets = m_Blocks->GetOrCreateFolderByPath(folder);
    if (!targets.CreateOnDisk()) Fail(FormatArgs("Cannot create %1", { folder }));

    std::vector<std::pair<CSystemFid*, EPlugImgFormat>> done;
    for (const CMwId& material : solid.MaterialIds) {
        const auto name = ParseLibraryMaterialName(material.GetText());
        if (!name || name->TextureBase.empty()) continue;
        const auto record = std::ranges::find(m_Materials, CMwId(name->Record), &SLibraryMaterial::Name);
        if (record == m_Materials.end()) continue;
        for (const ETextureKind kind : record->TexturesToProvide) {
            const CFastStringInt base = Widen(name->TextureBase);
            const char* const suffix = kTextureSuffixes[u32(kind)];
            CSystemFid* source = FindTextureInFolders({ &sources, 1 }, base, suffix, ".dds");
            if (!source) source = FindTextureInFolders({ &sources, 1 }, base, suffix, ".tga");
            const STextureConversion conversion = GetConversion(kind);
            if (!source || std::ranges::count(done, std::pair(source, conversion.Format))) continue;
            done.emplace_back(source, conversion.Format);
            const CMwNodRef<CSystemFid> target =
                targets.GetOrCreateFidByPath(PathGetFileNameNoExt(source->FileName) + u".dds");
            CFastStringInt error;
            if (!ConvertTextureToDds(*source, *target, conversion, &error)) Fail(error);
        }
    }
}

// A material whose name says nothing is made of what the one before it is.
CMwNodRef<CPlugSurface> CObjectImport::MakeSurface(CPlugModelTree& tree)
{
    const CMwNodRef<CPlugModelMesh> mesh = MergeSurfaceMeshes(CollectModelTreeMeshes(tree), {});
    if (!mesh) return {};
    ESurfaceId surface = {};
    for (SPlugModelMeshMaterial& material : mesh->Materials) {
        if (const auto name = ParseLibraryMaterialName(material.Name.GetText()))
            surface = name->SurfaceId.value_or(surface);
        else if (const auto record = std::ranges::find(m_Materials, material.Name, &SLibraryMaterial::Name);
                 record != m_Materials.end())
            surface = record->SurfaceId;
        material.Material = GetDefaultSurfaceMaterial(surface);
    }
    CompactMaterials(*mesh);
    return BuildCompoundSurface(*mesh);
}

void CObjectImport::SetModels(CGameCtnObjectInfo& item, const CMwNodRef<CPlugSolid2Model>& solid,
                              const CMwNodRef<CPlugSurface>& surface, const CMwNodRef<CPlugAnimFile>& animation)
{
    if (!animation) {
        item.VisModelStatic = solid.Get();
        item.PhyModel = surface.Get();
        return;
    }
    const CMwNodRef<CPlugMapObjectPhyModel> physics(new CPlugMapObjectPhyModel);
    physics->AnimFile = animation;
    physics->Surface = surface;
    SPlugAnimPhasedClipRef& clip = physics->AnimPlacements.emplace_back();
    if (!animation->PhasedClips.empty()) clip.ClipName = animation->PhasedClips[0].Name;
    const CMwNodRef<CPlugMapObjectVisModel> visual(new CPlugMapObjectVisModel);
    visual->AnimFile = animation;
    visual->Solid = solid;
    item.PhyModel = physics.Get();
    item.VisModelStatic = visual.Get();
}

void CObjectImport::Save(CMwNod& nod, std::u16string_view name)
{
    const CMwNodRef<CSystemFid> file = m_Blocks->GetOrCreateFidByPath(name);
    if (!CSystemArchiveNod::SaveNodToFid(*file, nod, kSaveCompressed | kSaveForReading, true))
        Fail(FormatArgs("Cannot write Blocks\\%1", { name }));
}

void CObjectImport::Run()
{
    const size_t end = m_Path.find(u'\\');
    const CFastStringInt collection = m_Path.substr(0, end == m_Path.npos ? 0 : end);
    if (!FindCollectionIdByName(ToUtf8(collection)).IsAssigned())
        Fail(u"Object source asset must be located in a SubFolder of a Collection.");
    FindFolders();
    const CMwNodRef<CSystemFid> source = m_Work->GetFidByPath(m_Path);
    if (!source) Fail(FormatArgs("%1 not found in work objects folder", { m_Path }));
    const CCrashNote importing("importing \"" + HostPath(source->GetFullFileName()) + "\"");
    CollectMaterials(collection);

    const CMwNodRef<CPlugModel> model = LoadModelByExtension(*source, true, &m_Message);
    if (!model) Fail();
    constexpr float kSwitchDistances[] = { 1 };
    if (!ProcessModelLods(*model->ModelTree, kSwitchDistances, &m_Message)) Fail();
    const CMwNodRef<CPlugAnimFile> animation = LoadAnimation();
    const CMwNodRef<CPlugSolid2Model> solid = MakeSolid(*model);
    ConvertTextures(*solid);
    if (animation) Save(*solid, m_Stem + u".Solid2Model.kvz");

    const CMwNodRef<CGameCtnObjectInfo> item(new CGameCtnObjectInfo);
    item->ObjectInfoType = EObjectInfoType::Ornament;
    item->Name = PathGetFileName(m_Stem);
    item->PageName = "Objects";
    item->Flags.IsFreelyAnchorable = true;
    item->KeepIconFid = false;
    SetModels(*item, solid, MakeSurface(*model->ModelTree), animation);
    CFastStringInt parameters = m_Path;
    PathRemoveLastExtension(parameters);
    if (const CSystemFid* file = m_Work->GetFidByPath(parameters + u".xml"))
        if (!LoadObjectXml(*file, *item, &m_Message)) Fail();
    item->IconFid = m_Work->GetFidByPath(PathGetFolder(m_Stem) + u"Icon\\" + PathGetFileName(m_Stem) + u".tga");
    Save(*item, m_Stem + u".ObjectInfo.kvz");
    m_Message = FormatArgs("Saved %1", { u"Blocks\\" + m_Stem + u".ObjectInfo.kvz" });
}

} // namespace

bool ImportObject(const CFastStringInt& path, CFastStringInt* message)
{
    try {
        CObjectImport(path, *message).Run();
        return true;
    } catch (const SFailure&) {
        return false;
    }
}
