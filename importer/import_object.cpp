#include "importer/import_object.h"

#include "core/text/foreign_text.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/asset_editors/animation/spots/edited_item.h"
#include "game/map/object_files.h"
#include "game/user_folders.h"
#include "importer/material_libraries.h"
#include "importer/model_lods.h"
#include "importer/model_to_solid2.h"
#include "importer/object_parameters.h"
#include "importer/part_names.h"
#include "importer/readers/read_model.h"
#include "importer/warnings.h"
#include "platform/crash_report.h"
#include "platform/files.h"
#include "plug/anim/anim_file.h"
#include "plug/file/file_img.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/model/conversion/flatten_model_tree.h"
#include "plug/model/conversion/model_tree_copy.h"
#include "plug/model/mesh/collision.h"
#include "plug/model/mesh/materials.h"
#include "plug/model/model_mesh.h"
#include "plug/physics/map_object_models.h"
#include "plug/physics/surface.h"
#include "plug/shading/material.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/paths.h"

#include <algorithm>
#include <array>
#include <set>

namespace {

CFastString ListNames(std::span<const char* const> all)
{
    CFastString names;
    std::set<std::string_view> known; // the names that `names` has already, because `all` may hold a name twice
    for (const char* name : all)
        if (*name != '_' && known.insert(name).second) names += (names.empty() ? "" : ", ") + CFastString(name);
    return names;
}

class CObjectImport {
public:
    CObjectImport(std::u16string_view path, CImportRun& run)
        : m_Path(path.substr(std::min(path.find_first_not_of(u'\\'), path.size()))),
          m_Stem(PathCanonical(PathStripAllExtensions(m_Path))), m_Run(run)
    {
    }
    CFastStringInt Run(); // returns the path of the item in the user's folder

private:
    // Ends the import.
    [[noreturn]] void Fail(const CFastStringInt& why) const { throw SResult{ m_MissingCollection + why }; }
    void Check(const SResult& step) const
    {
        if (!step) Fail(step.Why);
    }
    void FindFolders();
    void CollectMaterials(const CFastStringInt& collection);
    CMwNodRef<CPlugAnimFile> LoadAnimation();
    CMwNodRef<CPlugMapObjectPhyModel> FindAnimationsOfTheGame();
    CMwNodRef<CPlugSolid2Model> MakeSolid(const CPlugModel& model);
    void ConvertTextures(const CPlugSolid2Model& solid);
    CFastString FindOtherPicture(const CFastStringInt& folder, const CFastString& name) const;
    void ConvertTexture(const CFastStringInt& folder, const CFastStringInt& base, ETextureKind kind);
    CMwNodRef<CPlugSurface> MakeSurface(CPlugModelTree& tree);
    void SetModels(CGameCtnObjectInfo& item, const CMwNodRef<CPlugSolid2Model>& solid,
                   const CMwNodRef<CPlugSurface>& surface, const CMwNodRef<CPlugAnimFile>& animation);
    CMwNodRef<CSystemFid> FindIcon();
    void Save(CMwNod& nod, std::u16string_view name, CPlugSolid2Model& mesh);

    const CFastStringInt m_Path; // "Kyrel\Sub\Rock.fbx"
    const CFastStringInt m_Stem; // "Kyrel\Sub\Rock"
    CImportRun& m_Run;
    // Names the collection that has no materials of its own, if there is one. Reasons of failures begin with it.
    CFastStringInt m_MissingCollection;
    CSystemFids* m_Sources = nullptr;
    CSystemFids* m_Blocks = nullptr;
    std::vector<SLibraryMaterial> m_Materials;
    // What is known of the item that is replaced.
    std::optional<bool> m_HadPivots; // empty if the item was not loaded
    u64 m_FormerImportTime = 0;
};

void CObjectImport::FindFolders()
{
    m_Sources = CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(kItemSourcesFolder);
    m_Blocks = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kBlocksFolder);
    if (!m_Sources) Fail(FormatArgs("%1 folder not found in user dir", { kItemSourcesFolder }));
    if (!m_Blocks) Fail(u"Blocks\\ folder not found in user dir");
}

// Collects the materials that all collections share, and those of the source's own collection.
void CObjectImport::CollectMaterials(const CFastStringInt& collection)
{
    for (const CFastStringInt& name : { CFastStringInt(u"Common"), collection }) {
        const SMaterialLibrary* const library = FindMaterialLibrary(ToUtf8(name));
        if (!library)
            m_MissingCollection = FormatArgs("collection %1 not found ", { name });
        else if (m_Materials.empty() || name != u"Common")
            m_Materials.insert(m_Materials.end(), library->Materials.begin(), library->Materials.end());
    }
}

