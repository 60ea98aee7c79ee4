/*
 * Runs the dialogs that pick a pack, import music or an avatar and choose decals, with menus built
 * from bare controls and files on the test's own disk. The fixture supplies the menus and the
 * helpers. A test starts a routine, resumes it until the dialog waits, acts on controls found by
 * name, then resumes it to the end and compares the answer, the files or the last message. A press
 * alone does not carry an import further, so `Import` resumes its routine after each one. The
 * decal dialog has no routine and answers through a callback instead.
 */
#include "control/button.h"
#include "control/label.h"
#include "control/lists/list_card.h"
#include "core/crypted_stream.h"
#include "game/dialogs/editing/choose_decal.h"
#include "game/dialogs/editing/choose_pack.h"
#include "game/dialogs/editing/imports.h"
#include "game/map/blocks/block.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/blocks/block_info_mobil.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/user_folders.h"
#include "plug/file/file_dds.h"
#include "plug/file/file_tga.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"
#include "tests/cards.h"
#include "tests/game_menus.h"
#include "tests/tiny_picture.h"

#include <filesystem>

namespace {

// Two menus are in play. `Menus->Dialogs` holds the grid of packs, and the decal test puts its own
// menu there. `Game->BasicDialogs->Dialogs` holds the messages, questions and file list that the
// imports go through, so that replacement leaves `Files` valid.
struct ChoosePack : testing::Test, SGameMenus {
    ChoosePack()
    {
        Menus->Dialogs = NewMenu("FrameDialogGrid: Button ButtonCancel, Button ButtonPrev, Button ButtonNext, Button "
                                 "ButtonAddItem, Label LabelCurPage, Frame GridContainer");
        const CMwNodRef<CGameMenu> dialogs = NewMenu(R"(FrameMessage: Button ButtonOk, Label LabelMessage
            FrameAskYesNo: Button ButtonYes, Button ButtonNo, Label LabelMessage
            FrameDialogSaveAs: Button ButtonSave, Button ButtonCancel, Label LabelMessage, ListCard ListCardFiles)");
        Game->BasicDialogs->Dialogs = dialogs;
        // The model for the cards of the file list. `Import` looks up "ButtonSelection" in the
        // finished card, so the name must match there.
        const CMwNodRef<CControlFrame> row = CreateControl<CControlFrame>();
        const CMwNodRef<CControlBase> button = row->CreateControlByTypeName("Button");
        button->Id = CMwId("ButtonSelection");
        row->AddControl(*button);
        // A plain pointer is enough, because BasicDialogs keeps the menu that contains the list.
        Files = FindNamed<CControlListCard>(dialogs->FindFrame(CMwId("FrameDialogSaveAs")), "ListCardFiles");
        Files->CardsModels.emplace_back(row.Get());
    }
    // Imports the file that is listed after all folders, and gives `answers` to the questions. Keeps the last text that
    // a dialog has shown.
    template <class T> std::optional<T> Import(CMwRoutineOf<std::optional<T>> import, std::vector<const char*> answers)
    {
        std::optional<T> result;
        // The lambda captures nothing and takes all it needs as parameters, which a coroutine
        // keeps in its own frame. `result` is declared before `waiting`, so it outlives the
        // routine that writes to it.
        const auto wait = [](auto import, auto* result) -> CMwRoutine { *result = co_await std::move(import); };
        CMwRoutine waiting = wait(std::move(import), &result);
        waiting.Resume();
        // The last card is the file only because folders are listed first. A test must therefore
        // not leave another file that would come after the one it imports.
        FindControlByName(Files->GetListCard(Files->GetListCardCount() - 1), "ButtonSelection")->OnAction();
        // Choosing the file is confirmed first; the answers of the test are for the questions that
        // follow.
        answers.insert(answers.begin(), "ButtonSave");
        for (const char* answer : answers) {
            Press(Game->BasicDialogs->Dialogs, answer);
            waiting.Resume();
            Frame();
            // The text is read after each answer, while the next question is on screen. When no
            // label is found, the former text stays, so a test can still check it after the import
            // has ended.
            if (const CControlBase* label = Find(Game->BasicDialogs->Dialogs, "LabelMessage"))
                Message = static_cast<const CControlLabel*>(label)->Label;
        }
        // Fails if the import still waits, which means that the test gave too few answers.
        EXPECT_FALSE(waiting.Resume());
        return result;
    }
    CMwRoutineOf<std::optional<u32>> Ask(u32 count, bool hasDefault)
    {
        std::vector<CMwNodRef<CSystemPackDesc>> packs;
        // Each pack gets another first byte and another name, so that the dialog has `count`
        // different entries. The name for 0 is "Vol. 0.mux" in a folder.
        for (u32 i = 0; i < count; ++i)
            packs.emplace_back(&CSystemPackManager::s_Instance->FindOrCreatePackDesc(
                { u8(i + 10) }, u"Media\\Musics\\Vol. " + Widen(std::to_string(i)) + u".mux", nullptr));
        return CPackDialog::DialogChoosePackDesc(Menus.Get(), { .Packs = packs, .HasDefault = hasDefault });
    }
    // Lists the texts of the grid's present page only, not of all packs.
    std::vector<CFastStringInt> Shown()
    {
        std::vector<CFastStringInt> names;
        for (const auto& button : static_cast<CControlContainer*>(Find(Menus->Dialogs, "GridContainer"))->GetChilds())
            names.push_back(static_cast<CControlButton&>(*button).GetText());
        return names;
    }
    // `slot` counts from the start of the present page. The reference keeps the button alive
    // during its own action, even if the action empties the grid.
    void Pick(u32 slot)
    {
        const CMwNodRef<CControlBase> button =
            static_cast<CControlContainer*>(Find(Menus->Dialogs, "GridContainer"))->GetChilds()[slot];
        button->OnAction();
    }
    // To be called once the choice is made: a single resume must bring the dialog to its end.
    static std::optional<u32> Finish(CMwRoutineOf<std::optional<u32>> dialog)
    {
        std::optional<u32> answer;
        const auto wait = [](auto dialog, auto* answer) -> CMwRoutine { *answer = co_await std::move(dialog); };
        EXPECT_FALSE(wait(std::move(dialog), &answer).Resume());
        return answer;
    }

