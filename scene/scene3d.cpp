/*
 * Manages the sectors, locations and picture effects of a 3D scene, and loads them from both
 * current and old chunks. New, adopted and loaded sectors all pass through AddSector, which links
 * them to the scene and completes them with a zone and a name. Effects pass through SetFxRoot,
 * which owns the life of the effects manager. Old chunks are read into local variables first and
 * then applied with the same functions that a running scene uses.
 */
#include "scene/scene3d.h"

#include "core/chunk_rows.h"
#include "core/text/format.h"
#include "scene/effects/fx_mgr.h"
#include "scene/environment/sky.h"
#include "scene/mood.h"
#include "scene/object_list.h"
#include "scene/objects/location.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/light.h"
#include "scene/pocs/sound_source.h"
#include "scene/scene_phy.h"

#include <algorithm>

// Skips settings of old files: seven numbers, or 0xFFFFFFFF in their place, and two more numbers.
static void ReadOldSettings(CClassicArchive& archive)
{
    // The test has already read the first of the seven numbers, so six remain. With the two below,
    // that makes nine numbers in all, or three if the first is 0xFFFFFFFF.
    if (ReadField<u32>(archive) != 0xFFFFFFFF) DoFields(archive, std::array<u32, 6>());
    DoFields(archive, u32(), u32());
}
static void ReadOldSwitch(CClassicArchive& archive)
{
    // The number is skipped only where the file has it. Reading it for audience R would shift
    // everything that follows.
    if (archive.ChunkAudience != CClassicArchive::R) DoFields(archive, u32());
}

// clang-format off
MW_CLASS_TABLE(CScene3d) = {
    .ClassId = 0x0A003000,
    .Factory = MwNew<CScene3d>,
    .Members = {
        NODE(Sectors, CSceneSector, .Access = kRead | kAdd, ADD(AppendSector)),
        NODE(Lights, CSceneLight, .Access = kRead),
        NODE(Locations, CSceneLocation, .Access = kRead),
        NODE(Sounds, CSceneSoundSource, .Access = kRead),
        FIELD(CameraFarZ, SET(SetCameraFarZ)),
        VALUE(float, EdCamFocusZ, GET(GetEdCamFocusZ), SET(SetEdCamFocusZ)),
        VALUE(float, EdCamLensSize, GET(GetEdCamLensSize), SET(SetEdCamLensSize)),
        FIELD(CameraClearColor, SET(SetCameraClearColor)),
        NODE(SceneFxMgr, CSceneFxMgr, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldSectors(archive))},
        {0x001, kReadOnly},
        {0x002, kReadOnly},
        {0x003, kReadOnly},
        {0x004, kReadOnly, RUNS(it.ReadOldPlacedObjects(archive))},
        {0x005, kReadOnly},
        {0x006, kReadOnly},
        {0x007, kReadOnly, RUNS(DoFields(archive, u32()); it.m_EdCamPosition = ReadField<GmIso4>(archive).Transl)},
        {0x008, kReadOnly, STORES(u32())},
        {0x009, kReadOnly, RUNS(it.ReadOldPlacedObjects(archive))},
        {0x00A, kReadOnly},
        {0x00B, kReadOnly, RUNS(it.ReadAndApplyOldMood(archive))},
        {0x00C, kSaved, STORES(it.m_SectorNameCounter)},
        {0x00D, kReadOnly},
        {0x00E, kReadOnly, RUNS(ReadOldSwitch(archive))},
        {0x00F, kReadOnly, RUNS(ReadOldSettings(archive))},
        {0x010, kSaved, STORES(it.CameraFarZ, it.CameraClearColor)},
        {0x011, kReadOnly, STORES(OldNod())},
        {0x012, kReadOnly, RUNS(it.ReadAndApplyChosenOldMood(archive))},
        {0x013, kReadOnly, RUNS(CFastBuffer<OldNod> nods; DoFields(archive, OldNod()); archive.DoUnversionedNodList(&nods))},
        {0x014, kReadOnly, RUNS(DoFields(archive, u32()); it.m_EdCamPosition = ReadField<GmIso4>(archive).Transl)},
        {0x015, kReadOnly, RUNS(it.ArchiveFxRoot(archive))},
        {0x016, kReadOnly, RUNS(it.ArchiveContent(archive, 1))},
        {0x017, kReadOnly, RUNS(it.ArchiveContent(archive, 2))},
        {0x018, kReadOnly, RUNS(it.ArchiveContent(archive, 3))},
        {0x019, kSaved, RUNS(it.ArchiveEdCam(archive))},
        {0x01A, kReadOnly, RUNS(it.ArchiveContent(archive, 4))},
        {0x01B, kSaved, RUNS(it.ArchiveContent(archive, 5))},
    },
};
// clang-format on

