/*
 * Plays out file transfers between simulated players in one process, each with its own machine,
 * disk and packs. The fixture connects a host and a guest. A test then writes a file for one
 * player, lets another request the pack with the same checksum, and runs frames until the file has
 * arrived or a limit of frames is reached. Several tests also watch how far the first upload of
 * the host has come, because they have to interfere while it is under way. The global network
 * parameters are shared by the tests, so the fixture resets them.
 */
#include "core/archive_fields.h"
#include "core/log.h"
#include "game/map/blocks/block.h"
#include "game/map/blocks/block_skin.h"
#include "game/map/document/challenge.h"
#include "game/session/messages/tunnel_form.h"
#include "game/session/rounds/map_content.h"
#include "game/session/rounds/map_file.h"
#include "game/session/sending.h"
#include "net/transfer/peer.h"
#include "tests/net_players.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

class GameTransfers : public testing::Test {
protected:
    GameTransfers()
    {
        // Set before the first frame runs, so that the whole join already happens with these
        // waiting times.
        g_NetTransferParams.ConnectJitter = g_NetTransferParams.ActivationDelay = 0;
        g_NetTransferParams.SourceSettleTime = g_NetTransferParams.UploadSettleTime = 100;
        Host.Machine.Host();
        Guest.Machine.Join(Host.Machine);
        // 100 frames of 20 ms give the join 2 s of the machines' time. The tests rely on it being
        // finished, for example when they read the guest's player id.
        Run(100);
    }
    ~GameTransfers() override
    {
        // The tests change further global settings, such as SendRateLimitEnabled and
        // CapBandwidthByRates. Resetting them here also works when a failed ASSERT has left the
        // test early.
        g_NetTransferParams = {};
        g_NetSettings = {};
    }

    // Gives the host and then the guest one frame of `ms` per round. A third player gets no time
    // from this, so tests with one have to run its frames themselves.
    void Run(int frames, u32 ms = 20)
    {
        while (frames--)
            for (SNetPlayer<>* player : { &Host, &Guest }) player->Machine.Frame(ms);
    }

    SNetPlayer<> Host{ "host", 1 }, Guest{ "ada", 1 };
};

} // namespace

