/*
 * Reads and writes the samples of a ghost and computes from them what a replay shows at a given
 * time. The format holds the version and bullet models of the samples; its BuildRemap must run
 * before they are read, or their guns and bullets are dropped. SampleAt reads the two samples
 * around the moment, blends them, and then gathers the events since the previous call. Afterwards
 * SetPlayer, AddTime and SetTint can adapt the frame to a scene.
 */
#include "game/replays/ghost_frame.h"

#include "core/archive_fields.h"
#include "core/gm/gm_real.h"
#include "game/replays/ghost.h"
#include "hms/physics/vehicle_state.h"
#include "scene/characters/char_vis_instance.h"

#include <algorithm>

void SGameGhostRecordFormat::SetFromBulletModels(std::span<const CMwId> bulletModels)
{
    Major = kMajor;
    Minor = kMinor;
    BulletModels.assign(bulletModels.begin(), bulletModels.end());
}

void SGameGhostRecordFormat::Archive(CClassicArchive& archive)
{
    if (archive.IsWriting) {
        Major = kMajor;
        Minor = kMinor;
    }
    DoFields(archive, u32(), Major, Minor);
    archive.DoCount(&BulletModels, sizeof(u32));
    for (CMwId& type : BulletModels) {
        CFastString name = type.GetText();
        DoFields(archive, name);
        type = CMwId(name);
    }
}

// Without ExtraData, the version comes from the samples' Format: 0x20005 gives Major 2 and Minor
// 5. Damaged ExtraData can throw a CClassicBufferException, so callers must be ready for it.
void SGameGhostRecordFormat::ReadFromGhost(const CGameGhost& ghost)
{
    constexpr u32 kFormerTypeCount = 7; // the number of bullet models in old ghosts, which do not name them
    if (!ghost.ExtraData.Bytes.empty()) {
        CClassicBufferMemory header(ghost.ExtraData.Bytes);
        CClassicArchive archive(header, CClassicArchive::Reads);
        return Archive(archive);
    }
    const u32 version = ghost.GetSamples().Format;
    Major = version >> 16;
    Minor = version & 0xFFFF;
    BulletModels.assign(kFormerTypeCount, CMwId("Unknown"));
}

void SGameGhostRecordFormat::WriteToGhost(CGameGhost& ghost)
{
    CClassicBufferMemory header;
    CClassicArchive archive(header, CClassicArchive::Writes);
    Archive(archive);
    ghost.ExtraData.Bytes = std::move(header.Bytes);
}

// For a ghost with the models A and B and a scene with C, D and B, the table becomes { 255, 2 }.
// It must be built again when either list changes.
void SGameGhostRecordFormat::BuildRemap(std::span<const CMwId> sceneBulletModels)
{
    m_BulletModelRemap.clear();
    for (const CMwId& type : BulletModels) {
        // For a missing name, `place` is the size of the list and fails the test below. Places
        // from 255 on fail it too, since 255 itself means unknown.
        const size_t place = size_t(std::ranges::find(sceneBulletModels, type) - sceneBulletModels.begin());
        m_BulletModelRemap.push_back(
            place < std::min<size_t>(sceneBulletModels.size(), kUnknownBulletModel) ? u8(place) : kUnknownBulletModel);
    }
}

// Removes all records of the frame, but keeps the memory for the next sample.
void SGameGhostFrame::Clear()
{
    Characters.clear();
    Guns.clear();
    Bullets.clear();
    CharacterEvents.Events.clear();
    ShotEvents.Events.clear();
}

template <class F> static void ForEachRecord(SGameGhostFrame& frame, F function)
{
    for (auto& record : frame.Characters) function(record);
    for (auto& record : frame.Guns) function(record);
    for (auto& record : frame.Bullets) function(record);
    for (auto& record : frame.CharacterEvents.Events) function(record);
    for (auto& record : frame.ShotEvents.Events) function(record);
}

void SGameGhostFrame::SetPlayer(u8 player)
{
    ForEachRecord(*this, [=](auto& record) { record.Id = WithRecordPlayer(record.Id, player); });
}

void SGameGhostFrame::AddTime(s32 offset)
{
    for (auto& record : Characters) record.ShiftTime(offset);
    for (auto& record : Guns) record.ShiftTime(offset);
    for (auto& record : Bullets) record.ShiftTime(offset);
    CharacterEvents.ShiftTime(offset);
    ShotEvents.ShiftTime(offset);
}

void SGameGhostFrame::SetTint(const GmVec2& hues)
{
    // The clamp must come before the conversion, because turning a negative float into a u32 is
    // undefined. The fraction is cut off: 0.5 gives 127.
    const u32 tint = u32(ClampReal(255 * hues.x, 0, 255)) << 8;
    for (auto& record : Characters) record.ColorHues = hues;
    for (auto& record : Guns) record.ModelAndHue = (record.ModelAndHue & ~0xFF00u) | tint;
    for (auto& record : Bullets) record.ModelAndHue = (record.ModelAndHue & ~0xFF00u) | tint;
}

