/*
 * Loads, saves and edits sounds that consist of several files, and picks which file of a multi
 * sound plays next. PickIndex weighs the files by their preferences and the listener's distance,
 * leaves out those that may not follow the last one, and draws from the rest. The lists that
 * describe the same files or events side by side must keep matching positions, which the add,
 * remove and load methods take care of.
 */
#include "plug/sound/sound_multi.h"

#include "core/archive.h"
#include "core/gm/gm_random.h"
#include "core/ref_buffer.h"

#include <algorithm>
#include <cmath>

// Reads a list that older files hold as an object of its own.
static void ReadOldList(CClassicArchive& archive, CFastBuffer<CMwNodRef<CPlugFileSnd>>* files)
{
    // The old list object is needed only during this call. Its files are appended to `files`, and
    // entries that are null or not sound files are dropped.
    CMwNodRef<CMwRefBuffer> old;
    archive.DoNodRef(&old);
    for (u32 i = 0; old && i < old->GetCount(); ++i)
        if (auto* const file = NodAs<CPlugFileSnd>(old->GetAt(i))) files->emplace_back(file);
}

// clang-format off
MW_CLASS_TABLE(CPlugSoundMulti) = {
    .ClassId = 0x09064000,
    .Factory = MwNew<CPlugSoundMulti>,
    .Members = {
        NODE(AdditionalSounds, CPlugFileSnd, .Access = kReadWrite | kAdd | kRemove, .ElementName = "Sound", ADD(AddSound), SUB(RemoveSound)),
        FIELD(ForceUseRandom),
        FIELD(AvoidDuplicates),
        FIELD(AlternateParity),
        FIELD(PitchVarianceNeg, .Min = 0, .Max = 1),
        FIELD(PitchVariancePos, .Min = 0, .Max = 1),
        FIELD(VolumeVariance, .Min = 0, .Max = 1),
        FIELD(UseDistances),
        FIELD(PreferedDistances, .ElementName = "Dist"),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& sound, CClassicArchive& archive) {
            ReadOldList(archive, &sound.AdditionalSounds);
            archive.DoBool(&sound.ForceUseRandom);
        }},
        {0x001, kSaved, [](Self& sound, CClassicArchive& archive) {
            archive.DoNodList(&sound.AdditionalSounds);
            archive.DoBool(&sound.ForceUseRandom);
        }},
        {0x002, kSaved, [](Self& sound, CClassicArchive& archive) {
            u32 version = 3;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoReal(&sound.PitchVariancePos);
            archive.DoReal(&sound.VolumeVariance);
            if (version >= 1) archive.DoBool(&sound.AvoidDuplicates);
            if (version >= 2) archive.DoBool(&sound.AlternateParity);
            // Files before version 3 hold a single pitch variance, which applies to both
            // directions: 0.1 sets both members to 0.1 instead of leaving the negative one at its
            // default of 0.02.
            if (version >= 3)
                archive.DoReal(&sound.PitchVarianceNeg);
            else
                sound.PitchVarianceNeg = sound.PitchVariancePos;
        }},
        {0x003, kSaved, [](Self& sound, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoBool(&sound.UseDistances);
            archive.DoArray(&sound.PreferedDistances);
        }},
    },
};

MW_CLASS_TABLE(CPlugSoundMood) = {
    .ClassId = 0x0901B000,
    .Factory = MwNew<CPlugSoundMood>,
    .Members = {
        NODE(InsideFileSnd, CPlugFileSnd),
        NODE(EventSounds, CPlugFileSnd, .Access = kRead | kAdd | kRemove, .ElementName = "Sound", ADD(AddEvent), SUB(RemoveEvent)),
        FIELD(EventPeriods, .Access = kRead, .ElementName = "Period (s)"),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& mood, CClassicArchive& archive) { mood.ArchiveEvents(archive); }},
        {0x001, kSaved, [](Self& mood, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) archive.DoNodRef(&mood.InsideFileSnd);
        }},
    },
};

