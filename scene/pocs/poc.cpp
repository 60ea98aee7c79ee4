/*
 * Gives a scene object its place and its on/off state by way of a CHmsPoc. Both are stored in that
 * object, so GetSector and GetIsActive ask it each time. Removal from a scene saves the state in
 * m_WasActive, and the next OnAddedToScene applies it.
 */
#include "scene/pocs/poc.h"

#include "core/chunk_rows.h"
#include "core/commands/cmd_buffer_core.h"
#include "hms/zone.h"
#include "scene/sector.h"

// clang-format off
MW_CLASS_TABLE(CScenePoc) = {
    .ClassId = 0x0A009000,
    .Members = {
        VALUE(CHmsPoc*, HmsPoc, .Access = kRead, GET(GetHmsPocNod)),
        VALUE(bool, IsActive, GET(GetIsActive), SET(SetIsActive)),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& poc, CClassicArchive& archive) {
            // Reading an archive only fills this member; OnArchiveRead applies it after the base
            // class has finished.
            if (archive.IsWriting) poc.m_ArchivedIsActive = poc.GetIsActive();
            DoFields(archive, poc.m_ArchivedIsActive);
        }},
    },
};
// clang-format on

CScenePoc::~CScenePoc() { m_HmsPoc->Deactivate(); }

void CScenePoc::OnArchiveRead()
{
    CSceneObject::OnArchiveRead();
    m_ArchivedIsActive ? Activate() : Deactivate();
    m_WasActive = m_ArchivedIsActive;
}

bool CScenePoc::IsSimulationPaused()
{
    const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    // Without a command buffer core the simulation counts as running.
    return core && core->GetSimulationRelativeSpeed() <= 0.00001f;
}

void CScenePoc::SetIsActive(bool isActive)
{
    if (isActive != GetIsActive()) isActive ? Activate() : Deactivate();
}

CSceneSector* CScenePoc::GetSector() const { return m_HmsPoc->Zone ? CSceneSector::OfZone(*m_HmsPoc->Zone) : nullptr; }

void CScenePoc::SetLocation(const GmIso4& location, CSceneSector* sector)
{
    if (!sector) sector = GetSector();
    if (!sector) return;
    // Within one zone only the target location changes. PlaceInZone is for a change of zone.
    if (sector->GetZone() == m_HmsPoc->Zone)
        m_HmsPoc->SetTargetLocation(location);
    else
        m_HmsPoc->PlaceInZone(sector->GetZone(), location);
}

void CScenePoc::AddToSector(CSceneSector& sector, const GmIso4& location)
{
    m_HmsPoc->PlaceInZone(sector.GetZone(), location);
}

void CScenePoc::OnAddedToScene()
{
    CSceneObject::OnAddedToScene();
    if (m_WasActive) Activate();
}

void CScenePoc::OnRemovedFromScene()
{
    // The state must be saved before Deactivate, or no poc would come back on in its next scene.
    m_WasActive = GetIsActive();
    Deactivate();
    // a light may be in several zones, and leaves one after the other
    while (m_HmsPoc->Zone) m_HmsPoc->PlaceInZone(nullptr, {});
    CSceneObject::OnRemovedFromScene();
}
