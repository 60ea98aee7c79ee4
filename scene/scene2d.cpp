/*
 * Keeps one sector and one overlay zone for a flat scene, and reads and writes both.
 * SetOverlayRect carries a rectangle from the fields to the zone, and makes the zone, the sector
 * and the default managers when they are missing. Loading can instead take over a sector from the
 * file, after which the rectangle goes through SetOverlayRect as well.
 */
#include "scene/scene2d.h"

#include "core/chunk_rows.h"
#include "scene/object_list.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/light.h"
#include "scene/pocs/sound_source.h"

// clang-format off
MW_CLASS_TABLE(CScene2d) = {
    .ClassId = 0x0A002000,
    .Factory = MwNew<CScene2d>,
    .Members = {
        NODE(Sector, CSceneSector, .Access = kRead),
        FIELD(OverlayMin, SET(SetOverlayMin)),
        FIELD(OverlayMax, SET(SetOverlayMax)),
        NODE(Lights, CSceneLight, .Access = kRead),
        NODE(Sounds, CSceneSoundSource, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveContent(archive, 0))},
        {0x001, kReadOnly, RUNS(it.ArchiveContent(archive, 1))},
        {0x002, kReadOnly, RUNS(it.ArchiveContent(archive, 2))},
        {0x003, kSaved, RUNS(it.ArchiveContent(archive, 3))},
    },
};
// clang-format on

void CScene2d::Clear()
{
    CScene::Clear();
    // Another holder of a reference can keep the sector alive, so its pointer to this scene is
    // cleared before the reference is dropped.
    if (Sector) Sector->Scene = nullptr;
    Sector = nullptr;
    Zone = nullptr;
}

void CScene2d::SetOverlayRect(GmVec2 min, GmVec2 max)
{
    OverlayMin = min;
    OverlayMax = max;
    if (!Zone) Zone = new CHmsZoneOverlay;
    Zone->DrawRectMin = min;
    Zone->DrawRectMax = max;
    // Later calls end here and only move the rectangle. The first one goes on to make the sector,
    // which must be set before the managers are created, because GetDefaultSector returns it.
    if (Sector) return;
    Sector = new CSceneSector;
    Sector->Scene = this;
    Sector->SetZone(Zone.Get());
    CreateDefaultManagers();
}

CSceneMobil* CScene2d::GetInterfaceRoot() const
{
    // Removing the mobil does not reset the link, so its Scene is compared here. The cast holds
    // because AddObject links only objects of kind CSceneMobil.
    const bool isHere = m_InterfaceRoot && m_InterfaceRoot->Scene == this;
    return isHere ? static_cast<CSceneMobil*>(m_InterfaceRoot.Get()) : nullptr;
}

void CScene2d::SetVisible(bool isVisible)
{
    if (CSceneMobil* root = GetInterfaceRoot()) root->SetIsVisible(isVisible);
    if (Zone) Zone->IsVisible = isVisible;
}

void CScene2d::AddObject(CSceneObject& object, const SSceneLocation& location)
{
    static const CMwId s_InterfaceRoot("InterfaceRoot");
    CScene::AddObject(object, location);
    if (object.Id == s_InterfaceRoot && object.IsKindOf(ClassIdOf<CSceneMobil>)) m_InterfaceRoot = &object;
}

void CScene2d::ArchiveContent(CClassicArchive& archive, u32 version)
{
    CMwNodRef<CSceneSector> sector = Sector;
    DoFields(archive, OverlayMin, OverlayMax, sector);
    // A sector from the file is taken only if it belongs to no scene and this scene has none yet.
    if (!archive.IsWriting && sector && !sector->Scene && !Sector) {
        Sector = sector;
        sector->Scene = this;
        Zone = NodAs<CHmsZoneOverlay>(sector->GetZone());
        if (!Zone) sector->SetZone((Zone = new CHmsZoneOverlay).Get());
        if (version >= 2) CreateDefaultManagers();
    }
    // Reading fills OverlayMin and OverlayMax directly, so the zone gets them only through this
    // call.
    if (!archive.IsWriting && Zone) SetOverlayRect(OverlayMin, OverlayMax);
    if (version >= 3) DoFields(archive, u32(1));
    if (version >= 1) {
        ArchiveObjectList(archive, *this, Mobils, version >= 3);
        ArchiveObjectList(archive, *this, Cameras);
    }
    if (version >= 2) {
        ArchiveObjectList(archive, *this, Lights);
        ArchiveObjectList(archive, *this, Sounds);
    }
}
