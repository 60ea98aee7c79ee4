/*
 * Tests how content gets from files into the game. A typical test writes files to the disk of a
 * simulated program, calls one loader or search, and compares what it finds. Work that spans
 * several frames runs as a coroutine, which the test drives by hand: `Resume` returns true as long
 * as the routine has more to do. Dialogs and servers are replaced by subclasses of the app that
 * answer as the test wants.
 */
#include "game/application/avatars.h"
#include "game/application/content/caches.h"
#include "game/application/content/countries.h"
#include "game/application/content/credits.h"
#include "game/application/content/script_settings.h"
#include "game/application/content/scripts.h"
#include "game/application/content/start_up.h"
#include "game/application/flow.h"
#include "game/application/online_scores.h"
#include "game/map/catalog/catalog.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/players/player_info.h"
#include "game/players/player_services.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/script_text.h"
#include "game/user_folders.h"
#include "plug/file/file_text_script.h"
#include "script/compilation.h"
#include "script/setting.h"
#include "system/packs/pack_manager.h"
#include "tests/application.h"
#include "tests/fixtures.h"
#include "tests/menus.h"

#include <gtest/gtest.h>

// Countries, the search for content at the start, and credits.

namespace {

// `Program` is declared before `App`, because members are built in this order and the app needs a
// running program. On destruction, the app's reference goes first.
struct Content : testing::Test {
    Content() { Program.SetDevicesAndConfig(*App); }
    void WriteData(const std::string& path, const std::string& content)
    {
        Program.Disk.Write("app/GameData/" + path, content);
    }

    SGameProgram Program;
    const CMwNodRef<CGameCtnApp> App = new CGameCtnApp;
};

// A SHA-256 checksum has 64 hexadecimal digits.
const std::string kChecksum(64, 'A');

std::string Nation(const std::string& attributes, const std::string& content = "")
{
    return "<nation " + attributes + ">" + content + "</nation>";
}

} // namespace

TEST_F(Content, CountriesAreReadFromTheNationsList)
{
    // Each call replaces the whole list, both on the disk and in memory.
    const auto load = [&](const std::string& nations, const char* version = "3") {
        WriteData("NationsList.xml",
                  std::string("<nationslist version='") + version + "'>" + nations + "</nationslist>");
        App->Countries->Load();
    };
    const auto hasCountry = [&](const char16_t* zone) { return App->Countries->FindCountry(zone) != nullptr; };
    const std::string niger = Nation("path='World|Africa|Niger' crypt_key_id='255'");
    // The entry itself is valid here. Only the version of the list keeps it out.
    load(niger, "2");
    EXPECT_FALSE(hasCountry(u"World|Africa|Niger"));
    // The first three entries fail one by one: key 256 is above the limit of 255, the next has no
    // key, and the third has no path. The valid entry behind them must still be read, with the
    // largest key allowed.
    load(Nation("path='World|Mars' crypt_key_id='256'") + Nation("path='World|Moon'") + Nation("crypt_key_id='1'") +
         niger);
    EXPECT_FALSE(hasCountry(u"World|Mars"));
    EXPECT_FALSE(hasCountry(u"World|Moon"));
    EXPECT_TRUE(hasCountry(u"World|Africa|Niger"));
    // A zone below the country belongs to it, in any letter case. "Nigeria" merely starts with the
    // same letters, and "World|Africa" lies above the country.
    EXPECT_TRUE(hasCountry(u"world|africa|niger|Agadez"));
    EXPECT_FALSE(hasCountry(u"World|Africa|Nigeria"));
    EXPECT_FALSE(hasCountry(u"World|Africa"));

    const auto hasAvatar = [&](const std::string& checksum) {
        load(Nation("path='World' crypt_key_id='1' avatar_name='A.png' avatar_crypted_checksum='c' avatar_checksum='" +
                    checksum + "'"));
        return g_PlayerServices.FindZoneAvatar(u"World|Asia") != nullptr;
    };
    // The prefix "0X" is accepted before the 64 digits. With 63 digits or none, the entry has no
    // avatar.
    EXPECT_TRUE(hasAvatar("0X" + kChecksum));
    EXPECT_FALSE(hasAvatar(kChecksum.substr(1)));
    EXPECT_FALSE(hasAvatar(""));
}

