#include "system/loaded_files.h"

#include "platform/file_times.h"
#include "system/engine.h"

#include <unordered_map>

namespace {

struct SLoadedFile {
    CMwNodLink<CSystemFid> Fid;
    u64 Time; // when the file was changed, as last noted
};
std::unordered_map<const CSystemFid*, SLoadedFile> s_OfUser;

} // namespace

void WatchUserFile(CSystemFid& fid)
{
    CSystemFid& master = fid.GetMaster();
    const CSystemEngine* const engine = CSystemEngine::s_Instance;
    if (!engine || master.HasBytesElsewhere() || !engine->IsInUserFolders(master)) return;
    SLoadedFile& file = s_OfUser[&master];
    // If the object is still in memory, the time that was noted earlier stays, because the file may have changed since
    // the object was loaded.
    if (file.Fid && master.HasLoadedNod()) return;
    file = { &master, GetFileChangeTime(master.GetFullFileName()) };
}

bool TakeLoadedFileChanges(const CSystemFids& folder)
{
    bool haveChanged = false;
    std::erase_if(s_OfUser, [](const auto& each) { return !each.second.Fid || !each.second.Fid->HasLoadedNod(); });
    for (auto& [key, file] : s_OfUser) {
        if (!file.Fid->Folder || !folder.IsAncestorOrSelfOf(*file.Fid->Folder)) continue;
        const u64 time = GetFileChangeTime(file.Fid->GetFullFileName());
        const bool isThere = time != ~0ull; // a missing file is no change, because it may come back
        haveChanged |= isThere && std::exchange(file.Time, time) != time;
    }
    return haveChanged;
}
