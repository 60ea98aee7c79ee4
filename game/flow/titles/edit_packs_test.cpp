#include "game/flow/titles/edit_packs.h"

#include "control/entry.h"
#include "core/engine.h"
#include "game/application/maps/load.h"
#include "game/asset_editors/packs/editor_packs.h"
#include "game/flow/titles/known_titles.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/object_info.h"
#include "game/menus/menu_controls.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "game/session/ctn_network.h"
#include "game/session/downloads/updater_list.h"
#include "game/session/start.h"
#include "plug/container/file_zip.h"
#include "script/engine.h"
#include "system/file_operations.h"
#include "tests/cards.h"
#include "tests/full_disk.h"
#include "tests/map_files.h"
#include "tests/members.h"
#include "tests/web_game.h"
#include "tests/web_server.h"

#include <algorithm>
#include <set>

namespace {

// A player at the page of the pack editor, with an account that the master server knows.
struct PackEditor : CWebGame {
    // Ends with Open(), so each test begins with the page ready. Dialogs, account, answers and
    // controls must all be in place before that, because the editor already shows a dialog and
    // asks the server for the author's packs while it opens.
    PackEditor()
    {
        CreateUserFolders();
        Platform->SetConfig(Config.Get());
        Platform->BasicDialogs = Dialogs;
        Dialogs->MenuContext = &Menus;
        // The tests find and press controls by these names. The frame that is current also tells
        // them the state: ButtonOk means a final message, ButtonNo a question, ButtonAbort
        // something to wait for.
        Dialogs->Dialogs = NewMenu(R"(FrameMessage: Label LabelMessage, Button ButtonOk
            FrameWaitMessage: Label LabelMessage, Button ButtonAbort
            FrameAskString: Label LabelMessage, Entry Entry, Button ButtonOk
            FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo
            FrameDialogSaveAs: Label LabelMessage, Button ButtonSave)");
        Platform->Game.MakeCurrent();
        Platform->Game.Dialogs = Dialogs.Get();
        StartNetwork(*Platform);
        CGameMasterServer& server = *Platform->Game.MasterServer;
        // Both ports lead to the local web server, so that it gets the requests whether or not
        // they are meant to be secure.
        server.ServerNonSecurePort = server.ServerSecurePort = Server.Web.Port;
        server.SetServer("127.0.0.1", "/online_game");
        server.IsEnabled = server.IsConnected = true;
        Profile->Init();
        Profile->AccountSettings->SetNickName(u"Ada");
        Profile->AccountSettings->SetAccount("ada");
        Platform->Game.Profile = Profile.Get();
        // The account has published one pack, with the id 7, which becomes the one card of the
        // grid. A newly registered pack gets the id 8.
        Server.Answers["GetCreditedPackages"] = "<c><p><i><i>7</i><n>Old skins</n></i></p></c>";
        Server.Answers["RegisterPackage"] = "<c><i>8</i></c>";
        // An empty <c/> is a success without data. Tests put an <e> element here instead when the
        // server has to refuse.
        Server.Answers["GetPackageRegistration"] = "<c/>";
        Server.Answers["RegisterCampaign"] = "<c/>";
        Platform->Menus->BasicDialogs = Dialogs;
        Platform->Menus->Menus = Pages;
        // The grid makes its cards from the template of this data type. ButtonSelection is what
        // ChooseExisting presses to select a pack.
        const CMwNodRef<CGameControlDataType> type = new CGameControlDataType;
        type->Name = "CreditedPackagesGroups";
        type->CardTemplate = NewCard({ "ButtonSelection" }).Get();
        Platform->SetResources(new CGameResources);
        Platform->Resources->GeneralCardManager = new CGameControlCardManager;
        Platform->Resources->GeneralCardManager->DataTypes.push_back(type);
        Grid->Id = CMwId("GridCreditedPackagesGroups");
        Grid->TryToSetPageSize(4, 1);
        GetCard()->AddControl(*Grid);
        // The editor binds itself to this entry. That shows the tests when it is open, and
        // GetEditor() reaches the editor through it.
        EntryName->Id = CMwId("EntryPackName");
        FindNamed<CControlContainer>(GetCard(), "FramePackInfo")->AddControl(*EntryName);
        Open();
    }
    // The routine is destroyed first, while the menus, the dialogs and the network that it uses
    // still exist. The cache of map infos is shared by the whole program, so it is emptied to keep
    // the maps of one test out of the next.
    ~PackEditor() override
    {
        Editing = {};
        EndNetwork(*Platform);
        Platform->Game.Profile = nullptr;
        MapInfoCache().ClearCache();
    }
    CGameMenuFrame* GetCard() const { return Pages->FindFrame(CMwId("FrameCreatePack")); }
    // Steps until the editor has bound itself to the name entry and its waiting dialog is gone, or
    // until the routine has ended. The requests made while opening are thrown away, so that tests
    // see only those they cause themselves.
    void Open()
    {
        Editing = EditPacks(*Platform);
        FramesUntil([&] { return !Step() || (EntryName->GetMemberOwner() && !Dialogs->IsDialogShown()); });
        Server.TakeRequests();
    }
    // Valid only while the editor is open, because the entry has no owner otherwise.
    CMwNod& GetEditor() const { return *EntryName->GetMemberOwner(); }
    // Resumes the routine once and then runs one frame of the game, in which dialogs and requests
    // move on. Returns false as soon as the routine has ended.
    bool Step()
    {
        const bool isOpen = Editing.Resume();
        Frame();
        return isOpen;
    }
    // Runs an action of the editor and gives it five frames to take effect, for example to open a
    // dialog. A failed ASSERT here ends only this helper, and the test goes on with its next line.
    void Do(const char* action)
    {
        ASSERT_TRUE(RunMemberAction(GetEditor(), action)) << action;
        for (int i = 0; i < 5; ++i) Step();
    }
    void AddFile(const CFastStringInt& folder, const CFastStringInt& name) { Choose("Contents_OnAdd", folder, name); }
    // The action must open the dialog for choosing a file, which Do() gives it time for. The path
    // and the name are written into the dialog as if the player had typed them. An empty name
    // chooses the folder itself, as the tests do for a campaign.
    void Choose(const char* action, const CFastStringInt& folder, const CFastStringInt& name)
    {
        Do(action);
        WriteMember(*Dialogs, "DialogSaveAs_Path", folder);
        WriteMember(*Dialogs, "String", name);
        ASSERT_TRUE(Press("ButtonSave"));
        for (int i = 0; i < 5; ++i) Step();
    }
    void ClearContents()
    {
        Do("Contents_OnClear");
        ASSERT_TRUE(Press("ButtonYes"));
        for (int i = 0; i < 5; ++i) Step();
    }
    // Selects the first card of the grid. The focus comes before the action, as with a real click.
    // The editor must already have filled the grid from the server's answer.
    void ChooseExisting()
    {
        CControlBase* const button = FindControlByName(Grid->GetCard(0), "ButtonSelection");
        ASSERT_TRUE(button && FocusControl(*button));
        button->OnAction();
        for (int i = 0; i < 5; ++i) Step();
    }
    // The order matters: the editor is closed, then the packs on the disk are scanned and
    // installed, and only then a new editor opens. It therefore starts from the disk and the
    // server's answers and remembers nothing of the session before.
    void ComeBackNextDay()
    {
        Editing = {};
        Platform->Packs.ScanAndInstall();
        Open();
    }
    // Adds a title with the environment "Moon", and opens the editor anew, so that it finds blocks and items of Moon.
    void OfferMoon()
    {
        const CMwNodRef<CGameCtnCollection> moon = new CGameCtnCollection;
        moon->CollectionId = CMwId("Moon");
        const CMwNodRef<CGameDrovaTitle> base = new CGameDrovaTitle;
        // The collection must be saved and its title listed before Open(), because EditPacks goes
        // through the collection files of all titles when it starts and adds the unknown ones to
        // the catalogue.
        base->CollectionFids.emplace_back(Files->GetDataFolder()->GetOrCreateFidByPath(u"Moon.Collection.Kvz"));
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(*base->CollectionFids[0].Fid, *moon));
        Editing = {};
        Platform->DrovaTitles.push_back(base);
        Open();
    }
    // The block is saved among the user's files. Maps refer to it by the returned Ident, so the
    // id, the collection and the author must be the same there.
    CMwNodRef<CGameCtnBlockInfo> MakeHut()
    {
        CMwNodRef<CGameCtnBlockInfo> hut = new CGameCtnBlockInfoClassic;
        hut->OnCreate();
        hut->Ident = { CMwId("Hut"), CMwId("Moon"), CMwId("ada") };
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFid(GetUserFile(u"Blocks\\Hut.Block.Kvz"), *hut));
        return hut;
    }
    // Presses "Create" or "Update", and returns the message at the end.
    std::string Create(bool replacesOther = false)
    {
        FindControlByName(GetCard(), "CardOk")->OnAction();
        // With `replacesOther`, each question on the way is answered with "Yes", however many
        // there are. Without it, a question keeps the loop from reaching its end, so a plain
        // Create() also checks that the editor asks nothing.
        FramesUntil([&] {
            Step();
            if (replacesOther) Press("ButtonYes");
            return FindControlByName(Dialogs->Dialogs->GetCurrentFrame(), "ButtonOk");
        });
        // Read before the button is pressed, since that closes the message.
        const std::string message = GetMessage();
        Press("ButtonOk");
        Step();
        return message;
    }
    // Presses "Create" or "Update", answers the first question with "Cancel", and returns that question.
    std::string GiveUpCreation()
    {
        FindControlByName(GetCard(), "CardOk")->OnAction();
        // The comma operator steps first and then gives the button as the condition.
        FramesUntil([&] { return Step(), FindControlByName(Dialogs->Dialogs->GetCurrentFrame(), "ButtonNo"); });
        const std::string question = GetMessage();
        // The requests up to the question are dropped here, so that the check below covers only
        // what follows the refusal: in 100 frames, nothing may reach the server.
        Server.TakeRequests();
        Press("ButtonNo");
        for (int i = 0; i < 100; ++i) Step();
        EXPECT_TRUE(Server.TakeRequests().empty());
        return question;
    }
    // It is not enough that the pack lies on the disk. It must be among the installed packs,
    // compared by the master of its file.
    bool IsInstalled(const CFastStringInt& path)
    {
        return std::ranges::any_of(Platform->Packs.Get(),
                                   [&](const auto& pack) { return &pack->Fid->GetMaster() == &GetUserFile(path); });
    }
    // Returns the text of the file `name` in the pack.
    std::string ReadText(const CFastStringInt& path, const CFastStringInt& name)
    {
        const CMwNodRef<CPlugFilePack> pack = Read(path);
        // The pack is installed into a folder that is used for nothing else, so that what is read
        // comes from the pack and not from a user file of the same name. A bad pack and a bad file
        // give different texts, which tells them apart in a failed test.
        CSystemFids& folder = Files->GetUserFolder()->GetOrCreateFolderByPath(u"Nowhere\\");
        if (!pack || !pack->Install(&folder, false)) return "none";
        const auto file = folder.GetFidByPath(name)->OpenForReading();
        std::string text(file ? file->GetSize() : 0, '\0');
        return file && file->ReadAll(text.data(), u32(text.size())) ? text : "unreadable";
    }
    // Returns null if the file is missing or is not a readable pack.
    CMwNodRef<CPlugFilePack> Read(const CFastStringInt& path)
    {
        CMwNodRef<CPlugFilePack> pack = new CPlugFilePack;
        return pack->LoadFromFid(GetUserFile(path)) ? pack : nullptr;
    }
    std::string List(const CFastStringInt& path) // lists the files of a pack
    {
        std::string names;
        const CMwNodRef<CPlugFilePack> pack = Read(path);
        CSystemFids& folder = Files->GetUserFolder()->GetOrCreateFolderByPath(u"Nowhere\\");
        if (!pack || !pack->Install(&folder, false)) return "none";
        for (const CSystemFid* const file : pack->ListFids()) {
            // Names are relative to the folder of installation, which makes them the paths inside
            // the pack. Each is followed by a blank, so expected lists end with one, too.
            CFastStringInt name;
            file->GetRelativePath(folder, &name);
            names += ToUtf8(name) + ' ';
        }
        return names;
    }

    const CMwNodRef<CGameDrovaSphere> Platform = new CGameDrovaSphere;
    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
    const CMwNodRef<CGameMenu> Pages =
        NewMenu("FrameCreatePack: Button CardBack, Button CardOk, Button CardCreateNew, Frame FramePackInfo, "
                "Frame FrameContents");
    // This entry, the grid and the pages belong to the test and outlive the editor. So a test can
    // still press a button after the editor is closed.
    const CMwNodRef<CControlEntry> EntryName = CreateControl<CControlEntry>();
    const CMwNodRef<CGameControlGridCard> Grid = CreateControl<CGameControlGridCard>();
    // The running editor. Assigning {} destroys the routine wherever it waits, which is how the
    // tests close the editor in the middle of something.
    CMwRoutine Editing;
};

} // namespace

