// The master server has newer versions of two titles than the player.
#include "core/text/encode.h"
#include "game/titles/title_desc.h"
#include "plug/container/file_pack.h"
#include "tests/full_disk.h"
#include "tests/title_game.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <optional>

namespace {

struct TitleUpdates : testing::Test, STitleProgram {
    TitleUpdates()
    {
        Account = &Ann;
        Pages = "FrameMain: Button CardBack\nFrameMenuCustom: Frame FrameDrovalinkPageContainer";
        Dialogs = "FrameFilesUpdate: Button ButtonAbort";
        Disk.Write("user/Media/Drovalinks/Home.xml", "<drovalink/>");
        std::string stations;
        for (const auto& [id, name] : { std::pair("SaiChe", u"赛车"), { "Gonki", u"Гонки" } }) {
            WritePack(CFastStringInt(u"Packs\\") + name + u".Title.Pack.Kvz", id, name, 1);
            const std::string last = WritePack(u"Tmp\\New", id, CFastStringInt(name) + u" 2", 2);
            Ann.Server.Files[std::string("/") + id] = Disk.Read("user/Tmp/New");
            Stations[id] = "<ti>" + std::string(id) + "</ti><h>" + last + "</h><o>1</o>";
            stations += "<i><i>" + std::to_string(Stations.size()) + "</i>" + Stations[id] + "</i>";
        }
        Ann.Server.Answers["GetOnlineProfile"] = "<c><rc>-1</rc><s>" + stations + "</s></c>";
    }
    static std::string WritePack(const CFastStringInt& path, const char* id, const CFastStringInt& name, u64 date)
    {
        CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
        SDrovaTitleDesc desc;
        desc.Id = CMwId(id);
        desc.Name = name;
        desc.DrovalinkUrl = "file://Media/Drovalinks/Home.xml";
        CSystemFid& descriptor = *user.GetOrCreateFidByPath(u"Tmp\\desc.xml");
        CPlugFilePack pack;
        pack.Header.UsageSubDir = "TitlePack";
        pack.Header.TitleId = id;
        pack.Header.CreationDate = date;
        EXPECT_TRUE(WriteTitleDescXml(descriptor, desc) && pack.OpenForWriting(*user.GetOrCreateFidByPath(path)) &&
                    pack.AddFile(descriptor, u"DrovaSphereTitle.xml") && pack.CloseWriting());
        return BytesToHex({ reinterpret_cast<const char*>(pack.Checksum.data()), pack.Checksum.size() });
    }
    void Serve(const char* id, const char* file)
    {
        Ann.Server.Answers["UpdateDrovaSphereStationInfos"] = "<c>" + Stations[id] + "</c>";
        Ann.Server.Answers["GetPackageUpdateUrl"] =
            "<c><u><i><u>" + Ann.Server.Web.GetUrl() + '/' + file + "</u><n>1</n></i></u></c>";
    }
    bool IsUpdating() const { return Game->Menus->Dialogs->IsDisplayed && Game->Menus->Dialogs->GetCurrentFrame(); }
    bool IsWaiting() const // whether a message without a button is shown
    {
        return !FindControlByName(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "ButtonOk")->GetIsVisible();
    }
    // Chooses a title, and cancels its update if `aborts` is set. Returns the name of the title that is loaded then, or
    // "none".
    CFastString Play(const char* id, bool aborts = false)
    {
        static_cast<CGameCtnMenusDrovaSphere&>(*Game->Menus).TitleToLaunch = Game->FindTitle(CMwId(id));
        Choose(EMenuResult::UseTitle);
        u32 quietFrames = 0;
        EXPECT_TRUE(RunUntil([&] {
            const CFastString dialog = GetDialog();
            if (dialog == "FrameAskYesNo") {
                Question = GetMessage();
                Answer(Game->BasicDialogs->Dialogs, aborts ? "ButtonYes" : "ButtonNo"); // "Yes" cancels the update
            } else if (dialog == "FrameMessage" && !IsWaiting())
                Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
            else if (aborts && IsUpdating())
                Answer(Game->Menus->Dialogs, "ButtonAbort");
            quietFrames = dialog.empty() && !IsUpdating() && !GetPage().empty() ? quietFrames + 1 : 0;
            return quietFrames >= 20;
        })) << GetState();
        const CFastString title = Game->LoadedDrovaTitle ? ToUtf8(Game->LoadedDrovaTitle->Name) : "none";
        EXPECT_EQ(GetPage(), title == "none" ? "FrameMain" : "FrameMenuCustom");
        Choose(EMenuResult::LeaveTitle);
        return title;
    }

