/*
 * Describes two kinds of engine sound, both with curves for volume over speed, distance, rpm and
 * acceleration. CPlugSoundEngine saves a list of components, while CPlugSoundEngine2 saves a
 * folder and builds its loops from the names of the files in it. After a read, both give empty
 * curves flat defaults, and CPlugSoundEngine2 then loads its loops. Setting another folder later
 * has no effect on the loops until LoadAndParseFileSnd is called.
 */
#include "plug/sound/sound_engine.h"

#include "system/archive_nod.h"

#include <algorithm>
#include <charconv>
#include <optional>

namespace {

using FCurves = std::initializer_list<const CMwNodRef<CFuncKeysReal>*>;

// Reads or writes the contents of each curve within the chunk of the sound, without the index and the class id that
// DoNodRef would store.
void ArchiveCurves(CClassicArchive& archive, FCurves curves)
{
    // The order of the list is the order in the file. Once reading has stopped within the chunk,
    // the remaining curves keep what they have.
    for (const CMwNodRef<CFuncKeysReal>* curve : curves)
        if (!archive.HasStoppedInChunk) (*curve)->Archive(archive);
}

// Appends a key with the same value at each time, which makes a flat curve. A curve that already
// has a key is left alone, so a second call changes nothing. The references must not be null.
void FillEmptyCurves(FCurves curves, std::initializer_list<float> times, float value)
{
    for (const CMwNodRef<CFuncKeysReal>* curve : curves)
        if ((*curve)->GetKeyCount() == 0)
            for (float time : times) (*curve)->AppendKey({ time, value });
}

bool BeginsWith(std::string_view text, std::string_view start)
{
    // A text shorter than `start` gives a shorter piece, which cannot be equal.
    return EqualsNoCase(text.substr(0, start.size()), start);
}

// Reads the properties of a loop from the name of its file. Returns nothing for a file that is no loop.
std::optional<CPlugSoundEngine2::SLoop> ParseLoopName(std::u16string_view name)
{
    // For example, "loop_3000_acc_exh.wav" gives an Rpm of 3000, a Throttle of 1 and the first
    // perspective.
    const std::vector<CFastString> tokens = Split(ToAscii(name), "_.", true);
    if (tokens.size() < 4 || !EqualsNoCase(tokens[0], "loop")) return {};

    CPlugSoundEngine2::SLoop loop;
    u32 number = 0;
    const CFastString& speed = tokens[1];
    // Reads the digits at the beginning and stops at the first other character, so "50hz" gives
    // 50, which becomes 3000 rpm below. A token that does not begin with a digit, or a number too
    // large for 32 bits, means that the file is no loop.
    if (std::from_chars(speed.data(), speed.data() + speed.size(), number).ec != std::errc()) return {};
    loop.Rpm = float(number) * (MatchWildcard(speed, "*hz*", false) ? 60 : 1);

    if (BeginsWith(tokens[2], "acc") || BeginsWith(tokens[2], "thr"))
        loop.Throttle = 1;
    else if (!BeginsWith(tokens[2], "rel"))
        return {};

    // The index is cast to EPerspective, so this order has to match the values of that enum.
    constexpr std::string_view kPerspectives[] = { "exh", "eng", "bod" };
    const auto kind = std::ranges::find_if(kPerspectives, [&](auto start) { return BeginsWith(tokens[3], start); });
    if (kind == std::end(kPerspectives)) return {};
    loop.Kind = CPlugSoundEngine2::EPerspective(kind - kPerspectives);
    return loop;
}

} // namespace

