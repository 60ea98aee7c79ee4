/*
 * Checks the profile page together with the helpers for horns, groups and official tags, on menus
 * built from short text descriptions. Tests trigger menu actions by name, press buttons or resume
 * a dialog routine, then read the result from the controls, from `MenuResult` or from the profile.
 * The fixture fills the page once before a test begins. A test that needs other controls replaces
 * `Menus->Menus` before it launches the page, so that the launch works on the new frames.
 */
#include "game/dialogs/player/profile_page.h"

#include "control/lists/pager.h"
#include "game/cards/kinds/league.h"
#include "game/dialogs/player/horn.h"
#include "game/dialogs/player/official_tags.h"
#include "game/players/player_info.h"
#include "game/players/player_tags.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/scores/league_manager.h"
#include "net/master/account_rules.h"
#include "plug/sound/file_snd.h"
#include "tests/online_menus.h"
#include "tests/write_zip.h"

namespace {

// `Page` is set by its own initializer, which runs after the base `SOnlineMenus` is built and
// before the constructor's body. That is why the body can already use both `Menus` and `Page`.
struct ProfilePage : testing::Test, SOnlineMenus {
    ProfilePage()
    {
        Menus->Menus = NewMenu("FrameMain:\n"
                               "FrameProfile2: Button ButtonAddGroup, Frame FrameGroups, Button ButtonReceiveNews, "
                               "Button ButtonAddToTagDisplayList");
        Page.MenuProfile_PrepareEdit();
    }
    // Searches the current menus at every call, so it still finds the right control after a test
    // has replaced `Menus->Menus`.
    CControlBase* FindHere(const char* name) const { return FindControlByName(Menus->FindPage("FrameProfile2"), name); }
    // Creates a horn below the user folder and returns its engine file. The last argument of
    // `AllocPcm` is the same for every sound, so callers vary the length through `samples` alone.
    CSystemFid& SaveSound(const char* name, u32 channels, u32 samples)
    {
        const CMwNodRef<CPlugFileSndGen> sound = new CPlugFileSndGen;
        EXPECT_TRUE(sound->AllocPcm(samples, channels, false, 1000));
        const CFastStringInt path = u"Skins\\Horns\\" + Widen(name);
        Disk.Write("user/Skins/Horns/" + std::string(name), "");
        EXPECT_TRUE(sound->SaveAsWav(Disk.Path + u"user\\" + path));
        return *CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(path);
    }

    CProfilePage& Page = Menus->Part<CProfilePage>();
};

} // namespace

TEST_F(ProfilePage, RequestsSaveProfileOnlyAfterChanges)
{
    CGamePlayerProfileChunk_AccountSettings& account = Profile->EnsureAccountSettings();
    // The rows run in this order on one profile, and what they write to the account stays there. A
    // row passes because `MenuProfile_PrepareEdit` takes the present data as the new starting
    // point, not because the account is reset.
    const std::pair<EMenuResult, std::function<void()>> changes[] = {
        { EMenuResult::None, [] {} },
        { EMenuResult::SaveProfile, [&] { Menus->RunAction("MenuProfile_OnReceiveNews"); } },
        { EMenuResult::SaveProfile, [&] { WriteMember(*Menus, "OnlineAccount_NickName", CFastStringInt(u"Zoe")); } },
        { EMenuResult::SaveProfile, [&] { account.Description = u"fast"; } },
        { EMenuResult::None,
          [&] {
              account.SetPassword("secret");
              Page.MenuProfile_PrepareEdit();
              Menus->RunAction("MenuProfile_OnDisconnectAccountConfirmed");
          } },
        { EMenuResult::SaveProfile,
          [&] {
              Page.OnlineAccount_NewLeague = new CGameLeague;
              Page.OnlineAccount_NewLeague->Name = u"World";
          } },
    };
    account.SetPassword("secret");
    for (const auto& [result, change] : changes) {
        Page.MenuProfile_PrepareEdit();
        Menus->RunAction("MenuProfile_Launch");
        EXPECT_EQ(GetShown(Menus->Menus), "FrameProfile2");
        change();
        // Clears what the launch or the change itself may have left behind, so that the comparison
        // below sees the result of `MenuProfile_OnCheckModifications` alone.
        Menus->MenuResult = EMenuResult::None;
        Menus->RunAction("MenuProfile_OnCheckModifications");
        EXPECT_EQ(Menus->MenuResult, result);
        if (result == EMenuResult::None) EXPECT_EQ(Menus->Part<CAccountFields>().OnlineAccount_PassNew, "");
    }
    Menus->MenuResult = EMenuResult::None;
    // One character above the limit is the shortest address that has to be refused.
    WriteMember(*Menus, "OnlineAccount_EMail", CFastString(AccountFieldLimits.EMailMaxLength + 1, 'a'));
    Menus->RunAction("MenuProfile_OnCheckModifications");
    EXPECT_EQ(Menus->MenuResult, EMenuResult::None) << "the mail address is too long";
}

