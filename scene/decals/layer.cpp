#include "scene/decals/layer.h"

#include "core/archive_fields.h"
#include "core/text/text.h"
#include "plug/file/bitmap.h"
#include "scene/decals/decals_manager.h"
#include "system/archive_nod.h"
#include "system/engine.h"

#include <algorithm>

namespace {

constexpr u32 kNoModel = 0xFFFFFFFF;
constexpr std::u16string_view kNoFile = u"<?}";
const CFastStringInt kDataDrive = u":data:\\";

// Stands in for a model whose file is missing, and keeps the file's name for players who have the file.
struct CMissingDecalModel : CPlugDecalModel {
    explicit CMissingDecalModel(CFastStringInt path) : Path(std::move(path))
    {
        DiffuseA = new CPlugBitmap;
        // A picture in DiffuseA makes IsFlat true, so decals whose model is missing count as flat.
        DiffuseA->SetGeneratedImage({ 1, 0, 1, 1 }, 1, 1);
    }

    const CFastStringInt Path;
};

CFastStringInt GetModelPath(const CPlugDecalModel* model, const CSystemFids& folder)
{
    if (const auto* const missing = dynamic_cast<const CMissingDecalModel*>(model)) return missing->Path;
    if (!model || !model->Fid) return CFastStringInt(kNoFile);
    CFastStringInt path;
    if (model->Fid->GetRelativePath(folder, &path)) return path;
    // A file outside of `folder` is named by its path on the data drive.
    CSystemFids* drive = nullptr;
    const CSystemEngine* const system = CSystemEngine::s_Instance;
    const bool isThere = system && system->ResolveDrivePath(kDataDrive, &drive, &path) && drive &&
                         model->Fid->GetRelativePath(*drive, &path);
    return isThere ? kDataDrive + path : CFastStringInt(kNoFile);
}

CMwNodRef<CPlugDecalModel> LoadModel(CFastStringInt path, CSystemFids& folder)
{
    constexpr std::string_view kFormerFolder = ":data:\\Projects\\";
    // Letter case is ignored, so ":DATA:\projects\Grass.Kvz" becomes ":data:\GameData\Grass.Kvz".
    if (EqualsNoCase(ToAscii(path.substr(0, kFormerFolder.size())), kFormerFolder))
        path.replace(0, kFormerFolder.size(), u":data:\\GameData\\");
    const CSystemEngine* const system = CSystemEngine::s_Instance;
    CSystemFid* const file = !path.starts_with(u':') ? folder.GetFidByPath(path)
                             : system                ? system->GetFidByPath(path)
                                                     : nullptr;
    return file ? LoadNodRefFromFid<CPlugDecalModel>(*file) : nullptr;
}

} // namespace

bool IsSameDecalModelFile(const CPlugDecalModel* a, const CPlugDecalModel* b)
{
    if (a == b) return true;
    const auto* const first = dynamic_cast<const CMissingDecalModel*>(a);
    const auto* const second = dynamic_cast<const CMissingDecalModel*>(b);
    return first && second && first->Path == second->Path;
}

SDecalLayer::~SDecalLayer()
{
    if (m_Manager) m_Manager->RemoveLayer(*this);
}

void SDecalLayer::Invalidate()
{
    if (m_Manager) m_Manager->Invalidate(m_Group);
}

void SDecalLayer::SetGroup(EGroup group)
{
    if (group == m_Group) return;
    // The layer leaves while m_Group still names the old group, and joins under the new one. The
    // local pointer keeps the second step independent of what RemoveLayer does to m_Manager.
    CSceneDecalsManager* const manager = m_Manager;
    if (manager) manager->RemoveLayer(*this);
    m_Group = group;
    if (manager) manager->AddLayer(*this);
}

void SDecalLayer::SetDrawsPlaced(bool drawsPlaced)
{
    if (std::exchange(m_DrawsPlaced, drawsPlaced) != drawsPlaced) Invalidate();
}

SBitmapDecal* SDecalLayer::Find(s32 index)
{
    // On an empty list, size() - 1 wraps to the largest size_t and fails the check below, as do
    // negative indices other than -1. With 3 decals, -1 gives 2.
    const size_t place = index == -1 ? m_BitmapDecals.size() - 1 : size_t(index);
    return place < m_BitmapDecals.size() ? &m_BitmapDecals[place] : nullptr;
}