// A pack that holds nothing but one skin is made in the folder of that skin, and has the contents
// of the zip instead of the zip itself. With a second file it becomes an ordinary pack in Packs,
// where both files keep their paths.
TEST_F(PackEditor, PutsThePackOfASkinBesideTheSkin)
{
    CPlugFileZip zip;
    Files.Disk.Write("user/Tmp/a.txt", "blue");
    // The file is called Icon.txt inside the zip and a.txt outside. A list that shows Icon.txt
    // therefore proves that the contents of the zip were taken over.
    ASSERT_TRUE(zip.OpenForWriting(GetUserFile(u"Skins\\Vehicles\\Car\\Blue.zip")) &&
                zip.AddFile(GetUserFile(u"Tmp\\a.txt"), u"Icon.txt") && zip.CloseWriting());
    // First the contents are missing, then the name is too short with its one letter. Both are
    // refused before the server hears of the pack.
    EXPECT_EQ(Create(), "You need to select some data to include in the pack.");
    AddFile(u"Skins\\Vehicles\\Car\\", u"Blue.zip");
    WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"B"));
    EXPECT_EQ(Create(), "You need to chose a name for the pack.");
    EXPECT_TRUE(Server.TakeRequests().empty());

    // The formatting code $f00 belongs to the name that is shown, but does not get into the file
    // name, which is Blue.Skin.Pack.Kvz.
    WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"$f00Blue"));
    EXPECT_EQ(Create(), "Pack successfully registered");
    EXPECT_EQ(List(u"Skins\\Vehicles\\Car\\Blue.Skin.Pack.Kvz"), "Icon.txt ");
    EXPECT_EQ(Read(u"Skins\\Vehicles\\Car\\Blue.Skin.Pack.Kvz")->Header.UsageSubDir, "Skins\\Vehicles\\Car\\");

    Files.Disk.Write("user/Skins/Horns/a.txt", "horn");
    // No name is written this time. The first file added after a creation begins a new pack and
    // gives it its name, here Blue.
    AddFile(u"Skins\\Vehicles\\Car\\", u"Blue.zip");
    AddFile(u"Skins\\Horns\\", u"a.txt");
    EXPECT_EQ(Create(), "Pack successfully registered");
    EXPECT_EQ(List(u"Packs\\Blue.Pack.Kvz"), "Skins\\Horns\\a.txt Skins\\Vehicles\\Car\\Blue.zip ");
    EXPECT_TRUE(IsInstalled(u"Packs\\Blue.Pack.Kvz"));

    AddFile(u"Skins\\Horns\\", u"a.txt"); // added by mistake, and deleted again before the pack is made
    ASSERT_TRUE(GetUserFile(u"Skins\\Horns\\a.txt").DeleteOnDisk(true));
    AddFile(u"Skins\\Vehicles\\Car\\", u"Blue.zip");
    WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Sky"));
    // The deleted file no longer counts, so the skin is alone again and gets a skin pack. The line
    // break after the first sentence shows that the message goes on with a warning. The file is
    // named after the pack, Sky, and not after Blue.zip.
    EXPECT_TRUE(Create().starts_with("Pack successfully registered\n"));
    EXPECT_EQ(List(u"Skins\\Vehicles\\Car\\Sky.Skin.Pack.Kvz"), "Icon.txt ");
}

// The former pack must stay on the disk, byte for byte, and stay installed until the server has
// accepted its successor.
TEST_F(PackEditor, KeepsTheOldPackWhenTheNewOneIsRefused)
{
    // Makes the pack Maps from one file with the given text. Questions are answered with "Yes",
    // because the second call replaces the pack of the first.
    const auto make = [&](const char* text) {
        Files.Disk.Write("user/Maps/a.txt", text);
        AddFile(u"Maps\\", u"a.txt");
        WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Maps"));
        return Create(true);
    };
    EXPECT_EQ(make("old"), "Pack successfully registered");
    const std::string old = Files.Disk.Read("user/Packs/Maps.Pack.Kvz");
    // An <e> element is a refusal, and its <m> text ends up in the message for the author. This
    // answer stays for the rest of the test, so none of the creations below can succeed and
    // replace the old pack.
    Server.Answers["RegisterPackage"] = "<e><v>3</v><m>No.</m></e>";
    EXPECT_EQ(make("new"), "Unable to register pack: No.\n");
    EXPECT_EQ(Files.Disk.Read("user/Packs/Maps.Pack.Kvz"), old);
    EXPECT_TRUE(IsInstalled(u"Packs\\Maps.Pack.Kvz"));
    // The new pack that was refused must not leave files behind in the folder for temporary files.
    EXPECT_TRUE(IsFolderEmpty(Files->GetFolderByPath(u":user:\\Tmp\\")->GetFullDirName()));

    // If the editor is closed at any moment of the creation, the old pack stays.
    for (int waits = 1; waits < 30; ++waits) {
        FindControlByName(GetCard(), "CardOk")->OnAction();
        // Closes the editor after 1 to 29 frames, so that each stage of the creation is cut off
        // once. "Yes" is pressed in each frame, since the creation would otherwise stop at the
        // question whether to replace the old pack.
        for (int i = 0; i < waits; ++i) Step(), Press("ButtonYes");
        Editing = {};
        EXPECT_TRUE(IsInstalled(u"Packs\\Maps.Pack.Kvz")) << waits;
        EXPECT_FALSE(Dialogs->IsDialogShown()) << waits;
        FindControlByName(GetCard(), "CardOk")->OnAction(); // the editor is closed, so its button does nothing
        // The next round needs a fresh editor with the same file and name, as the closed one took
        // its contents with it.
        Open();
        AddFile(u"Maps\\", u"a.txt");
        WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Maps"));
    }
    EXPECT_EQ(Files.Disk.Read("user/Packs/Maps.Pack.Kvz"), old);
}

