#include "game/session/tools/kept_settings.h"

#include "game/session/ctn_network.h"
#include "game/session/file_transfer.h"
#include "tests/game_tools.h"
#include "tests/installation.h"

namespace {

class KeptSettings : public CGameToolsTest {
protected:
    void Restart() // the program
    {
        Files.Restart();
        Host.emplace("host").Host();
        OpenToTools(**Host);
        Host->Do([&] { LoadServerSettings(**Host); });
    }
    CFastString GetPassword() { return (*Host)->ServerInfo->GetPlayerPassword(); }

    CInstallation Files;
    static constexpr const char* kFile = "user/Config/Server.dat";
};

} // namespace

TEST_F(KeptSettings, AreAllThatToolsHaveSet)
{
    Restart();
    const CFastString ratios = Array({ Struct({ { "Command", "NextMap" }, { "Ratio", Double("-1") } }) });
    EXPECT_TRUE(Has(Call("SetServerPassword", { "secret" }), kAnswersTrue));
    EXPECT_TRUE(Has(Call("SetCallVoteRatios", { ratios }), kAnswersTrue));
    EXPECT_TRUE(Has(Call("DisableHorns", { Bool(true) }), kAnswersTrue));
    (*Host)->FileTransfer->SetDownloadEnabled(false); // by a disk that is full
    EXPECT_TRUE(Has(Call("SetServerComment", { "Welcome" }), kAnswersTrue));
    EXPECT_EQ(Files.Disk.Read(kFile).find("secret"), CFastString::npos);
    Restart();
    EXPECT_EQ(GetPassword(), "secret");
    EXPECT_TRUE(Has(Call("GetCallVoteRatios"), "NextMap"));
    EXPECT_TRUE(Has(Call("AreHornsDisabled"), kAnswersTrue));
    EXPECT_TRUE(Has(Call("IsP2PDownload"), kAnswersTrue));
}

TEST_F(KeptSettings, OfADamagedFileCountAsNone)
{
    Restart();
    Call("SetServerPassword", { "secret" });
    const CFastString whole = Files.Disk.Read(kFile), key = Files.Disk.Read("user/Config/StoredTexts.key");
    ASSERT_GT(whole.size(), 100u);
    CFastString changed = whole;
    changed[whole.size() / 2] = changed[whole.size() / 2] == '0' ? '1' : '0';
    for (const CFastString& text : { CFastString(), CFastString("hello"), whole.substr(0, 64), changed }) {
        SCOPED_TRACE(text.size());
        Files.Disk.Write(kFile, text);
        Restart();
        EXPECT_EQ(GetPassword(), "");
        Call("SetServerPassword", { "next" });
        Restart();
        EXPECT_EQ(GetPassword(), "next");
    }
    Files.Disk.Write(kFile, whole);
    Files.Disk.Write("user/Config/StoredTexts.key", "of another user.");
    Restart();
    EXPECT_EQ(GetPassword(), "");
    Files.Disk.Write("user/Config/StoredTexts.key", key);
    Restart();
    EXPECT_EQ(GetPassword(), "secret") << "nobody has set another one";
}