MW_CLASS_TABLE(CPlugMusicType) = {
    .ClassId = 0x09037000,
    .Chunks = {
        {0x000, kReadOnly, [](Self&, CClassicArchive& archive) { archive.SkipData(4); }},
        {0x001, kReadOnly, [](Self& music, CClassicArchive& archive) { archive.DoReal(&music.Volume); }},
        {0x002, kReadOnly, [](Self& music, CClassicArchive& archive) {
            archive.DoReal(&music.Volume);
            archive.DoBool(&music.IsLooping);
        }},
    },
};

MW_CLASS_TABLE(CPlugMusic) = {
    .ClassId = 0x0901C000,
    .Factory = MwNew<CPlugMusic>,
    .Members = {
        NODE(AdditionalTracks, CPlugFileSnd, .Access = kRead, .ElementName = "Track"),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& music, CClassicArchive& archive) { archive.DoNodRef(&music.PlugFile); }},
        {0x001, kReadOnly, [](Self&, CClassicArchive& archive) { archive.SkipData(8); }},
        {0x002, kReadOnly, [](Self& music, CClassicArchive& archive) { music.Id.Archive(archive); }},
        {0x003, kReadOnly, [](Self& music, CClassicArchive& archive) {
            // The same reference as in chunk 0x000, followed by four bytes that must be consumed
            // although nothing uses them.
            archive.DoNodRef(&music.PlugFile);
            archive.SkipData(4);
        }},
        {0x004, kReadOnly, [](Self& music, CClassicArchive& archive) { ReadOldList(archive, &music.AdditionalTracks); }},
        {0x005, kSaved, [](Self& music, CClassicArchive& archive) { archive.DoNodList(&music.AdditionalTracks); }},
        // In music, this chunk of CPlugSound has 8 unused bytes. In sounds of other classes, it is empty.
        {0x0901A001, kReadOnly, [](Self&, CClassicArchive& archive) { archive.SkipData(8); }},
    },
};
// clang-format on

void CPlugSoundMulti::OnArchiveRead()
{
    CPlugSound::OnArchiveRead();
    // There must be one element more than AdditionalSounds, since the first belongs to PlugFile.
    // With three additional sounds and only the default element, the list grows to four. Longer
    // lists are kept.
    if (PreferedDistances.size() <= AdditionalSounds.size())
        PreferedDistances.resize(AdditionalSounds.size() + 1, kUnsetDistances);
}

void CPlugSoundMulti::AddSound(CPlugFileSnd* file)
{
    if (!file) return;
    // Brings the list to its proper length for the old sounds first, so that the element pushed
    // below lands at the new file's position: with two sounds, it is cut or padded to 3, and the
    // new element gets index 3.
    PreferedDistances.resize(AdditionalSounds.size() + 1, kUnsetDistances);
    AdditionalSounds.emplace_back(file);
    PreferedDistances.push_back(kUnsetDistances);
}

void CPlugSoundMulti::RemoveSound(u32 index)
{
    if (index >= AdditionalSounds.size()) return;
    AdditionalSounds.erase(AdditionalSounds.begin() + index);
    // `index` counts AdditionalSounds only, so the matching element is one further on. Element 0,
    // for PlugFile, is never removed here.
    if (index + 1 < PreferedDistances.size()) PreferedDistances.erase(PreferedDistances.begin() + index + 1);
}

std::vector<CPlugFileSnd*> CPlugSoundMulti::GetFiles() const
{
    std::vector<CPlugFileSnd*> files;
    const auto add = [&](CPlugFileSnd* file) {
        // Skipping null and repeated files makes these indices differ from positions in
        // AdditionalSounds. With PlugFile A and additional sounds B, A, C, the result is A, B, C:
        // C has index 2, but its preferences are in element 3. The pointers do not own the files.
        if (file && std::ranges::find(files, file) == files.end()) files.push_back(file);
    };
    add(PlugFile.Get());
    for (const CMwNodRef<CPlugFileSnd>& sound : AdditionalSounds) add(sound.Get());
    return files;
}