    SAccount Ann{ u"ann" };
    CFastString Question; // the last one that Play has answered
    // the stations of the player, as the master server sends them, by the ids of their titles
    std::map<std::string, std::string> Stations;
};

} // namespace

// After an update that was given up or has failed, the player can choose the title again, and plays the old version.
// When the title is loaded once more, the update is tried again.
TEST_F(TitleUpdates, TheOldVersionWorksAfterAFailedOrCancelledUpdate)
{
    Open();
    Serve("Gonki", "Gonki");
    EXPECT_EQ(Play("Gonki"), "Гонки 2");
    enum EWay { Aborts, HasGone, DiskIsFull };
    for (const EWay way : { Aborts, HasGone, DiskIsFull }) {
        SCOPED_TRACE(way);
        Serve("SaiChe", way == HasGone ? "Gone" : "SaiChe");
        {
            std::optional<CFullDisk> disk;
            if (way == DiskIsFull) disk.emplace(200);
            EXPECT_EQ(Play("SaiChe", way == Aborts), "none");
        }
        EXPECT_EQ(Play("SaiChe"), "赛车");
        EXPECT_EQ(Play("Gonki"), "Гонки 2");
    }
    EXPECT_EQ(Question, "Unable to update data: 赛车\nFile too large");
    EXPECT_EQ(Play("SaiChe"), "赛车 2");
}

TEST_F(TitleUpdates, AreNotNeededWhileTheMasterServerIsOutOfOrder)
{
    Open();
    Serve("SaiChe", "SaiChe");
    Ann.Server.Mischief["UpdateDrovaSphereStationInfos"] = Ann.Server.Mischief["GetPackageUpdateUrl"] =
        CStandInMasterServer::Status500;
    EXPECT_EQ(Play("SaiChe"), "赛车");
}

// When the game starts on a new computer, it downloads the player's titles one by one. If the player cancels one
// download, the others do not begin.
TEST_F(TitleUpdates, OneThatIsCancelledAtTheStartEndsThemAll)
{
    std::filesystem::remove_all(Disk.Host / "user/Packs");
    Serve("SaiChe", "SaiChe");
    int questions = 0;
    OnStart = [&] {
        if (GetDialog() == "FrameAskYesNo")
            ++questions, Answer(Game->BasicDialogs->Dialogs, "ButtonYes");
        else if (IsUpdating())
            Answer(Game->Menus->Dialogs, "ButtonAbort");
    };
    Open();
    EXPECT_EQ(questions, 1);
}

// A server goes on if an update fails, because nobody is there to choose the title again.
TEST_F(TitleUpdates, ThatFailDoNotEndServers)
{
    std::filesystem::remove(Disk.Host / "user/Packs/Гонки.Title.Pack.Kvz");
    Ann.Server.Answers["GetOnlineProfile"] = "<c><rc>-1</rc><s><i><i>1</i>" + Stations["SaiChe"] + "</i></s></c>";
    Serve("SaiChe", "Gone");
    OnCreate = [&] { Game->Game.IsDedicatedServer = true; };
    OnStart = [&] {
        if (HasEnded->IsSet || Game->LoadedDrovaTitle) throw std::runtime_error("the start is over");
    };
    EXPECT_THROW(Open(), std::runtime_error);
    ASSERT_TRUE(Game->LoadedDrovaTitle) << Lines.Text;
    EXPECT_EQ(Game->LoadedDrovaTitle->Name, u"赛车");
    EXPECT_NE(Lines.Text.find("...ERROR: Download or update of 赛车 failed."), CFastString::npos) << Lines.Text;
}