TEST_F(Content, ProfilesGetTheAvatarOfTheirCountry)
{
    // The player's own avatar is the one to fall back on for zones without a country.
    Program.Disk.Write("user/Skins/Avatars/Own.tga", "-");
    WriteData("NationsList.xml", "<nationslist version='3'>" +
                                     Nation("path='World|Europe' crypt_key_id='1' avatar_name='EU.png' "
                                            "avatar_crypted_checksum='c' avatar_checksum='" +
                                            kChecksum + "'") +
                                     "</nationslist>");
    CMwRoutine start = LoadStartUpData(App);
    // The first step leaves the routine waiting, and the second one ends it. The countries are
    // looked up only after that.
    EXPECT_TRUE(start.Resume());
    EXPECT_FALSE(start.Resume());
    const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
    const auto getAvatar = [&](const char16_t* zone) {
        SetAvatarNameFromCountry(*App, *profile, zone);
        return profile->AccountSettings->AvatarName;
    };
    // France lies below "World|Europe" and gets its avatar. No entry covers Asia, so the file from
    // the user's folder is taken.
    EXPECT_EQ(getAvatar(u"World|Europe|France"), u"EU.png");
    EXPECT_EQ(getAvatar(u"World|Asia"), u"Skins\\Avatars\\Own.tga");
}

TEST_F(Content, IsScannedAfterAProfileIsChosen)
{
    // The wait message is shown in this menu, so the menu has to exist before `DoWaitMessage` is
    // called.
    App->BasicDialogs->Dialogs = NewMenu("FrameWaitMessage: Label LabelMessage, Button ButtonAbort");
    App->Flow->ContentLoadingMessage = App->BasicDialogs->DoWaitMessage({ .Message = u"Loading", .HasProgress = true });
    App->VehicleCollection = CMwId("Vehicles");
    Program.Disk.Write("user/Media/Images/Sky.tga", "-");
    CSystemFids& data = *CSystemEngine::s_Instance->GetDataFolder();
    // The campaigns are saved as B, A, Official, against the order of their indices. Finding A
    // first below shows that the list does not simply follow the order of saving.
    for (const auto& [name, index] : { std::pair(u"B", 2), std::pair(u"A", 1), std::pair(u"Official", 0) }) {
        const CMwNodRef<CGameCtnCampaign> campaign = new CGameCtnCampaign;
        campaign->Name = name;
        campaign->Index = index;
        const CFastStringInt path = u"Maps\\Campaigns\\" + campaign->Name + u".Campaign.Kvz";
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(path, *campaign, &data));
    }
    // This campaign is known before the scan, so the scan must not count it among the dynamic
    // ones. Of three files, two remain.
    App->BaseOfficialCampaigns = { LoadNodRefFromFid<CGameCtnCampaign>(
        *data.GetFidByPath(u"Maps\\Campaigns\\Official.Campaign.Kvz")) };
    CMwRoutine scans = App->InitAfterProfiles();
    std::vector<float> progress;
    // The progress is also read after the step that ends the routine. The eleven values below
    // therefore stand for ten steps that go on and a last one that does not.
    for (bool goesOn = true; goesOn;) {
        goesOn = scans.Resume();
        progress.push_back(Member<float>(*App->BasicDialogs, "Progress"));
    }
    EXPECT_EQ(progress, (std::vector<float>{ 0.1f, 0.2f, 0.4f, 0.45f, 0.55f, 0.7f, 0.8f, 0.85f, 0.9f, 1, 1 }));
    EXPECT_EQ(App->GlobalCatalog->Chapters.size(), 1u);
    EXPECT_EQ(App->ImageFids.Get().size(), 1u);
    ASSERT_EQ(App->BaseDynamicCampaigns.size(), 2u) << "not those that the game brings anyway";
    EXPECT_EQ(App->BaseDynamicCampaigns[0]->Name, u"A");
    EXPECT_EQ(App->OfficialCampaigns.size(), 1u);
    EXPECT_EQ(App->Scores->CollectCampaigns().size(), 3u) << "that menus list";
}

