/*
 * Follows one chain for each query, from key to sound to sound file. A break in the chain gives a
 * null file, which becomes a duration of 0 or a failed name lookup.
 */
#include "function/keys_sound.h"

#include "core/chunk_rows.h"
#include "curve/key_parts.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound.h"
#include "system/fid.h"

// clang-format off
MW_CLASS_TABLE(CFuncKeysSound) = {
    .ClassId = 0x05013000,
    .Factory = MwNew<CFuncKeysSound>,
    .Chunks = {{0x000, kSaved, RUNS(DoKeyPart<&SKey::Value>(archive, it.Track.Keys))}},
};
// clang-format on

CPlugFileSnd* CFuncKeysSound::GetFile(u32 index) const
{
    const CPlugSound* const sound = index < GetKeyCount() ? Track.Keys[index].Value.Get() : nullptr;
    return sound ? sound->PlugFile.Get() : nullptr;
}

float CFuncKeysSound::GetKeyDuration(u32 index) const
{
    const CPlugFileSnd* file = GetFile(index);
    return file ? file->GetDuration() : 0;
}

// Leaves `name` untouched on failure. A file without a Fid still succeeds, with an empty name.
bool CFuncKeysSound::GetKeyName(u32 index, CFastString* name) const
{
    const CPlugFileSnd* file = GetFile(index);
    if (!file) return false;
    *name = file->Fid ? ToAscii(file->Fid->FileName) : "";
    return true;
}
