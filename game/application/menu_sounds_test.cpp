/*
 * Checks the choice of music and menu sounds with a port that records each request for a voice and
 * can refuse chosen resources. The fixture joins this port to an application without a map and
 * lets the tests see which of three short pieces is playing. The tests at the end use a whole
 * running game instead, for saving the volumes and for reading translations.
 */
#include "game/application/menu_sounds.h"

#include "audio/port.h"
#include "core/log.h"
#include "core/text/i18n.h"
#include "game/application/ctn_app.h"
#include "game/application/settings.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound_multi.h"
#include "tests/application.h"
#include "tests/fixtures.h"
#include "tests/menus.h"

namespace {

class CPickyPort : public CAudioPortNull {
public:
    std::vector<const CPlugSound*> Refused, Asked;

private:
    std::unique_ptr<CAudioVoice> CreateVoice(CAudioSound& sound) override
    {
        const CPlugSound* const resource = sound.PlugSound.Get();
        Asked.push_back(resource);
        // The request is recorded before this check, so Asked also contains the refused resources.
        return std::ranges::count(Refused, resource) ? nullptr : CAudioPortNull::CreateVoice(sound);
    }
};

struct MenuSounds : testing::Test {
    MenuSounds()
    {
        App->AudioPort = Port.Get();
        for (CMwNodRef<CPlugMusic>& music : Musics) {
            music = new CPlugMusic;
            music->PlugFile = new CPlugFileSndGen;
        }
    }
    // Looks only at the main music. The music of a single menu does not count here.
    s32 Playing() const // returns the number of the music that plays; -1: silence
    {
        CAudioSound* const sound = Sounds.GetMainMusic().Get();
        for (s32 i = 0; i < 3; ++i)
            if (sound && sound->IsActuallyPlaying() && sound->PlugSound.Get() == Musics[i].Get()) return i;
        return -1;
    }

    // Members are created in this order and destroyed in reverse, so the command buffer exists
    // before the port and the application, and outlives both.
    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    const CMwNodRef<CPickyPort> Port = new CPickyPort;
    const CMwNodRef<CGameCtnApp> App = new CGameCtnApp;
    CGameMenuSounds& Sounds = *App->Sounds;
    CMwNodRef<CPlugMusic> Musics[3];
};

} // namespace

TEST_F(MenuSounds, MusicsTakeTurns)
{
    Sounds.SlotThreeList.Musics = { Musics[0], Musics[1], Musics[2] };
    for (const s32 expected : { 0, 1, 2, 0 }) {
        Sounds.PlayMenuMusic(CGameMenuSounds::Menus, true);
        EXPECT_EQ(Playing(), expected);
    }
    Sounds.PlayMenuMusic(CGameMenuSounds::Menus, false);
    EXPECT_EQ(Playing(), 0) << "it plays already";
    // The list moves on to piece 1, but the override is what plays.
    Sounds.SlotThreeOverride = Musics[2];
    Sounds.PlayMenuMusic(CGameMenuSounds::Menus, true);
    EXPECT_EQ(Playing(), 2);

    Sounds.SlotZeroList.Musics = { Musics[1] };
    // Neither a list nor an environment gives music for Replay, so the request passes to Race.
    Sounds.PlayMenuMusic(CGameMenuSounds::Replay, false);
    EXPECT_EQ(Playing(), 1) << "that of races, for want of its own";
    EXPECT_EQ(Sounds.GetSlot(), CGameMenuSounds::Race);
    // The list is now piece 1, then piece 0, with its position at the first. The updates therefore
    // give 0, 1 and 0.
    Sounds.SlotZeroList.Musics.push_back(Musics[0]);
    for (const s32 expected : { 0, 1, 0 }) {
        Port->AdvanceFixedTime(1000);
        EXPECT_EQ(Playing(), -1) << "a short piece";
        Sounds.UpdateMenuMusic();
        EXPECT_EQ(Playing(), expected);
    }
    Sounds.StopMenuMusic();
    EXPECT_EQ(Playing(), -1);
}

// Music that has ended can be played again at once. For example, each turn of a hot seat asks for the map's own song.
TEST_F(MenuSounds, PlaysTheSameMusicAgainAfterItHasEnded)
{
    for (u32 turn = 0; turn < 3; ++turn) {
        Sounds.PlayMusicResource(Musics[1].Get());
        EXPECT_EQ(Playing(), 1) << turn;
        // Time has to pass until the piece ends. Otherwise, the next call would find it playing
        // and do nothing.
        Port->AdvanceFixedTime(1000);
        EXPECT_EQ(Playing(), -1) << "a short piece";
    }
}