void SDecalLayer::AddBitmapDecal(SBitmapDecal decal)
{
    Invalidate();
    m_BitmapDecals.push_back(std::move(decal));
}

void SDecalLayer::SetBitmapDecal(s32 index, SBitmapDecal decal)
{
    if (SBitmapDecal* const found = Find(index)) {
        Invalidate();
        *found = std::move(decal);
    }
}

void SDecalLayer::RemoveBitmapDecal(s32 index)
{
    if (SBitmapDecal* const found = Find(index)) {
        Invalidate();
        // The place comes from the pointer, since the index may be -1.
        m_BitmapDecals.erase(m_BitmapDecals.begin() + (found - m_BitmapDecals.data()));
    }
}

void SDecalLayer::SetBitmapDecals(std::vector<SBitmapDecal> decals)
{
    Invalidate();
    m_BitmapDecals = std::move(decals);
}

void SDecalLayer::Archive(CClassicArchive& archive, CSystemFids& folder,
                          std::vector<CMwNodRef<CPlugDecalModel>>& models)
{
    u32 version = 2;
    if (!CheckChunkVersion(archive, &version)) return;
    std::vector<CFastStringInt> paths;
    for (const auto& model : models) paths.push_back(GetModelPath(model.Get(), folder));
    DoList(archive, paths);
    if (!archive.IsWriting) {
        models.clear();
        for (const CFastStringInt& path : paths) {
            const CMwNodRef<CPlugDecalModel> model = LoadModel(path, folder);
            // A missing model still takes its place in the list, or the indices of the decals
            // would point to the wrong models.
            models.push_back(model ? model : new CMissingDecalModel(path));
        }
    }

    CMwNodRef<CPlugDecalModel> unknown; // the model of all decals that name none
    // This is a decal of version 0: 4 bytes for the index, 4 for the id, 48 for the location and
    // 12 for the size.
    constexpr u32 kSmallestDecal = 68;
    archive.DoCount(&m_BitmapDecals, kSmallestDecal);
    for (SBitmapDecal& decal : m_BitmapDecals) {
        const auto place = std::ranges::find(models, decal.Model);
        u32 index = place == models.end() ? kNoModel : u32(place - models.begin());
        DoFields(archive, index, decal.Id);
        GmIso4& l = decal.Location;
        DoFields(archive, l.RotL1C1, l.RotL2C1, l.RotL3C1, l.RotL1C2, l.RotL2C2, l.RotL3C2, l.RotL1C3, l.RotL2C3,
                 l.RotL3C3, l.Transl, decal.Size);
        if (version >= 1) DoFields(archive, decal.Opacity);
        if (version >= 2) DoFields(archive, decal.FlipU);
        if (archive.IsWriting) continue;
        if (index >= models.size() && !unknown) unknown = new CMissingDecalModel(CFastStringInt(kNoFile));
        decal.Model = index < models.size() ? models[index] : unknown;
    }
    if (!archive.IsWriting) Invalidate();
}

void ConvertLegacyDecals(u32 version, CClassicArchive& archive, CClassicBuffer& layer)
{
    struct SDecal {
        u32 ModelIndex = 0;
        CMwId Id;
        std::array<float, 15> Placement = {}; // location and size
    };
    std::vector<CFastStringInt> names;
    std::vector<SDecal> decals;
    DoList(archive, names);
    u32 count = 0;
    archive.DoNat32(&count);
    // The number is not used, but it has to be read to reach the decals.
    if (version == 2) DoFields(archive, u32());
    // A decal without an id takes 4 + 15 * 4 = 64 bytes. The check comes before the resize, and in
    // 64 bits, since 2^26 decals times 64 would wrap to 0 in 32 bits.
    archive.CheckBytesLeft(u64(count) * 64);
    decals.resize(count);
    for (SDecal& decal : decals) {
        DoFields(archive, decal.ModelIndex);
        if (version != 0) DoFields(archive, decal.Id);
        DoFields(archive, decal.Placement);
    }

    CClassicArchive writer(layer, CClassicArchive::Writes);
    // Version 0 of a layer has neither opacity nor mirroring, so Archive does not look for them.
    DoFields(writer, u32(0));
    DoList(writer, names);
    writer.DoCount(&decals);
    for (SDecal& decal : decals) DoFields(writer, decal.ModelIndex, decal.Id, decal.Placement);
}