    CControlListCard* Files = nullptr;
    CFastStringInt Message;
};

} // namespace

TEST_F(ChoosePack, ShowsEightAtATime)
{
    // With neither packs nor a default there is nothing to choose, so the dialog ends at its first
    // resume.
    EXPECT_EQ(Finish(Ask(0, false)), std::nullopt);
    for (const bool hasDefault : { false, true }) {
        auto dialog = Ask(8, hasDefault);
        EXPECT_TRUE(dialog.Resume());
        // The default takes a slot of its own: 8 packs and the default make 9 entries, hence two
        // pages of at most eight.
        EXPECT_EQ(TextOf(*Menus->Dialogs->GetCurrentFrame(), "LabelCurPage"), hasDefault ? u"1/2" : u"1/1");
        EXPECT_EQ(Shown()[0], hasDefault ? u"Default" : u"Vol. 0");
        EXPECT_EQ(Shown().size(), 8u);
        EXPECT_EQ(Find(Menus->Dialogs, "ButtonNext")->IsReadOnly, !hasDefault);
        // Going back from the first page must stay there. If it went round to the last page, the
        // next step would lead away from "Vol. 7".
        Menus->RunAction("DialogChoosePackDesc_OnPrevPage");
        Menus->RunAction("DialogChoosePackDesc_OnNextPage");
        EXPECT_EQ(Shown(), hasDefault ? std::vector<CFastStringInt>{ u"Vol. 7" } : Shown());
        // On the second page "Vol. 7" is in slot 0, and without a default it is in slot 7. The
        // answer is 7 both times, because it counts packs and leaves out the default.
        Pick(hasDefault ? 0 : 7);
        EXPECT_EQ(Finish(std::move(dialog)), 7u);
        EXPECT_EQ(GetShown(Menus->Dialogs), "");
    }
    auto dialog = Ask(3, true);
    dialog.Resume();
    Pick(0);
    EXPECT_EQ(Finish(std::move(dialog)), CPackDialog::kDefault);
}

