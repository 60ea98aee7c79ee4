#include "game/replays/replay_map.h"

#include "core/class_registry.h"
#include "game/map/document/challenge.h"
#include "game/map/document/challenge_header.h"
#include "system/archive_nod.h"
#include "system/packs/author_files.h"
#include "system/packs/used_files.h"

CMwNodRef<CGameCtnChallenge> CReplayMap::Load() const
{
    CClassicBufferMemory image(m_Image);
    u32 classId = 0;
    SSystemHeaderChunks chunks;
    if (!CSystemArchiveNod::ReadHeaderOnly(image, &classId, &chunks)) return nullptr;
    if (!IsClassIdKindOf(classId, ClassIdOf<CGameCtnChallenge>)) return nullptr;
    image.SetPosition(0);
    const CAuthorFiles files(nullptr, false, m_MadeWith);
    return static_cast<CGameCtnChallenge*>(CSystemArchiveNod::LoadNodFromBuffer(image).Get());
}

CGameCtnChallenge* CReplayMap::Get() const
{
    if (!m_Map && !m_Image.empty() && !m_HasLoadFailed) {
        m_Map = Load();
        m_HasLoadFailed = !m_Map;
    }
    return m_Map.Get();
}

void CReplayMap::Set(CGameCtnChallenge* map)
{
    m_Map = map;
    m_Image = {};
    m_ImageSummary = {};
    m_HasLoadFailed = false;
}

void CReplayMap::Archive(CClassicArchive& archive, bool withoutClips)
{
    if (!archive.IsWriting) Set(nullptr);
    if (!archive.IsWriting || !m_Map || (m_Map->IsIncomplete() && !m_Image.empty())) {
        CUsedFilesRecorder::Archive(archive, m_MadeWith);
        return archive.DoArray(&m_Image);
    }
    std::optional<CWhileOmittingMapClips> leavesClipsOut;
    if (withoutClips) leavesClipsOut.emplace();
    CClassicBufferMemory image;
    if (!CSystemArchiveNod::SaveNodToBuffer(image, *m_Map)) archive.HasWriteFailed = true;
    archive.DoArray(&image.Bytes);
}

CReplayMap::SSummary CReplayMap::Summarize(const CGameCtnChallenge* map)
{
    return map ? SSummary{ map->Identifier, u32(map->CheckpointCoords.size()) + 1 } : SSummary();
}

CReplayMap::SSummary CReplayMap::GetSummary() const
{
    if (m_Map || m_Image.empty()) return Summarize(m_Map.Get());
    if (!m_ImageSummary) m_ImageSummary = Summarize(Load().Get());
    return *m_ImageSummary;
}
