/*
 * Tests the dialogs for editing maps, cut scenes and sounds without real menu files. Each test
 * describes in a short text the frames and controls that it needs, opens a dialog through its part
 * of the menus or through the application, and then acts as the player by pressing buttons or
 * writing members. It then checks the answer, the map, the profile or the controls. An answer
 * reads 0 until the player has given one, so a test keeps the answer object and looks at it after
 * the press.
 */
#include "audio/port.h"
#include "audio/sound.h"
#include "control/button.h"
#include "control/entry.h"
#include "control/label.h"
#include "control/lists/grid.h"
#include "control/lists/list.h"
#include "game/clips/clip.h"
#include "game/clips/clip_group.h"
#include "game/map/blocks/block.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menu_pages/editing/cut_scenes_dialog.h"
#include "game/menu_pages/editing/map_type_dialog.h"
#include "game/menu_pages/editing/sound_editor.h"
#include "game/menu_pages/title_dialog.h"
#include "game/menus/editing/map_dialogs.h"
#include "game/menus/menu_answers.h"
#include "game/podium_info.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/interface_settings.h"
#include "game/titles/title.h"
#include "plug/file/bitmap.h"
#include "plug/sound/sound_engine.h"
#include "plug/sound/sound_multi.h"
#include "plug/sound/sound_surface.h"
#include "tests/fixtures.h"
#include "tests/game_menus.h"
#include "tests/members.h"

#include <set>

namespace {

// Gives each test a new map and makes it the current one, which is where the dialogs look for the
// map to edit.
struct EditingDialogs : testing::Test, SGameMenus {
    EditingDialogs()
    {
        Map->OnCreate();
        Game->Game.Map = Map.Get();
    }
    // The cache of map infos outlives the fixture. Without this, the infos that one test adds
    // would count in the suggestions of the next.
    ~EditingDialogs() override { MapInfoCache().ClearCache(); }

    const CMwNodRef<CGameCtnChallenge> Map = new CGameCtnChallenge;
};

} // namespace

TEST_F(EditingDialogs, MedalsStayInTheirOrder)
{
    Menus->Dialogs = NewMenu("FrameDialogEditorCreateObjectives: Button ButtonOk");
    auto& objectives = *Map->ChallengeParameters;
    // Opens the dialog, enters three times, confirms them, and returns the times that the map has
    // afterwards. The answer is 1 even if some of the times are not accepted.
    const auto offer = [&](u32 gold, u32 silver, u32 bronze) {
        const auto answer = Menus->Part<CMapDialogs>().DialogCreateObjectives();
        WriteMember(*Menus, "CreateObjectives_GoldTime", gold);
        WriteMember(*Menus, "CreateObjectives_SilverTime", silver);
        WriteMember(*Menus, "CreateObjectives_BronzeTime", bronze);
        Press(Menus->Dialogs, "ButtonOk");
        EXPECT_EQ(*answer, 1u);
        return std::array{ objectives.GoldTime, objectives.SilverTime, objectives.BronzeTime };
    };
    objectives.AuthorTime = 30000;
    objectives.GoldTime = 45000, objectives.SilverTime = 55000, objectives.BronzeTime = 70000;
    // Gold 50000 and bronze 60000 are taken over. Silver 40000 would be faster than gold, so
    // silver keeps its old 55000, which lies between the two.
    EXPECT_EQ(offer(50000, 40000, 60000), (std::array{ 50000u, 55000u, 60000u }));
    // Without an author time, no medal time can be changed, so the three values of the last call
    // remain.
    objectives.AuthorTime = CGameCtnChallengeParameters::kNone;
    EXPECT_EQ(offer(1, 2, 3), (std::array{ 50000u, 55000u, 60000u }));
}