TEST_F(ProfilePage, GroupsAreLimited)
{
    // The limit is one group. With no group the button can be used; with one it stays visible but
    // becomes read-only. The full case has to come second, as the added league is not removed
    // again.
    for (const bool isFull : { false, true }) {
        Offer("<i><n>Groups</n><v>1</v></i><i><n>GroupsMaxCount</n><v>1</v></i>");
        if (isFull) Client.SubscribedGroupsManager->AddLeague(new CGameLeague);
        Menus->RunAction("MenuProfile_Launch");
        EXPECT_TRUE(FindHere("FrameGroups")->GetIsVisible());
        EXPECT_TRUE(FindHere("ButtonAddGroup")->GetIsVisible());
        EXPECT_EQ(FindHere("ButtonAddGroup")->IsReadOnly, isFull);
    }
}

TEST_F(ProfilePage, OpensThePlayerPageIfTheServerOffersIt)
{
    Menus->Menus = NewMenu("FrameProfile2: Button CardPlayerPage\n"
                           "FramePlayerPage: Frame FrameDrovalinkPageContainer, Button CardBack");
    // The case without the offer comes first because an offer is not taken back. The last pass
    // leaves the card visible, which the press after the loop relies on.
    for (const bool isOffered : { false, true }) {
        if (isOffered) Offer("<i><n>PlayerPage</n><v>1</v></i>");
        Menus->RunAction("MenuProfile_Launch");
        EXPECT_EQ(FindHere("CardPlayerPage")->GetIsVisible(), isOffered);
    }
    Press(Menus->Menus, "CardPlayerPage");
    EXPECT_EQ(GetShown(Menus->Menus), "FramePlayerPage");
    Press(Menus->Menus, "CardBack");
    EXPECT_EQ(GetShown(Menus->Menus), "FrameProfile2");
}

TEST_F(ProfilePage, HornDialogOpensInTheFolderOfTheCurrentHorn)
{
    Game->BasicDialogs->Dialogs = NewMenu("FrameDialogSaveAs: Button ButtonCancel, ListCard ListCardFiles");
    Disk.Write("user/Skins/Horns/Loud/A.wav", "RIFF");
    Profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->Horn.Name = u"Skins\\Horns\\Loud\\A.wav";
    CMwRoutine chooser = MenuProfile_ChooseHorn(*Game);
    // `Resume` returns true while the routine still waits for the player, so the dialog is open
    // here and its folder and file name can be read. Joined, they give the path below
    // `Skins\Horns`.
    EXPECT_TRUE(chooser.Resume());
    EXPECT_EQ(Game->BasicDialogs->GetChosenFolder() + Game->BasicDialogs->String, u"Loud\\A.wav");
}

TEST_F(ProfilePage, OneHornAtATimeIsTriedOut)
{
    const size_t others = Game->AudioPort->Sounds.size();
    for (const char* const name : { "A.wav", "B.wav" }) {
        PlayHorn(*Game, SaveSound(name, 1, 5000));
        // The count stays at one above the start after the second horn as well, so B.wav has taken
        // the place of A.wav instead of playing beside it.
        EXPECT_EQ(Game->AudioPort->Sounds.size(), others + 1);
    }
}