// The pack that is in the way was not made with this editor. The editor asks in both cases: when
// another author made it, and when its header has the author's own login.
TEST_F(PackEditor, AsksBeforeItReplacesAnotherPack)
{
    for (const CFastString& author : { CFastString("carol"), GetAuthorIdentity(*Platform).Login }) {
        CPlugFilePack other;
        other.Header.AuthorLogin = author;
        Files.Disk.Write("user/Maps/a.txt", "new");
        // The other pack is written directly, with only its author set in the header, under the
        // very path that the editor will choose for the name Maps.
        ASSERT_TRUE(other.OpenForWriting(GetUserFile(u"Packs\\Maps.Pack.Kvz")) &&
                    other.AddFile(GetUserFile(u"Maps\\a.txt"), u"a.txt") && other.CloseWriting());
        const std::string old = Files.Disk.Read("user/Packs/Maps.Pack.Kvz");
        AddFile(u"Maps\\", u"a.txt");
        WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Maps"));
        // "No" comes first and must leave the old bytes and the chosen file alone, so that the
        // second press of "Create" can go on from there. "Yes" then replaces the pack.
        for (const char* const answer : { "ButtonNo", "ButtonYes" }) {
            FindControlByName(GetCard(), "CardOk")->OnAction();
            FramesUntil([&] { return Step(), FindControlByName(Dialogs->Dialogs->GetCurrentFrame(), answer); });
            ASSERT_TRUE(Press(answer)) << author;
            for (int i = 0; i < 100; ++i) Step();
            // Compares two truth values: the file is unchanged exactly if the answer was "No".
            EXPECT_EQ(Files.Disk.Read("user/Packs/Maps.Pack.Kvz") == old, answer == std::string("ButtonNo"));
        }
        // Closes the final message, so that the round for the second author begins without a
        // dialog.
        Press("ButtonOk");
        Step();
    }
}

TEST_F(PackEditor, BeginsWithANewPackWhileItAsksForTheOthers)
{
    // Leaves the page in the state that must not carry over: a published pack is selected and the
    // contents are shown.
    ChooseExisting();
    Do("PackInfo_EditContents");
    Editing = EditPacks(*Platform);
    // Unlike Open(), this does not wait for the dialog to go away, because the test looks at the
    // page while the server is still being asked.
    FramesUntil([&] { return !Step() || EntryName->GetMemberOwner(); });
    EXPECT_EQ(GetMessage(), "Please wait...");
    // Just the frame with the pack's name may be visible, and the frame of the contents that was
    // open before must be hidden again.
    for (const char* const frame : { "FramePackInfo", "FrameContents" })
        EXPECT_EQ(FindControlByName(GetCard(), frame)->GetIsVisible(), frame == CFastString("FramePackInfo")) << frame;
}

// Closing the editor must also close the dialog it has open, whichever action opened it. The empty
// string stands for the opening of the editor itself.
TEST_F(PackEditor, CanBeClosedAtAnyTime)
{
    const char* const actions[] = { "",
                                    "Contents_OnAdd",
                                    "PackInfo_EditTitle",
                                    "Title_OnButtonPreview",
                                    "TitleSolo_ChooseMode",
                                    "TitleSolo_ChooseCampaignName" };
    for (const char* const action : actions) {
        // Shows that at least one of the delays caught a dialog on the screen. Without it, an
        // action that never asks anything would pass the test without testing anything.
        bool hasAsked = false;
        // Tries 0 to 7 frames between the action and the closing, to hit the moments before,
        // during and after the dialog appears.
        for (int waits = 0; waits < 8; ++waits) {
            if (*action) {
                ASSERT_TRUE(RunMemberAction(GetEditor(), action)) << action;
            } else
                Editing = EditPacks(*Platform);
            for (int i = 0; i < waits; ++i) Step();
            hasAsked |= Dialogs->IsDialogShown();
            Editing = {};
            EXPECT_FALSE(Dialogs->IsDialogShown()) << action << waits;
            Open();
        }
        EXPECT_TRUE(hasAsked) << action;
    }
}

TEST_F(PackEditor, UpdatesPacksOfTheAccount)
{
    ASSERT_EQ(Grid->GetItemCount(), 1u);
    ChooseExisting();
    EXPECT_EQ(Member<CFastStringInt>(GetEditor(), "PackInfo_PackName"), u"Old skins");
    Files.Disk.Write("user/Maps/a.txt", "x");
    AddFile(u"Maps\\", u"a.txt");
    // The pack with the id 7 is known to the server, but its file is not on this disk. The editor
    // cannot tell what the update would drop, so it asks. The marks $< and $> enclose the name in
    // the message.
    EXPECT_EQ(GiveUpCreation(),
              "The version of \"$<Old skins$>\" that you published last could not be found.\nReplace it?");
    // Giving up keeps the file and the name, so the same pack can be created without choosing
    // anything again.
    EXPECT_EQ(Create(true), "Pack successfully registered");
    const auto asked = Server.TakeRequests();
    ASSERT_FALSE(asked.empty());
    // The first request carries the id of the selected pack, so that the server updates it and
    // does not register another.
    EXPECT_NE(asked[0].Body.find("<i>7</i>"), std::string::npos) << asked[0].Body;

    AddFile(u"Maps\\", u"a.txt");
    WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"New maps"));
    FindControlByName(GetCard(), "CardOk")->OnAction();
    // Steps until the waiting dialog can be cancelled. The earlier requests were taken above, so
    // an empty list at the end means that the pack was cancelled before anything was sent.
    FramesUntil([&] { return Step(), Press("ButtonAbort"); });
    for (int i = 0; i < 100; ++i) Step();
    EXPECT_TRUE(Server.TakeRequests().empty()) << "the author has cancelled it";
}

// The author adds a file to a published pack. The other files of the pack stay in it, also those that are not on the
// disk any more.
TEST_F(PackEditor, KeepsTheOtherFilesOfAnUpdatedPack)
{
    for (const char* const name : { "a", "b", "c" }) Files.Disk.Write(std::string("user/Maps/") + name + ".txt", name);
    // Each round starts a new editor, which has to read the contents of the published pack from
    // the pack's file.
    const auto open = [&] {
        ComeBackNextDay();
        ChooseExisting();
    };
    Server.Answers["GetCreditedPackages"] = "<c><p><i><i>7</i><n>Cup</n></i></p></c>";
    open();
    AddFile(u"Maps\\", u"a.txt");
    AddFile(u"Maps\\", u"b.txt");
    // No file of the pack Cup exists yet, so this first creation brings up a question that is
    // answered with "Yes".
    EXPECT_EQ(Create(true), "Pack successfully registered");
    // From here on b.txt exists only in the published pack, while a.txt on the disk is newer than
    // the packed one. The next pack must take b.txt from the former pack and a.txt from the disk.
    ASSERT_TRUE(GetUserFile(u"Maps\\b.txt").DeleteOnDisk(true));
    Files.Disk.Write("user/Maps/a.txt", "newer");
    open();
    AddFile(u"Maps\\", u"c.txt");
    EXPECT_EQ(Create(), "Pack successfully registered");
    EXPECT_EQ(List(u"Packs\\Cup.Pack.Kvz"), "Maps\\a.txt Maps\\b.txt Maps\\c.txt ");
    EXPECT_TRUE(Read(u"Packs\\Cup.Pack.Kvz")->IncludedPacks.Records.empty())
        << "it does not need its own former version";

    // The file b.txt changes before the pack is opened in the editor. The deleted c.txt comes back afterwards.
    ASSERT_TRUE(GetUserFile(u"Maps\\c.txt").DeleteOnDisk(true));
    ComeBackNextDay();
    // One file changes before the pack is selected and one returns after it. Both new texts must
    // arrive, so it is not enough for the editor to look at the disk only at the moment of
    // selection.
    Files.Disk.Write("user/Maps/b.txt", "b is new");
    ChooseExisting();
    Files.Disk.Write("user/Maps/c.txt", "c is new");
    EXPECT_EQ(Create(), "Pack successfully registered");
    const std::pair<const char16_t*, const char*> files[] = { { u"a", "newer" },
                                                              { u"b", "b is new" },
                                                              { u"c", "c is new" } };
    for (const auto& [name, text] : files)
        EXPECT_EQ(ReadText(u"Packs\\Cup.Pack.Kvz", u"Maps\\" + CFastStringInt(name) + u".txt"), text);

    // The published pack has a newer version of a.txt than this computer, as if the pack came from another computer. So
    // the editor asks before the older file replaces the newer one.
    Files.Disk.Write("user/Maps/a.txt", "old");
    // One less than the creation date of the pack, so that the file on the disk counts as the
    // older one.
    SetFileLastWriteTime(GetUserFile(u"Maps\\a.txt").GetFullFileName(),
                         Read(u"Packs\\Cup.Pack.Kvz")->Header.CreationDate - 1);
    open();
    const std::string question = GiveUpCreation();
    EXPECT_NE(question.find("in another version:\n$<Maps\\a.txt$>\nReplace it?"), question.npos) << question;
    // Without a file of its own on the disk, the editor has nothing that could replace the packed
    // version. It keeps "newer" and asks no question.
    ASSERT_TRUE(GetUserFile(u"Maps\\a.txt").DeleteOnDisk(true));
    open();
    EXPECT_EQ(Create(), "Pack successfully registered");
    EXPECT_EQ(ReadText(u"Packs\\Cup.Pack.Kvz", u"Maps\\a.txt"), "newer");

    // The author deletes a file and the pack that holds it while the editor is open. The editor then lists the file as
    // missing.
    Files.Disk.Write("user/Maps/a.txt", "a is new");
    ComeBackNextDay();
    ChooseExisting();
    ASSERT_TRUE(GetUserFile(u"Maps\\a.txt").DeleteOnDisk(true));
    ASSERT_TRUE(std::filesystem::remove(Files.Disk.Host / "user/Packs/Cup.Pack.Kvz"));
    // Adding a file makes the editor put the list of contents together again, after both sources
    // of a.txt are gone.
    AddFile(u"Maps\\", u"c.txt");
    const std::string contents = ToUtf8(Member<CFastStringInt>(GetEditor(), "Contents_Contents"));
    EXPECT_NE(contents.find("Missing files:\n$<Maps\\a.txt$>"), std::string::npos) << contents;
}