TEST_F(EditingDialogs, RaceMedalTimesAreEditedInHundredths)
{
    Menus->Dialogs = NewMenu("FrameDialogEditorCreateObjectives: Entry EntryAuthor, Entry EntryGold, Button ButtonOk");
    auto& objectives = *Map->ChallengeParameters;
    objectives.MapType = u"Race";
    // In milliseconds: 43210 is 43 seconds and 21 hundredths, shown as 0:43.21. The other way
    // round, the typed 0:43.50 becomes 43500.
    objectives.AuthorTime = 43210;
    objectives.GoldTime = 50000;
    Menus->Part<CMapDialogs>().DialogCreateObjectives();
    for (int i = 0; i < 3; ++i) Frame();
    EXPECT_EQ(FindNamed<CControlEntry>(Menus->Dialogs->GetCurrentFrame(), "EntryAuthor")->String, u"0:43.21");
    SetEntryText(FindNamed<CControlEntry>(Menus->Dialogs->GetCurrentFrame(), "EntryGold"), u"0:43.50", 0);
    // Ends the typing, as if the player had left the entry, before the button is pressed.
    Unfocus(Menus->Dialogs->GetCurrentFocusedControl());
    Press(Menus->Dialogs, "ButtonOk");
    EXPECT_EQ(objectives.GoldTime, 43500u);
}

TEST_F(EditingDialogs, SetsDefaultDifficultyAndCancelClearsThePassword)
{
    Menus->Dialogs = NewMenu(R"(FrameDialogEditorSetDifficulty: Button ButtonOk
        FrameDialogEditorAskPassword: Button ButtonOk, Button ButtonCancel)");
    // Opening the dialog is enough to give the map a difficulty. No button is pressed in this half
    // of the test.
    Menus->Part<CMapDialogs>().DialogSetDifficulty();
    EXPECT_EQ(Map->Difficulty, EMapDifficulty::Blue); // the difficulty that the dialog sets if the map has none
    // The write reaches the map at once, without ButtonOk. Custom is not stored as such but turns
    // into White.
    WriteMember(*Menus, "ChallengeDifficulty", EMapDifficulty::Custom);
    EXPECT_EQ(Map->Difficulty, EMapDifficulty::White);

    const auto answer = Menus->Part<CMapDialogs>().DialogAskPassword({});
    // Stands for what the player has typed, so it is set after the dialog has opened. Cancelling
    // must not leave it behind.
    Menus->LastString = u"secret";
    Press(Menus->Dialogs, "ButtonCancel");
    EXPECT_EQ(*answer, 2u);
    EXPECT_EQ(Menus->LastString, u"");
}

// The application asks in a dialog, and waits for the player's answer.
TEST_F(EditingDialogs, ReturnThePlayersAnswerToTheApplication)
{
    Menus->Dialogs = NewMenu(R"(FrameDialogEditorAskPassword: Button ButtonOk, Button ButtonCancel
        FrameDialogChooseEditor: Button ButtonSimple, Button ButtonAdvanced, Button ButtonCancel
        FrameDialogEditorChallengeCard: Button ButtonOk)");
    // Plays one whole question. The first Resume opens the dialog and returns true because the
    // routine now waits. Then the text is entered and the button pressed. The second Resume
    // returns false because the routine has ended, and by then the dialog must be gone.
    const auto ask = [&]<class T>(CMwRoutineOf<T> question, const char* button, const CFastStringInt& text = {}) {
        EXPECT_TRUE(question.Resume());
        if (!text.empty()) Menus->LastString = text;
        Press(Menus->Dialogs, button);
        T answer = {};
        // The result of a routine can be had by awaiting it, so a second routine does that and
        // writes it to `answer`. It takes both values as parameters, which a coroutine keeps in
        // its own frame, unlike the captures of a lambda.
        const auto run = [](CMwRoutineOf<T> question, T* answer) -> CMwRoutine {
            *answer = co_await std::move(question);
        };
        EXPECT_FALSE(run(std::move(question), &answer).Resume());
        EXPECT_EQ(GetShown(Menus->Dialogs), "");
        return answer;
    };
    EXPECT_EQ(ask(Game->DialogAskPassword(), "ButtonOk", u"secret"), u"secret");
    EXPECT_EQ(Menus->LastString, u"") << "for others to see";
    // A cancelled question gives no value at all, which the caller can tell from an empty
    // password.
    EXPECT_EQ(ask(Game->DialogAskPassword(), "ButtonCancel", u"secret"), std::nullopt);

    using enum CGameCtnApp::EMapEditor;
    Profile->Get<CGamePlayerProfileChunk_GameSettings>()->ProposeSimpleEditor = true;
    EXPECT_EQ(ask(Game->DialogChooseMapEditor(), "ButtonSimple"), Simple);
    EXPECT_EQ(ask(Game->DialogChooseMapEditor(), "ButtonAdvanced"), Advanced);
    EXPECT_EQ(ask(Game->DialogChooseMapEditor(), "ButtonCancel"), None);

    // The card gives no result that `ask` could store, so its two steps are written out here.
    CMwRoutine card = Game->DialogDisplayChallengeCard();
    EXPECT_TRUE(card.Resume());
    Press(Menus->Dialogs, "ButtonOk");
    EXPECT_FALSE(card.Resume());
}