CScene3d::CScene3d() : m_Sky(std::make_unique<CSceneSky>(*this)) { ScenePhy = new CScenePhy; }
// Clear has to run here, while Locations, Sectors and the sky still exist. Once this destructor
// has ended, a virtual call from the base class no longer reaches this override.
CScene3d::~CScene3d() { CScene3d::Clear(); }

void CScene3d::Clear()
{
    // Locations is a list of this class and not of CScene, so it is emptied here, while the
    // sectors are still linked to the scene.
    RemoveAllObjects(*this, Locations);
    CScene::Clear();
    SetFxRoot(nullptr);
    ScenePhy = nullptr;
    // A sector may live on through other references, so it must not keep a pointer to this scene.
    for (const CMwNodRef<CSceneSector>& sector : Sectors) sector->Scene = nullptr;
    Sectors.clear();
}

CSceneSector& CScene3d::NewSector(bool withAmbientLight)
{
    const CMwNodRef<CSceneSector> sector = new CSceneSector;
    sector->SetZone(new CHmsZone);
    // The sector is listed before the managers are created, so GetDefaultSector is no longer null
    // by then. The list also holds the reference that keeps the returned sector alive.
    AddSector(*sector, withAmbientLight);
    CreateDefaultManagers();
    return *sector;
}

void CScene3d::AddSector(CSceneSector& sector, bool withAmbientLight)
{
    // A sector that already belongs to a scene, this one or another, is left as it is. This also
    // prevents duplicates in Sectors.
    if (sector.Scene) return;
    Sectors.emplace_back(&sector);
    sector.Scene = this;
    if (!sector.GetZone()) sector.SetZone(new CHmsZone);
    // Only a sector without a name uses up a number: the first gets "Sector0", the next "Sector1".
    // The counter is saved in chunk 0x00C, so numbering continues after loading.
    if (!sector.Id.IsAssigned()) sector.Id.SetName(Format("Sector%u", m_SectorNameCounter++));
    if (!withAmbientLight) return;
    const CMwNodRef<CSceneLight> light = new CSceneLight;
    light->CreateAmbient({ 0.35f, 0.35f, 0.35f });
    // This must come after the sector is linked to the scene, because AddObject uses the default
    // sector if the location names a sector that is not in this scene.
    AddObject(*light, { {}, &sector });
}

void CScene3d::AdoptSector(CSceneSector& sector) { AddSector(sector, false); }

void CScene3d::AppendSector(CSceneSector* sector)
{
    // Lists read from files can hold null entries, which are skipped.
    if (sector) AddSector(*sector, false);
}

bool CScene3d::SetObjectListed(CSceneObject& object, bool isListed)
{
    // An object that Locations takes is not offered to the lists of the base class. The result is
    // false only if neither has a list for it.
    return ListAs(Locations, object, isListed) || CScene::SetObjectListed(object, isListed);
}

SMotionSky* CScene3d::GetMotionSky() { return m_Sky.get(); }

void CScene3d::SetCameraFarZ(float farZ)
{
    CameraFarZ = farZ;
    for (const CMwNodRef<CSceneCamera>& camera : Cameras) camera->ApplySceneSettings();
}

void CScene3d::SetCameraClearColor(const GmColor& color)
{
    CameraClearColor = color;
    for (const CMwNodRef<CSceneCamera>& camera : Cameras) camera->ApplySceneSettings();
}

void CScene3d::SetFxRoot(CSceneFxNod* root)
{
    if (!root) {
        SceneFxMgr = nullptr;
        return;
    }
    // The manager is made for the first root and kept when the root is replaced. Only a null root
    // drops it.
    if (!SceneFxMgr) SceneFxMgr = new CSceneFxMgr(*this);
    SceneFxMgr->SetRootNod(root);
    // The manager has its root before it is given the cameras, and inactive cameras are left out.
    for (const CMwNodRef<CSceneCamera>& camera : Cameras)
        if (camera->GetIsActive()) SceneFxMgr->AddCamera(camera->GetHmsCamera());
}

CSceneFxMgr* CScene3d::GetSceneFxMgr() const { return SceneFxMgr.Get(); }
CSceneFxNod* CScene3d::GetFxRoot() const { return SceneFxMgr ? SceneFxMgr->GetRootNod() : nullptr; }

CSceneFx* CScene3d::GetSceneFx(u32 classId, CSceneFxNod** nod) const
{
    // The output is cleared first, so the caller gets null here even if the scene has no effects
    // manager.
    if (nod) *nod = nullptr;
    return SceneFxMgr ? SceneFxMgr->FindFx(classId, nod) : nullptr;
}