TEST_F(ProfilePage, HornsAreShortSounds)
{
    EXPECT_TRUE(IsValidHornFile(SaveSound("A.wav", 1, 10000)));
    EXPECT_FALSE(IsValidHornFile(SaveSound("B.wav", 1, 10010)));
    EXPECT_FALSE(IsValidHornFile(SaveSound("C.wav", 2, 10000)));
    // Reads back the mono sound that was accepted above. Both archives hold this valid horn, so
    // only the second entry can decide: a `Diffuse.dds` makes the archive a skin, a text file does
    // not.
    const std::string sound = Disk.Read("user/Skins/Horns/A.wav");
    for (const bool isSkin : { false, true }) {
        const std::string name = isSkin ? "Skin.zip" : "Horn.zip";
        Disk.Write("user/Skins/Horns/" + name,
                   ZipOf({ { "Horn.wav", sound }, { isSkin ? "Diffuse.dds" : "Read.txt", "DDS" } }));
        CSystemFid& file =
            *CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(u"Skins\\Horns\\" + Widen(name));
        EXPECT_EQ(IsValidHornFile(file), !isSkin);
    }
}

TEST_F(ProfilePage, AClosedQuestionKeepsTheHorn)
{
    auto& horn = Profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->Horn;
    // Hiding the dialog gives no answer, and the name must survive; "No" is an answer and empties
    // it. The name is set again on each pass, and the second `Resume` returns false because the
    // routine has ended.
    for (const bool isAnswered : { false, true }) {
        horn.Name = u"Loud.wav";
        CMwRoutine question = MenuProfile_AskGeneralHorn(*Game);
        EXPECT_TRUE(question.Resume());
        isAnswered ? Reply("ButtonNo") : Game->BasicDialogs->HideDialogs();
        EXPECT_FALSE(question.Resume());
        EXPECT_EQ(horn.Name.empty(), isAnswered);
    }
}

TEST_F(ProfilePage, ThreeTagsAreShown)
{
    const CMwNodRef<CGamePlayerInfo> player = new CGamePlayerInfo;
    // Adds the tags directly. In the game, they come from a pack.
    auto& tags = const_cast<std::vector<CMwNodRef<CGamePlayerTagData>>&>(player->GetTags());
    for (int i = 0; i < 4; ++i) tags.emplace_back(new CGamePlayerTagData);
    Game->Game.LocalPlayer = player.Get();
    Menus->Menus = NewMenu("FrameProfile2: Frame FrameOfficialTags, Frame FrameAvatarControl");
    const CMwNodRef<CControlPager> pager = CreateControl<CControlPager>();
    pager->Id = CMwId("PagerGridTags");
    const CMwNodRef<CControlLabel> icon = CreateControl<CControlLabel>();
    icon->Id = CMwId("IconPlayerTag1");
    static_cast<CControlFrame&>(*FindHere("FrameOfficialTags")).AddControl(*pager);
    static_cast<CControlFrame&>(*FindHere("FrameAvatarControl")).AddControl(*icon);
    Menus->RunAction("MenuProfile_Launch");
    EXPECT_FALSE(icon->GetIsVisible());
    for (u32 i = 0; i < 4; ++i) {
        EXPECT_EQ(Member<u32>(*Menus, "MenuProfile_TagsAdmin_CurTag"), i);
        // Adding a tag twice must not list it twice. Of the four tags, the last one finds three
        // already chosen and is left out, which gives 0, 1, 2 below.
        for (int twice = 0; twice < 2; ++twice) Menus->RunAction("OfficialTags_AddToDisplayList");
        EXPECT_TRUE(icon->GetIsVisible());
        pager->OnNextPage();
    }
    EXPECT_EQ(Profile->EnsureAccountSettings().TagSelection.Shown, (std::vector<u32>{ 0, 1, 2 }));
    Menus->RunAction("OfficialTags_ClearDisplayList");
    EXPECT_TRUE(player->TagSelection.Shown.empty());
}