// A dialog closes when the routine that waits for its answer is destroyed.
TEST_F(EditingDialogs, EndWithTheRoutinesThatWaitForThem)
{
    // The frames have no buttons, so nothing but the end of the waiting routine can close them.
    Menus->Dialogs = NewMenu(R"(FrameDialogEditorAskPassword:
        FrameDialogEditorChallengeCard:
        FrameDialogEditorSetDifficulty:
        FrameDialogEditorCreateObjectives:
        FrameDialogEditorSetChallengeType:
        FrameDialogEditorMTSequences:
        FrameDialogDrovaTitle:)");
    using CAnswer = CGameCtnMenus::CAnswer;
    // Functions rather than answers, so that each dialog opens in its own turn, after the one
    // before it has closed.
    const std::function<CAnswer()> dialogs[] = {
        [&] { return Menus->Part<CMapDialogs>().DialogAskPassword(u"a"); },
        [&] { return Menus->Part<CMapDialogs>().DialogDisplayChallengeCard(); },
        [&] { return Menus->Part<CMapDialogs>().DialogSetDifficulty(); },
        [&] { return Menus->Part<CMapDialogs>().DialogCreateObjectives(); },
        [&] { return Menus->Part<CMapTypeDialog>().DialogSetChallengeType(); },
        [&] { return Menus->Part<CCutScenesDialog>().DialogEditCutScenes(); },
        [&] { return Menus->Part<CTitleDialog>().DialogDrovaTitle(*CMwNodRef(new CGameDrovaTitle), true); },
    };
    for (const auto& open : dialogs) {
        auto waiting = WaitForAnswer(Menus.Get(), open());
        EXPECT_TRUE(waiting.Resume());
        EXPECT_NE(GetShown(Menus->Dialogs), "");
        // Destroys the routine while it still waits. No answer has been given at this point.
        waiting = {};
        EXPECT_EQ(GetShown(Menus->Dialogs), "");
    }
}

TEST_F(EditingDialogs, ChallengeCardShowsDataOfTheCurrentMap)
{
    Menus->Dialogs = NewMenu(R"(FrameDialogEditorChallengeCard: Button ButtonOk, Frame CardChallengeComplete)");
    auto& card =
        *FindNamed<CControlFrame>(Menus->FindDialog("FrameDialogEditorChallengeCard"), "CardChallengeComplete");
    // The marks start unselected. The map gets a comment but neither an intro nor a password, so
    // just the first mark may be selected in the end.
    for (const char* name : { "ButtonCheckComment", "ButtonCheckHasIntro", "ButtonCheckHasPassword" }) {
        const CMwNodRef<CControlBase> mark = card.CreateControlByTypeName("Button");
        mark->Id = CMwId(name);
        card.AddControl(*mark);
    }
    const auto picture = CreateControl<CControlLabel>();
    picture->Id = CMwId("LabelThumbnail");
    // Plays the picture left over from a card shown earlier. The new map has none, so opening the
    // card must clear the label instead of leaving it alone.
    picture->Bitmap = new CPlugBitmap;
    card.AddControl(*picture);
    const CMwNodRef<CControlBase> score = card.CreateControlByTypeName("Label");
    score->Id = CMwId("EntryAuthorScore");
    card.AddControl(*score);
    Map->Comments = u"Wet";
    Menus->RunAction("DialogDisplayChallengeCard");
    EXPECT_FALSE(picture->Bitmap) << "of another map";
    EXPECT_TRUE(FindNamed<CControlButton>(&card, "ButtonCheckComment")->IsSelected);
    EXPECT_FALSE(FindNamed<CControlButton>(&card, "ButtonCheckHasIntro")->IsSelected);
    EXPECT_FALSE(FindNamed<CControlButton>(&card, "ButtonCheckHasPassword")->IsSelected);
    EXPECT_EQ(FindNamed<CControlText>(&card, "EntryAuthorScore")->GetText(), u"No author record yet");
}

