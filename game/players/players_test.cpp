/*
 * Checks the pictures of avatars, the reading of smileys, and the colours and XML form of team
 * profiles. The avatar test builds avatars from archives on a test disk and sends a skin reference
 * through a memory buffer, with CurrentGame().DefaultAvatar as the picture of last resort. The
 * team tests read private fields by their member names through Member.
 */
#include "game/current_game.h"
#include "game/engine.h"
#include "game/players/avatar.h"
#include "game/players/team_profile.h"
#include "plug/file/bitmap.h"
#include "system/packs/pack_manager.h"
#include "system/text_form.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/tiny_picture.h"
#include "tests/write_zip.h"

#include <gtest/gtest.h>

#include <limits>

TEST(Avatar, MissingExpressionsUseTheNormalImage)
{
    CInstallation files;
    files->OnRegistered();
    const CMwNodRef<CPlugBitmap> standIn(new CPlugBitmap);
    CurrentGame().DefaultAvatar = standIn.Get();
    files.Disk.Write("user/one.zip", ZipOf({ { "normal.tga", TinyPicture() } }));
    files.Disk.Write("user/two.zip", ZipOf({ { "normal.tga", TinyPicture() }, { "happy.tga", TinyPicture() } }));
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    const auto make = [&](const char16_t* name) {
        return CGameAvatar::CreateFromPack(&packs.GetPackDescForFid(*files->GetUserFolder()->GetFidByPath(name)));
    };
    const CMwNodRef<CGameAvatar> one = make(u"one.zip"), two = make(u"two.zip");
    // Without this check, the comparisons below would also pass if each picture were the default
    // one.
    EXPECT_NE(one->GetImage(0), standIn.Get());
    for (const u32 expression : { 1, 2, 7 }) EXPECT_EQ(one->GetImage(expression), one->GetImage(0));
    EXPECT_EQ(two->GetImage(CGameAvatar::Sad), two->GetImage(0));
    // two.zip has a happy picture of its own but no sad one, so just the sad expression falls
    // back.
    EXPECT_NE(two->GetImage(CGameAvatar::Happy), two->GetImage(0));

    // The picture comes with a signed checksum or with none. Without a checksum, it is dropped.
    for (const bool isSigned : { false, true }) {
        CClassicBufferMemory buffer;
        CClassicArchive writer(buffer, CClassicArchive::Writes);
        SGameSkinRef skin{ .Name = u"one.zip", .SignedChecksum = isSigned ? "YWJj" : "" };
        skin.Archive(writer);
        // Writing left the position at the end of the data, so it goes back for the reader.
        buffer.SetPosition(0);
        CClassicArchive reader(buffer, CClassicArchive::Reads);
        // Starts with the pictures of two.zip, so the default picture found afterwards shows that
        // the old ones were let go.
        const CMwNodRef<CGameAvatar> received = make(u"two.zip");
        // Fills the checksum with a value that is easy to recognise: 7 in the first byte shows
        // that the signed checksum was used, and 0 that there was none.
        SGameSkinRef::s_RecoverSignedChecksum = [](const CFastString&, u8, SSha256* checksum) {
            checksum->fill(7);
            return true;
        };
        received->NetArchive(reader, false);
        // The hook is static and would otherwise stay in force for later tests.
        SGameSkinRef::s_RecoverSignedChecksum = nullptr;
        EXPECT_EQ(received->GetSkin().Checksum[0], isSigned ? 7 : 0);
        EXPECT_EQ(received->GetImage(0), standIn.Get()) << "it is not here";
    }
    CurrentGame().DefaultAvatar = nullptr;
    EXPECT_FALSE(one->GetImage(0));
}

// The third case shows that the last smiley of a text decides, and the fourth that a text without
// any gives 0.
TEST(Avatar, UnderstandsSmileys)
{
    const struct {
        const char16_t* Text;
        u32 Expression;
    } cases[] = { { u"ha :D", 2 }, { u":(", 1 }, { u":( :)", 2 }, { u"hello", 0 } };
    for (const auto& [text, expression] : cases) EXPECT_EQ(GetExpressionFromText(text), expression);
}

TEST(TeamProfile, ColorFollowsThePrimaryHue)
{
    CGameTeamProfile team;
    team.SetName(u"Blue");
    // Two thirds of the colour circle is 240 degrees, pure blue.
    team.SetPrimaryHue(2 / 3.f);
    EXPECT_EQ(Member<CFastString>(team, "ColorPrimary"), "00F");
    EXPECT_EQ(Member<CFastStringInt>(team, "ColorizedName"), u"$00FBlue$z");
    // A hue that is not a number counts as 0, which is red.
    team.SetPrimaryHue(std::numeric_limits<float>::quiet_NaN());
    EXPECT_EQ(Member<CFastString>(team, "ColorPrimary"), "F00");
}

TEST(TeamProfile, IsSavedAndLoadedAsXml)
{
    CInstallation files;
    const CGameEngine engine; // allows text files to hold a CGameTeamProfile
    CSystemFid& fid = *files->GetUserFolder()->GetOrCreateFidByPath(u"Blue.kvz.xml");
    CGameTeamProfile team;
    team.SetName(u"Blue");
    // Hue 0.5 is cyan, unlike the red of a new profile, so a hue lost on the way would show.
    team.SetPrimaryHue(0.5f);
    ASSERT_TRUE(WriteXml(team, fid));
    const CMwNodRef<CMwNod> read = LoadFromXml(fid);
    ASSERT_TRUE(read && read->IsKindOf(ClassIdOf<CGameTeamProfile>));
    // This text is built from both the hue and the name, here $0FFBlue$z, so one comparison covers
    // the two.
    EXPECT_EQ(Member<CFastStringInt>(*read, "ColorizedName"), Member<CFastStringInt>(team, "ColorizedName"));
}