TEST_F(Content, PlayersWearTheSkinOfTheirCountry)
{
    const auto skin = [](const char* name, const char* author) {
        return std::string("<skin id='Car' collection='Vehicles' author='") + author + "' name='" + name +
               "' checksum='" + kChecksum + "' crypted_checksum='signed'/>";
    };
    // "No.zip" has no author and is left out. Otherwise it would be found first, as it has the
    // same model as "EU.zip".
    WriteData("NationsList.xml",
              "<nationslist version='3'>" +
                  Nation("path='World|Europe' crypt_key_id='7'", skin("No.zip", "") + skin("EU.zip", "ada")) +
                  "</nationslist>");
    App->Countries->Load();
    // The author is "bob" here but "ada" in the list. A skin fits if the id and the collection
    // agree, whoever the author is.
    const SGameCtnIdentifier car = { CMwId("Car"), CMwId("Vehicles"), CMwId("bob") };
    const SGameSkinRef* const found = g_PlayerServices.FindZoneSkin(car, u"World|Europe|France");
    ASSERT_TRUE(found);
    EXPECT_EQ(found->Name, u"EU.zip");
    EXPECT_EQ(found->SignedChecksum, "signed");
    EXPECT_EQ(found->SignatureKeyIndex, 7);
    // Both searches must return the same object, not just an equal one. The letter case of the
    // file name does not matter.
    EXPECT_EQ(g_PlayerServices.FindBuiltInSkin(car, u"eu.ZIP"), found);

    // The record of a player who has chosen no skin.
    CGamePlayerInfo sent, received;
    App->Game.LocalPlayer = &sent;
    sent.ZonePath = u"World|Europe|France";
    // The empty skin reference means that the player has chosen none. The received record must
    // name the skin of the country instead.
    sent.Skins = { { car, {} } };
    CClassicBufferMemory buffer;
    CClassicArchive writer(buffer, CClassicArchive::Writes);
    sent.NetArchive(writer, kPlayerAll);
    // Writer and reader share one buffer, so it has to go back to its start before reading.
    buffer.SetPosition(0);
    CClassicArchive reader(buffer, CClassicArchive::Reads);
    received.NetArchive(reader, kPlayerAll);
    ASSERT_EQ(received.Skins.size(), 1u);
    EXPECT_EQ(received.Skins[0].Skin.Name, u"EU.zip");
    EXPECT_FALSE(g_PlayerServices.FindZoneSkin({ CMwId("Boat"), CMwId("Vehicles"), {} }, u"World|Europe"));
}

TEST_F(Content, CreditsSpeakTheLanguageOfTheUser)
{
    const auto read = [] {
        const auto text = LoadCreditsText("fr");
        return text ? text->Text : "none";
    };
    EXPECT_EQ(read(), "none");
    WriteData("Translations/en/Credits_en.txt", "data");
    EXPECT_EQ(read(), "data");
    Program.Disk.Write("user/Translations/en/Credits_en.txt", "user");
    EXPECT_EQ(read(), "user");
    // The game's own French text wins over the user's English one. The language counts first, and
    // the folder only among files of the same language.
    WriteData("Translations/fr/Credits_fr.txt", "french");
    EXPECT_EQ(read(), "french");
}

// Caches.

TEST(CacheSize, ProposesALargerLimitBeforeTheCacheIsFull)
{
    // `kLittle` is 50 MiB, or 52,428,800 bytes. It is both the least free space for a proposal and
    // the lowest limit proposed.
    constexpr u64 kMuch = 10'000'000'000, kLittle = 50 << 20;
    // A cache of 85 or 95 million bytes is nearly full at a limit of 100 million, so twice the
    // limit is proposed; at 70 million nothing is. Free space caps the proposal: 120 million in
    // use plus 60 million free gives 180 million. In the sixth case the sum is 1,055,000,123,
    // which is rounded down. The last limit is below `kLittle` and is raised to it, although the
    // cache is empty.
    const struct {
        u64 Limit, Size, Free;
        std::optional<u64> Proposed;
    } cases[] = {
        { 100'000'000, 95'000'000, kMuch, 200'000'000 },
        { 100'000'000, 85'000'000, kMuch, 200'000'000 },
        { 100'000'000, 120'000'000, 60'000'000, 180'000'000 },
        { 100'000'000, 70'000'000, kMuch, {} },
        { 100'000'000, 95'000'000, kLittle - 1, {} },
        { 1'000'000'000, 995'000'000, 60'000'123, 1'055'000'000 },
        { 10'000'000, 0, kMuch, kLittle },
    };
    for (const auto& [limit, size, free, proposed] : cases) EXPECT_EQ(ProposeCacheLimit(limit, size, free), proposed);
}

