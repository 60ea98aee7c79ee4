#include "function/keys_sound.h"

#include "core/archive.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound.h"
#include "system/fid.h"

// clang-format off
MW_CLASS_TABLE(CFuncKeysSound) = {
    .ClassId = 0x05013000,
    .Factory = MwNew<CFuncKeysSound>,
    .Chunks = {{0x000, kSaved, [](Self& keys, CClassicArchive& archive) { archive.DoNodRefs(&keys.Values); }}},
};
// clang-format on

CPlugFileSnd* CFuncKeysSound::GetFile(u32 index) const
{
    return index < Values.size() && Values[index] ? Values[index]->PlugFile.Get() : nullptr;
}

float CFuncKeysSound::GetKeyDuration(u32 index) const
{
    const CPlugFileSnd* file = GetFile(index);
    return file ? file->GetDuration() : 0;
}

bool CFuncKeysSound::GetKeyName(u32 index, CFastString* name) const
{
    const CPlugFileSnd* file = GetFile(index);
    if (!file) return false;
    *name = file->Fid ? ToAscii(file->Fid->FileName) : "";
    return true;
}