TEST_F(MenuSounds, SkipsMusicThatCannotBePlayed)
{
    Sounds.SlotThreeList.Musics = { Musics[0], Musics[1], Musics[2] };
    // Pieces 0 and 1 are asked for and refused within a single call, which goes on to piece 2.
    Port->Refused = { Musics[0].Get(), Musics[1].Get() };
    Sounds.PlayMenuMusic(CGameMenuSounds::Menus, true);
    EXPECT_EQ(Playing(), 2);
    Port->Refused.push_back(Musics[2].Get());
    Port->Asked.clear();
    Sounds.PlayMenuMusic(CGameMenuSounds::Menus, true);
    // The list goes on from piece 2 to 0, 1 and 2. When 0 comes again, the search ends without
    // asking a fourth time.
    EXPECT_EQ(Port->Asked.size(), 3u);
    EXPECT_EQ(Playing(), -1);
}

TEST_F(MenuSounds, MenuPlaysItsOwnSoundsAndMusic)
{
    const CMwNodRef<CGameMenu> menu = NewMenu("Frame: Button Ok");
    menu->Music = Musics[0];
    menu->SoundDisplayed = new CPlugSound;
    menu->SoundPageChanged = new CPlugSound;
    App->ShowMenu(menu.Get(), true);
    // The menu is shown already, so this counts as a change of page: it plays the other sound and
    // does not start the music twice.
    App->ShowMenu(menu.Get(), true);
    EXPECT_EQ(Port->Asked, (std::vector<const CPlugSound*>{ menu->SoundDisplayed.Get(), Musics[0].Get(),
                                                            menu->SoundPageChanged.Get() }));
    EXPECT_TRUE(Musics[0]->IsLooping);
    App->HideMenu(nullptr, true);
    for (const auto& sound : Port->Sounds) EXPECT_NE(sound->PlugSound.Get(), Musics[0].Get());
}

TEST(RunningGame, SavesChangedAudioVolumes)
{
    SRunningGame game;
    // Without the file, its existence tells whether a save has written anything. The first save
    // must not, since no volume has changed.
    std::filesystem::remove(game.Disk.Host / "user/Config/User.SystemConfig.Kvz");
    SaveAudioVolumesToConfig(*game.Game);
    EXPECT_FALSE(game.Config->Fid->Exists());
    game.Game->AudioPort->SoundVolume = 0.25f;
    SaveAudioVolumesToConfig(*game.Game);
    const auto read = [&] {
        const std::string file = game.Disk.Read("user/Config/User.SystemConfig.Kvz");
        return LoadFile<CSystemConfig>(std::vector<u8>(file.begin(), file.end()));
    };
    ASSERT_TRUE(read());
    EXPECT_EQ(read()->AudioSoundVolume, 0.25f);

    game.Config->Change(&CSystemConfig::ProfileName, "ann");
    // A port that is switched off must not keep the changed profile name from being written.
    game.Game->AudioPort->IsEnabled = false;
    SaveAudioVolumesToConfig(*game.Game);
    ASSERT_TRUE(read());
    EXPECT_EQ(read()->ProfileName, "ann") << "the rest is kept without sound, too";
}

TEST(RunningGame, SpeaksTheLanguageOfTheSettings)
{
    SRunningGame game;
    game.Config->Language = "fr";
    const auto translate = [&](const std::string& texts) {
        game.Disk.Write("user/Translations/fr/Texts_fr.po", texts);
        // Setting the configuration again makes the game read the file just written.
        game.Game->SetConfig(game.Config.Get());
        CFastString shown;
        // The bar after each text separates the results, so that one comparison covers all five.
        for (const char16_t* text : { u"|menu|Play", u"Could not connect: \n%1", u"||Quit", u"Quit", u"%1 has left" })
            shown += ToUtf8(CClassicI18n::s_Instance.Translate(text)) + '|';
        return shown;
    };
    const std::string french = R"(
msgid ""
msgstr "Content-Type: text/plain; charset=UTF-8\n"

#, fuzzy
#~ msgid "Exit"
#~ msgstr "Sortie"

#: the main menu
msgid "|menu|Play"
msgstr "\"Démarrer\""

msgid "Could not connect: \n"
"%1"
msgstr ""
"Pas de connexion : "
"%1"

msgid "||Quit"
msgstr "Never"

#, fuzzy
msgid "Quit"
msgstr "Quitte"

msgid "%1 has left"
msgstr "Quelqu'un est parti"
)";
    // Texts that stay English have a reason each: the entry with an empty context is not used, the
    // one for Quit is marked fuzzy, and the last translation lacks the %1 of its original.
    EXPECT_EQ(translate(french), "\"Démarrer\"|Pas de connexion : %1|Quit|Quit|%1 has left|");
    EXPECT_EQ(CClassicI18n::s_Instance.GetLanguageCode(), "fr");
    const CLogCapture log;
    // A damaged text stays English. The others are translated.
    EXPECT_EQ(
        translate(french + "msgid \"%1 has left\"\nmsgstr \"\"%1 est parti\"\n\nmsgid \"Quit\"\nmsgstr \"Quitter\""),
        "\"Démarrer\"|Pas de connexion : %1|Quit|Quitter|%1 has left|");
    EXPECT_NE(log.Text.find("line 29 is damaged in "), log.Text.npos) << log.Text;
    // The dictionary is shared by the whole process, so the French texts must not stay for other
    // tests.
    CClassicI18n::s_Instance.SetDictionary({}, "xx");
}