// May run only once per sample read, since a second pass would take scene numbers for recorded
// ones. If model 1 becomes 2, the bullet id 0x200105 becomes 0x200205.
void SGameGhostFrame::Remap(const SGameGhostRecordFormat& format)
{
    const auto remapType = [&](u32& modelAndHue) {
        modelAndHue = (modelAndHue & ~0xFFu) | format.RemapBulletModel(modelAndHue & 0xFF);
    };
    // In the id of a bullet or a shot event, four bits are the index of the bullet model. Indices above 15, such as
    // kUnknownBulletModel, become 15 there.
    const auto remapIndex = [&](u32& id) {
        id = (id & ~0xF00u) | std::min<u32>(format.RemapBulletModel(id >> 8 & 0xF), 0xF) << 8;
    };
    for (auto& record : Guns) remapType(record.ModelAndHue);
    for (auto& record : Bullets) {
        remapType(record.ModelAndHue);
        remapIndex(record.Id);
    }
    for (auto& event : ShotEvents.Events) remapIndex(event.Id);
}

void SGameGhostFrame::Archive(CClassicArchive& archive, const SGameGhostRecordFormat& format)
{
    constexpr u32 kSmallestRecord = 40;
    DoFields(archive, CharacterEvents, ShotEvents);
    archive.DoCount(&Characters, kSmallestRecord);
    for (auto& record : Characters) record.Archive(archive, format.Minor);
    archive.DoCount(&Guns, kSmallestRecord);
    for (auto& record : Guns) record.Archive(archive);
    archive.DoCount(&Bullets, kSmallestRecord);
    for (auto& record : Bullets) record.Archive(archive, format.Major);
    // Saving must leave the frame as it is. The filter below looks up recorded numbers, so it has
    // to run before Remap replaces them.
    if (archive.IsWriting) return;
    const auto isUnknown = [&](const auto& record) {
        return format.RemapBulletModel(record.ModelAndHue & 0xFF) == SGameGhostRecordFormat::kUnknownBulletModel;
    };
    std::erase_if(Guns, isUnknown);
    std::erase_if(Bullets, isUnknown);
}

void SGameGhostFrame::ReadSample(const SGhostSamples& samples, u32 index, const SGameGhostRecordFormat& format)
{
    const std::span<const u8> sample = samples.Get(index);
    CClassicBufferMemory bytes({ sample.begin(), sample.end() });
    CClassicArchive archive(bytes, CClassicArchive::Reads);
    try {
        Archive(archive, format);
        Remap(format);
    } catch (const CClassicBufferException&) {
        // A sample that cannot be read to its end leaves an empty frame, not half of its records.
        Clear();
    }
}

// Returns true if the character was put somewhere else, or has begun a new life, between this sample and `next`.
bool SGameGhostFrame::HasStartedAnew(const SGameGhostFrame& next, float seconds) const
{
    if (Characters.size() != 1 || next.Characters.size() != 1) return false;
    const SSceneCharVisState &from = Characters[0], &to = next.Characters[0];
    return SCharVisFlags(from).GetLifeCounter() != SCharVisFlags(to).GetLifeCounter() ||
           IsTeleport(to.Pos - from.Pos, from.Vel, to.Vel, seconds);
}

// Bullets stay as in the earlier sample. Guns are paired by their place in the list, so they are
// blended only if both samples have equally many.
void SGameGhostFrame::Blend(const SGameGhostFrame& next, float factor)
{
    if (Characters.size() == 1 && next.Characters.size() == 1)
        Characters[0] = SSceneCharVisState::Interpolate(Characters[0], next.Characters[0], factor);
    if (Guns.size() != next.Guns.size()) return;
    for (size_t i = 0; i < Guns.size(); ++i) Guns[i] = SSceneLocatedState::Interpolate(Guns[i], next.Guns[i], factor);
}

void SGameGhostFrame::SampleAt(const SGhostSamples& samples, const SGameGhostRecordFormat& format, s64 nowNs,
                               s64* lastNs)
{
    // A step of this length, give or take 1 ms, counts as a jump of the replay: the events in between are not shown.
    // Longer steps are no jumps.
    constexpr s64 kJump = 1000 * kNsPerMs;
    s64 last = *lastNs;
    if (last == kUnset || nowNs < last || std::abs(nowNs - last - kJump) <= kNsPerMs) last = nowNs;
    const auto place = samples.Locate(nowNs), from = samples.Locate(last);
    if (!place) return;
    *lastNs = nowNs;

    ReadSample(samples, place->First, format);
    SGameGhostFrame other;
    other.ReadSample(samples, place->Second, format);
    const u32 span = samples.GetTime(place->Second) - samples.GetTime(place->First);
    // Samples of equal time leave nothing to blend. After a teleport or a new life, the frame
    // keeps the earlier sample until the next one is reached.
    if (span != 0 && !HasStartedAnew(other, float(span) * 0.001f)) Blend(other, place->Factor);

    CharacterEvents.Events.clear();
    ShotEvents.Events.clear();
    const auto isNew = [=](const SSceneEvent& event) {
        // Excluding `last` but including `nowNs` makes successive calls meet without a gap or an
        // overlap: with calls at 125, 150 and 175 ms, only the second shows an event of 150 ms.
        return last / kNsPerMs < event.Time && event.Time <= nowNs / kNsPerMs;
    };
    // A sample holds the events that came before it, so the search must include the sample after
    // `nowNs`: an event of 150 ms lies in the sample of 200 ms.
    for (u32 i = from->First; last < nowNs && i <= place->Second; ++i) {
        // A repeated sample has the same events with the same times, which isNew would let through
        // twice.
        if (i > from->First && samples.IsRepeated(i)) continue;
        other.ReadSample(samples, i, format);
        std::ranges::copy_if(other.CharacterEvents.Events, std::back_inserter(CharacterEvents.Events), isNew);
        std::ranges::copy_if(other.ShotEvents.Events, std::back_inserter(ShotEvents.Events), isNew);
    }
}