float CPlugSoundMulti::GetWeight(u32 sound, float distance) const
{
    const GmVec3 prefered = sound < PreferedDistances.size() ? PreferedDistances[sound] : kUnsetDistances;
    if (!UseDistances) return prefered.z;
    // The weight is a bell curve around the middle of the range, with a fifth of the range as its
    // standard deviation. For x = 10 and y = 30, narrowness is 1 / 4 = 0.25: at distance 20 the
    // weight is 0.25 * z, at 30 about 0.011 * z. The small addend avoids dividing by zero when x
    // equals y.
    const float narrowness = 1 / (0.2f * std::fabs(prefered.x - prefered.y) + 1e-6f);
    const float away = (distance - (prefered.x + prefered.y) / 2) * narrowness;
    // The factor `narrowness` makes a narrow range win over a wide one near its middle. The addend
    // 1e-6 leaves files a small chance when the distance suits none of them.
    return (std::exp(-0.5f * away * away) * narrowness + 1e-6f) * prefered.z;
}

u32 CPlugSoundMulti::PickIndex(u32 last, float distance) const
{
    const std::vector<CPlugFileSnd*> files = GetFiles();
    const auto mayFollow = [&](u32 index) {
        // With AlternateParity and `last` = 2, indices 0, 2 and 4 are ruled out and 1 and 3
        // remain. Before the first play, every file is allowed.
        return last == kNoIndex || (!(AvoidDuplicates && index == last) && !(AlternateParity && index % 2 == last % 2));
    };
    std::vector<float> weights(files.size());
    float total = 0;
    for (u32 sound = 0; sound <= AdditionalSounds.size(); ++sound) {
        CPlugFileSnd* const file = sound ? AdditionalSounds[sound - 1].Get() : PlugFile.Get();
        // A null file is not in the list and gets an index past its end, so it must be skipped
        // before `weights` is accessed. A file that occurs twice adds both weights to one entry
        // and is drawn more often.
        const u32 index = u32(std::ranges::find(files, file) - files.begin());
        if (!file || !mayFollow(index)) continue;
        const float weight = GetWeight(sound, distance);
        weights[index] += weight;
        total += weight;
    }
    // The negated comparison also catches a total that is not a number. Without any files the
    // result is 0 too, so callers must check that the list is not empty.
    if (files.size() < 2 || !(total > 1e-7f)) return 0;
    // The draw starts just above 0, because a draw of 0 would select a leading file with weight 0,
    // which may be one that was ruled out. With weights 0, 1 and 3, a draw of 2.5 passes the
    // first, becomes 1.5 after the second and selects index 2.
    float drawn = GmRandReal(total * 1e-6f, total);
    for (u32 index = 0; index < weights.size(); ++index) {
        if (weights[index] >= drawn) return index;
        drawn -= weights[index];
    }
    return 0;
}

void CPlugSoundMood::AddEvent(CPlugFileSnd* file)
{
    EventSounds.emplace_back(file);
    EventPeriods.resize(EventSounds.size());
}

void CPlugSoundMood::RemoveEvent(u32 index)
{
    if (index >= EventSounds.size()) return;
    EventSounds.erase(EventSounds.begin() + index);
    // Only EventSounds is checked above, so this relies on both lists having the same length.
    EventPeriods.erase(EventPeriods.begin() + index);
}

void CPlugSoundMood::ArchiveEvents(CClassicArchive& archive)
{
    // The least that an event takes up in a file: four bytes for the reference and four for the
    // period.
    constexpr u32 kEventSize = sizeof(u32) + sizeof(float);
    archive.DoCount(&EventSounds, kEventSize);
    u32 periodCount = u32(EventPeriods.size());
    archive.DoNat32(&periodCount); // files hold the number of events twice
    // The length comes from EventSounds and not from the second count, so a file with two
    // different counts cannot put the lists out of step.
    EventPeriods.resize(EventSounds.size());
    for (size_t i = 0; i < EventSounds.size(); ++i) {
        archive.DoNodRef(&EventSounds[i]);
        archive.DoReal(&EventPeriods[i]);
    }
}

CPlugMusicType::CPlugMusicType()
{
    // These members are inherited, so they cannot be set in an initializer list. A volume in the
    // file replaces this one later.
    Mode = EPlugSoundMode::Dynamic2d;
    Volume = 1;
    IsContinuous = true;
    RoomFxSend = EAudioRoomFx::Music;
}