CMwNodRef<CPlugAnimFile> CObjectImport::LoadAnimation()
{
    const CFastStringInt name = m_Stem + u".Anim.kvz";
    CSystemFid* const file = m_Sources->GetFidByPath(name);
    if (!file) return {};
    const CMwNodRef<CPlugAnimFile> animation = LoadNodRefFromFid<CPlugAnimFile>(*file);
    if (!animation || file->HoldsMoreThan(*animation)) Fail(FormatArgs("Failed to load animation %1", { name }));
    return animation;
}

// Finds the animations that the game's editor has saved in the item itself. They stay when the item is made anew,
// unless a newer file has others. Also notes what else the import has to know of the former item.
CMwNodRef<CPlugMapObjectPhyModel> CObjectImport::FindAnimationsOfTheGame()
{
    CSystemFid* const file = m_Blocks->GetFidByPath(m_Stem + u".ObjectInfo.kvz");
    if (!file) return {};
    std::vector<CFastStringInt> missing;
    CSystemArchiveNod::CollectFileDependencies(*file, &missing);
    const CMwNodRef<CPlugSolid2Model> mesh(new CPlugSolid2Model); // stands in for mesh files that are gone
    for (const CFastStringInt& path : missing) {
        // the item's animations were in a file that is gone, so the item itself holds none
        if (StringIntEndsWithNoCase(path, ".Anim.kvz")) return {};
        if (StringIntEndsWithNoCase(path, ".Solid2Model.kvz"))
            if (CSystemFid* const gone = CSystemEngine::s_Instance->CreateFidByPath(path)) gone->AttachNod(*mesh);
    }
    const auto item = LoadNodRefFromFid<CGameCtnObjectInfo>(*file);
    if (!item) return {};
    m_HadPivots = !item->PivotPositions.empty();
    if (const auto* const former = NodAs<CPlugSolid2Model>(GetItemMesh(*item))) m_FormerImportTime = former->ImportTime;
    CPlugMapObjectPhyModel* const model = GetAnimatableModel(item.Get());
    if (!model || !model->AnimFile || model->AnimFile->Fid) return {};
    if (const CSystemFid* const others = m_Sources->GetFidByPath(m_Stem + u".Anim.kvz")) {
        const CFastStringInt path = others->GetFullFileName();
        if (GetFileStatus(path).LastWriteTime > GetFileStatus(file->GetFullFileName()).LastWriteTime) return {};
        Warn(HostPath(path) + " is not used, because the game's editor has saved newer animations in the item.");
    }
    return model;
}