// clang-format off
MW_CLASS_TABLE(CPlugSoundEngine) = {
    .ClassId = 0x0908E000,
    .Factory = MwNew<CPlugSoundEngine>,
    .Members = {
        NODE(Components, CPlugSoundEngineComponent, .Access = kReadWrite | kRemove, .ElementName = "Component"),
        FIELD(MaxRpm),
        FIELD(Volume_Speed, .Access = kRead),
        FIELD(Volume_Distance, .Access = kRead),
        FIELD(Volume_Rpm, .Access = kRead),
        FIELD(Volume_Accel, .Access = kRead),
        FIELD(Alpha_Speed, .Access = kRead),
        FIELD(Alpha_Distance, .Access = kRead),
        FIELD(Alpha_Rpm, .Access = kRead),
        FIELD(Alpha_Accel, .Access = kRead),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& sound, CClassicArchive& archive) { archive.DoUnversionedNodList(&sound.Components); }},
        {0x001, kReadOnly, [](Self& sound, CClassicArchive& archive) { archive.DoReal(&sound.MaxRpm); }},
        {0x002, kSaved, [](Self& sound, CClassicArchive& archive) {
            archive.DoReal(&sound.MaxRpm);
            ArchiveCurves(archive, {&sound.Volume_Speed, &sound.Volume_Distance, &sound.Volume_Rpm, &sound.Volume_Accel,
                                    &sound.Alpha_Speed, &sound.Alpha_Distance, &sound.Alpha_Rpm, &sound.Alpha_Accel});
        }},
    },
};

MW_CLASS_TABLE(CPlugSoundEngine2) = {
    .ClassId = 0x09029000,
    .Factory = MwNew<CPlugSoundEngine2>,
    .Members = {
        FIELD(EdMaxRpm),
        FIELD(LoopsFolder, .Target = ClassIdOf<CSystemFidsFolder>),
        ACTION(LoadAndParseFileSnd),
        FIELD(UseVolumeCorrection),
        FIELD(ClampRpm),
        FIELD(Gamma),
        FIELD_AS(LoopMinRpmAll, AllLoopsRpmRange.Min, .Access = kRead),
        FIELD_AS(LoopMaxRpmAll, AllLoopsRpmRange.Max, .Access = kRead),
        FIELD(Volume_Speed, .Access = kRead),
        FIELD(Volume_Distance, .Access = kRead),
        FIELD(Volume_Rpm, .Access = kRead),
        FIELD(Volume_Accel, .Access = kRead),
        FIELD(VolPersp_Rpm_Body, .Access = kRead),
        FIELD(VolPersp_Accel_Body, .Access = kRead),
        FIELD(VolPersp_Rpm_Exhaust, .Access = kRead),
        FIELD(VolPersp_Accel_Exhaust, .Access = kRead),
        FIELD(VolPersp_Rpm_Engine, .Access = kRead),
        FIELD(VolPersp_Accel_Engine, .Access = kRead),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& sound, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) archive.DoFids(&sound.LoopsFolder);
        }},
        {0x001, kSaved, [](Self& sound, CClassicArchive& archive) {
            // The curves after version 0 go exhaust, engine, body, unlike in the list of members
            // above. Files depend on this order.
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoReal(&sound.EdMaxRpm);
            ArchiveCurves(archive, {&sound.Volume_Speed, &sound.Volume_Distance, &sound.Volume_Rpm, &sound.Volume_Accel});
            if (version < 1) return;
            ArchiveCurves(archive, {&sound.VolPersp_Rpm_Exhaust, &sound.VolPersp_Accel_Exhaust, &sound.VolPersp_Rpm_Engine,
                                    &sound.VolPersp_Accel_Engine, &sound.VolPersp_Rpm_Body, &sound.VolPersp_Accel_Body});
            // If the chunk ended among the curves, the settings behind them keep their values.
            if (archive.HasStoppedInChunk) return;
            archive.DoBool(&sound.ClampRpm);
            archive.DoBool(&sound.UseVolumeCorrection);
            if (version >= 2) archive.DoReal(&sound.Gamma);
        }},
    },
};
// clang-format on

void CPlugSoundEngine::OnArchiveRead()
{
    CPlugSound::OnArchiveRead();
    EnsureDefaultCurves();
}