TEST_F(Content, CacheGrowsOnlyIfThePlayerAgrees)
{
    // Answers the question with `Wish` instead of showing a dialog, and counts how often it is
    // asked.
    class CAskedApp : public CGameCtnApp {
    public:
        // This override is no coroutine itself, so its checks run as soon as it is called. Only
        // the answer comes from a coroutine.
        CMwRoutineOf<ELargerCache> DialogAskIncreaseCacheSize(u64 limit, u64, u64 proposed) override
        {
            EXPECT_EQ(limit, 1000u);
            EXPECT_EQ(proposed, 50u << 20);
            ++Questions;
            return Answer(this);
        }
        static CMwRoutineOf<ELargerCache> Answer(CAskedApp* app) { co_return app->Wish; }

        u32 Questions = 0;
        ELargerCache Wish = ELargerCache::No;
    };
    const CMwNodRef<CAskedApp> app = new CAskedApp;
    Program.SetDevicesAndConfig(*app);
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    // A limit of 1000 bytes is far below 50 MiB, so a larger one is proposed even though the cache
    // is empty.
    packs.SetCacheFolder(app->CacheFolder.Get(), 1000);
    const auto check = [&](CGameCtnApp::ELargerCache wish) {
        app->Wish = wish;
        CMwRoutine routine = CheckCacheSize(app.Get());
        while (routine.Resume()) {
        }
        return packs.GetCacheMaxBytes();
    };
    using enum CGameCtnApp::ELargerCache;
    // The order of these calls matters. After `No` the question may come again, but after
    // `NeverAskAgain` it does not, so the first `Yes` is never asked for. That makes two questions
    // for three calls.
    EXPECT_EQ(check(No), 1000u);
    EXPECT_EQ(check(NeverAskAgain), 1000u);
    EXPECT_EQ(check(Yes), 1000u);
    EXPECT_EQ(app->Questions, 2u);
    // Turning the proposals on again undoes `NeverAskAgain`. What prevents the question now is the
    // dedicated server alone.
    app->Config->ProposesLargerCache = app->Game.IsDedicatedServer = true;
    EXPECT_EQ(check(Yes), 1000u) << "nobody sits before it";
    app->Game.IsDedicatedServer = false;
    // Once the player agrees, the new limit goes to the pack manager and also into the config.
    EXPECT_EQ(check(Yes), 50u << 20);
    EXPECT_EQ(app->Config->FileTransferMaxCacheSize, 50u << 20);
}

TEST_F(Content, UserFilesAreComparedWithTheLastStart)
{
    // The first call has nothing to compare with and reports a change. The second finds the files
    // as they were.
    EXPECT_TRUE(UpdateUserFidCache(*App));
    EXPECT_FALSE(UpdateUserFidCache(*App));
    Program.Disk.Write("user/Maps/New.Map.Kvz", "-");
    // The option without a value turns the comparison off, so the new map goes unnoticed. With the
    // value "0" the option counts as not given, and the map is found.
    App->CommandLine.Options = { { "/noscancache", u"" } };
    EXPECT_FALSE(UpdateUserFidCache(*App));
    App->CommandLine.Options = { { "/noscancache", u"0" } };
    EXPECT_TRUE(UpdateUserFidCache(*App));
    EXPECT_EQ(UserFolders().ListFids(kMapsFolder, 0xFFFFFFFF).size(), 1u);
}

// Scripts.