TEST_F(EditingDialogs, SuggestsTheDefaultAndRecentMapTypesFirst)
{
    // A map type counts as existing if its script is found. "Nowhere" gets no script on purpose.
    for (const char* name : { "A", "B", "C", "D", "E", "F", "G", "H", "I" })
        Disk.Write(std::string("user/Scripts/MapTypes/") + name + ".Script.txt", "main() {}");
    auto& recent = *Profile->Get<CGamePlayerProfileChunk_InterfaceSettings>();
    recent.RecentMapTypes = { u"A", u"B", u"C" };
    const auto confirm = [&](const CFastStringInt& type) {
        Map->ChallengeParameters->MapType = type;
        Menus->RunAction("DialogSetChallengeType_OnOk");
        return recent.RecentMapTypes;
    };
    using CTypes = std::array<CFastStringInt, 3>;
    // A type that is already in the list moves to the front: A, B, C becomes B, A, C. A new one
    // pushes out the last: D gives D, B, A, and C drops out. A type without a script changes
    // nothing.
    EXPECT_EQ(confirm(u"B"), (CTypes{ u"B", u"A", u"C" }));
    EXPECT_EQ(confirm(u"D"), (CTypes{ u"D", u"B", u"A" }));
    EXPECT_EQ(confirm(u"Nowhere"), (CTypes{ u"D", u"B", u"A" }));

    for (const char16_t* type : { u"E", u"F", u"F", u"G", u"G", u"G", u"H", u"I", u"Nowhere", u"A" }) {
        const CMwNodRef<CGameCtnChallengeInfo> info = new CGameCtnChallengeInfo;
        info->MapType = type;
        info->MapStyle = u"Style";
        MapInfoCache().AddToCache(*info);
    }
    auto& dialog = Menus->Part<CMapTypeDialog>();
    // C has just dropped out of the recent types and no map in the cache uses it, so it can come
    // first only because the title suggests it.
    dialog.MapTypeSuggestedByTitle = u"C";
    const auto suggestions = dialog.MakeSuggestions();
    EXPECT_EQ(suggestions.Types, (std::vector<CFastStringInt>{ u"C", u"D", u"B", u"A", u"G", u"F", u"E", u"H" }));
    EXPECT_EQ(suggestions.Styles, std::vector<CFastStringInt>{ u"Style" });
}

TEST_F(EditingDialogs, CutSceneButtonsDependOnTheMap)
{
    Menus->Dialogs = NewMenu("FrameDialogEditorMTSequences: Button ButtonIntroEdit, Button ButtonIntroRemove, Button "
                             "ButtonPodiumEdit, Button ButtonInGameEdit");
    const auto isEnabled = [&](const char* button) { return !Find(Menus->Dialogs, button)->IsReadOnly; };
    auto& dialog = Menus->Part<CCutScenesDialog>();
    // Set before the dialog opens, because the state of the buttons is worked out at the opening.
    Map->ClipIntro = new CGameCtnMediaClip;
    auto answer = dialog.DialogEditCutScenes();
    EXPECT_TRUE(isEnabled("ButtonIntroRemove"));
    const CMwNodRef<CGameCtnBlockInfo> podium = new CGameCtnBlockInfoFrontier;
    // The podium info is what makes this a podium block, though its class is that of another kind
    // of block.
    podium->PodiumInfo = new CGamePodiumInfo;
    // Each pass adds one more podium block. With one block the button is enabled, and with two it
    // is disabled again, because it would be unclear which podium is meant.
    for (const bool isOnlyOne : { true, false }) {
        Map->Blocks.emplace_back(new CGameCtnBlock)->BlockInfo = podium;
        dialog.DialogEditCutScenes();
        EXPECT_EQ(isEnabled("ButtonPodiumEdit"), isOnlyOne);
    }
    // Opened once more so that `answer` belongs to the dialog that is now shown.
    answer = dialog.DialogEditCutScenes();
    Press(Menus->Dialogs, "ButtonIntroRemove");
    // The value of kRemoveClip. The button just reports the wish, and the clip goes when the test,
    // in the place of the opener, calls the remove method below.
    EXPECT_EQ(*answer, 22u);
    EXPECT_TRUE(Map->ClipIntro) << "before anybody has agreed";
    dialog.DialogEditCutScenes_RemoveClip();
    EXPECT_FALSE(Map->ClipIntro);
    EXPECT_FALSE(isEnabled("ButtonIntroRemove"));

    // A ghost is demanded but none is there, so the press brings up a message and the answer stays
    // 0.
    answer = dialog.DialogEditCutScenes({ .AreNeededToEdit = true });
    Press(Menus->Dialogs, "ButtonInGameEdit");
    EXPECT_EQ(*answer, 0u);
    // Opening without arguments drops the demand, and the same button now answers kEdit, which is
    // 1.
    answer = dialog.DialogEditCutScenes();
    Press(Menus->Dialogs, "ButtonInGameEdit");
    EXPECT_EQ(*answer, 1u);
    EXPECT_EQ(dialog.GetClipGroup(), EMapClipGroup::InGame);
}