// Other players cannot tell two packs of one author and one name apart, so the second one replaces the first.
TEST_F(PackEditor, ReplacesAPublishedPackOfTheSameName)
{
    Files.Disk.Write("user/Maps/Cup.txt", "x");
    // Creates the pack and returns the beginning of the first request, up to the first "<t". If
    // the pack's id is in there, an existing pack is updated. Older requests are dropped first, so
    // that the first one belongs to this creation.
    const auto publish = [&](bool isSureToReplace) {
        Server.TakeRequests();
        EXPECT_EQ(Create(isSureToReplace), "Pack successfully registered");
        const auto asked = Server.TakeRequests();
        return asked.empty() ? "nothing" : asked[0].Body.substr(0, asked[0].Body.find("<t"));
    };
    AddFile(u"Maps\\", u"Cup.txt");
    // The list of the server changes only after the editor has opened, so the first creation still
    // registers a new pack and sends no id.
    Server.Answers["GetCreditedPackages"] = "<c><p><i><i>8</i><n>Cup</n></i></p></c>";
    EXPECT_EQ(publish(false).find("<i>8</i>"), std::string::npos);
    ChooseExisting();
    // Selected from the grid, the pack is known by its id, and no question is needed.
    EXPECT_NE(publish(false).find("<i>8</i>"), std::string::npos);
    AddFile(u"Maps\\", u"Cup.txt"); // adding a file here begins a new pack, but with the name of the old one
    // The pack is new to the editor but has the name of a published one. After a "Yes", it takes
    // over the id 8 instead of getting a second entry.
    EXPECT_NE(publish(true).find("<i>8</i>"), std::string::npos);

    // The master server has registered the pack, but its answer is an error.
    WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Cup 2"));
    AddFile(u"Maps\\", u"Cup.txt");
    Server.Answers["GetPackageRegistration"] = "<e><v>3</v><m>Busy.</m></e>";
    // For the author the creation has failed, although the server now knows the pack. The list
    // below therefore has "Cup 2" with the id 9.
    EXPECT_EQ(Create(), "Unable to register pack: Busy.\n");
    Server.Answers["GetPackageRegistration"] = "<c/>";
    Server.Answers["GetCreditedPackages"] = "<c><p><i><i>9</i><n>Cup 2</n></i></p></c>";
    Server.TakeRequests();
    EXPECT_EQ(Create(true), "Pack successfully registered");
    // The second try must find the pack by its name and send the id 9, or the author would have
    // two packs named "Cup 2".
    EXPECT_NE(Server.TakeRequests()[1].Body.find("<i>9</i>"), std::string::npos);

    // The author agrees to replace the pack "Cup 2", but the new pack cannot be registered. The author then gives it
    // another name, under which it must not replace "Cup 2" any more.
    WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Cup 2"));
    AddFile(u"Maps\\", u"Cup.txt");
    Server.Answers["GetPackageRegistration"] = "<e><v>3</v><m>Busy.</m></e>";
    EXPECT_EQ(Create(true), "Unable to register pack: Busy.\n");
    Server.Answers["GetPackageRegistration"] = "<c/>";
    WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Cup 3"));
    Server.TakeRequests();
    EXPECT_EQ(Create(), "Pack successfully registered");
    // The consent was given for the name "Cup 2" and ends with it: the request for "Cup 3" does
    // not carry the id 9.
    EXPECT_EQ(Server.TakeRequests()[1].Body.find("<i>9</i>"), std::string::npos);
}

TEST_F(PackEditor, AsksBeforeTheChosenFilesAreGivenUp)
{
    Files.Disk.Write("user/Maps/a.txt", "x");
    // "CardCreateNew" leaves the editor open after "Yes", so the same test can go on with
    // "CardBack", which ends it.
    for (const char* const button : { "CardCreateNew", "CardBack" }) {
        AddFile(u"Maps\\", u"a.txt");
        for (const char* const answer : { "ButtonNo", "ButtonYes" }) {
            // The name was taken from a.txt. In the second round of the answers it shows that "No"
            // has kept the pack as it was.
            EXPECT_EQ(Member<CFastStringInt>(GetEditor(), "PackInfo_PackName"), u"a");
            FindControlByName(GetCard(), button)->OnAction();
            for (int i = 0; i < 5; ++i) Step();
            ASSERT_TRUE(Press(answer)) << button;
            for (int i = 0; i < 5; ++i) Step();
        }
    }
    // The "Yes" after "CardBack" has ended the routine.
    EXPECT_FALSE(Editing.Resume());
    Open();
    FindControlByName(GetCard(), "CardBack")->OnAction();
    for (int i = 0; i < 5; ++i) Step();
    // With no file chosen, the same button leaves at once, without a question to answer.
    EXPECT_FALSE(Editing.Resume()) << "there is nothing to lose";
}

// An author who begins a title again on another computer is asked first, because the empty title would replace the
// published one.
TEST_F(PackEditor, AsksBeforeATitleBeginsAnewOnAnotherComputer)
{
    // The <t> element marks the published pack as a title and holds its id. The page was opened
    // with another list, so the editor must be opened again to get this one.
    Server.Answers["GetCreditedPackages"] = "<c><p><i><i>7</i><t>Foo@ada</t><n>Foo</n></i></p></c>";
    Editing = {};
    Open();
    ASSERT_EQ(Grid->GetItemCount(), 1u);
    ChooseExisting();
    EXPECT_TRUE(Member<bool>(GetEditor(), "PackInfo_IsTitlePack"));
    // Neither the pack nor the descriptor is on this disk, so the title would be published empty.
    const std::string question = GiveUpCreation();
    EXPECT_NE(question.find("could not be found"), question.npos) << question;
}

// Two titles get two ids, whatever language their names are in.
TEST_F(PackEditor, GivesEachTitleItsOwnIdInAnyLanguage)
{
    // None of the names has a character of ASCII, so the editor cannot simply use them as ids.
    const CFastStringInt names[] = { u"\u8d5b\u8f66", u"\u8dd1\u9177", u"\u0413\u043e\u043d" };
    std::string published;
    std::set<CFastStringInt> ids;
    for (const CFastStringInt& name : names) {
        WriteMember(GetEditor(), "PackInfo_PackName", name);
        Do("PackInfo_EditTitle");
        // The dialog offers the part of the id before the "@". The login of the author completes
        // it, as in Foo@ada.
        const CFastStringInt id = Dialogs->String + u"@ada";
        ids.insert(id);
        ASSERT_TRUE(Press("ButtonOk"));
        // Only the id is changed for the file system. The name stays as the author wrote it.
        EXPECT_EQ(Member<CFastStringInt>(GetEditor(), "PackInfo_PackName"), name);
        Files.Disk.Write("user/Packs/" + ToUtf8(id) + "/Logos.png", ToUtf8(name));
        Files.Disk.Write("user/Scripts/Modes/" + ToUtf8(id) + ".Script.txt", ToUtf8(name));
        Choose("TitleSolo_ChooseMode", u"Modes\\", id + u".Script.txt");
        AddFile(u"Packs\\" + id + u"\\", u"Logos.png");
        // Each published title is added to the server's list, so that the editor knows the earlier
        // ids as taken when it offers the next one.
        published +=
            "<i><i>" + std::to_string(ids.size()) + "</i><t>" + ToUtf8(id) + "</t><n>" + ToUtf8(name) + "</n></i>";
        Server.Answers["GetCreditedPackages"] = "<c><p>" + published + "</p></c>";
        EXPECT_EQ(Create(), "Pack successfully registered");
    }
    EXPECT_EQ(ids.size(), std::size(names));
    // The name of the first title is used again. Its id belongs to a published title, so the
    // editor must offer one that is not in the set.
    WriteMember(GetEditor(), "PackInfo_PackName", names[0]);
    Do("PackInfo_EditTitle");
    EXPECT_FALSE(ids.contains(Dialogs->String + u"@ada")) << "another title has this id";
    const CFastStringInt longName = u"\u4e2d\u56fd\u5927\u5956\u8d5b\u8f66\u573a";
    // The two long names differ only in their last character. If their ids were cut or reduced to
    // the same text, the second title would open the descriptor of the first and show its comment.
    for (const CFastStringInt& name : { longName + u'1', longName + u'2' }) {
        WriteMember(*Dialogs, "String", name);
        ASSERT_TRUE(Press("ButtonOk"));
        EXPECT_EQ(Member<CFastStringInt>(GetEditor(), "PackInfo_Comment"), u"")
            << "the comment belongs to another title";
        WriteMember(GetEditor(), "PackInfo_Comment", name);
        // Leaves the title, which saves the comment, and opens the dialog for the id again, ready
        // for the next name.
        FindControlByName(GetCard(), "CardCreateNew")->OnAction();
        for (int i = 0; i < 5; ++i) Step();
        Do("PackInfo_EditTitle");
    }
}

