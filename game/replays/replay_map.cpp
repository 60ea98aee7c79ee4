/*
 * Holds a replay's map either as a loaded object or as the bytes of its file. Archive reads and
 * writes the bytes, Get turns them into a map on the first request, and GetSummary loads a passing
 * copy and remembers just the summary. Set replaces the map and drops what was known about the old
 * bytes.
 */
#include "game/replays/replay_map.h"

#include "core/class_registry.h"
#include "game/map/document/challenge.h"
#include "game/map/document/challenge_header.h"
#include "system/archive_nod.h"
#include "system/packs/author_files.h"
#include "system/packs/used_files.h"

CMwNodRef<CGameCtnChallenge> CReplayMap::Load() const
{
    CClassicBufferMemory file(m_FileBytesAsRead);
    u32 classId = 0;
    SSystemHeaderChunks chunks;
    // The header is enough to turn away a file of another class before its body is loaded.
    if (!CSystemArchiveNod::ReadHeaderOnly(file, &classId, &chunks)) return nullptr;
    if (!IsClassIdKindOf(classId, ClassIdOf<CGameCtnChallenge>)) return nullptr;
    // Reading the header moved the position, and loading has to begin at the start.
    file.SetPosition(0);
    const CAuthorFiles files(nullptr, false, m_MadeWith);
    return static_cast<CGameCtnChallenge*>(CSystemArchiveNod::LoadNodFromBuffer(file).Get());
}

CGameCtnChallenge* CReplayMap::Get() const
{
    if (!m_Map && !m_FileBytesAsRead.empty() && !m_HasLoadFailed) {
        m_Map = Load();
        // A failure is remembered, so that later calls do not try the same bytes again.
        m_HasLoadFailed = !m_Map;
    }
    return m_Map.Get();
}

void CReplayMap::Set(CGameCtnChallenge* map)
{
    m_Map = map;
    m_FileBytesAsRead = {};
    m_FileSummary = {};
    m_HasLoadFailed = false;
}

void CReplayMap::Archive(CClassicArchive& archive, bool withoutClips)
{
    if (!archive.IsWriting) Set(nullptr);
    // An incomplete map is written from its old bytes if there are any; otherwise the loaded map
    // is saved.
    if (!archive.IsWriting || !m_Map || (m_Map->IsIncomplete() && !m_FileBytesAsRead.empty())) {
        CUsedFilesRecorder::NoteOrRecallContents(archive, m_MadeWith);
        return archive.DoArray(&m_FileBytesAsRead);
    }
    // Lives until the function returns, so it is in force during the save below.
    std::optional<CWhileSavingMapsWithoutClips> leavesClipsOut;
    if (withoutClips) leavesClipsOut.emplace();
    CClassicBufferMemory file;
    if (!CSystemArchiveNod::SaveNodToBuffer(file, *m_Map)) archive.HasWriteFailed = true;
    archive.DoArray(&file.Bytes);
}

CReplayMap::SSummary CReplayMap::Summarize(const CGameCtnChallenge* map)
{
    // The finish adds one: a map with 3 checkpoints gives 4, and no map gives the default of 1.
    return map ? SSummary{ map->Identifier, u32(map->CheckpointCoords.size()) + 1 } : SSummary();
}

CReplayMap::SSummary CReplayMap::GetSummary() const
{
    if (m_Map || m_FileBytesAsRead.empty()) return Summarize(m_Map.Get());
    // If loading fails, the default summary is kept here too.
    if (!m_FileSummary) m_FileSummary = Summarize(Load().Get());
    return *m_FileSummary;
}