// Which values the dialog shows depends on the kind of sound. The dialog for an engine also shows curves.
TEST_F(EditingDialogs, SoundEditorValuesDependOnTheKindOfSound)
{
    Menus->Dialogs = NewMenu("FrameDialogGrid: Button ButtonCancel, Label LabelTitle, Frame GridContainer");
    CControlContainer& container = *FindNamed<CControlContainer>(Menus->FindDialog("FrameDialogGrid"), "GridContainer");
    CAudioPort& port = *Game->AudioPort;
    // Opens the editor and returns the texts of all labels in the grid, each followed by a space,
    // so that one comparison checks both which values are shown and their order.
    const auto open = [&] {
        Menus->Part<CSoundEditor>().EditSoundInit();
        std::vector<CControlBase*> labels;
        container.CollectDescendantsOfClass(ClassIdOf<CControlLabel>, labels);
        CFastString names;
        for (const CControlBase* label : labels)
            names += ToUtf8(static_cast<const CControlLabel*>(label)->GetText()) + ' ';
        return names;
    };
    EXPECT_EQ(open(), "") << "no sound is in use";
    EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogGrid");

    // An engine sound with four components and one curve of two keys, at 0 and 1.
    const auto engine = [] {
        const CMwNodRef<CPlugSoundEngine> sound = new CPlugSoundEngine;
        for (int i = 0; i < 4; ++i) sound->Components.emplace_back(new CPlugSoundEngineComponent);
        sound->Volume_Speed = new CFuncKeysReal;
        for (float x : { 0.f, 1.f }) sound->Volume_Speed->AppendKey({ x, 1 });
        return CMwNodRef<CPlugSound>(sound.Get());
    }();
    // The values shown for each of the three simpler kinds. Their own values, if they have some,
    // come between these two parts.
    const CFastString plain = "VolumedB IsLooping IsContinuous RefDistance EnableDoppler DopplerFactor ",
                      preview = "Play Stop PlayCursorUi ";
    const struct {
        CMwNodRef<CPlugSound> Sound;
        CFastString Labels;
    } cases[] = {
        { new CPlugSound, plain + preview },
        { new CPlugSoundMulti, plain + "ForceUseRandom " + preview },
        { new CPlugSoundSurface, plain + "SmallImpactAttenuation BigImpactAttenuation " + preview },
        { engine, {} },
    };
    for (const auto& [sound, labels] : cases) {
        SCOPED_TRACE(sound->GetClassInfo().Name);
        // The same file serves all cases, so each case must detach its sound at the end before the
        // next can attach another.
        CSystemFid& file = *CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(u"Horn.Sound.Kvz");
        file.AttachNod(*sound);
        // The editor offers sounds that are in use, so the sound must exist in the port before the
        // editor opens.
        CAudioSound* const inGame = port.CreateSound(sound.Get(), EAudioBalanceGroup::Menus);
        const CFastString shown = open();
        if (labels.empty()) {
            // Makes 63 labels, counted by the space after each.
            EXPECT_EQ(std::ranges::count(shown, ' '), 6 + 4 * 10 + 8 + 3 + 6);
            EXPECT_TRUE(FindControlByName(&container, "Volume_Speed.Xs[0]"));
            EXPECT_TRUE(FindControlByName(&container, "Volume_Speed.Reals[0]"));
            // Two keys have the indices 0 and 1, so index 2 must not have a control.
            EXPECT_FALSE(FindControlByName(&container, "Volume_Speed.Xs[2]")) << "the curve has two keys";
        } else
            EXPECT_EQ(shown, labels);
        std::vector<CControlBase*> grids; // in each grid, no two controls may share a square
        container.CollectDescendantsOfClass(ClassIdOf<CControlGrid>, grids);
        for (CControlBase* each : grids) {
            const auto squares = Member<CFastArray<GmVec2>>(*each, "ChildsSquares");
            std::set<std::pair<float, float>> taken;
            // The second member of the result is false if the square was already in the set, which
            // means that two controls would lie on top of each other.
            for (const GmVec2& square : squares) EXPECT_TRUE(taken.insert({ square.x, square.y }).second);
        }
        // Otherwise the next case would open the editor with this sound still in use.
        port.DestroySound(inGame);
        file.UnlinkNod();
    }
}