// An id that begins with "#" would be read as a number, so that "#Racing" and "#Speed" would be one title.
TEST_F(PackEditor, GivesNoTitleAnIdThatIsReadAsANumber)
{
    // Only a "#" at the beginning is replaced: "#Racing" becomes "_Racing", while "Cup #1" stays
    // as it is.
    for (const auto& [name, id] : { std::pair(u"#Racing", "_Racing"), { u"Cup #1", "Cup #1" } }) {
        WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(name));
        Do("PackInfo_EditTitle");
        EXPECT_EQ(ToUtf8(Dialogs->String), id);
        // The name is typed over the offered id, so the rule has to hold for input as well as for
        // the offer.
        WriteMember(*Dialogs, "String", CFastStringInt(name));
        ASSERT_TRUE(Press("ButtonOk"));
        // Adds the descriptor of the title, which is only found there if the editor has made the
        // folder from the corrected id.
        AddFile(u"Packs\\" + Widen(id) + u"@ada\\", u"DrovaSphereTitle.xml");
        Server.TakeRequests();
        EXPECT_EQ(Create(), "Pack successfully registered");
        std::string sent;
        // The requests are joined, because it does not matter which of them carries the id of the
        // title.
        for (const auto& request : Server.TakeRequests()) sent += request.Body;
        EXPECT_NE(sent.find("<t>" + std::string(id) + "@ada</t>"), sent.npos) << sent;
    }
}

// A title that was begun but never packed must be found again by typing its name, with the comment
// that was saved in its descriptor.
TEST_F(PackEditor, FindsAnUnfinishedTitleByItsName)
{
    for (const CFastStringInt& name : { CFastStringInt(u"Oasis"), CFastStringInt(u"J\u00f6rg") }) {
        WriteMember(GetEditor(), "PackInfo_PackName", name);
        Do("PackInfo_EditTitle");
        ASSERT_TRUE(Press("ButtonOk"));
        WriteMember(GetEditor(), "PackInfo_Comment", name);
        FindControlByName(GetCard(), "CardBack")->OnAction();
        for (int i = 0; i < 5; ++i) Step();
        ComeBackNextDay();
        Do("PackInfo_EditTitle");
        // "OASIS" must lead to the title Oasis, so upper and lower case do not matter. The other
        // name has a letter outside ASCII and is typed just as before.
        WriteMember(*Dialogs, "String", name == u"Oasis" ? u"OASIS" : name);
        ASSERT_TRUE(Press("ButtonOk"));
        EXPECT_EQ(Member<CFastStringInt>(GetEditor(), "PackInfo_Comment"), name);
        ComeBackNextDay();
    }
    // Typing the id in capitals has not changed the id in the descriptor.
    EXPECT_NE(Files.Disk.Read("user/Packs/Oasis@ada/DrovaSphereTitle.xml").find("<id>Oasis@ada</id>"),
              std::string::npos);
}

// The author works at two computers. The files at this one are older than the published ones, or missing.
TEST_F(PackEditor, AsksBeforeATitleLosesWhatAnotherComputerHasPublished)
{
    // Lets the updater install a downloaded pack through the platform of this test.
    static_cast<CGameCtnNetwork&>(*Platform->Network).Downloads->MountPack = [this](CSystemFid& file) {
        return Platform->MountPack(file);
    };
    // Writes both files with the given text: a.txt directly, and b.zip with a.txt inside. So the
    // comparison with the published pack is tested for a plain file and for a zip.
    const auto write = [&](const char* text) {
        CPlugFileZip zip;
        Files.Disk.Write("user/Maps/a.txt", text);
        ASSERT_TRUE(zip.OpenForWriting(GetUserFile(u"Maps\\b.zip")) &&
                    zip.AddFile(GetUserFile(u"Maps\\a.txt"), u"a.txt") && zip.CloseWriting());
    };
    const auto publish = [&](const char* text) {
        write(text);
        EXPECT_EQ(Create(), "Pack successfully registered");
    };
    WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Foo"));
    Do("PackInfo_EditTitle");
    ASSERT_TRUE(Press("ButtonOk"));
    write("old");
    for (const char16_t* const name : { u"a.txt", u"b.zip" }) AddFile(u"Maps\\", name);
    Server.Answers["GetCreditedPackages"] = "<c><p><i><i>8</i><t>Foo@ada</t><n>Foo</n></i></p></c>";
    publish("new");
    // Keeps the pack with the new text as the published one: its bytes for the web server and its
    // checksum for the master server. It must be read now, since the next creation overwrites the
    // file.
    Server.Files["/Foo"] = Files.Disk.Read("user/Packs/Foo.Title.Pack.Kvz");
    const SSha256 last = Read(u"Packs\\Foo.Title.Pack.Kvz")->Checksum;
    ChooseExisting();
    // The older text gets the later date here, as if the new one came from a computer whose clock is slow.
    publish("old");

    // From here on, the master server names the checksum of the new pack as the latest, and tells
    // where to download it. The pack on this disk is the later one with "old", so the two differ.
    Server.Answers["UpdateDrovaSphereStationInfos"] = "<c><h>" + ChecksumToHex(last) + "</h><o>1</o></c>";
    Server.Answers["GetPackageUpdateUrl"] = "<c><u><i><u>" + GetUrl("/Foo") + "</u><n>1</n></i></u></c>";
    Profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>()->AddStation(7, 0, CMwId("Foo@ada"), last, 0);
    Platform->RefreshStations();
    // The installed packs are scanned, the list of titles is emptied and then filled from those
    // packs, so that the title is known from the old pack alone.
    ComeBackNextDay();
    Platform->DrovaTitles.clear();
    AddTitlesFromPacks(*Platform);
    // Selects the title and refuses the question. Both files must be named in it, which the editor
    // can only know after it has fetched the published pack.
    const auto ask = [&] {
        ChooseExisting();
        const std::string question = GiveUpCreation();
        EXPECT_NE(question.find("in another version:\n$<Maps\\a.txt$>\n$<Maps\\b.zip$>\nReplace it?"), question.npos)
            << question;
    };
    // The editor sends two requests before it can download. Each one is left without an answer in
    // turn, and the author must be able to cancel the wait.
    for (const std::string silent : { "UpdateDrovaSphereStationInfos", "GetPackageUpdateUrl" }) {
        Server.Mischief[silent] = CStandInMasterServer::Silence;
        ChooseExisting();
        FindControlByName(GetCard(), "CardOk")->OnAction();
        // Waits until the silent request has arrived, so that "Cancel" hits exactly this wait and
        // not an earlier one.
        FramesUntil([&] { return Step(), std::ranges::count(Server.TakeRequestNames(), silent) != 0; });
        ASSERT_TRUE(Press("ButtonAbort"));
        for (int i = 0; i < 100; ++i) Step();
        EXPECT_FALSE(Dialogs->IsDialogShown()) << "after \"Cancel\": " << GetMessage();
        Server.Mischief.clear();
    }
    // The master server tells where the pack is, but the web server there never answers. The author cancels the
    // download.
    CScriptedWebServer stuck([](const std::string&) { return std::string(CScriptedWebServer::kSilence); });
    const std::string address = Server.Answers.at("GetPackageUpdateUrl");
    Server.Answers["GetPackageUpdateUrl"] = "<c><u><i><u>" + stuck.GetUrl() + "/Foo</u><n>1</n></i></u></c>";
    ChooseExisting();
    FindControlByName(GetCard(), "CardOk")->OnAction();
    FramesUntil([&] { return Step(), GetMessage().starts_with("Downloading"); });
    // Cancelling a download brings up a question of its own, which is answered with "Yes". After
    // that, no dialog may remain and the creation must be over.
    for (const char* const button : { "ButtonAbort", "ButtonYes" }) {
        ASSERT_TRUE(Press(button));
        for (int i = 0; i < 100; ++i) Step();
    }
    EXPECT_FALSE(Dialogs->IsDialogShown()) << "after \"Cancel\": " << GetMessage();
    Server.Answers["GetPackageUpdateUrl"] = address;
    ask();
    for (const char16_t* const name : { u"a.txt", u"b.zip" })
        ASSERT_TRUE(GetUserFile(u"Maps\\" + CFastStringInt(name)).DeleteOnDisk(true));
    // Missing files are treated like outdated ones: the question names the same two.
    ask();
    // The zip is written anew, but holds the same text as the published one. Create() gets through
    // without a question, so equal contents are enough for the editor.
    write("new");
    EXPECT_EQ(Create(), "Pack successfully registered") << "the files are those of the published pack";
}