CMwNodRef<CPlugSolid2Model> CObjectImport::MakeSolid(const CPlugModel& model)
{
    CFastStringInt error;
    const CMwNodRef<CPlugSolid2Model> solid =
        ConvertModelTreeToSolid2Model(model, { .IsPrepareTree = true, .IsModelUsedUp = true }, m_Materials, &error);
    const bool isEmpty = solid && solid->ShadedGeoms.empty();
    if (isEmpty) error = kNothingToShow;
    if (!solid || isEmpty) {
        NoteFault(ToUtf8(error));
        throw SResult{ FormatArgs(CClassicI18n::s_Instance.Translate(u"Failed to export file \"%1\":\n%2"),
                                  { m_Path, error }) };
    }
    for (const CPlugSolid2Model::SShadedGeom& geom : solid->ShadedGeoms) {
        const SPlugVisualFrame intact = geom.Visual->GetFrames()[0];
        solid->CustomBox.AddBox(geom.Visual->GetVertexRangeBBox(intact.FirstVertex, intact.VertexCount));
    }
    solid->Flags.HasCustomBox = true;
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

// Returns the name of a file that the artist may have made for a texture, but that is neither .dds nor .tga, or lies
// beside the mesh. Returns an empty text if there is none.
CFastString CObjectImport::FindOtherPicture(const CFastStringInt& folder, const CFastString& name) const
{
    for (const CFastStringInt& place : { folder, PathGetFolder(m_Path) }) {
        const auto files = ListFiles(m_Sources->GetFullDirName() + place, FromUtf8(name) + u".*");
        if (files && !files->empty()) return ToUtf8(files->front());
    }
    return {};
}

// Converts a texture if the artist provides it. If not, the item keeps the texture of an earlier import, if there is
// any.
void CObjectImport::ConvertTexture(const CFastStringInt& folder, const CFastStringInt& base, ETextureKind kind)
{
    CSystemFids* const sources = m_Sources->GetFolderByPath(folder);
    const char* const suffix = kTextureSuffixes[u32(kind)];
    CSystemFid* source = nullptr;
    for (const char* const ending : kPictureEndings) {
        CSystemFid* const found = FindTextureInFolders({ &sources, 1 }, base, suffix, ending);
        if (source && found)
            Warn(HostPath(source->GetFullFileName()) + " is used, not the " + ending + " file beside it.");
        if (!source) source = found;
    }
    if (!source) {
        CSystemFids* const imported = m_Blocks->GetFolderByPath(folder);
        const CSystemFid* const former = FindTextureInFolders({ &imported, 1 }, base, suffix, ".dds");
        const CFastString name = ToUtf8(base) + suffix;
        const CFastString other = FindOtherPicture(folder, name);
        Warn((other.empty() ? "no texture " + name + ".dds or .tga in " : other + " is not read: save it as .tga in ") +
             HostPath(m_Sources->GetFullDirName() + folder) +
             (former ? ", so the game still shows " + HostPath(former->GetFullFileName()) : ""));
        const size_t dot = base.find(u'.'); // as in "Rock.001", the copy of a material
        const bool hasNumber = dot != base.npos && base.find_first_not_of(u"0123456789", dot + 1) == base.npos;
        if (!former && kind == ETextureKind::Diffuse)
            NoteFlaw("Its colours are missing: save them as Texture/" + name + ".tga" +
                     (hasNumber ? ", or use the material without the number instead." : "."));
        return;
    }
    CSystemFids& targets = m_Blocks->GetOrCreateFolderByPath(folder);
    if (const SResult created = targets.CreateOnDisk(); !created) {
        WarnOfFailedWrite(targets.GetFullDirName(), created);
        Fail(FormatArgs("Cannot create %1", { folder }));
    }
    CFastStringInt name = source->FileName;
    // Only the last extension is removed, because "Rock.001_D" and "Rock.001_N" are two textures.
    PathRemoveLastExtension(name);
    const CMwNodRef<CSystemFid> target = targets.GetOrCreateFidByPath(name + u".dds");
    Check(m_Run.ConvertTexture(*source, *target, GetConversion(kind)));
}

void CObjectImport::ConvertTextures(const CPlugSolid2Model& solid)
{
    for (const CMwId& material : solid.MaterialIds) {
        const auto name = ParseLibraryMaterialName(material.GetText());
        const CMwId libraryMaterialName = name ? CMwId(name->LibraryMaterial) : material;
        const auto libraryMaterial = std::ranges::find(m_Materials, libraryMaterialName, &SLibraryMaterial::Name);
        if (libraryMaterial == m_Materials.end()) continue;
        const bool takesTextures = !libraryMaterial->TexturesToProvide.empty(),
                   hasNamedSome = name && !name->TextureBase.empty();
        const CFastString text = "material \"" + material.GetText() + "\" ";
        if (name && !takesTextures)
            Warn(text + "shows nothing in the game: name it \"" + name->LibraryMaterial +
                 "\", because the game has its own textures for that");
        if (!hasNamedSome && takesTextures)
            WarnOfFlaw(text + "does not name its textures. For example, \"_" + libraryMaterialName.GetText() +
                       "_Rock\" shows Texture/Rock_D.tga");
        if (!hasNamedSome) continue;
        for (const ETextureKind kind : libraryMaterial->TexturesToProvide)
            ConvertTexture(PathGetFolder(m_Path) + u"Texture\\", FromUtf8OrLatin1(name->TextureBase), kind);
    }
}

// Returns whether a mesh is named as if it were made only for collisions. "Duck_col" is, if `names` has a "Duck" or
// "Duck_LOD0". It can still be a column.
bool IsNamedForCollisions(const CFastString& name, const std::set<CFastString>& names)
{
    constexpr std::array kWords{ "ucx_", "ubx_", "collision", "collider" };
    if (std::ranges::any_of(kWords, [&](const char* word) { return FindTextInName(name, word) != name.npos; }))
        return true;
    const CFastString stem = name.substr(0, name.find_last_not_of("._0123456789") + 1); // without the number of a copy
    if (!MatchWildcard(stem, "*_col", false)) return false;
    const CFastString part = stem.substr(0, stem.size() - 4);
    return names.contains(part) || names.contains(part + "_LOD0");
}

// Warns of meshes that may be made only for collisions, because players see all meshes of an item. Returns the warning,
// or an empty text if there is none.
std::string_view WarnOfCollisionMeshes(CPlugModelTree& model)
{
    std::set<CFastString> names; // of all meshes
    SPlugModelTreeIterator walk(model);
    while (const CPlugModelTree* const node = walk.Next())
        if (!node->LodMeshes.empty()) names.insert(node->Id.GetText());
    CFastString found;
    size_t count = 0;
    for (const CFastString& name : names) {
        if (!IsNamedForCollisions(name, names)) continue;
        found += (count++ ? ", \"" : "\"") + name + "\"";
    }
    if (!count || count == names.size()) return {}; // if no mesh would be left, the names mean something else
    const CWarningPlace place("node " + found);
    constexpr std::string_view kWarning = "A mesh that is named like one for collisions is shown. Leave it out, unless "
                                          "players shall see it: they collide with what they see.";
    Warn(kWarning);
    return kWarning;
}

// Makes the surface that players collide with. A material whose name does not tell its surface gets the surface of the
// material before it.
CMwNodRef<CPlugSurface> CObjectImport::MakeSurface(CPlugModelTree& tree)
{
    const CMwNodRef<CPlugModelMesh> mesh = MergeSurfaceMeshes(CollectModelTreeMeshes(tree), {});
    if (!mesh) return {};
    ESurfaceId surface = {};
    for (SPlugModelMeshMaterial& material : mesh->Materials) {
        if (const auto name = ParseLibraryMaterialName(material.Name.GetText())) {
            const std::vector<CFastString> parts = Split(material.Name.GetText(), "_", true);
            if (!name->SurfaceId && parts.size() > 2)
                Warn("\"" + parts[2] + "\" is not a surface. The surfaces are: " + ListNames(kSurfaceNames));
            else if (!name->SurfaceId && surface != ESurfaceId::Concrete)
                Warn("material \"" + material.Name.GetText() + "\" has the surface " +
                     kSurfaceNames.begin()[u32(surface)] +
                     " of the material before it: add its own surface to its name, as in _TDSN_Rock_Stone.");
            else if (parts.size() > 3 && ParseLibraryMaterialName("_TDSN_Rock_" + parts[3])->SurfaceId)
                Warn("material \"" + material.Name.GetText() + "\" only has the surface " + parts[2] +
                     ", because a name can tell only one.");
            surface = name->SurfaceId.value_or(surface);
        } else if (const auto libraryMaterial = std::ranges::find(m_Materials, material.Name, &SLibraryMaterial::Name);
                   libraryMaterial != m_Materials.end())
            surface = libraryMaterial->SurfaceId;
        material.Material = GetBareSurfaceMaterial(surface);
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

CMwNodRef<CSystemFid> CObjectImport::FindIcon()
{
    const CFastStringInt path = PathGetFolder(m_Stem) + u"Icon\\" + PathGetFileName(m_Stem) + u".tga";
    const CMwNodRef<CSystemFid> icon = m_Sources->GetFidByPath(path);
    const CMwNodRef<CPlugFileImg> image = icon ? LoadNodRefFromFid<CPlugFileImg>(*icon) : nullptr;
    if (!image || image->Layout().NbComp < 3)
        Warn((icon ? "the picture for the catalogue has to be a .tga file in colours: "
                   : "there is no picture for the catalogue: ") +
             HostPath(m_Sources->GetFullDirName() + path));
    else if (image->Layout().Width != image->Layout().Height)
        Warn("the catalogue shows this picture as a square: " + HostPath(icon->GetFullFileName()));
    return icon;
}

// Saves the mesh, or an item with the mesh. If only the time of the import would change, the former time stays: all
// players would have to download a changed file again, and the stored light of maps with the item would be outdated.
void CObjectImport::Save(CMwNod& nod, std::u16string_view name, CPlugSolid2Model& mesh)
{
    const CMwNodRef<CSystemFid> file = m_Blocks->GetOrCreateFidByPath(name);
    const std::unique_ptr<CClassicBuffer> former = file->OpenForReading();
    CClassicBufferMemory bytes;
    mesh.ImportTime = m_FormerImportTime;
    if (!former ||
        !CSystemArchiveNod::SaveNodToBuffer(bytes, nod, kSaveCompressed | kSaveWithoutEditorData, file->Folder) ||
        former->ReadRest() != bytes.Bytes)
        mesh.ImportTime = CurrentFileTime();
    Check(m_Run.Save(nod, *file));
}

CFastStringInt CObjectImport::Run()
{
    const size_t end = m_Stem.find(u'\\');
    const CFastStringInt collection = m_Stem.substr(0, end == m_Stem.npos ? 0 : end);
    if (!FindCollectionIdByName(ToUtf8(collection)).IsAssigned()) {
        const CMwId meant = FindCollectionIdOfFolder(collection);
        Warn(meant.IsAssigned()
                 ? "Rename the folder " + ToUtf8(collection) + " to " + GetCollectionName(meant)
                 : "The first folder has to be a collection: " + ListNames(EnumOf<EGameCollection>.Values));
        Fail(u"Object source asset must be located in a SubFolder of a Collection.");
    }
    FindFolders();
    const CMwNodRef<CSystemFid> source = m_Sources->GetFidByPath(m_Path);
    if (!source) Fail(FormatArgs("%1 not found in work objects folder", { m_Path }));
    const CFastString path = HostPath(source->GetFullFileName());
    const CCrashNote importing("importing \"" + path + "\"");
    const CWarningPlace place(path);
    if (StringIntEndsWithNoCase(source->FileName, ".DAE"))
        WarnOfFault("Collada files do not name their materials in the way that items need: export as FBX.");
    CollectMaterials(collection);
    // The animations are taken before the new mesh is loaded, so that the old item and the new mesh do not need memory
    // at the same time.
    const CMwNodRef<CPlugMapObjectPhyModel> former = FindAnimationsOfTheGame();

    const SMwNodResult<CPlugModel> model = LoadModelByExtension(*source, true);
    if (!model) throw SResult{ model.Why };
    const std::string_view guess = WarnOfCollisionMeshes(*model->ModelTree);
    constexpr float kSwitchDistances[] = { 1 };
    Check(ProcessModelLods(*model->ModelTree, kSwitchDistances));
    CFastStringInt ofDamageParts; // tells of damaged parts that do not fit the intact ones: both kinds are shown then
    model->ModelTree = FlattenModelTree(*model->ModelTree, '_', &ofDamageParts);
    Warn(ofDamageParts);
    if (!ofDamageParts.empty())
        WarnOfFlaw("Damaged parts are shown beside the intact ones: \"_Door\" has to be a copy of \"Door\" with some "
                   "vertices moved, and neither can have levels of detail.");
    const CMwNodRef<CPlugAnimFile> animation = former ? nullptr : LoadAnimation();
    const CMwNodRef<CPlugSurface> surface = MakeSurface(*model->ModelTree);
    const CMwNodRef<CPlugSolid2Model> solid = MakeSolid(*model);
    ConvertTextures(*solid);
    NoteFlaw(guess); // after all other flaws, because the end of the run tells only the first
    if (animation) Save(*solid, m_Stem + u".Solid2Model.kvz", *solid);

    const CMwNodRef<CGameCtnObjectInfo> item(new CGameCtnObjectInfo);
    item->ObjectInfoType = EObjectInfoType::Ornament;
    item->Name = PathGetFileName(m_Stem);
    item->PageName = "Objects";
    item->Flags.IsFreelyAnchorable = true;
    item->KeepIconFid = false;
    SetModels(*item, solid, surface, former ? former->AnimFile : animation);
    if (former) GetAnimatableModel(item.Get())->AnimPlacements = former->AnimPlacements;
    CFastStringInt parameters = m_Path;
    PathRemoveLastExtension(parameters);
    CFastStringInt error = m_MissingCollection;
    if (const CSystemFid* file = m_Sources->GetFidByPath(parameters + u".xml")) {
        if (!LoadObjectXml(*file, *item, &error)) throw SResult{ error };
    } else if (m_Sources->GetFidByPath(m_Stem + u".xml"))
        Warn(PathGetFileName(m_Stem) + u".xml is not used: rename it to " + PathGetFileName(parameters) + u".xml");
    const bool hasPivots = !item->PivotPositions.empty();
    if (m_HadPivots.value_or(hasPivots) != hasPivots)
        Warn(CFastString("the item has ") + (hasPivots ? "pivots now, and had none" : "no pivots now, and had some") +
             " before: on maps that use it already, it may stand in another place.");
    item->IconFid = FindIcon().Get();
    Save(*item, m_Stem + u".ObjectInfo.kvz", *solid);
    return u"Blocks\\" + m_Stem + u".ObjectInfo.kvz";
}

} // namespace

SResult ImportObject(std::u16string_view pathInItemSources, CImportRun& run, CFastStringInt* item)
{
    try {
        *item = CObjectImport(pathInItemSources, run).Run();
        return {};
    } catch (const SResult& failure) {
        return failure;
    } catch (...) {
        return { DescribeException() };
    }
}
