#include "audio/buffer_keeper.h"
#include "audio/port.h"
#include "plug/sound/mix.h"
#include "system/archive_nod.h"

#include <algorithm>

// Lets sound designers try other recordings for a sound: the recording that they choose is written over the sound's
// file. The original recording is kept beside this file.

static std::vector<CSystemFid*> ListVariants(const CPlugFileSnd& file)
{
    if (!file.Fid || file.Fid->HasBytesElsewhere() || !file.Fid->GetMaster().Folder) return {};
    CSystemFids& folder = *file.Fid->GetMaster().Folder;
    folder.Browse(false);
    if (!file.Fid) return {}; // the file has been renamed or deleted
    std::vector<CSystemFid*> variants = folder.GetAllChildFidByClassId(ClassIdOf<CPlugFileSnd>); // sorted by name
    std::erase_if(variants, [&](const CSystemFid* fid) { return fid->Folder != &folder; });
    return variants;
}

// Keeps the original recording as a copy beside the edited file. Returns false if it cannot be copied.
static bool KeepOriginal(CSystemFid& edited)
{
    CSystemFid* const backup = edited.Folder->GetOrCreateFidByPath(edited.FileName + u".bak");
    return backup->Exists() || edited.CopyContentTo(*backup);
}

static bool WriteOver(CPlugFileSnd& file, CSystemFid& variant)
{
    CSystemFid& edited = file.Fid->GetMaster();
    if (!KeepOriginal(edited)) return false;
    if (!file.IsKindOf(ClassIdOf<CPlugFileWav>)) return variant.CopyContentTo(edited);
    SPlugMixEntry entry = { LoadNodRefFromFid<CPlugFileSnd>(variant) };
    if (!entry.File || entry.File->IsKindOf(ClassIdOf<CPlugFileSndGen>)) return false;
    const CMwNodRef<CPlugFileSndGen> sound =
        MixSoundFiles({ &entry, 1 }, 0, entry.File->GetDuration(), { .TrimsSilentStartOfEachFile = true });
    return sound && sound->SaveAsWav(edited.GetFullFileName());
}

void CAudioPort::AudioEditor_Start()
{
    AudioEditor_Stop();
    for (CPlugFileSnd* file : CollectSoundFiles())
        if (!ListVariants(*file).empty()) m_EditedFiles.push_back({ file, {} });
    AudioEditor_EditedIndex = 0;
}

void CAudioPort::AudioEditor_Stop() { m_EditedFiles.clear(); }

void CAudioPort::StepVariant(s32 step)
{
    CPlugFileSnd* const file = GetEditedSnd();
    if (!file) return;
    CMwNodLink<CSystemFid>& current = m_EditedFiles[AudioEditor_EditedIndex].Variant;
    const std::vector<CSystemFid*> variants = ListVariants(*file);
    if (variants.empty()) return;
    const s32 count = s32(variants.size());
    const auto known = std::ranges::find(variants, current.Get());
    const s32 first = known == variants.end() ? 0 : s32(known - variants.begin());
    for (s32 i = first, left = count; left > 0; --left) {
        i = (i + count + step) % count;
        // Skips the edited file itself. Also skips the current variant, because AudioEditor_DeleteVariant deletes it
        // after this call.
        if (variants[i] == &file->Fid->GetMaster() || variants[i] == current.Get()) continue;
        current = variants[i];
        if (!WriteOver(*file, *variants[i])) continue;
        file->ReGenerate();
        EdRefreshAllSounds();
        GetKeeper(*file)->Forget();
        return;
    }
}

void CAudioPort::AudioEditor_DeleteVariant()
{
    const CMwNodRef<CSystemFid> deleted = GetCurVariant();
    if (!deleted) return;
    StepVariant(1);
    deleted->DeleteOnDisk(false);
    if (deleted->Folder) deleted->Folder->RemoveFid(*deleted);
}

CPlugFileSnd* CAudioPort::GetEditedSnd() const
{
    return AudioEditor_EditedIndex < m_EditedFiles.size() ? m_EditedFiles[AudioEditor_EditedIndex].File.Get() : nullptr;
}

CSystemFid* CAudioPort::GetCurVariant() const
{
    return AudioEditor_EditedIndex < m_EditedFiles.size() ? m_EditedFiles[AudioEditor_EditedIndex].Variant.Get()
                                                          : nullptr;
}