// A title takes along whatever its mode, its campaign and the folders of its descriptor refer to,
// also at second hand.
TEST_F(PackEditor, PacksWhatTheFilesOfATitleNeed)
{
    CMwEngineMain engines;
    // Without the script engine, the editor could not follow the #Include lines.
    engines.RegisterEngine(std::make_unique<CScriptEngine>());
    const CMwNodRef<CGameCtnChallenge> map = CMapFiles::MakeMap("A", u"A");
    const CMwNodRef<CGameCtnChallenge> other = CMapFiles::MakeMap("B", u"B"), later = CMapFiles::MakeMap("C", u"C");
    map->Identifier.Collection = other->Identifier.Collection = later->Identifier.Collection = CMwId("Moon");
    // The block Hut stands on the map A only. It gets into the pack because A needs it, since the
    // test never adds it.
    map->Blocks.emplace_back(new CGameCtnBlock)->Identifier = MakeHut()->Ident;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(GetUserFile(u"Maps\\Foo\\White\\A.Map.Kvz"), *map) &&
                CSystemArchiveNod::SaveNodToFid(GetUserFile(u"Maps\\Foo\\White\\B.Map.Kvz"), *other) &&
                CSystemArchiveNod::SaveNodToFid(GetUserFile(u"Work\\Maps\\C.Map.Kvz"), *later));
    // Race includes Sums, and Later includes Times, so both libraries must be found. Club is only
    // named in a comment of Race and must stay out of the pack. The descriptor asks for the folder
    // Work, which brings in Later and the map C.
    const std::pair<const char*, const char*> files[] = {
        { "Scripts/Modes/Race.Script.txt",
          "// see \"Club.Script.txt\"\n#Include \"Libs/Sums.Script.txt\" as S\nmain() {}" },
        { "Scripts/Club.Script.txt", "Text GetPassword() { return \"secret\"; }" },
        { "Scripts/Libs/Sums.Script.txt", "Integer Sum() { return 1; }" },
        { "Scripts/Libs/Times.Script.txt", "Integer Time() { return 1; }" },
        { "Work/Scripts/Libs/Later.Script.txt",
          "#Include \"Libs/Times.Script.txt\" as T\nInteger Later() { return 1; }" },
        { "Packs/Foo@ada/DrovaSphereTitle.xml",
          R"(<drovasphere_title><folders><folder name="Work"/></folders></drovasphere_title>)" },
    };
    for (const auto& [path, text] : files) Files.Disk.Write(std::string("user/") + path, text);
    // Comes after the files are written and opens the editor anew, so that the catalogue has the
    // collection Moon and the block in it.
    OfferMoon();
    WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Foo"));
    Do("PackInfo_EditTitle");
    WriteMember(*Dialogs, "String", CFastStringInt(u"Foo"));
    ASSERT_TRUE(Press("ButtonOk"));
    Choose("TitleSolo_ChooseMode", u"Modes\\", u"Race.Script.txt");
    // The name is empty because a campaign is a folder of maps, here the one with A and B.
    Choose("TitleSolo_ChooseCampaignName", u"Foo\\", u"");
    EXPECT_EQ(Create(), "Pack successfully registered");
    // The files of Work lose that folder in the pack: Work\Maps\C.Map.Kvz becomes Maps\C.Map.Kvz.
    // The campaign file is made by the editor, and Club.Script.txt is not in the list.
    EXPECT_EQ(List(u"Packs\\Foo.Title.Pack.Kvz"),
              "Blocks\\Hut.Block.Kvz DrovaSphereTitle.xml Foo@ada.Campaign.Kvz Maps\\C.Map.Kvz "
              "Maps\\Foo\\White\\A.Map.Kvz Maps\\Foo\\White\\B.Map.Kvz Scripts\\Libs\\Later.Script.txt "
              "Scripts\\Libs\\Sums.Script.txt Scripts\\Libs\\Times.Script.txt Scripts\\Modes\\Race.Script.txt ");
}

// The author chooses a mode and a campaign for a title, and publishes it. The title must then work for players who have
// only its pack.
TEST_F(PackEditor, MakesATitleThatWorksFromItsPackAlone)
{
    CMwEngineMain engines;
    engines.RegisterEngine(std::make_unique<CScriptEngine>());
    // The #Include is inside a string that holds the text of a page, with its quotes escaped. The
    // library must still be found, as the page needs it when the mode runs.
    Files.Disk.Write("user/Scripts/Modes/Race.Script.txt",
                     R"(#BeginSection "Ui"
                        Text GetPage() { return "<script>#Include \"Libs/Page.Script.txt\" as Page</script>"; }
                        #EndSection
                        main() {})");
    Files.Disk.Write("user/Scripts/Libs/Page.Script.txt", "");
    const CMwNodRef<CGameCtnChallenge> map = CMapFiles::MakeMap("A", u"A");
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(GetUserFile(u"Maps\\Foo\\White\\A.Map.Kvz"), *map));
    // The descriptor comes from somebody who wants to have the private files of this player.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(GetUserFile(u"Config\\Ada.Profile.Kvz"), *Profile));
    // The file and the two folders, one of them with an empty name, all cover the player's
    // profile. The list of the pack below must not have it.
    Files.Disk.Write("user/Packs/Foo@ada/DrovaSphereTitle.xml",
                     R"(<drovasphere_title><files><file name="Config\Ada.Profile.Kvz"/></files>
                        <folders><folder name=""/><folder name="Config"/></folders></drovasphere_title>)");
    // Brings the editor to the title Foo, through the same steps as a player. It is used a second
    // time after the pack has been tried out.
    const auto edit = [&] {
        WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Foo"));
        Do("PackInfo_EditTitle");
        WriteMember(*Dialogs, "String", CFastStringInt(u"Foo"));
        ASSERT_TRUE(Press("ButtonOk"));
        ASSERT_TRUE(Member<bool>(GetEditor(), "PackInfo_IsTitlePack"));
    };
    edit();
    Choose("TitleSolo_ChooseMode", u"Modes\\", u"Race.Script.txt");
    Choose("TitleSolo_ChooseCampaignName", u"Foo\\", u"");
    // No such page exists. The preview answers with a message, and the creation ends with a
    // warning but still succeeds.
    WriteMember(GetEditor(), "TitleMenu_DrovalinkName", CFastString("file://Foo.xml"));
    Do("Title_OnButtonPreview");
    EXPECT_TRUE(Press("ButtonOk"));
    // The creation succeeds, although the environment of the map and the page Foo.xml are missing.
    EXPECT_TRUE(Create().starts_with("Pack successfully registered\n"));
    const auto asked = Server.TakeRequests();
    // The first of the four requests sends one file along, and the third registers the campaign.
    ASSERT_EQ(asked.size(), 4u);
    EXPECT_EQ(asked[0].Attachments.size(), 1u) << "the small pack that shows the title to others";
    EXPECT_EQ(asked[2].Name, "RegisterCampaign");

    EXPECT_EQ(List(u"Packs\\Foo.Title.Pack.Kvz"), "DrovaSphereTitle.xml Foo@ada.Campaign.Kvz "
                                                  "Maps\\Foo\\White\\A.Map.Kvz Scripts\\Libs\\Page.Script.txt "
                                                  "Scripts\\Modes\\Race.Script.txt ");

    // The title must work without the files from which its pack was made.
    for (const CFastStringInt path : { u"Maps\\Foo\\White\\A.Map.Kvz", u"Scripts\\Modes\\Race.Script.txt",
                                       u"Packs\\Foo@ada\\DrovaSphereTitle.xml" })
        ASSERT_TRUE(GetUserFile(path).DeleteOnDisk(true));
    const CGameEditorPacks::FTitle title = Platform->FindTitle(CMwId("Foo@ada"));
    ASSERT_TRUE(title);
    CSystemFid* const packs[] = { title->Pack.Fid.Get() };
    // The pack must be opened before ResolveDescFiles, since the paths in the descriptor lead to
    // files inside it.
    ASSERT_TRUE(Platform->Packs.OpenTitle(packs));
    title->ResolveDescFiles();
    EXPECT_EQ(title->MenuMainDrovalinkUrl, "file://Foo.xml");
    ASSERT_TRUE(title->SoloModeFid.Fid && title->SoloModeFid.Fid->Exists());
    const auto campaign = LoadNodRefFromFid<CGameCtnCampaign>(*title->SoloCampaignFid.Fid);
    // Loading the campaign is not enough. Its map must also lead to an existing file, which can
    // now only be the packed one.
    ASSERT_TRUE(campaign && campaign->LoadMaps());
    ASSERT_EQ(campaign->GetMapCount(), 1u);
    EXPECT_TRUE(campaign->GetMapByGlobalIndex(0)->GetFid() && campaign->GetMapByGlobalIndex(0)->GetFid()->Exists());
    Platform->Packs.CloseTitle();

    edit();
    WriteMember(GetEditor(), "TitleMenu_DrovalinkName", CFastString("file://Foo.xml"));
    {
        // While this object lives, writing to the disk fails. The title cannot be saved then, so
        // trying it out must stop with a message and leave the editor open with its changes.
        const CFullDisk disk(0);
        Do("Title_Test");
    }
    EXPECT_TRUE(GetMessage().starts_with("Error: couldn't update title description."));
    ASSERT_TRUE(Press("ButtonOk"));
    ASSERT_TRUE(Step()) << "the editor still has the changes";
    // Do() is not used here, because the routine ends with this action and would be resumed after
    // its end.
    ASSERT_TRUE(RunMemberAction(GetEditor(), "Title_Test"));
    FramesUntil([&] { return !Step(); });
    ASSERT_TRUE(Platform->LoadedDrovaTitle);
    EXPECT_EQ(Platform->LoadedDrovaTitle->Id, CMwId("Foo@ada"));
    // EditPacks sets this page only after the title has been loaded, so it shows that the routine
    // has run to its last line.
    EXPECT_EQ(Platform->Menus->CurrentPage, EMenuPage::Home);
    EXPECT_TRUE(Platform->IsTitleTested());
}