// Volume curves become 1 throughout, and Alpha curves 0. The times differ by what a curve runs
// over, but do not affect the value while all keys are equal.
void CPlugSoundEngine::EnsureDefaultCurves()
{
    FillEmptyCurves({ &Volume_Speed }, { 0, 100, 500 }, 1);
    FillEmptyCurves({ &Alpha_Speed }, { 0, 100, 500 }, 0);
    FillEmptyCurves({ &Volume_Distance }, { 0, 50, 250 }, 1);
    FillEmptyCurves({ &Alpha_Distance }, { 0, 50, 250 }, 0);
    FillEmptyCurves({ &Volume_Rpm }, { 0, 3000, 10000 }, 1);
    FillEmptyCurves({ &Alpha_Rpm }, { 0, 3000, 10000 }, 0);
    FillEmptyCurves({ &Volume_Accel }, { 0, 1, 10 }, 1);
    FillEmptyCurves({ &Alpha_Accel }, { 0, 1, 10 }, 0);
}

// Null components are passed over, and an empty list gives false.
bool CPlugSoundEngine::HasNegativeFadeIn() const
{
    return std::ranges::any_of(Components,
                               [](const auto& component) { return component && component->FadeInEndRpm < 0; });
}

void CPlugSoundEngine2::OnArchiveRead()
{
    CPlugSound::OnArchiveRead();
    EnsureDefaultCurves();
    // The loops themselves are not in the chunks, so each read has to collect them from the folder
    // again.
    LoadAndParseFileSnd();
}

void CPlugSoundEngine2::EnsureDefaultCurves()
{
    FillEmptyCurves({ &Volume_Speed }, { 0, 100, 500 }, 1);
    FillEmptyCurves({ &Volume_Distance }, { 0, 50, 250 }, 1);
    FillEmptyCurves({ &Volume_Rpm, &VolPersp_Rpm_Exhaust, &VolPersp_Rpm_Engine, &VolPersp_Rpm_Body },
                    { 2000, 6000, 10000 }, 1);
    // The acceleration runs from 0 to 1 here, but from 0 to 10 in CPlugSoundEngine.
    FillEmptyCurves({ &Volume_Accel, &VolPersp_Accel_Exhaust, &VolPersp_Accel_Engine, &VolPersp_Accel_Body },
                    { 0, 0.333f, 1 }, 1);
}

// A new range must not begin inside the values to come, or its starting numbers would remain as a
// limit.
void CPlugSoundEngine2::SRpmRange::Add(float rpm)
{
    Min = std::min(Min, rpm);
    Max = std::max(Max, rpm);
}

void CPlugSoundEngine2::LoadAndParseFileSnd()
{
    // Everything is reset before the folder is checked, so a sound whose folder was taken away
    // does not keep its old loops and ranges.
    Loops.clear();
    std::ranges::fill(LoopRpmRanges, SRpmRange());
    AllLoopsRpmRange = {};
    if (!LoopsFolder) return;
    LoopsFolder->Browse(false);
    for (CSystemFid* fid : LoopsFolder->GetAllChildFidByClassId(ClassIdOf<CPlugFileSnd>)) {
        // The name is checked first, so that files which are no loops are not loaded.
        std::optional<SLoop> loop = ParseLoopName(fid->FileName);
        if (!loop) continue;
        loop->File = LoadNodRefFromFid<CPlugFileSnd>(*fid);
        // Silence stands in for a file that could not be read.
        const bool isSilence = loop->File && loop->File->IsKindOf(ClassIdOf<CPlugFileSndGen>);
        if (!loop->File || isSilence || loop->File->Channels != 1) continue;
        // The ranges grow only after all checks, so they cover exactly the loops that end up in
        // Loops, once for the perspective and once for all of them.
        LoopRpmRanges[loop->Kind].Add(loop->Rpm);
        AllLoopsRpmRange.Add(loop->Rpm);
        Loops.push_back(std::move(*loop));
    }
}