TEST_F(EditingDialogs, AnotherSoundIsChosenFromTheList)
{
    Menus->Dialogs = NewMenu("FrameDialogGrid: Label LabelTitle, Frame GridContainer");
    const CMwNodRef<CPlugSound> sounds[] = { new CPlugSound, new CPlugSound };
    const char16_t* const files[] = { u"Horn.Sound.Kvz", u"Wind.Sound.Kvz" };
    for (int i = 0; i < 2; ++i) {
        CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(files[i])->AttachNod(*sounds[i]);
        Game->AudioPort->CreateSound(sounds[i].Get(), EAudioBalanceGroup::Menus);
    }
    Menus->Part<CSoundEditor>().EditSoundInit();
    Frame();
    const auto getTitle = [&] {
        return static_cast<const CControlLabel*>(Find(Menus->Dialogs, "LabelTitle"))->GetText();
    };
    // The editor starts with the sound that was created first.
    EXPECT_EQ(getTitle(), files[0]);
    auto* const list = FindNamed<CControlList>(Menus->Dialogs->GetCurrentFrame(), "ListSounds");
    // The line with the number 100 belongs to the second sound, as the title shows after the line
    // is chosen.
    CControlBase* const line = list->FindControlById(CMwId::FromNumber(100));
    // Ends the test here if the line is missing, because the next statements dereference it.
    ASSERT_TRUE(line);
    FocusControl(*line);
    line->OnAction();
    EXPECT_EQ(getTitle(), files[1]);
}

TEST_F(EditingDialogs, ClosingTheSoundEditorEndsSolo)
{
    Menus->Dialogs = NewMenu("FrameDialogGrid: Frame GridContainer");
    const CMwNodRef<CPlugSound> sound = new CPlugSound;
    CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(u"Horn.Sound.Kvz")->AttachNod(*sound);
    Game->AudioPort->CreateSound(sound.Get(), EAudioBalanceGroup::Menus);
    Menus->Part<CSoundEditor>().EditSoundInit();
    // One sound is from the test. The other was added by opening the editor, and it must be gone
    // after the closing.
    EXPECT_EQ(Game->AudioPort->Sounds.size(), 2u);
    Menus->RunAction("EditSoundSolo");
    // Solo is a state of the audio port, not of the dialog, so it would outlast the dialog if
    // closing did not end it.
    EXPECT_TRUE(Game->AudioPort->MuteAllSoundsExpectThis);
    Game->HideMenu(Menus->Dialogs.Get(), false); // closes the dialog
    // The effects of the closing are checked after two frames, not right after the call.
    Frames(2);
    EXPECT_FALSE(Game->AudioPort->MuteAllSoundsExpectThis);
    EXPECT_EQ(Game->AudioPort->Sounds.size(), 1u);
}