TEST_F(Content, ScriptFoldersAreSearchedInOrder)
{
    // With the title folder "T", the search also covers "Modes\T".
    struct CTitledApp : CGameCtnApp {
        CFastStringInt GetTitleScriptFolder() const override { return u"T"; }
    };
    const CMwNodRef<CTitledApp> app = new CTitledApp;
    const auto find = [&](const char16_t* name) {
        CSystemFid* const file = FindScriptFile(*app, u"Modes", name);
        return file ? ToUtf8(file->GetFullFileName(true)) : "";
    };
    // `places` begins with the folder that is searched last. Each file that the test adds is therefore found before the
    // files that it has added earlier.
    const std::pair<const char*, const char*> places[] = {
        { "user/Scripts/Modes/T/X.Script.txt", ":user:\\Scripts\\Modes\\T\\X.Script.txt" },
        { "user/Scripts/Modes/X.Script.txt", ":user:\\Scripts\\Modes\\X.Script.txt" },
        { "user/Scripts/X.Script.txt", ":user:\\Scripts\\X.Script.txt" },
        { "app/GameData/X.Script.txt", ":data:\\GameData\\X.Script.txt" },
        { "user/X.Script.txt", ":user:\\X.Script.txt" },
    };
    EXPECT_EQ(find(u"X"), "");
    for (const auto& [path, found] : places) {
        Program.Disk.Write(path, "//");
        EXPECT_EQ(find(u"X"), found);
    }
    // A name that already has the extension, in any letter case, does not get a second one.
    EXPECT_EQ(find(u"X.SCRIPT.TXT"), ":user:\\X.Script.txt");
    // The steps upwards in the name below would lead out of the script folders. The search must
    // still return the user's file and not this one at the root of the disk.
    Program.Disk.Write("X.Script.txt", "outside");
    EXPECT_EQ(find(u"..\\..\\X"), ":user:\\X.Script.txt");
    EXPECT_EQ(find(u""), "");

    // A script in the title's folder gets a name relative to "Modes". One that lies directly in
    // "Modes" gets none here.
    EXPECT_EQ(GetScriptRelativeName(*app, u"Modes", u"Modes\\T\\X", true), u"T\\X");
    EXPECT_EQ(GetScriptRelativeName(*app, u"Modes", u"Modes\\X", true), std::nullopt);
    Program.Disk.Write("user/Scripts/Modes/Deep/Y.Script.txt", "//");
    EXPECT_EQ(ListScriptsOfContext(*app, u"Modes").size(), 2u);
    SScriptSource source;
    EXPECT_TRUE(FindScriptText(u"Modes/X.Script.txt", &source));
    EXPECT_EQ(source.Text, "//");
    // Unlike `FindScriptFile`, this function does not add the extension.
    EXPECT_FALSE(FindScriptText(u"Modes/X", &source));
}

TEST_F(Content, EditScriptSettingsReturnsOnlyChangedOnes)
{
    // Plays both the server, which replies with whatever `Server` holds, and the player, who
    // answers the dialog once `IsAnswered` is set.
    class CServedApp : public CGameCtnApp {
    public:
        CMwRoutineOf<SServerScriptSettings> GetServerScriptSettings() override { return Reply(this); }
        static CMwRoutineOf<SServerScriptSettings> Reply(CServedApp* app) { co_return app->Server; }
        CMwRoutineOf<bool> DialogScriptSettings(FModeSettings settings) override
        {
            return Ask(this, std::move(settings));
        }
        // `settings` is taken by value, so that it lives in the coroutine's frame while the
        // coroutine waits for later frames.
        static CMwRoutineOf<bool> Ask(CServedApp* app, FModeSettings settings)
        {
            while (!app->IsAnswered) co_await NextFrame();
            // Only the first of two settings changes, so the result must have one entry. `limit`
            // still holds 0 at the end, which shows that the dialog works on copies.
            settings[0]->SetInteger(5);
            co_return true;
        }

        SServerScriptSettings Server;
        bool IsAnswered = false;
    };
    const CMwNodRef<CServedApp> app = new CServedApp;
    const auto edit = [&](u32 answerAfterFrames) {
        std::optional<CGameCtnApp::FModeSettings> result;
        app->IsAnswered = false;
        // The lambda captures nothing and gets everything as parameters. The lambda object is gone
        // after this statement, and captures would go with it, while parameters are kept in the
        // coroutine's frame. `result` is a reference, but to a variable that outlives the routine.
        CMwRoutine routine = [](CMwNodRef<CGameCtnApp> app,
                                std::optional<CGameCtnApp::FModeSettings>& result) -> CMwRoutine {
            result = co_await EditServerScriptSettings(app);
        }(app.Get(), result);
        // Each round is one frame, and the timer advances by 10 in it. The answer comes after the
        // given number of frames.
        for (u32 frame = 0; routine.Resume(); ++frame) {
            app->IsAnswered = frame >= answerAfterFrames;
            Program.Core->Timer.AdvanceBy(10);
        }
        return result;
    };
    EXPECT_FALSE(edit(0)) << "no server";
    app->Server.IsInNetworkGame = true;
    EXPECT_FALSE(edit(0)) << "it does not answer";
    app->Server.IsReceived = true;
    const CMwNodRef<CScriptSetting> limit = new CScriptSetting;
    app->Server.Settings = { limit, CMwNodRef(new CScriptSetting) };
    const auto edited = edit(10);
    ASSERT_TRUE(edited && edited->size() == 1) << "players vote on what is new";
    EXPECT_EQ((*edited)[0]->GetInteger(), 5);
    EXPECT_EQ(limit->GetInteger(), 0);
    // The timer advances by 61,000 before the answer comes. A time limit for the server's reply
    // must not end the wait for the player.
    EXPECT_TRUE(edit(6100)) << "the player has much to type";
}