// No title has been loaded here, so the editor itself fills the catalogue, which knows the files of blocks and items.
TEST_F(PackEditor, PacksWhatMapsAndPagesNeed)
{
    CMwEngineMain engines;
    engines.RegisterEngine(std::make_unique<CScriptEngine>());
    const CMwNodRef<CGameCtnObjectInfo> lamp = new CGameCtnObjectInfo;
    lamp->Ident = { CMwId("Lamp"), CMwId("Moon"), CMwId("ada") };
    const CMwNodRef<CGameCtnChallenge> map = CMapFiles::MakeMap("A", u"A");
    map->Identifier.Collection = lamp->Ident.Collection;
    // The map refers to the lamp and to the block only by their idents. The files are found
    // through the catalogue.
    map->AnchoredObjects.emplace_back(new CGameCtnAnchoredObject)->Identifier = lamp->Ident;
    map->Blocks.emplace_back(new CGameCtnBlock)->Identifier = MakeHut()->Ident;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(GetUserFile(u"Blocks\\Lamp.ObjectInfo.Kvz"), *lamp) &&
                CSystemArchiveNod::SaveNodToFid(GetUserFile(u"Maps\\A.Map.Kvz"), *map));
    // Relative links start at the file they are in: "../../Images/Head.tga" in
    // Media/Drovalinks/Parts is Media/Images/Head.tga. The picture in the script is written with
    // "&amp;", which must be read as "&" to find the file. Nothing refers to Other.tga, so it must
    // stay out.
    const std::pair<const char*, const char*> files[] = {
        { "Media/Drovalinks/Home.xml", R"(<drovalink><include url="./Parts/Head.xml"/><label text="Hi"/>
            <script>#Include "Libs/Sums.Script.txt" as S
            main() { declare CYvLabel Label; declare Text Url = "file://Media/Images/Win &amp; Go.tga"; }</script></drovalink>)" },
        { "Media/Drovalinks/Parts/Head.xml", R"(<frame><quad image="../../Images/Head.tga"/></frame>)" },
        { "Media/Images/Head.tga", "head" },
        { "Media/Images/Win & Go.tga", "win" },
        { "Media/Images/Other.tga", "of nobody" },
        { "Scripts/Libs/Sums.Script.txt", "Integer Sum() { return 1; }" },
    };
    for (const auto& [path, text] : files) Files.Disk.Write(std::string("user/") + path, text);
    OfferMoon();
    AddFile(u"Media\\Drovalinks\\", u"Home.xml");
    AddFile(u"Maps\\", u"A.Map.Kvz");
    EXPECT_EQ(Create(), "Pack successfully registered");
    EXPECT_EQ(List(u"Packs\\Home.Pack.Kvz"),
              "Blocks\\Hut.Block.Kvz Blocks\\Lamp.ObjectInfo.Kvz Maps\\A.Map.Kvz Media\\Drovalinks\\Home.xml "
              "Media\\Drovalinks\\Parts\\Head.xml Media\\Images\\Head.tga Media\\Images\\Win & Go.tga "
              "Scripts\\Libs\\Sums.Script.txt ");

    // Files that come from another pack are packed as well, because other players may not have that pack.
    for (const CFastStringInt path : { u"Blocks\\Lamp.ObjectInfo.Kvz", u"Blocks\\Hut.Block.Kvz" })
        ASSERT_TRUE(GetUserFile(path).DeleteOnDisk(true));
    // The lamp and the block are now only in Home.Pack.Kvz from above. Installing the packs makes
    // them available from there.
    Platform->Packs.ScanAndInstall();
    AddFile(u"Maps\\", u"A.Map.Kvz");
    WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Maps"));
    EXPECT_EQ(Create(), "Pack successfully registered");
    EXPECT_EQ(List(u"Packs\\Maps.Pack.Kvz"), "Blocks\\Hut.Block.Kvz Blocks\\Lamp.ObjectInfo.Kvz Maps\\A.Map.Kvz ");

    // Steps first, because the editor writes the text of the included contents during a frame.
    const auto isWarned = [&] {
        Step();
        return Member<CFastStringInt>(GetEditor(), "Contents_IncludedContents").find(u"Warning") !=
               CFastStringInt::npos;
    };
    Files.Disk.Write("user/Media/Drovalinks/Lost.xml", R"(<drovalink><script>#Include "Libs/None.Script.txt" as N
        main() { declare CYvLabel Label; }</script></drovalink>)");
    AddFile(u"Media\\Drovalinks\\", u"Lost.xml");
    EXPECT_TRUE(isWarned());
    ClearContents();
    // The warning must disappear with the file that caused it.
    EXPECT_FALSE(isWarned());

    // The editor warns of an item on a map if the author has no file of it.
    map->AnchoredObjects[0]->Identifier.Id = CMwId("Lantern");
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(GetUserFile(u"Maps\\B.Map.Kvz"), *map));
    AddFile(u"Maps\\", u"B.Map.Kvz");
    // The answer may need more than one frame here, so the test steps until the warning appears.
    FramesUntil(isWarned);
    EXPECT_TRUE(isWarned());

    // The editor also warns if the map came with another version of an item than the author has, or with music that is
    // only in the cache and has no address.
    const auto fetch = [&](const char16_t* name, const std::string& bytes) {
        const SSha256 checksum = ComputeSha256(bytes);
        CSystemFid* const file =
            App->CacheFolder->GetOrCreateFidByPath(CSystemPackManager::MakeCacheFileName(name, checksum));
        EXPECT_TRUE(file->WriteContent(bytes));
        return CMwNodRef<CSystemPackDesc>(&Packs.FindOrCreatePackDesc(checksum, name, file));
    };
    // The changed point gives the lamp of the map's host other bytes, and so another checksum,
    // than the lamp the author has. The ident stays the same.
    lamp->GroundPoint = { 1, 2, 3 };
    const std::vector<u8> ofHost = SaveFile(*lamp);
    const auto hostsLamp = fetch(u"Blocks\\Lamp.ObjectInfo.Kvz", { ofHost.begin(), ofHost.end() });
    const auto hostsSong = fetch(u"Media\\Musics\\Song.ogg", "song");
    map->AnchoredObjects[0]->Identifier = lamp->Ident;
    // One map at a time: "Own" uses only what the author has and gives no warning, "Lamp" came
    // with the other version of the lamp, and "Song" has music without an address.
    for (const CFastStringInt name : { u"Own", u"Lamp", u"Song" }) {
        map->MapName = name;
        // The same map object is saved each time, so what the former round set must be undone
        // first.
        map->CustomContents.clear();
        if (name == u"Lamp") map->CustomContents.push_back(hostsLamp);
        map->CustomMusicPackDesc = name == u"Song" ? hostsSong : nullptr;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(GetUserFile(u"Maps\\" + name + u".Map.Kvz"), *map));
        ClearContents();
        AddFile(u"Maps\\", name + u".Map.Kvz");
        // Waits until there is any text at all. An empty one would look like a map without a
        // warning before the editor has examined it.
        FramesUntil([&] { return Step(), !Member<CFastStringInt>(GetEditor(), "Contents_IncludedContents").empty(); });
        EXPECT_EQ(isWarned(), name != u"Own") << ToUtf8(name);
    }
    WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Song"));
    // The warning does not prevent the creation. It follows the line about the success.
    EXPECT_NE(Create().find("registered\n$i$C40(Warning"), std::string::npos);
}