void CScene3d::RefreshFx()
{
    if (SceneFxMgr) SceneFxMgr->Refresh();
}

void CScene3d::SetFxEnabled(bool isEnabled)
{
    // The new value is stored before the refresh, so code that RefreshFx reaches sees it through
    // GetFxEnabled. Setting the same value again does nothing.
    if (std::exchange(m_IsFxEnabled, isEnabled) != isEnabled) RefreshFx();
}

void CScene3d::ReadOldSectors(CClassicArchive& archive)
{
    CFastBuffer<CMwNodRef<CSceneSector>> sectors;
    archive.DoUnversionedNodList(&sectors);
    for (const CMwNodRef<CSceneSector>& sector : sectors) AppendSector(sector.Get());
}

void CScene3d::ReadOldPlacedObjects(CClassicArchive& archive)
{
    std::vector<CMwNodRef<CSceneObject>> objects;
    archive.DoCount(&objects, 56);
    for (CMwNodRef<CSceneObject>& object : objects) {
        CMwNodRef<CSceneSector> sector;
        GmIso4 location;
        DoFields(archive, object, sector, location);
        // An entry without an object is skipped. One without a sector puts its object into the
        // default sector.
        if (object) AddObject(*object, { location, sector.Get() });
    }
}

void CScene3d::ReadAndApplyOldMood(CClassicArchive& archive)
{
    CMwNodRef<CSceneMoods> moods;
    CFastString name;
    // The name is not used, but it has to be read to reach the data behind it.
    DoFields(archive, moods, name);
    if (!moods) return;
    const CMwNodRef<CSceneMood> mood = new CSceneMood;
    mood->SetFromMoods(*moods);
    mood->ApplyToScene(*this);
}

void CScene3d::ReadAndApplyChosenOldMood(CClassicArchive& archive)
{
    CFastBuffer<CMwNodRef<CSceneMood>> moods;
    archive.DoNodList(&moods);
    const u32 chosen = ReadField<u32>(archive);
    // An index past the end applies no mood, and neither does a null entry. With three moods, 0 to
    // 2 can be chosen, and 3 or 0xFFFFFFFF leaves the scene as it is.
    if (chosen < moods.size() && moods[chosen]) moods[chosen]->ApplyToScene(*this);
}

void CScene3d::ArchiveEdCam(CClassicArchive& archive)
{
    // The mark is written as this value. When reading, it only takes up the number from the file
    // and is then dropped.
    u32 mark = 0xFFFFFFFF;
    SHmsCameraDesc& lens = m_EdCamLens;
    DoFields(archive, mark, m_EdCamPosition, m_EdCamUnknownVector, lens.Fov, lens.DofFocusZ, lens.DofLensSize,
             lens.NearZ, lens.FarZ);
}

void CScene3d::ArchiveContent(CClassicArchive& archive, u32 version)
{
    // Reading goes into a copy, because a sector must pass through AddSector to get its Scene,
    // zone and name. It would be refused there if it had a scene already.
    CFastBuffer<CMwNodRef<CSceneSector>> sectors = Sectors;
    archive.DoNodList(&sectors);
    if (!archive.IsWriting) {
        for (const CMwNodRef<CSceneSector>& sector : sectors) AppendSector(sector.Get());
        // The sectors and managers are in place before the objects below are read and added.
        CreateDefaultManagers();
    }
    if (version >= 3) DoFields(archive, u32(1));
    ArchiveObjectList(archive, *this, Mobils, version >= 3);
    ArchiveObjectList(archive, *this, Cameras);
    ArchiveObjectList(archive, *this, Lights);
    ArchiveObjectList(archive, *this, Sounds);
    ArchiveObjectList(archive, *this, Locations);
    // The numbers between the lists and the effects depend on the version. Version 3 has these
    // three, the pair, two more, the switch and the settings; version 4 lacks these three; version
    // 5 has only the pair. Only version 5 is saved, so the branch for older versions just reads.
    if (version <= 3) DoFields(archive, std::array<u32, 3>());
    if (version >= 2) DoFields(archive, u32(10), u32(0));
    if (version < 5) {
        DoFields(archive, std::array<u32, 2>());
        ReadOldSwitch(archive);
        ReadOldSettings(archive);
    }
    ArchiveFxRoot(archive);
}

void CScene3d::ArchiveFxRoot(CClassicArchive& archive)
{
    CMwNodRef<CSceneFxNod> root = GetFxRoot();
    archive.DoNodRef(&root);
    // A null root in the file removes effects that the scene had before.
    if (!archive.IsWriting) SetFxRoot(root.Get());
}