// An imported file replaces an existing one only if the player agrees.
TEST_F(ChoosePack, MusicIsImported)
{
    const std::string song(10000, 's');
    Disk.Write("user/My.Song.ogg", song);
    // By name this file comes after the song. If the dialog listed it, the last card would no
    // longer be the song.
    Disk.Write("user/Notes.txt", "");
    EXPECT_EQ(Import(ImportMusicFile(*Game), {}), 0u);
    // Only the last extension is replaced: "My.Song" keeps its own dot.
    const std::string scrambled = Disk.Read("user/Media/Musics/My.Song.mux");
    CClassicBufferMemory file(std::vector<u8>(scrambled.begin(), scrambled.end()));
    // Reading the file back through the crypted stream must give all 10000 bytes of the song
    // again.
    CClassicBufferCrypted reader(CClassicBufferCrypted::Scrambled);
    ASSERT_TRUE(reader.OpenContainerRead(file, "Gusty,plum5k!"));
    std::string read(song.size(), 0);
    EXPECT_EQ(reader.Read(read.data(), u32(read.size())), song.size());
    EXPECT_EQ(read, song);

    // The source gets another content, so that a replaced target can be told from one that was
    // left alone.
    Disk.Write("user/My.Song.ogg", "other");
    EXPECT_EQ(Import(ImportMusicFile(*Game), { "ButtonNo" }), std::nullopt);
    EXPECT_EQ(Message, u"This data already exists as a game file :\nMy.Song.mux\nDo you want to replace it ?");
    EXPECT_EQ(Disk.Read("user/Media/Musics/My.Song.mux"), scrambled);
    EXPECT_EQ(Import(ImportMusicFile(*Game), { "ButtonYes" }), 0u);
    EXPECT_NE(Disk.Read("user/Media/Musics/My.Song.mux"), scrambled);
}

TEST_F(ChoosePack, AvatarsAreMadeSmall)
{
    // The new sizes are powers of two and not larger than the source. For example, 640 x 480
    // becomes 512 x 256, and a single pixel stays as it is.
    constexpr struct {
        u32 Width, Height, NewWidth, NewHeight;
    } kCases[] = { { 3000, 1000, 1024, 256 }, { 640, 480, 512, 256 }, { 1, 1, 1, 1 } };
    for (const auto& [width, height, newWidth, newHeight] : kCases) {
        const CMwNodRef<CPlugFileTga> picture = new CPlugFileTga;
        // All bytes are 255, alpha included, so the picture is opaque.
        picture->SetPixels({ .Format = EPlugImgFormat::Bgra, .NbComp = 4, .Width = width, .Height = height },
                           std::vector<u8>(size_t(width) * height * 4, 255));
        // The width serves as file name. It differs in each case, so no import meets an existing
        // avatar and no question has to be answered.
        const std::string name = std::to_string(width);
        CClassicBufferMemory file;
        ASSERT_TRUE(picture->WriteToBuffer(file));
        Disk.Write("user/" + name + ".tga", { reinterpret_cast<const char*>(file.Bytes.data()), file.Bytes.size() });
        EXPECT_EQ(Import(ImportAvatarFile(*Game), {}), u"Skins\\Avatars\\" + Widen(name) + u".dds");
        // The source must go before the next case, because `Import` takes the last file in the
        // list: "3000.tga" would come after "1.tga".
        std::filesystem::remove(Disk.Host / "user" / (name + ".tga"));
        const std::string written = Disk.Read("user/Skins/Avatars/" + name + ".dds");
        CClassicBufferMemory dds(std::vector<u8>(written.begin(), written.end()));
        const CMwNodRef<CPlugFileDds> avatar = new CPlugFileDds;
        ASSERT_TRUE(avatar->ReadFromBuffer(dds));
        EXPECT_EQ(avatar->Layout().Width, newWidth);
        EXPECT_EQ(avatar->Layout().Height, newHeight);
        EXPECT_EQ(avatar->Layout().Format, EPlugImgFormat::Bc1Dxt1);
        // BC1 stores 4 x 4 pixels in 8 bytes: 256 x 64 blocks of 8 bytes make 131072, so the
        // pixels hold one level without smaller copies.
        if (width == 3000) EXPECT_EQ(avatar->Pixels().size(), 131072u);
    }
    for (const auto& [name, file] : { std::pair("me.jpg", TinyJpeg()), std::pair("you.png", TinyPng()) }) {
        Disk.Write(std::string("user/") + name, { reinterpret_cast<const char*>(file.data()), file.size() });
        EXPECT_EQ(Import(ImportAvatarFile(*Game), {}),
                  u"Skins\\Avatars\\" + PathStripAllExtensions(Widen(name)) + u".dds");
        std::filesystem::remove(Disk.Host / "user" / name);
    }
    // The extension is accepted in the list, so the failure shows only when the content is read.
    // The message has to be closed before the import ends without a result.
    Disk.Write("user/a.png", "no picture");
    EXPECT_EQ(Import(ImportAvatarFile(*Game), { "ButtonOk" }), std::nullopt);
    EXPECT_EQ(Message, u"Invalid image file");
}