// The author changes the descriptor by hand and deletes files while the editor is open.
TEST_F(PackEditor, FollowsManualChangesOfATitlesDescriptor)
{
    const char* const path = "user/Packs/Foo@ada/DrovaSphereTitle.xml";
    for (const char* const name : { "a", "b", "c", "d" })
        Files.Disk.Write(std::string("user/Maps/") + name + ".txt", name);
    WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Foo"));
    Do("PackInfo_EditTitle");
    WriteMember(*Dialogs, "String", CFastStringInt(u"Foo"));
    ASSERT_TRUE(Press("ButtonOk"));
    for (const char16_t* const name : { u"a.txt", u"b.txt", u"d.txt" }) AddFile(u"Maps\\", name);
    std::string text;
    // Reads the file again each time, because the editor may have written it since. The ASSERT
    // makes sure that the former text is there, so that a replacement without effect does not go
    // unnoticed.
    const auto replace = [&](const std::string& former, const std::string& now) {
        text = Files.Disk.Read(path);
        ASSERT_NE(text.find(former), std::string::npos) << text;
        Files.Disk.Write(path, text.replace(text.find(former), former.size(), now));
    };
    replace("</files>", "</file>");
    // The editor must get over the damaged file and keep its state, so that the title goes on once
    // the file is repaired below.
    Do("PackInfo_EditContents"); // the file that describes the pack is damaged now, and cannot be read
    replace("</file>", "</files>");
    replace("<image name=\"\"", "<image name=\"Box.jpg\"");
    // Four changes by hand at once: a picture, c.txt, which exists, e.txt, which does not, and
    // d.txt taken out. The comment is changed in the editor at the same time.
    replace("</files>", "<file name=\"Maps\\c.txt\" /><file name=\"Maps\\e.txt\" /></files>");
    replace("<file name=\"Maps\\d.txt\" public=\"false\" internal=\"false\" />", "");
    WriteMember(GetEditor(), "PackInfo_Comment", CFastStringInt(u"Fine"));
    ASSERT_TRUE(GetUserFile(u"Maps\\a.txt").DeleteOnDisk(true));
    Do("PackInfo_EditContents");
    EXPECT_TRUE(Create().starts_with("Pack successfully registered\n")) << "the message warns of missing files";
    // Of the files, a.txt is deleted and e.txt never existed, so both are missing. The file d.txt
    // is still on the disk but no longer listed. That leaves b.txt and c.txt.
    EXPECT_EQ(List(u"Packs\\Foo.Title.Pack.Kvz"), "DrovaSphereTitle.xml Maps\\b.txt Maps\\c.txt ");
    text = Files.Disk.Read(path);
    // The picture came from the file and the comment from the editor, and both must be in what the
    // editor has saved.
    EXPECT_TRUE(text.find("Box.jpg") != text.npos && text.find("Fine") != text.npos) << text;

    Do("PackInfo_EditTitle");
    WriteMember(*Dialogs, "String", CFastStringInt(u"Foo"));
    ASSERT_TRUE(Press("ButtonOk"));
    replace("Box.jpg", "Lid.jpg");
    // The editor has to write the file without its list now. It must keep the picture that was
    // changed by hand just before.
    ClearContents();
    text = Files.Disk.Read(path);
    EXPECT_TRUE(text.find("Lid.jpg") != text.npos && text.find("<file ") == text.npos) << text;

    // The author has another login now, and goes on with the title of the former login.
    Profile->AccountSettings->SetAccount("eve");
    Editing = {};
    Open();
    Do("PackInfo_EditTitle");
    // The id would now end with the login eve, but the folder of the title still has ada. The
    // comment shows that the former title was opened.
    WriteMember(*Dialogs, "String", CFastStringInt(u"Foo"));
    ASSERT_TRUE(Press("ButtonOk"));
    EXPECT_EQ(Member<CFastStringInt>(GetEditor(), "PackInfo_Comment"), u"Fine");
}

// A title still lists a file that is missing for a while, for example because it is on a removable disk.
TEST_F(PackEditor, KeepsMissingFilesInTheListOfATitle)
{
    const char* const path = "user/Packs/Foo@ada/DrovaSphereTitle.xml";
    // The test looks for this exact text, so both attributes must also survive when the editor
    // writes the descriptor again.
    const std::string listed = R"(<file name="Maps\a.txt" public="true" internal="true" />)";
    Files.Disk.Write("user/Maps/b.txt", "b");
    Files.Disk.Write(path, "<drovasphere_title><files>" + listed +
                               R"(<file name="Maps\b.txt" /></files></drovasphere_title>)");
    const auto isListed = [&] { return Files.Disk.Read(path).find(listed) != std::string::npos; };
    const auto edit = [&] {
        WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Foo"));
        Do("PackInfo_EditTitle");
        WriteMember(*Dialogs, "String", CFastStringInt(u"Foo"));
        ASSERT_TRUE(Press("ButtonOk"));
    };
    // Begins another pack, which makes the editor save the title it had open, if it has anything
    // to save.
    const auto leave = [&] {
        FindControlByName(GetCard(), "CardCreateNew")->OnAction();
        for (int i = 0; i < 5; ++i) Step();
    };
    edit();
    leave();
    EXPECT_TRUE(isListed()) << "the author has only looked at the title";

    edit();
    Do("PackInfo_EditContents");
    const std::string contents = ToUtf8(Member<CFastStringInt>(GetEditor(), "Contents_Contents"));
    EXPECT_NE(contents.find("Missing files:\n$<Maps\\a.txt$>"), std::string::npos) << contents;
    // The file comes back before the creation. It is then packed like the other one, and the
    // message has no warning.
    Files.Disk.Write("user/Maps/a.txt", "a");
    EXPECT_EQ(Create(), "Pack successfully registered");
    EXPECT_EQ(List(u"Packs\\Foo.Title.Pack.Kvz"), "DrovaSphereTitle.xml Maps\\a.txt Maps\\b.txt ");

    // Now the file is missing during the creation itself. The pack is made without it and the
    // message goes on with a warning, but the entry stays in the descriptor.
    ASSERT_TRUE(GetUserFile(u"Maps\\a.txt").DeleteOnDisk(true));
    edit();
    EXPECT_TRUE(Create().starts_with("Pack successfully registered\n"));
    EXPECT_EQ(List(u"Packs\\Foo.Title.Pack.Kvz"), "DrovaSphereTitle.xml Maps\\b.txt ");
    ASSERT_TRUE(isListed()) << "the author can look up what the warning is about";

    edit();
    std::string text = Files.Disk.Read(path);
    // The entry is removed while the title is open. The editor still knows the file from before
    // and must not write it back when it leaves the title.
    Files.Disk.Write(path, text.erase(text.find(listed), listed.size()));
    leave();
    EXPECT_FALSE(isListed()) << "the author has taken it out by hand";
}

TEST_F(PackEditor, ReportsLinksToOtherFoldersAsPrivateFiles)
{
    const char* const path = "user/Packs/Foo@ada/DrovaSphereTitle.xml";
    const std::string listed = R"(<file name="Maps\far.txt" public="false" internal="false" />)";
    Files.Disk.Write("elsewhere/far.txt", "a");
    Files.Disk.Write("user/Maps/b.txt", "b");
    // The link is in the user's folder, but the file behind it is not. Such a file must not get
    // into a pack just because it is listed.
    std::filesystem::create_symlink(Files.Disk.Host / "elsewhere/far.txt", Files.Disk.Host / "user/Maps/far.txt");
    Files.Disk.Write(path, "<drovasphere_title><files>" + listed + "</files></drovasphere_title>");
    WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Foo"));
    Do("PackInfo_EditTitle");
    WriteMember(*Dialogs, "String", CFastStringInt(u"Foo"));
    ASSERT_TRUE(Press("ButtonOk"));
    Do("PackInfo_EditContents");
    const std::string contents = ToUtf8(Member<CFastStringInt>(GetEditor(), "Contents_Contents"));
    // The file is named in a section of its own at the end of the contents, and not among the
    // missing files.
    EXPECT_TRUE(contents.ends_with("Private files, which are left out:\nMaps\\far.txt\n")) << contents;
    EXPECT_NE(Files.Disk.Read(path).find(listed), std::string::npos) << "the link may be replaced by a file";
}

// The title is saved when the author begins another pack. If that fails, the editor must stay with
// the title until a new try succeeds or the author decides otherwise.
TEST_F(PackEditor, SavesTheTitleBeforeTheNextPackIsBegun)
{
    WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"Foo"));
    Do("PackInfo_EditTitle");
    WriteMember(*Dialogs, "String", CFastStringInt(u"Foo"));
    ASSERT_TRUE(Press("ButtonOk"));
    WriteMember(GetEditor(), "TitleMenu_DrovalinkName", CFastString("file://Foo.xml"));
    FindControlByName(GetCard(), "CardCreateNew")->OnAction();
    {
        // The button was pressed before, but the saving happens in the frames that follow. These
        // are the ones in which the disk is full.
        const CFullDisk disk(0);
        for (int i = 0; i < 5; ++i) Step();
    }
    EXPECT_EQ(GetMessage(), "Error: couldn't update title description.\nCould not save .xml : File too large");
    EXPECT_TRUE(Member<bool>(GetEditor(), "PackInfo_IsTitlePack")) << "it is still there";
    // The disk has room again here, so the second try succeeds and the editor goes on to the new,
    // ordinary pack.
    ASSERT_TRUE(Press("ButtonYes")); // "Retry"
    for (int i = 0; i < 5; ++i) Step();
    EXPECT_FALSE(Member<bool>(GetEditor(), "PackInfo_IsTitlePack"));
    EXPECT_NE(Files.Disk.Read("user/Packs/Foo@ada/DrovaSphereTitle.xml").find("file://Foo.xml"), std::string::npos);

    // The author has begun a title with the id "Foo@ada", and now makes a title for a pack named "Foo". If the begun
    // title is named "Foo", too, the editor offers its id, so that the author can go on with it. Otherwise the editor
    // offers a new id.
    for (const char16_t* const written : { u"Foo", u"Bar" }) { // the name that the title has in its descriptor
        Files.Disk.Write("user/Packs/Foo@ada/DrovaSphereTitle.xml",
                         "<drovasphere_title><name>" + ToUtf8(written) + "</name></drovasphere_title>");
        // The formatting code is left out when names are compared, so "$f00Foo" fits a title named
        // "Foo".
        WriteMember(GetEditor(), "PackInfo_PackName", CFastStringInt(u"$f00Foo"));
        Do("PackInfo_EditTitle");
        // For the title named "Bar", the id Foo is taken by something else, and the editor offers
        // Foo2.
        EXPECT_EQ(Dialogs->String, written == std::u16string_view(u"Foo") ? u"Foo" : u"Foo2");
    }
}