TEST_F(GameTransfers, HostSendsFilesThatAGuestLacks)
{
    // Long enough that the upload is still under way when the test fills the line with a message.
    const std::string content(400'000, 'x');
    Host.Files.Disk.Write("user/Skins/a.tga", content);
    // The result is not needed: the call gives the host a pack for the file. The guest's pack
    // below has the same checksum, and by this the two are matched.
    Host.Packs->GetPackDescForFid(*Host.Files->GetFidByPath(u":user:\\Skins\\a.tga"));
    CSystemPackDesc& wanted = *Guest.Packs->GetOrCreatePackDesc(ComputeSha256(content), u"Skins\\a.tga");
    Guest.Machine.Do([&] { Guest.Packs->RequestFid(&wanted, ".", 0xFFFFFFFF); });

    // While messages of the game wait on a slow connection, nothing more of the file is sent.
    const auto sent = [&] {
        // Gives 0 before the upload exists, but also once it has been removed from the list. The
        // value tells the progress only while the upload runs.
        const auto& uploads = Host.Machine->FileTransfer->Uploads;
        return uploads.empty() ? 0 : uploads.front()->CurrentOffset;
    };
    for (int i = 0; i < 5000 && sent() == 0; ++i) Run(1);
    ASSERT_GT(sent(), 0u);
    EXPECT_FALSE(Host.Machine->FileTransfer->Uploads.front()->PeerRecord->IsStranger);
    // Switched on only now, because the join and the start of the upload should not be slowed. The
    // message of 100,000 bytes is far larger than the limit of 1000, so part of it keeps waiting
    // during the frames below.
    g_NetSettings.SendRateLimitEnabled = true;
    Host.Machine->Server->Pace.SendRateLimit = Host.Machine->Client->Pace.SendRateLimit = 1000;
    Host.Machine.Do([&] {
        CGameNetFormTunnel message;
        message.Data.resize(100'000);
        // Random bytes can hardly be compressed, so the message stays large on any path.
        RandomBytes(message.Data);
        SendGameForm(*Host.Machine, message, Guest.Machine->LocalPlayer->GetPlayerId());
    });
    // This frame takes up the message. It may still carry a piece of the file, so the offset is
    // read only after it.
    Run(1);
    const u32 before = sent();
    Run(100);
    EXPECT_EQ(sent(), before);
    // With the limit still on, the waiting message would go on holding back the file, and the loop
    // below could run out of frames.
    g_NetSettings.SendRateLimitEnabled = false;

    for (int i = 0; i < 20000 && !wanted.GetFid(); ++i) Run(1);
    ASSERT_TRUE(wanted.GetFid());
    // The guest keeps the received file in its cache, under a name that is taken from the file
    // itself and not from the requested path.
    EXPECT_TRUE(Guest.Files.Disk.Read("user/Cache/" + ToLatin1(wanted.GetFid()->FileName)) == content);
}

// A player with a bad ping still sends skins, because nobody else has them. The skins are sent slowly, so that the
// game's messages come first. The next skin is still sent after the program has stood still for 3 s.
TEST_F(GameTransfers, PlayersWithABadPingStillSendSkins)
{
    // One tiny skin and one of 50,000 bytes. Their sizes serve as file names: "3" and "50000".
    const std::string skins[] = { "red", std::string(50'000, 'b') };
    for (const std::string& skin : skins) Guest.Files.Disk.Write("user/Skins/" + std::to_string(skin.size()), skin);
    // The bad ping comes from the long frames of 100 ms used below, since a machine handles
    // messages only when its frame runs. It is checked again after each skin, so that a transfer
    // with a good ping cannot pass the test.
    const auto isFar = [&] { return Guest.Machine->Client->TimeSync.GamePing >= 80; };
    for (int i = 0; i < 1000 && !isFar(); ++i) Run(1, 100);
    ASSERT_TRUE(isFar());
    for (const std::string& skin : skins) {
        const CFastStringInt name = u"Skins\\" + Widen(std::to_string(skin.size()));
        // The roles are swapped here: the guest owns the skin, and the host requests it.
        Guest.Packs->GetPackDescForFid(*Guest.Files->GetFidByPath(u":user:\\" + name));
        CSystemPackDesc& wanted = *Host.Packs->GetOrCreatePackDesc(ComputeSha256(skin), name);
        Host.Machine.Do([&] { Host.Packs->RequestFid(&wanted, ".", 0xFFFFFFFF); });
        // Each skin has at most 600 frames of 100 ms, which is 60 s, to arrive.
        for (int i = 0; i < 600 && !wanted.GetFid(); ++i) Run(1, 100);
        EXPECT_TRUE(wanted.GetFid()) << skin.size();
        EXPECT_TRUE(isFar());
        // A single frame of 3000 ms stands for the pause. After the first skin, it comes before
        // the request for the second.
        Run(1, 3000);
    }
}

// Each player has only one entry in `IPSources`, however often the player's address changes. Otherwise, one player
// could fill this list.
TEST_F(GameTransfers, EachPlayerHasOnlyOneTransferAddress)
{
    const u8 id = Guest.Machine->LocalPlayer->GetPlayerId();
    const auto countAddresses = [&] {
        return std::ranges::count(Host.Machine->FileTransfer->IPSources, id, &CNetIPSource::PlayerUId);
    };
    Host.Machine.Do([&] {
        CGameNetPlayerInfo* const player = FindPlayerInfoById(*Host.Machine, id);
        // A failed ASSERT in here leaves only the lambda, not the test.
        ASSERT_TRUE(player);
        // Three different ports are announced in a row. If each were added as a new entry, the
        // count below would exceed 1.
        for (int i = 0; i < 3; ++i) {
            ++player->TransferPort;
            Host.Machine->OnPlayerInfoChanged(*player);
        }
        EXPECT_EQ(countAddresses(), 1);
        const auto& peers = Host.Machine->FileTransfer->IPSources;
        EXPECT_EQ(std::ranges::count(peers, false, &CNetIPSource::IsStranger), 1) << "they are served first";
        // No frame is run before the next check, so the entry has to disappear during the removal
        // itself.
        RemovePlayer(*Host.Machine, *player);
        EXPECT_EQ(countAddresses(), 0);
    });
}

// A guest puts the address and the transfer key of the host into its own record. In the host's name, it then tells
// another guest that the host lacks a wanted file. The other guest must get the file all the same.
TEST_F(GameTransfers, GuestCannotDisturbTransfersInTheHostsName)
{
    SNetPlayer<> liar{ "eve", 4 };
    liar.Machine.Join(Host.Machine);
    // Run would leave out the third player, whose messages would then never be sent.
    const auto runAll = [&](int frames) {
        for (int i = 0; i < frames; ++i)
            for (SNetPlayer<>* const player : { &Host, &Guest, &liar }) player->Machine.Frame(20);
    };
    runAll(100);
    const CGameNetPlayerInfo& host = *Host.Machine->LocalPlayer;
    liar.Machine.Do([&] {
        CGameNetPlayerInfo& told = *liar.Machine->LocalPlayer;
        told.Address = host.Address;
        told.TransferPort = host.TransferPort;
        told.TransferKey = host.TransferKey;
        // Leaves and joins again, so that the liar enters the session with the changed record.
        LeaveServer(*liar.Machine);
        liar.Machine.Join(Host.Machine);
    });
    runAll(100);
    const std::string content(400'000, 'x');
    Host.Files.Disk.Write("user/Skins/a.tga", content);
    Host.Packs->GetPackDescForFid(*Host.Files->GetFidByPath(u":user:\\Skins\\a.tga"));
    CSystemPackDesc& wanted = *Guest.Packs->GetOrCreatePackDesc(ComputeSha256(content), u"Skins\\a.tga");
    Guest.Machine.Do([&] { Guest.Packs->RequestFid(&wanted, ".", 0xFFFFFFFF); });
    const CNetFileTransferDownload& download = *Guest.Machine->FileTransfer->FindDownload(wanted);
    for (int i = 0; i < 2000 && !wanted.GetFid(); ++i) {
        for (const auto& source : download.Sources) {
            // In each round, one refusal is made for each source of the download. It carries the
            // host's key and the right ids of the download and the source, so its content alone
            // does not tell it from an answer of the host.
            CNetFileTransferForm refusal(CNetFileTransferForm::Answer);
            refusal.SenderKey = host.TransferKey;
            refusal.DestKey = Guest.Machine->FileTransfer->P2PKey;
            refusal.DestPlayerId = Guest.Machine->LocalPlayer->GetPlayerId();
            refusal.IdDownload = download.IdDownload;
            refusal.IdSource = source->IdSource;
            refusal.TimeStamp = 0x7FFFFFFF;
            refusal.Reason = CNetFileTransferForm::UnknownPack;
            // Goes through the liar's own connection to the server, which is what distinguishes it
            // from a message of the host.
            liar.Machine.Do([&] { liar.Machine->Client->Send(refusal); });
        }
        runAll(1);
    }
    EXPECT_TRUE(wanted.GetFid());
}

// On a slow line, the files get no more than what the line can carry.
TEST_F(GameTransfers, BandwidthStaysWithinTheRatesOfTheLine)
{
    // Even with this cap switched off, the limits must stay within the player's rates.
    g_NetTransferParams.CapBandwidthByRates = false;
    // The first rate bounds what is received and the second what is sent, as the checks below
    // show.
    Host.Machine->LocalPlayer->SetRates(6272, 3584);
    Host.Machine.Do([&] { Host.Machine->FileTransfer->RunTransfers(); });
    EXPECT_LE(Host.Machine->FileTransfer->Receive.BandwidthLimit, 6272u);
    EXPECT_LE(Host.Machine->FileTransfer->Send.BandwidthLimit, 3584u);
}

// A player whose program hangs, or whose line is slow, does not hold up the files of other players.
TEST_F(GameTransfers, SlowPlayerDoesNotHoldUpFilesOfOthers)
{
    SNetPlayer<> slow{ "eve", 4 };
    slow.Machine.Join(Host.Machine);
    for (int i = 0; i < 100; ++i) {
        Run(1);
        slow.Machine.Frame(20);
    }
    // The upload must outlast the measurement below. If it ended, getSent would fall back to 0 and
    // the difference for that round would be negative.
    const std::string content(4'000'000, 'x');
    Host.Files.Disk.Write("user/Skins/a.tga", content);
    Host.Packs->GetPackDescForFid(*Host.Files->GetFidByPath(u":user:\\Skins\\a.tga"));
    CSystemPackDesc& wanted = *Guest.Packs->GetOrCreatePackDesc(ComputeSha256(content), u"Skins\\a.tga");
    Guest.Machine.Do([&] { Guest.Packs->RequestFid(&wanted, ".", 0xFFFFFFFF); });
    const auto getSent = [&] {
        const auto& uploads = Host.Machine->FileTransfer->Uploads;
        return uploads.empty() ? 0 : uploads.front()->CurrentOffset;
    };
    for (int i = 0; i < 5000 && getSent() == 0; ++i) {
        Run(1);
        slow.Machine.Frame(20);
    }
    ASSERT_GT(getSent(), 0u);

    // From here on, the slow player gets no more frames, so it reads nothing and acts like a
    // program that hangs.
    const u8 id = slow.Machine->LocalPlayer->GetPlayerId();
    const auto getWaiting = [&] { return Host.Machine->Server->FindPlayer(id)->Connection->GetWaiting().Bytes; };
    // Bytes of the file that were sent while messages for the slow player waited. The operating system takes over some
    // of these messages from time to time, so the loop adds new ones.
    s64 meanwhile = 0;
    for (int i = 0; i < 5000 && meanwhile <= 50'000; ++i) {
        // Adds a message only when fewer than 100,000 bytes wait, which keeps the queue filled
        // without letting it grow in every round.
        if (getWaiting() < 100'000)
            Host.Machine.Do([&] {
                CGameNetFormTunnel message;
                message.Data.resize(100'000);
                RandomBytes(message.Data);
                SendGameForm(*Host.Machine, message, id);
            });
        const s64 before = getSent();
        // With frames of 1 ms, the 5000 rounds last at most 5 s of the machines' time. The slow
        // player, who is silent throughout, has to stay connected for that long.
        Run(1, 1);
        ASSERT_TRUE(Host.Machine->Server->FindPlayer(id));
        // Progress counts only if messages still wait after the frame. A round in which the queue
        // ran empty proves nothing.
        if (getWaiting() != 0) meanwhile += getSent() - before;
    }
    EXPECT_GT(meanwhile, 50'000);
}

// Files that the map needs are sent first, because players may have to wait for them before they can play.
TEST_F(GameTransfers, FilesOfTheMapAreSentBeforeSkins)
{
    const std::string skin(4'000'000, 'x'), sign = "sign";
    const auto own = [&](const std::string& content, const char* name) -> CSystemPackDesc& {
        Host.Files.Disk.Write(std::string("user/Skins/") + name, content);
        return Host.Packs->GetPackDescForFid(*Host.Files->GetFidByPath(u":user:\\Skins\\" + Widen(name)));
    };
    own(skin, "a.tga");
    // The skin must take longer than the last loop, which runs for up to 1000 frames of 20 ms, or
    // 20 s.
    Host.Machine->FileTransfer->SetNetworkRates(100'000, 60'000);
    CSystemPackDesc& wanted = *Guest.Packs->GetOrCreatePackDesc(ComputeSha256(skin), u"Skins\\a.tga");
    Guest.Machine.Do([&] { Guest.Packs->RequestFid(&wanted, ".", 0xFFFFFFFF); });
    const auto& uploads = Host.Machine->FileTransfer->Uploads;
    // Waits until the skin is already being sent, so that the sign comes later and has to overtake
    // it.
    for (int i = 0; i < 5000 && (uploads.empty() || uploads[0]->CurrentOffset == 0); ++i) Run(1);
    Host.Do([&] {
        const CMwNodRef<CGameCtnChallenge> map(new CGameCtnChallenge);
        const CMwNodRef<CGameCtnBlock>& block = map->Blocks.emplace_back(new CGameCtnBlock);
        // The sign becomes a need of the map through the skin of a block. The guest's skin belongs
        // to no block.
        block->Skin = new CGameCtnBlockSkin;
        block->Skin->PackDesc = &own(sign, "Sign.tga");
        Host.Machine->MapFile->Map = map;
        Host.Machine->MapNeeds->AnnounceNeeds(false);
    });
    SNetPlayer<> newcomer{ "eve", 4 };
    newcomer.Machine.Join(Host.Machine);
    const auto hasSign = [&] {
        // The pack can be known before its file has come, so both are checked.
        const CSystemPackDesc* const pack = newcomer.Packs->FindPackDescByChecksum(ComputeSha256(sign));
        return pack && pack->GetFid();
    };
    for (int i = 0; i < 1000 && !hasSign(); ++i)
        for (SNetPlayer<>* const player : { &Host, &Guest, &newcomer }) player->Frame(20);
    EXPECT_TRUE(hasSign());
    // If the skin were complete as well, the arrival of the sign would not show which of them went
    // first.
    EXPECT_FALSE(wanted.GetFid());
}

TEST_F(GameTransfers, ForgetsUnreceivedFilesAfterLeavingTheServer)
{
    const size_t before = Guest.Packs->PackDescs.size();
    // The message is written by hand, so the order and widths of its fields have to match what
    // OnFileList reads.
    CClassicBufferMemory list;
    CClassicArchive writer(list, CClassicArchive::Writes);
    const auto writePack = [&](CMwNodRef<CSystemPackDesc> pack) {
        CSystemPackManager::ArchivePackDescRef(writer, &pack, false);
    };
    // The second number is the count of packs that follow, and has to agree with the loop below.
    DoFields(writer, u8(0), u16(1000));
    // The names run from "0" to "999". Being different, they make 1000 separate packs, which the
    // check of the count relies on.
    for (int i = 0; i < 1000; ++i)
        writePack(new CSystemPackDesc({}, u"Skins\\" + Widen(std::to_string(i)), nullptr, nullptr));
    DoFields(writer, u16(0), CFastStringInt(), SGameCtnIdentifier(), SGameCtnIdentifier(), u64(0));
    writePack({});
    DoFields(writer, SSha256());
    Guest.Do([&] {
        CClassicBufferMemory message(list.Bytes);
        CClassicArchive reader(message, CClassicArchive::Reads);
        Guest.Machine->MapNeeds->OnFileList(reader);
        Guest.Machine->MapNeeds->UpdateDownloads();
    });
    EXPECT_EQ(Guest.Packs->PackDescs.size(), before + 1000);
    // Gives the downloads 20 frames, or 0.4 s. No file was written for these packs, so they are
    // still unreceived when the guest leaves.
    Run(20);
    Guest.Do([&] {
        LeaveServer(*Guest.Machine);
        Guest.Machine->ResetForMenus();
    });
    EXPECT_EQ(Guest.Packs->PackDescs.size(), before);
}

// The names of the guests' skins must not stay after the game, because servers run for weeks.
TEST_F(GameTransfers, HostForgetsTheSkinsOfGuestsAfterTheGame)
{
    const size_t before = Host.Packs->PackDescs.size();
    auto& player = static_cast<CGamePlayerInfo&>(*Guest.Machine->LocalPlayer);
    for (int i = 0; i < 10; ++i) {
        Guest.Do([&] {
            // The name stays the same while the checksum changes, so the host hears of ten
            // different skins.
            player.Skins = { { {}, { .Name = u"Skins\\a.zip", .Checksum = ComputeSha256(std::to_string(i)) } } };
            SendLocalPlayerInfo(*Guest.Machine, kPlayerAll);
        });
        // The guest goes first, so that its new record can reach the host within the same round.
        for (int frame = 0; frame < 10; ++frame) Guest.Frame(), Host.Frame();
        Host.Do([&] { Host.Machine->MapNeeds->OnNeedsChanged(); });
    }
    for (int frame = 0; frame < 10; ++frame) Guest.Frame(), Host.Frame();
    // Shows that the host did note skins. Without this, the last check would also pass if none had
    // ever arrived.
    EXPECT_GT(Host.Packs->PackDescs.size(), before);
    Guest.Do([&] { LeaveServer(*Guest.Machine); });
    // Lets the host notice that the guest has left before it resets its own session.
    for (int frame = 0; frame < 100; ++frame) Guest.Frame(), Host.Frame();
    Host.Do([&] { Host.Machine->ResetForMenus(); });
    EXPECT_EQ(Host.Packs->PackDescs.size(), before);
}