// A block with two objects, the second of which has a set of decals.
TEST_F(ChoosePack, DecalsAreChosenStepByStep)
{
    Menus->Dialogs = NewMenu("FrameDialogEditorSelectDecal: Button ButtonSolidVariant1, Button ButtonSolidVariant2, "
                             "Button ButtonType1, Button ButtonDensity1, Button ButtonVariant1, Button ButtonVariant2");
    const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
    map->OnCreate();
    map->Collection = new CGameCtnCollection;
    map->Collection->DecalsTypesId = { CMwId("Moss") };
    Game->Game.Map = map.Get();
    const CMwNodRef<CGameCtnBlockInfo> model = new CGameCtnBlockInfoClassic;
    model->OnCreate();
    const CMwNodRef<CSceneMobil> object = new CSceneMobil;
    // The same object is added twice, which gives two entries to choose from. Only the second gets
    // decals below.
    for (int i = 0; i < 2; ++i) model->VariantBaseAir->AddMobil(0, object.Get());
    const CMwNodRef<CGameCtnSolidDecals> decals = new CGameCtnSolidDecals;
    decals->Name = "Old moss";
    decals->TypeId = CMwId("Moss");
    model->VariantBaseAir->MobilSlots[0][1]->SolidDecals.push_back(decals);
    const CMwNodRef<CGameCtnBlock> block = new CGameCtnBlock;
    block->BlockInfo = model;

    std::string log;
    auto& dialog = Menus->Part<CDecalDialog>();
    // Writes the indices from 0 on: the second solid variant with its first decal gives "yes 10 ".
    const auto done = [&](bool isAccepted, const CDecalDialog::SChoice& choice) {
        log += isAccepted ? "yes " + std::to_string(choice.SolidVariant) + std::to_string(choice.Variant) + ' ' : "no ";
    };
    const auto isShown = [&](const char* button) { return Find(Menus->Dialogs, button)->GetIsVisible(); };
    dialog.DialogEditorSelectDecal_Show(*block, false, done);
    EXPECT_TRUE(isShown("ButtonSolidVariant1"));
    EXPECT_FALSE(isShown("ButtonType1"));
    Press(Menus->Dialogs, "ButtonSolidVariant2");
    // With one type and one density there is nothing to ask, so the dialog takes index 0 for both
    // and goes straight on to the decals.
    EXPECT_EQ(dialog.GetChoice().Type, 0u);
    EXPECT_EQ(dialog.GetChoice().Density, 0u);
    EXPECT_TRUE(isShown("ButtonVariant1"));
    EXPECT_FALSE(isShown("ButtonVariant2"));
    EXPECT_EQ(TextOf(*Menus->Dialogs->GetCurrentFrame(), "ButtonVariant1"), u"Old moss");
    EXPECT_EQ(TextOf(*Menus->Dialogs->GetCurrentFrame(), "ButtonType1"), u"Moss(1)");
    // Going back past the first step cancels the dialog, and `done` must hear of it exactly once.
    for (int i = 0; i < 4; ++i) Menus->RunAction("DialogEditorSelectDecal_OnBack");
    EXPECT_EQ(log, "no ");
    dialog.DialogEditorSelectDecal_Show(*block, false, done);
    Press(Menus->Dialogs, "ButtonSolidVariant2");
    Press(Menus->Dialogs, "ButtonVariant1");
    EXPECT_EQ(log, "no yes 10 ");
    dialog.DialogEditorSelectDecal_Show(*block, true, done);
    Press(Menus->Dialogs, "ButtonType1");
    Press(Menus->Dialogs, "ButtonDensity1");
    EXPECT_EQ(GetShown(Menus->Dialogs), "") << "the short form ends with the density";
}
