/*
 * Ties the game's sounds and musics to the names by which files know them, and the sounds also to
 * a balance group and a flag for creation in advance. Callers pass plain spans, whose indices are
 * translated through the tables here, so the order of the tables can change without harm to files
 * as long as the enums change with it. CreateReadySounds and DestroyReadySounds use the same
 * indices for the sounds held on the audio port.
 */
#include "game/sound_table.h"

#include "audio/engine.h"
#include "core/archive_fields.h"
#include "core/id.h"
#include "plug/sound/sound.h"

#include <algorithm>

namespace {

struct SGameSound {
    const char* Name;
    EAudioBalanceGroup Group = EAudioBalanceGroup::Menus;
    bool IsReady = false; // the audio port creates this sound in advance; others are created when they are needed
};
constexpr SGameSound Played(const char* name) { return { name, EAudioBalanceGroup::GameUI, true }; }

// EGameSound values index this table, so both must keep the same order: kSoundRaceFigure is 10,
// and "RaceFigure" is entry 10. The assertion below compares only the counts and would not notice
// two swapped entries.
constexpr SGameSound kGameSounds[] = {
    { "Ambient", EAudioBalanceGroup::Ambiance, true },
    Played("RaceVictoryTavok"),
    Played("RaceVictoryGold"),
    Played("RaceVictorySilver"),
    Played("RaceVictoryBronze"),
    Played("RaceVictoryFinish"),
    Played("RaceVictoryNewRecord"),
    Played("RaceDefeat"),
    Played("ZoomEditorToRace"),
    Played("ZoomRaceToEditor"),
    { "RaceFigure", EAudioBalanceGroup::GameUI },
    { "ListenerWind", EAudioBalanceGroup::Ambiance, true },
    { "Woosh", EAudioBalanceGroup::Ambiance, true },
    { "WooshStart", EAudioBalanceGroup::Ambiance, true },
    { "WooshEnd", EAudioBalanceGroup::Ambiance, true },
    { "OnDialogDisplayed" },
    { "OnDialogHidden" },
    { "OnStartChallenge" },
    { "MoveBlock" },
    { "PlaceBlock" },
    { "PlaceBlockTerrain" },
    { "JoinBlock" },
    { "PlaceBlockError" },
    { "RemoveBlock" },
    { "RotateBlock" },
    { "RaceCheckPoint", EAudioBalanceGroup::GameUI },
    { "RaceLap", EAudioBalanceGroup::GameUI },
    Played("RaceGo"),
    Played("RaceCountdown3"),
    Played("RaceCountdown2"),
    Played("RaceCountdown1"),
    { "DrovaSphereStartUp", EAudioBalanceGroup::Menus, true },
    { "DrovaSphereTearDown", EAudioBalanceGroup::Menus, true },
    { "DrovaSphereMenuDisplayed" },
    { "DrovaSphereMenuHidden" },
    Played("EndMatchApplause"),
    { "ScoreIncrease" },
    { "RankIncrease" },
    { "ScoreIncreaseTotal" },
    { "RankIncreaseTotal" },
};
static_assert(std::size(kGameSounds) == kGameSoundCount);

constexpr const char* kGameMusics[] = { "MusicRace", "MusicEditor", "MusicReplay", "MusicMenus", "MusicExitSlides" };
static_assert(std::size(kGameMusics) == kGameMusicCount);

template <class T> struct SNamedSound {
    CMwId Name;
    CMwNodRef<T> Nod;

    void Archive(CClassicArchive& archive) { DoFields(archive, Name, Nod); }
};

// Writing stores one entry for each place, null ones included. Reading takes the entries in
// whatever order they come: a file with "Woosh" and "Ambient" sets places 12 and 0 and leaves the
// others alone.
template <class T> void ArchiveByName(CClassicArchive& archive, std::span<CMwNodRef<T>> places, auto getName)
{
    std::vector<SNamedSound<T>> named;
    if (archive.IsWriting)
        for (u32 i = 0; i < places.size(); ++i) named.push_back({ CMwId(getName(i)), places[i] });
    DoList(archive, named);
    for (u32 i = 0; i < places.size(); ++i) {
        // If a name occurs twice, the first entry counts. A known name with a null nod empties its
        // place.
        const auto found = std::ranges::find(named, CMwId(getName(i)), &SNamedSound<T>::Name);
        if (found != named.end()) places[i] = found->Nod;
    }
}

} // namespace

EAudioBalanceGroup GetGameSoundGroup(u32 index)
{
    return index < kGameSoundCount ? kGameSounds[index].Group : EAudioBalanceGroup::Auto;
}

// Neither span may be longer than its table, because the names are looked up without a range
// check. A shorter span uses the leading names: 15 sounds end with "WooshEnd", index 14.
void ArchiveGameSounds(CClassicArchive& archive, std::span<CMwNodRef<CPlugSound>> sounds,
                       std::span<CMwNodRef<CPlugMusic>> musics)
{
    ArchiveByName(archive, sounds, [](u32 i) { return kGameSounds[i].Name; });
    ArchiveByName(archive, musics, [](u32 i) { return kGameMusics[i]; });
}

void CreateReadySounds(std::span<const CMwNodRef<CPlugSound>> sounds, CReadySounds& ready)
{
    CAudioPort* const port = CAudioEngine::GetPort();
    if (!port) return;
    // Sounds from an earlier call must go back to the port before their places are reused.
    DestroyReadySounds(ready);
    // Sounds that are not created in advance get a place too, so that `ready` has the same indices
    // as `sounds`: place 10, "RaceFigure", stays null, and place 11, "ListenerWind", is filled.
    ready.resize(sounds.size());
    for (u32 i = 0; i < sounds.size(); ++i)
        if (kGameSounds[i].IsReady) ready[i] = port->CreateSound(sounds[i].Get(), kGameSounds[i].Group);
}

void DestroyReadySounds(CReadySounds& ready)
{
    if (CAudioPort* const port = CAudioEngine::GetPort())
        for (const CMwNodLink<CAudioSound>& sound : ready) port->DestroySound(sound.Get());
    // Empties the list even if there is no port any more.
    ready.clear();
}
