/*
 * Tests the exchange of files between players. Two tests check calculations and message bytes
 * alone; the others let simulated players run, each with a server, a client and a transfer manager
 * on a loopback address. The two connection classes pass file messages to the manager, after a
 * filter that can count, change or drop them. The fixture advances one shared clock and then gives
 * each player a frame, so time limits are counted in frames. A typical test adds players, tells
 * them of each other, gives files to some, lets others want them, and runs until a condition
 * holds.
 */
#include "core/commands/cmd_buffer_core.h"
#include "net/socket/address.h"
#include "net/transfer/file_transfer.h"
#include "tests/fixtures.h"
#include "tests/full_disk.h"
#include "tests/installation.h"
#include "tests/web_server.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <random>

namespace {

using EKind = CNetFileTransferForm::EKind;
using EReason = CNetFileTransferForm::EReason;
using EDownload = CNetFileTransferDownload::EState;

// The list is built at the first call and then shared: the basic form types, with the type of the
// file messages at the end. SPlayer puts it into the configuration of both its server and its
// client, so both ends of a connection know the same types.
const std::vector<SNetFormType>& FormTypes()
{
    static const std::vector<SNetFormType> s_Types = [] {
        std::vector<SNetFormType> types(kNetBasicFormTypes.begin(), kNetBasicFormTypes.end());
        types.push_back(kNetFileTransferType);
        return types;
    }();
    return s_Types;
}

// Adds file messages to a server or a client. The two derived classes offer a received form to
// Take, and leave it to the base class when Take returns false.
template <class Base> class CWithTransfers : public Base {
public:
    explicit CWithTransfers(CNetFileTransfer& transfer) : Base("DrovaSphere", "3.3.0"), Transfer(transfer) {}

    CNetFileTransfer& Transfer;
    std::function<bool(CNetFileTransferForm&)> Filter; // returns false for a message that is to be lost on its way

protected:
    // Returns true for a file message even if Filter drops it, because a lost message must not
    // reach the base class either. Filter gets a reference that is not const, so a test can also
    // change the message before the manager sees it. Without a Filter all messages pass.
    bool Take(CNetNod& form, CNetConnection& connection)
    {
        auto* const message = NodAs<CNetFileTransferForm>(&form);
        if (!message) return false;
        if (!Filter || Filter(*message)) Transfer.OnFormReceived(*message, connection);
        return true;
    }
};

class CPeerServer : public CWithTransfers<CNetServer> {
public:
    using CWithTransfers::CWithTransfers;
    // Disconnects while the object is still a CPeerServer. In the destructor of the base class,
    // virtual calls no longer reach the overrides below, and the manager would not hear of
    // connections that are closed there.
    ~CPeerServer() override { DisconnectAll(); }

protected:
    // Because of the order of the condition, Take does not run before the connection is
    // established. Until then, the base class gets every form, file messages included.
    void HandleForm(CNetNod& form, SNetServerConnection& client) override
    {
        if (client.Connection->GetStateClass() != CNetConnection::Established || !Take(form, *client.Connection))
            CNetServer::HandleForm(form, client);
    }
    void OnDisconnected(SNetServerConnection& client, const CFastString&) override
    {
        Transfer.OnConnectionClosed(*client.Connection);
    }
};

// The side that opens connections. Unlike the server, it also reports established connections and
// failed attempts to the manager, and offers forms to Take without looking at the state of the
// connection.
class CPeerClient : public CWithTransfers<CNetClient> {
public:
    using CWithTransfers::CWithTransfers;

protected:
    void OnForm(CNetNod& form, CNetConnection& connection) override
    {
        if (!Take(form, connection)) CNetClient::OnForm(form, connection);
    }
    void OnConnected(CNetConnection& connection) override
    {
        CNetClient::OnConnected(connection);
        Transfer.OnConnectionEstablished(connection);
    }
    // A failed attempt reaches the manager through the same call as the loss of an established
    // connection, so the manager cannot tell the two apart by the call.
    void OnConnectionFailed(CNetConnection& connection, const CFastString&) override
    {
        Transfer.OnConnectionClosed(connection);
    }
    void OnDisconnected(CNetConnection& connection, const CFastString&) override
    {
        Transfer.OnConnectionClosed(connection);
    }
};

// Stands in for the game around the manager. It answers whether the session's server is in a
// private network, and whether a connection is the one of the session.
class CPeerTransfer : public CNetFileTransfer {
public:
    using CNetFileTransfer::CNetFileTransfer;
    bool HasJoinedLanServer() const override { return ArePrivate; }
    bool ArePrivate = true; // whether the session's server is in a private network
    bool IsSessionConnection(const CNetConnection& connection) const override { return &connection == Session; }

    // This is compared by address and does not keep the connection alive. It is null until Join
    // sets it, and until then no connection counts as the session's.
    const CNetConnection* Session = nullptr;
};

// A player with files. The address follows from `number`.
struct SPlayer {
    explicit SPlayer(u8 number, CNetMasterServer* master = nullptr) : Transfer(master)
    {
        constexpr SSystemStdFolders::SDesc kKinds[] = { { u"Skins\\", SSystemStdFolders::kOfUser },
                                                        { u"Cache\\", SSystemStdFolders::kOfUser } };
        Folders.Register(*Files->GetDataFolder(), *Files->GetUserFolder(), kKinds);
        Packs = new CSystemPackManager;
        Packs->SetStdFolders(Folders);
        // Index 1 means the second entry of kKinds, the Cache folder. A change of the order there
        // must be repeated here.
        CSystemFids* const cache = Folders.GetFolder(SSystemStdFolders::kOfUser, 1);
        Packs->SetCacheFolder(cache, 1 << 30);
        SNetSessionConfig config;
        config.BindAddress = SockAddrFromOctets(127, 0, 0, number);
        // Port 0 lets the system choose a free port. The number is known only after Start, so the
        // transfer address below is read from the running server and must not be set earlier.
        config.P2PPort = 0;
        config.FormTypes = FormTypes();
        EXPECT_TRUE(Server.Start(false, config));
        EXPECT_TRUE(Client.Start(config));
        Transfer.Address = { config.BindAddress.Ip, Server.Info->LocalTcp.Port };
        Transfer.SetServerAndClient(&Server, &Client);
        Transfer.AttachPackManager(*Packs, cache, 10240);
        Transfer.SetNetworkRates(1000000, 1000000);
    }

    // Messages come in first, then the manager works, and then messages go out, so what Update
    // wants to send can leave in the same frame. The bandwidth limits are set anew before each
    // Update, and a test that changes Bandwidth sees the effect in the next frame.
    void Frame()
    {
        Client.ReceiveAndDispatch();
        Server.ReceiveAndDispatch();
        Transfer.SetReceiveBandwidthLimit(Bandwidth);
        Transfer.SetSendBandwidthLimit(Bandwidth);
        Transfer.Update();
        // Storing finished files is a step of its own. With HasTime = false it is left out, and
        // finished downloads stay in the list until a later frame stores them.
        if (HasTime) Transfer.StoreTerminatedDownloads();
        Client.SendAndMaintain();
        Server.SendAndMaintain();
    }

    // Puts a file into the player's Skins folder and returns its pack description. The path on the
    // disk and the path with ":user:" name the same file, so they must change together. A second
    // call with the same name overwrites the file.
    CSystemPackDesc& Own(const std::string& content, const char* name = "a.tga")
    {
        Files.Disk.Write(std::string("user/Skins/") + name, content);
        CSystemFid* const fid = Files->GetFidByPath(u":user:\\Skins\\" + Widen(name));
        return Packs->GetPackDescForFid(*fid);
    }
    // Starts from a checksum alone: the player has no file with this content yet, and RequestFid
    // makes the player look for one. Tests then wait until GetFid of the returned description is
    // no longer null. The name matters too, since the same content under two names can give two
    // descriptions.
    CSystemPackDesc& Want(const std::string& content, const char16_t* name = u"Skins\\a.tga")
    {
        CSystemPackDesc& desc = *Packs->GetOrCreatePackDesc(ComputeSha256(content), name);
        Packs->RequestFid(&desc, ".", 0xFFFFFFFF);
        return desc;
    }
    // Works in one direction: this player learns the other's address and key, but the other learns
    // nothing. Tests that need both directions use MeetAll, or call this on both sides.
    CNetIPSource* Know(const SPlayer& other)
    {
        return Transfer.AddIPSource({ .Address = other.Transfer.Address, .Key = other.Transfer.P2PKey });
    }
    // The tests look for "p2p" to find partial downloads and for ".tga" to find stored files.
    // Folders inside the cache are not searched.
    u32 CountCached(std::string_view part) const // counts the cached files with `part` in their names
    {
        u32 count = 0;
        for (const auto& entry : std::filesystem::directory_iterator(Files.Disk.Host / "user/Cache"))
            count += entry.path().filename().native().find(part) != std::string::npos;
        return count;
    }

    // Members are destroyed in reverse order. Client and Server hold references to Transfer and
    // must go first; Transfer in turn goes before the packs, folders and files that it was given.
    // New members must be placed with this in mind.
    CInstallation Files;
    SSystemStdFolders Folders;
    CMwNodRef<CSystemPackManager> Packs;
    CPeerTransfer Transfer;
    CPeerServer Server{ Transfer };
    CPeerClient Client{ Transfer };
    u32 Bandwidth = 1000000;
    bool HasTime = true; // whether the game has time to check the files that have come
};

// An address like that of a player behind a router: attempts to connect to it get no answer. The socket there accepts
// nobody, and `m_Others` fill its queue.
struct SSilentAddress {
    explicit SSilentAddress(u32 ip) : Address{ ip }
    {
        // Open writes the chosen port into Address, so the listener must be open before the
        // sockets below connect there. Listen(0) asks for the shortest queue, but a system may
        // still hold a few connections, which is why several are made and kept open for the
        // lifetime of the object.
        EXPECT_TRUE(m_Listener.Open(true, &Address.Port, Address));
        m_Listener.Listen(0);
        for (CNetTcpConnectedSocket& other : m_Others) {
            CNetTcpUnconnectedClientSocket socket;
            u16 port = 0;
            EXPECT_TRUE(socket.Open(true, &port, {}));
            other = socket.Connect(Address);
        }
    }
    SSockAddr Address;

private:
    CNetTcpUnconnectedServerSocket m_Listener;
    CNetTcpConnectedSocket m_Others[3];
};

// The seed is fixed, so the bytes are the same in each run. A shorter content is the beginning of
// a longer one: MakeContent(30000) equals the first 30000 bytes of MakeContent(30001). Tests that
// need two different files can therefore use two sizes, because the checksums differ.
std::string MakeContent(size_t size)
{
    std::string content(size, '\0');
    std::minstd_rand generator(1);
    std::ranges::generate(content, [&] { return char(generator() >> 8); });
    return content;
}

class FileTransfer : public testing::Test {
protected:
    // Gives the manager's delays fixed, small values and sets frames of 100 ms, so ten frames are
    // one second in most time limits below. The parameters are global. The destructor restores the
    // defaults, because otherwise the next test would inherit the changes.
    FileTransfer()
    {
        Core->IsEnabled = true;
        Core->SetFixedStep(true, 100);
        g_NetTransferParams.ConnectJitter = g_NetTransferParams.ActivationDelay = 0;
        g_NetTransferParams.SourceSettleTime = g_NetTransferParams.UploadSettleTime = 100;
        for (int i = 0; i < 10; ++i) Core->Frame();
    }
    ~FileTransfer() override { g_NetTransferParams = {}; }

    // The returned reference stays valid when more players are added, because the vector holds
    // pointers, and ends when the player is removed. The number comes from the present count: with
    // two players the next one gets 4. After a player is taken from the end, a new one would get
    // the same address.
    SPlayer& AddPlayer(CNetMasterServer* master = nullptr)
    {
        return *Players.emplace_back(std::make_unique<SPlayer>(u8(Players.size() + 2), master));
    }
    // Visits each pair in both directions, so three players make six introductions. Players who
    // already know each other may be introduced again; the test with random events relies on that.
    void MeetAll()
    {
        for (const auto& player : Players)
            for (const auto& other : Players)
                if (player != other) EXPECT_TRUE(player->Know(*other));
    }
    // The clock moves once per frame, before the players act, so all of them see the same time.
    // They act in the order in which they were added: a message from a later player cannot be read
    // by an earlier one before the next frame.
    void Run(int frames)
    {
        for (int i = 0; i < frames; ++i) {
            Core->Frame();
            for (const auto& player : Players) player->Frame();
        }
    }
    // The condition is checked before each frame and once more for the result. A condition that
    // holds at the start costs no frame, but is still evaluated twice, which matters for
    // conditions that count their calls. The default of 20000 frames is 2000 s with steps of 100
    // ms.
    bool RunUntil(const std::function<bool()>& isDone, int frames = 20000)
    {
        for (int i = 0; i < frames && !isDone(); ++i) Run(1);
        return isDone();
    }

    static constexpr u8 kHostId = 5, kGuestId = 6;

    // Lets `player` join a game that `host` hosts. `hostAddress` is the address of the host that the player is told.
    CNetIPSource* Join(SPlayer& player, SPlayer& host, const SSockAddr& hostAddress, bool isServer = false)
    {
        // The session goes to the host's true address, whatever `hostAddress` says. The latter is
        // used only for the file source that the player gets at the end, so a test can give a
        // wrong address there and still have a working session.
        const CMwNodRef<CNetServerInfo> address(new CNetServerInfo);
        address->SetAddresses(host.Transfer.Address.Ip, host.Transfer.Address.Port, 0);
        auto identity = std::make_shared<CNetRequestData>();
        identity->Kind = CNetRequestData::kGameIdentity;
        // The count before the attempt is used below as the index of the new client, which works
        // because new clients are added at the end and nobody else connects meanwhile.
        const size_t before = host.Server.GetClients().size();
        const CMwNodRef<CNetConnection> session(&player.Client.Connect(*address, identity));
        EXPECT_TRUE(RunUntil([&] { return session->GetStateClass() == CNetConnection::Established; }));
        // Each side has its own object for the same session: the player the outgoing connection,
        // the host the incoming one. The host can remember only one, so a second guest of the same
        // host would replace the first.
        player.Transfer.Session = session.Get();
        const CMwNodRef<CNetConnection> ofHost = host.Server.GetClients().at(before)->Connection;
        host.Transfer.Session = ofHost.Get();
        host.Transfer.PlayerUId = kHostId;
        player.Transfer.PlayerUId = kGuestId;
        // The ids are crossed: each side registers the other under the id that the other has just
        // been given. GameConnection is the registering side's own end of the session.
        host.Transfer.AddIPSource({ .Address = player.Transfer.Address,
                                    .Key = player.Transfer.P2PKey,
                                    .PlayerId = kGuestId,
                                    .GameConnection = ofHost.Get() });
        return player.Transfer.AddIPSource({ .Address = hostAddress,
                                             .Key = host.Transfer.P2PKey,
                                             .IsServer = isServer,
                                             .PlayerId = kHostId,
                                             .GameConnection = session.Get() });
    }

    // Returns the content of a player's file, which was "old", after the player has looked for a newer one on the web.
    std::string Renew(const CScriptedWebServer& web)
    {
        CNetMasterServer master;
        Players.clear();
        SPlayer& player = AddPlayer(&master);
        CSystemPackDesc& desc = player.Own("old");
        desc.Url = web.GetUrl() + "/a.tga";
        // A description that has a file but is not valid makes the manager ask the web address for
        // a newer version. Whether the file is replaced or kept, the description must be valid in
        // the end, and its checksum must fit the file on the disk.
        desc.IsValid = false;
        player.Transfer.RequestDownload(desc, 0);
        EXPECT_TRUE(RunUntil([&] { return player.Transfer.Downloads.empty(); }));
        EXPECT_TRUE(desc.IsValid);
        EXPECT_EQ(player.CountCached("p2p"), 0u);
        const std::string content = player.Files.Disk.Read("user/Skins/a.tga");
        EXPECT_EQ(desc.Checksum, ComputeSha256(content));
        return content;
    }

    // Declared before Players, so the clock outlives them when the fixture is destroyed.
    CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    std::vector<std::unique_ptr<SPlayer>> Players;
    const std::string Content = MakeContent(800000); // more than one block of an upload
};

} // namespace

// Follows a file through the whole path: two owners, one receiver, storage in the cache, the end
// of the uploads, and then the receiver as the source for somebody else.
TEST_F(FileTransfer, DownloadsMissingPacksFromOtherPlayers)
{
    const std::string content = MakeContent(3000000);
    SPlayer &first = AddPlayer(), &second = AddPlayer(), &third = AddPlayer();
    first.Own(content);
    second.Own(content);
    MeetAll();
    CSystemPackDesc& desc = third.Want(content);
    ASSERT_TRUE(RunUntil([&] { return desc.GetFid(); }));
    const CSystemFid& file = *desc.GetFid();
    // The stored name begins with the checksum as text, without the first two characters of that
    // text.
    EXPECT_TRUE(ToLatin1(file.FileName).starts_with(CSystemPackDesc::ChecksumToText(ComputeSha256(content)).substr(2)));
    EXPECT_TRUE(third.Files.Disk.Read("user/Cache/" + ToLatin1(file.FileName)) == content);
    EXPECT_EQ(third.CountCached("p2p"), 0u);
    EXPECT_TRUE(third.Transfer.Downloads.empty());
    // The owners learn of the end from messages, so their uploads may outlast the moment in which
    // the file is stored.
    EXPECT_TRUE(RunUntil([&] { return first.Transfer.Uploads.empty() && second.Transfer.Uploads.empty(); }));

    // The fourth player gets the file from the third one, who has fetched it.
    first.Files.Disk.Write("user/Skins/a.tga", "");
    SPlayer& fourth = AddPlayer();
    fourth.Know(third);
    CSystemPackDesc& copy = fourth.Want(content);
    ASSERT_TRUE(RunUntil([&] { return copy.GetFid(); }));
}

TEST(TransferLimits, FollowFromTheRates)
{
    const SNetTransferLimits limits = ComputeTransferLimits(100000, 20000);
    EXPECT_EQ(limits.MaxDownloadRateLeft, 33616u);
    // A channel stands for 1000 bytes per second, and fractions are dropped: a rate of 33616 gives
    // 33 channels, and 7440 gives 7.
    EXPECT_EQ(limits.MaxDownloadChannelLeft, 33u);
    EXPECT_EQ(limits.MaxDownloads, 6u);
    EXPECT_EQ(limits.MaxUploadRateLeft, 7440u);
    EXPECT_EQ(limits.MaxUploadChannelLeft, 7u);
    EXPECT_EQ(limits.MinSizeTransfer, 248u);
    EXPECT_EQ(limits.MaxSizeTransfer, 744u);
    EXPECT_EQ(limits.MaxUploads, 3u);
    EXPECT_EQ(limits.MaxChannelPerTransfer, 7u);
    // At 34767 nothing is left for downloads, yet 5 are still permitted. The number of downloads
    // thus does not fall to zero together with the rate.
    EXPECT_EQ(ComputeTransferLimits(34767, 0).MaxDownloadRateLeft, 0u);
    EXPECT_EQ(ComputeTransferLimits(34767, 0).MaxDownloads, 5u);
}

TEST(TransferMessages, KeepTheirBinaryFormAndRefuseInvalidValues)
{
    CNetFileTransferForm request(EKind::Request);
    request.TimeStamp = 5000;
    request.Address = SockAddrFromOctets(192, 168, 1, 20, 2350);
    request.DownloadRate = 100000;
    request.UploadRate = 20000;
    request.UploadEnabled = request.AcceptP2P = request.AcceptUrl = true;
    const std::vector<u8> bytes = Save(request);
    // The bytes are compared with fixed text, so a change of the order or width of a field fails
    // here even if Save and Load still agree with each other. Numbers are stored with the lowest
    // byte first: the time stamp 5000 is 0x1388 and appears as 88 13 00 00.
    EXPECT_EQ(bytes.size(), 68u);
    EXPECT_TRUE(ToHex(bytes).starts_with(ToHex(Hex("01 07 88 13 00 00"))));
    EXPECT_TRUE(ToHex(bytes).ends_with(ToHex(Hex("14 01 A8 C0 2E 09 A0 86 01 00 20 4E 00 00 0E")))) << ToHex(bytes);

    CNetFileTransferForm data(EKind::Data);
    data.Bytes.resize(1000, 'x');
    // A data message has 27 bytes besides its content. The estimate is larger, with 42 bytes for
    // everything else, so it must not be used as the exact size of the saved form.
    EXPECT_EQ(Save(data).size(), 1027u);
    EXPECT_EQ(data.EstimateSize(), 1042u);

    CNetFileTransferForm locator(EKind::Locator), read;
    locator.Name = u"\u00E9.tga";
    locator.Url = "http://a/b";
    // The estimate counts bytes and not characters. The name has 5 characters, but the accented
    // letter takes two bytes in UTF-8, which makes 6; the address has 10.
    EXPECT_EQ(locator.EstimateSize(), 40u + 6 + 10);
    ASSERT_TRUE(Load(read, Save(locator)));
    EXPECT_EQ(read.Name, locator.Name);
    EXPECT_EQ(read.Url, locator.Url);

    // Saves a valid message, overwrites one byte and loads the result. A return value of false and
    // an exception both count as a refusal, because a wrong value can be found by a check or by
    // reading past the end of the buffer.
    const auto isRefused = [](CNetFileTransferForm& form, size_t at, u8 value) {
        std::vector<u8> changed = Save(form);
        changed[at] = value;
        CNetFileTransferForm taken;
        try {
            return !Load(taken, changed);
        } catch (const CClassicBufferException&) {
            return true;
        }
    };
    CNetFileTransferForm answer(EKind::Answer);
    // The offsets are places in the saved form and must be adapted when the layout changes. Byte 0
    // is the kind, for which 0 and 8 lie just outside the valid range. Byte 67 is the last of a
    // request's 68 bytes and holds its flags, where 16 is a bit without a meaning. In an answer,
    // byte 22 may be 3 but not 4.
    EXPECT_TRUE(isRefused(request, 0, 0));
    EXPECT_TRUE(isRefused(request, 0, 8));
    EXPECT_TRUE(isRefused(request, 67, 16));
    EXPECT_TRUE(isRefused(answer, 22, 4));
    EXPECT_FALSE(isRefused(answer, 22, 3));
    EXPECT_TRUE(isRefused(data, 25, 0xFF));
    EXPECT_TRUE(isRefused(locator, Save(locator).size() - 1, 7));
}

TEST_F(FileTransfer, GoesOnWhereTheConnectionBroke)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    owner.Own(Content);
    player.Know(owner);
    std::vector<u32> offsets;
    // The filter is set on both the owner's server and client, because either player may have
    // opened the connection. It records the offset of each answer that accepts channels, which is
    // the place from which the receiver wants the data.
    owner.Server.Filter = owner.Client.Filter = [&](const CNetFileTransferForm& form) {
        if (form.Kind == EKind::SourceAnswer && form.NbChannelsAccepted > 0) offsets.push_back(form.DataOffset);
        return true;
    };
    CSystemPackDesc& desc = player.Want(Content);
    CNetFileTransferDownload& download = *player.Transfer.FindDownload(desc);
    const auto isHalfway = [&] {
        u32 done, total;
        download.GetProgress(&done, &total);
        return done > 600000;
    };
    ASSERT_TRUE(RunUntil(isHalfway));
    // The download lets go of its active source during Disconnect, as the next check shows. The
    // reference here keeps the connection alive until the call is over.
    const CMwNodRef<CNetConnection> connection = download.ActiveSource->Connection;
    player.Client.Disconnect(connection.Get(), true, {}, true);
    EXPECT_FALSE(download.ActiveSource);
    // Bytes that were still in the receive buffer at the break do not count: the download must go
    // on from what was given to the disk. `acknowledged` is the number of answers recorded so far,
    // so offsets.at(acknowledged) is the first one after the break.
    const u32 written = download.CurrentOffset;
    const size_t acknowledged = offsets.size();
    EXPECT_GT(written, 600000u);
    ASSERT_TRUE(RunUntil([&] { return desc.GetFid(); }));
    EXPECT_EQ(offsets.at(acknowledged), written);
    EXPECT_TRUE(player.Files.Disk.Read("user/Cache/" + ToLatin1(desc.GetFid()->FileName)) == Content);
}

TEST_F(FileTransfer, FilesWithAWrongChecksumAreNotStored)
{
    for (const char16_t* name : { u"Skins\\a.tga", u"x.LightMap.zip" }) {
        SCOPED_TRACE(ToLatin1(name));
        Players.clear();
        SPlayer &liar = AddPlayer(), &player = AddPlayer(), &honest = AddPlayer();
        honest.Own(Content);
        // The order is important. Own registers the file with its right checksum, and only
        // afterwards is the content on the disk replaced. The liar therefore offers what the
        // player wants and sends something else.
        liar.Own(Content).Name = name;
        std::string wrong = Content;
        // One changed byte leaves the size as it was, so the difference can show only in the
        // checksum of the complete file.
        ++wrong[600000];
        liar.Files.Disk.Write("user/Skins/a.tga", wrong);
        u32 requests = 0;
        // The returned value is the running count, converted to bool. A request makes it at least
        // 1 and passes; while the count is 0, other messages to the liar's server are lost.
        liar.Server.Filter = [&](const CNetFileTransferForm& form) { return requests += form.Kind == EKind::Request; };
        player.Know(liar);
        CSystemPackDesc& desc = player.Want(Content, u"");
        const CNetFileTransferDownload& download = *player.Transfer.FindDownload(desc);
        ASSERT_TRUE(RunUntil([&] { return download.DownloadState == EDownload::FinishingWrites; }));
        ASSERT_TRUE(RunUntil([&] { return download.Sources.empty(); }));
        EXPECT_FALSE(desc.GetFid());
        EXPECT_EQ(player.CountCached("p2p"), 0u);
        // Both players are introduced after the failure. The file must come from the honest one,
        // and the count must stay 0, because a player whose content was wrong is not asked for
        // this file again.
        requests = 0;
        player.Know(liar);
        player.Know(honest);
        ASSERT_TRUE(RunUntil([&] { return desc.GetFid(); }));
        EXPECT_EQ(requests, 0u);
        EXPECT_TRUE(player.Files.Disk.Read("user/Cache/" + ToLatin1(desc.GetFid()->FileName)) == Content);
    }
}

// Once content has proved wrong, one player must give the whole file. If another one took over while the first serves
// somebody else, the download would start anew each time.
TEST_F(FileTransfer, DownloadAfterWrongContentStaysWithOneSource)
{
    // The liar's file has the right size but consists of one repeated letter, so the first attempt
    // runs to its end before it fails. The rest of the test looks at the second attempt.
    SPlayer &liar = AddPlayer(), &player = AddPlayer();
    liar.Own(Content);
    liar.Files.Disk.Write("user/Skins/a.tga", std::string(Content.size(), 'x'));
    player.Know(liar);
    CSystemPackDesc& desc = player.Want(Content);
    const CNetFileTransferDownload& download = *player.Transfer.FindDownload(desc);
    ASSERT_TRUE(RunUntil([&] { return download.DownloadState == EDownload::FinishingWrites; }));
    ASSERT_TRUE(RunUntil([&] { return download.Sources.empty(); }));
    size_t received = 0;
    // Counting starts here, after the liar's content was refused, so it covers just the bytes that
    // the honest players send.
    player.Client.Filter = player.Server.Filter = [&](const CNetFileTransferForm& form) {
        received += form.Bytes.size();
        return true;
    };
    for (int i = 0; i < 2; ++i) {
        SPlayer& honest = AddPlayer();
        honest.Own(Content);
        // At 30000 bytes per second the 800000 bytes take about 27 s, which leaves time to
        // interrupt the transfer in the middle.
        honest.Bandwidth = 30000;
        player.Know(honest);
    }
    ASSERT_TRUE(RunUntil([&] { return download.CurrentOffset != 0; }));
    // The honest players have the indexes 2 and 3. The one with channels in use is the one that is
    // sending.
    SPlayer& giver = *Players[Players[2]->Transfer.Send.Used == 0 ? 3 : 2];
    giver.Bandwidth = 0;
    giver.Transfer.Uploads.at(0)->StopTransfer();
    // The giver can send nothing for 1500 frames, or 150 s. During this time the other honest
    // player is free and would be able to take over.
    Run(1500);
    giver.Bandwidth = 30000;
    ASSERT_TRUE(RunUntil([&] { return desc.GetFid(); }));
    // Up to 1200000 bytes are allowed for a file of 800000. That leaves room for some repeated
    // data, but not for a second complete transfer.
    EXPECT_LT(received, Content.size() * 3 / 2);
}

TEST_F(FileTransfer, WebAddressFromAPlayerIsUsedButNotKept)
{
    CScriptedWebServer web([&](const std::string&) {
        return "HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " + std::to_string(Content.size()) +
               "\r\n\r\n" + Content;
    });
    CNetMasterServer master;
    SPlayer &owner = AddPlayer(), &player = AddPlayer(&master);
    owner.Own(Content).Url = web.GetUrl() + "/a.tga";
    owner.Transfer.SetUploadEnabled(false); // the owner then sends no files, but tells their web addresses
    player.Know(owner);
    bool isBad = true;
    // While isBad is set, the address in the owner's message is replaced by one that does not lead
    // to the web. The player must then drop the source without keeping the address.
    player.Client.Filter = [&](CNetFileTransferForm& form) {
        if (isBad && form.Kind == EKind::Locator) form.Url = "file://Skins/a.tga";
        return true;
    };
    CSystemPackDesc& desc = player.Want(Content);
    CNetFileTransferDownload& download = *player.Transfer.FindDownload(desc);
    ASSERT_TRUE(RunUntil([&] { return download.Sources.empty(); }));
    EXPECT_TRUE(download.UrlSources.empty());
    isBad = false;
    // The source was removed after the bad address, and nothing in this test would introduce the
    // owner again. This call gives the same player a second chance, now with the real address.
    download.AddSource(*player.Transfer.IPSources[0]);
    ASSERT_TRUE(RunUntil([&] { return desc.GetFid(); }));
    EXPECT_TRUE(player.Files.Disk.Read("user/Cache/" + ToLatin1(desc.GetFid()->FileName)) == Content);
    // The address served this one download. Neither the description nor a locator file in the
    // cache may remember it afterwards.
    EXPECT_EQ(desc.Url, "");
    EXPECT_FALSE(desc.LocatorFid);
    EXPECT_EQ(player.CountCached(".loc"), 0u);
}

// Messages from a stranger change nothing, not even with the key of another player.
TEST_F(FileTransfer, MessagesFromStrangersDoNotChangeTransfers)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer(),
            &stranger = *Players.emplace_back(std::make_unique<SPlayer>(u8(1)));
    owner.Own(Content);
    player.Know(owner);
    CSystemPackDesc& desc = player.Want(Content);
    CNetFileTransferDownload& download = *player.Transfer.FindDownload(desc);
    ASSERT_TRUE(RunUntil([&] { return download.CurrentOffset > 0; }));
    const CNetSource& source = *download.ActiveSource;
    // Returns the victim's end of the connection, not the stranger's, because the forged messages
    // are handed to the victim's manager as if they had arrived there.
    const auto connectTo = [&](SPlayer& victim) {
        const CMwNodRef<CNetServerInfo> address(new CNetServerInfo);
        address->SetAddresses(victim.Transfer.Address.Ip, victim.Transfer.Address.Port, 0);
        auto request = std::make_shared<CNetRequestData>();
        request->Kind = CNetRequestData::kGameIdentity;
        const size_t before = victim.Server.GetClients().size();
        const CMwNodRef<CNetConnection> connection(&stranger.Client.Connect(*address, request));
        EXPECT_TRUE(RunUntil([&] { return connection->GetStateClass() == CNetConnection::Established; }));
        return victim.Server.GetClients().at(before)->Connection;
    };
    const CMwNodRef<CNetConnection> toPlayer = connectTo(player), toOwner = connectTo(owner);
    // Each kind of message carries the right ids, the expected offset and a very late time stamp.
    // The connection is what must give it away; with a wrong id or an old time stamp it could be
    // refused for another reason, and the test would prove less.
    for (const EKind kind :
         { EKind::Answer, EKind::TransferStart, EKind::SourceAnswer, EKind::Data, EKind::Completion, EKind::Locator }) {
        CNetFileTransferForm form(kind);
        form.IdUpload = owner.Transfer.Uploads[0]->IdUpload;
        form.IdDownload = download.IdDownload;
        form.IdSource = source.IdSource;
        form.TimeStamp = 0x7FFFFFFF;
        form.TotalSize = 5;
        form.NbChannels = 5;
        form.Url = "http://127.0.0.1/";
        form.Bytes = "wrong";
        // The next expected byte comes after those on the disk and those still in the buffer. With
        // 600000 written and 5000 buffered it would be 605000.
        form.DataOffset = download.CurrentOffset + source.GetBufferedSize();
        form.Reason = EReason::UnknownSource;
        // Each victim gets every kind twice, once with the stranger's own key and once with the
        // key of the victim's true partner: 6 kinds, 2 victims and 2 keys make 24 messages.
        for (const bool isOwner : { false, true })
            for (const u32 key : { stranger.Transfer.P2PKey, (isOwner ? player : owner).Transfer.P2PKey }) {
                CNetFileTransfer& victim = (isOwner ? owner : player).Transfer;
                // the stranger can pretend to be another player, because all players know each other's keys
                form.SenderKey = key;
                form.DestKey = victim.P2PKey;
                victim.OnFormReceived(form, isOwner ? *toOwner : *toPlayer);
            }
    }
    EXPECT_EQ(source.SourceState, CNetSource::EState::Transfer);
    EXPECT_FALSE(source.ForceCancel || source.InterruptTransfer);
    EXPECT_TRUE(download.UrlSources.empty());
    EXPECT_EQ(download.TotalSize, Content.size());
    EXPECT_EQ(owner.Transfer.Uploads[0]->UploadState, CNetFileTransferUpload::EState::Transfer);
    ASSERT_TRUE(RunUntil([&] { return desc.GetFid(); }));
    EXPECT_TRUE(player.Files.Disk.Read("user/Cache/" + ToLatin1(desc.GetFid()->FileName)) == Content);
}

// Two players in one network exchange files, even if one of them or both state an address that does not lead to them.
TEST_F(FileTransfer, PlayersInTheSameNetworkExchangeFiles)
{
    SPlayer &owner = AddPlayer(), &player = *Players.emplace_back(std::make_unique<SPlayer>(u8(1)));
    for (const bool isLan : { false, true }) {
        // The last character differs between the rounds. Otherwise the player would already have
        // the file in the second one.
        const std::string content = Content + char(isLan);
        owner.Own(content);
        player.Know(owner);
        owner.Transfer.ArePrivate = isLan;
        player.Transfer.Address.Ip = SockAddrFromOctets(85, 1, 2, 3).Ip;
        if (!isLan) owner.Transfer.Address.Ip = player.Transfer.Address.Ip;
        CSystemPackDesc& desc = player.Want(content);
        EXPECT_TRUE(RunUntil([&] { return desc.GetFid(); }, 2000)) << isLan;
        // Restores the true address, because Know at the start of the next round reads it.
        owner.Transfer.Address.Ip = SockAddrFromOctets(127, 0, 0, 2).Ip;
    }
}

TEST_F(FileTransfer, AcceptsOneWebAddressPerDownloadFromAPlayer)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    owner.Own(Content);
    player.Know(owner);
    CNetFileTransferDownload& download = *player.Transfer.FindDownload(player.Want(Content));
    ASSERT_TRUE(RunUntil([&] { return download.CurrentOffset > 0; }));
    const CMwNodRef<CNetConnection> connection = download.ActiveSource->Connection;
    for (u32 i = 0; i < 3; ++i) {
        CNetFileTransferForm form(EKind::Locator);
        form.SenderKey = owner.Transfer.P2PKey;
        form.DestKey = player.Transfer.P2PKey;
        form.IdDownload = download.IdDownload;
        form.IdSource = download.Sources[0]->IdSource;
        // The time stamps rise from message to message, so none is dropped for being older than
        // the one before. The addresses differ too, which leaves the limit per source as the
        // reason why two of the three are ignored.
        form.TimeStamp = 0x7FFFFFF0 + i;
        form.Url = "http://127.0.0.1/" + std::to_string(i);
        player.Transfer.OnFormReceived(form, *connection);
    }
    EXPECT_EQ(download.UrlSources.size(), 1u);
}

TEST_F(FileTransfer, FailedDownloadsLeaveNoPartialFile)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    owner.Own(Content);
    player.Know(owner);
    CSystemPackDesc& desc = player.Want(Content);
    CNetFileTransferDownload& download = *player.Transfer.FindDownload(desc);

    // The owner sends more than was announced.
    player.Client.Filter = [&](CNetFileTransferForm& form) {
        // Beyond offset 600000 each data message is stretched to 60000 bytes. Such messages soon
        // exceed the announced 800000, which must end the source without storing a file.
        if (form.Kind == EKind::Data && form.DataOffset > 600000) form.Bytes.resize(60000);
        return true;
    };
    ASSERT_TRUE(RunUntil([&] { return download.Sources.empty(); }));
    EXPECT_FALSE(desc.GetFid());
    player.Client.Filter = nullptr;

    download.AddSource(*player.Transfer.IPSources[0]);
    ASSERT_TRUE(RunUntil([&] { return download.ActiveSource; }));
    {
        // The disk is full only within this block. The steps after it need space again.
        const CFullDisk disk(100000);
        EXPECT_TRUE(RunUntil([&] { return player.Transfer.WriteOnDiskError > 0; }));
    }
    // After a write error the partial file is gone, and the offset is back at 0. The next source
    // must therefore send the file from its beginning.
    EXPECT_EQ(player.CountCached("p2p"), 0u);
    EXPECT_EQ(download.CurrentOffset, 0u);

    // The file cannot be written, because there is no folder for it.
    const CMwNodRef<CSystemFids> cache = player.Transfer.DiskCacheDir;
    player.Transfer.DiskCacheDir = nullptr;
    ASSERT_TRUE(RunUntil([&] { return !player.Transfer.IsDownloadEnabled(); })) << "after 11 errors";
    EXPECT_TRUE(download.Sources.empty());
    player.Transfer.DiskCacheDir = cache;
    SPlayer& newcomer = AddPlayer();
    newcomer.Own(Content);
    player.Know(newcomer);
    // During these 20 s the newcomer has the file and could send it, so the pause of the downloads
    // is all that holds it back.
    Run(200);
    EXPECT_FALSE(desc.GetFid()) << "newcomers do not switch them on again";

    // After a pause, the player's downloads are enabled again. Then the player cancels the download of `desc`.
    EXPECT_TRUE(RunUntil([&] { return player.Transfer.IsDownloadEnabled(); }, 4000));
    ASSERT_TRUE(RunUntil([&] { return player.CountCached("p2p") > 0; }));
    // The next three checks follow without a frame in between: cancelling must remove the partial
    // file, the download and the used channels before it returns.
    player.Transfer.CancelDownloadOfPack(desc);
    EXPECT_EQ(player.CountCached("p2p"), 0u);
    EXPECT_TRUE(player.Transfer.Downloads.empty());
    EXPECT_EQ(player.Transfer.Receive.Used, 0u);
    // Frames of a second make the default limit of RunUntil ten times as long, 20000 s instead of
    // 2000 s, for the case that the owner has to wait for a timeout.
    Core->SetFixedStep(true, 1000);
    EXPECT_TRUE(RunUntil([&] { return owner.Transfer.Uploads.empty(); }));
}

TEST_F(FileTransfer, DownloadEndsIfItsFileCannotBeStored)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    owner.Own(Content);
    player.Know(owner);
    // Computes the name that the finished file will get and writes something below it, which turns
    // that name into a folder. The finished download then cannot be moved there, and must end
    // instead of trying for ever.
    const CFastStringInt place = CSystemPackManager::MakeCacheFileName(u"Skins\\a.tga", ComputeSha256(Content));
    player.Files.Disk.Write("user/Cache/" + ToUtf8(place) + "/folder");
    player.Want(Content);
    ASSERT_FALSE(player.Transfer.Downloads.empty());
    EXPECT_TRUE(RunUntil([&] { return player.Transfer.Downloads.empty(); }));
    EXPECT_EQ(player.CountCached("p2p"), 0u);
}

TEST_F(FileTransfer, PacksComeWhenDownloadsAreSwitchedOnAgain)
{
    CScriptedWebServer web([&](const std::string&) { return WebAnswer("200 OK", Content); });
    for (const bool byAddress : { false, true }) {
        SCOPED_TRACE(byAddress);
        CNetMasterServer master;
        Players.clear();
        SPlayer &owner = AddPlayer(), &player = AddPlayer(&master);
        if (byAddress) { // web addresses from others may only be private if the address of the game's server is
            player.Transfer.ArePrivate = false;
            // A first pack is wanted while the session is not private. The test's web server has a
            // private address, so no request may arrive there in 100 frames.
            CSystemPackDesc& desc = player.Want("other");
            desc.Url = web.GetUrl() + "/b.tga";
            player.Transfer.RequestDownload(desc, 0);
            Run(100);
            EXPECT_TRUE(web.TakeRequests().empty());
            player.Transfer.ArePrivate = true;
        }
        // The same steps are run with two different switches: the one for web addresses in the
        // second round, and the one for downloads as a whole in the first.
        const auto enable = [&](bool isEnabled) {
            byAddress ? player.Transfer.SetLocatorsEnabled(isEnabled) : player.Transfer.SetDownloadEnabled(isEnabled);
        };
        // In the round with the web address the owner does not get the file, so the web server is
        // the one place from which it can come.
        if (!byAddress) owner.Own(Content);
        player.Know(owner);
        enable(false);
        // Want is not used here, because it requests the file at once, and the description must
        // have its address before that.
        CSystemPackDesc& desc = *player.Packs->GetOrCreatePackDesc(ComputeSha256(Content), u"Skins\\a.tga");
        if (byAddress) desc.Url = web.GetUrl() + "/a.tga";
        player.Packs->RequestFid(&desc, ".", 0xFFFFFFFF);
        Run(100);
        EXPECT_FALSE(desc.GetFid());
        enable(true);
        EXPECT_TRUE(RunUntil([&] { return desc.GetFid(); }));
    }
}

TEST_F(FileTransfer, WebAddressIsAskedAgainAfterAServerError)
{
    std::atomic<int> requests = 0;
    CScriptedWebServer web(
        [&](const std::string&) { return ++requests == 1 ? WebAnswer("503 Busy", "") : WebAnswer("200 OK", Content); });
    CNetMasterServer master;
    SPlayer& player = AddPlayer(&master);
    CSystemPackDesc& desc = *player.Packs->GetOrCreatePackDesc(ComputeSha256(Content), u"Skins\\a.tga");
    desc.Url = web.GetUrl() + "/a.tga";
    u32 renewals = 0;
    const auto isHere = [&] {
        // Every hundredth check repeats the request, which is once in 10 s. The first check does
        // it too, since the count starts at 0.
        if (renewals++ % 100 == 0) player.Transfer.RequestDownload(desc, 0); // asks again, as the game does
        return desc.GetFid();
    };
    EXPECT_TRUE(RunUntil(isHere));
    // One request got the error and one the file. A higher number would mean that the address is
    // asked too eagerly, or that the file is fetched twice.
    EXPECT_EQ(requests, 2);
}

// The web address of a wanted file gives another file. The address is asked only once, because it would send that whole
// file each time.
TEST_F(FileTransfer, WebAddressWithAnotherFileIsAskedOnlyOnce)
{
    CScriptedWebServer web([&](const std::string&) { return WebAnswer("200 OK", "another"); });
    CNetMasterServer master;
    SPlayer& player = AddPlayer(&master);
    CSystemPackDesc& desc = *player.Packs->GetOrCreatePackDesc(ComputeSha256(Content), u"Skins\\a.tga");
    desc.Url = web.GetUrl() + "/a.tga";
    for (int renewal = 0; renewal < 60; ++renewal) { // ten minutes, in which the game asks again every ten seconds
        player.Transfer.RequestDownload(desc, 0);
        Run(100);
    }
    EXPECT_EQ(web.TakeRequests().size(), 1u);
    EXPECT_FALSE(desc.GetFid());
}

TEST_F(FileTransfer, FileComesFromAPlayerIfItsWebAddressFails)
{
    std::string answer = WebAnswer("404 Not Found", "");
    CScriptedWebServer web([&](const std::string&) { return answer; });
    // The rounds differ in two things. In the first, the web server answers 404 and the player
    // hears of the address from the owner; in the second, the player knows it from the start. In
    // the third, it comes from the owner again, but the web server stays silent, because `answer`
    // is changed at the end of the second round.
    for (const bool isKnown : { false, true, false }) {
        SCOPED_TRACE(answer);
        CNetMasterServer master;
        Players.clear();
        SPlayer &owner = AddPlayer(), &player = AddPlayer(&master);
        owner.Own(Content).Url = web.GetUrl() + "/a.tga";
        player.Know(owner);
        CSystemPackDesc& desc = *player.Packs->GetOrCreatePackDesc(ComputeSha256(Content), u"Skins\\a.tga");
        if (isKnown) desc.Url = owner.Packs->FindPackDescByChecksum(ComputeSha256(Content))->Url;
        player.Packs->RequestFid(&desc, ".", 0xFFFFFFFF);
        // After a 404 the player has 40 s to turn to the owner. Silence has to be recognized by a
        // timeout first, so that round gets 100 s.
        EXPECT_TRUE(RunUntil([&] { return desc.GetFid(); }, answer == CScriptedWebServer::kSilence ? 1000 : 400));
        if (isKnown) answer = CScriptedWebServer::kSilence; // from now on the web server does not answer
    }
}

// After a disk error, the whole file must come from the web address again, and not only the rest.
TEST_F(FileTransfer, WebDownloadIsCompleteAfterADiskError)
{
    const std::string content = MakeContent(16000000);
    CScriptedWebServer web([&](const std::string& request) {
        const std::string date = "Last-Modified: Fri, 01 Jan 2100 00:00:00 GMT\r\n";
        // The web server can continue a file in the middle. The manager may use that as long as it
        // still has the first part; after the disk error it has lost it and must ask from the
        // beginning, or the result would lack its start.
        const size_t range = request.find("Range: bytes=");
        if (range == request.npos) return WebAnswer("200 OK", request.starts_with("HEAD") ? "" : content, date);
        // "Range: bytes=" has 13 characters, so the number begins 13 places after the match, and
        // stoul stops at the hyphen that follows. A request from 100 is answered with "bytes
        // 100-15999999/16000000".
        const size_t from = std::stoul(request.substr(range + 13)), size = content.size();
        return WebAnswer("206 Partial Content", content.substr(from),
                         date + "Content-Range: bytes " + std::to_string(from) + "-" + std::to_string(size - 1) + "/" +
                             std::to_string(size) + "\r\n");
    });
    CNetMasterServer master;
    SPlayer& player = AddPlayer(&master);
    CSystemPackDesc& desc = player.Own("old");
    desc.Url = web.GetUrl() + "/a.tga";
    desc.IsValid = false;
    const CNetFileTransferDownload& download = *player.Transfer.RequestDownload(desc, 0);
    ASSERT_TRUE(RunUntil([&] {
        u32 done, total;
        download.GetProgress(&done, &total);
        return done > 100000;
    }));
    // Makes the download pause, as if other downloads were more urgent.
    const u32 window = std::exchange(g_NetTransferParams.DownloadActiveWindow, 0);
    {
        const CFullDisk disk(50000);
        EXPECT_TRUE(RunUntil([&] { return player.Transfer.WriteOnDiskError > 0; }));
    }
    // The error must not touch the old file: it is replaced only by a complete new one.
    EXPECT_EQ(player.Files.Disk.Read("user/Skins/a.tga"), "old");
    g_NetTransferParams.DownloadActiveWindow = window;
    ASSERT_TRUE(RunUntil([&] { return player.Transfer.Downloads.empty(); }));
    EXPECT_TRUE(player.Files.Disk.Read("user/Skins/a.tga") == content);
}

TEST_F(FileTransfer, DownloadsAreSortedByPriorityAndKind)
{
    SPlayer& player = AddPlayer();
    const auto add = [&](u32 kind, u32 priority) {
        // A static counter gives each pack its own name and checksum. With a repeated name,
        // GetOrCreatePackDesc would return an existing description, and no download would be
        // added.
        static u32 s_Number = 0;
        const std::string name = std::to_string(++s_Number);
        CSystemPackDesc& desc = *player.Packs->GetOrCreatePackDesc(ComputeSha256(name), Widen(name));
        desc.ContentKind = kind;
        return player.Transfer.RequestDownload(desc, priority);
    };
    std::vector<u32> levels;
    // Requests come with priority 200 first, then 0, then 100. The ascending list expected below
    // can therefore not be the result of the order of the calls.
    for (u32 priority : { 200, 0, 100 })
        for (u32 kind = 0; kind < 7; ++kind) add(kind, priority);
    for (const auto& download : player.Transfer.Downloads) levels.push_back(download->PriorityLevel);
    // A level is the priority plus a part that depends on the kind. The seven kinds add 0, 10, 15,
    // 20, 30, 40 and 50, which gives 0 to 50, 100 to 150 and 200 to 250.
    EXPECT_EQ(levels, (std::vector<u32>{ 0,   10,  15,  20,  30,  40,  50,  100, 110, 115, 120,
                                         130, 140, 150, 200, 210, 215, 220, 230, 240, 250 }));
    // A download that once had the priority 0 or 100 does not fall back to 200, the background.
    for (const u32 place : { 0, 7 }) {
        CNetFileTransferDownload& download = *player.Transfer.Downloads[place];
        player.Transfer.SetDownloadPriority(download, 200);
        EXPECT_EQ(download.PriorityLevel, levels[place]);
    }
    CNetFileTransferDownload& last = *player.Transfer.Downloads.back();
    player.Transfer.SetDownloadPriority(last, 0);
    // The last download had level 250 = 200 + 50, and priority 0 turns this into 50. It moves to
    // index 7, behind the seven downloads from 0 to 50, so it also comes after the older one with
    // the same level.
    EXPECT_EQ(player.Transfer.Downloads[7].Get(), &last);
    EXPECT_EQ(last.PriorityLevel, 50);

    while (player.Transfer.Downloads.size() < 200) EXPECT_TRUE(add(2, 200));
    // With 200 downloads in the list, another one in the background is refused, while one with
    // priority 100 is still accepted.
    EXPECT_FALSE(add(2, 200));
    EXPECT_TRUE(add(2, 100));
    g_NetTransferParams.KindPriorityVehicleSkin = 100;
    // 199 + 100 would be 299. The level stops at 255 and does not wrap around to a small number,
    // which would make this download one of the most urgent.
    EXPECT_EQ(add(6, 199)->PriorityLevel, 255);
}

TEST_F(FileTransfer, RefusesOffersLargerThanTheMaximumFileSize)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    owner.Own(Content);
    player.Know(owner);
    player.Client.Filter = [](CNetFileTransferForm& form) {
        // The false size still fits into 32 bits, so the message itself can be read, and the offer
        // must fail because of the limit for files. The size must not be taken over before that
        // check.
        if (form.Kind == EKind::TransferStart) form.TotalSize = 4'000'000'000;
        return true;
    };
    player.Server.Filter = player.Client.Filter;
    const CNetFileTransferDownload& download = *player.Transfer.FindDownload(player.Want(Content));
    ASSERT_TRUE(RunUntil([&] { return download.Sources.empty(); }));
    EXPECT_EQ(download.TotalSize, 0u);
}

// Players of the same game are served first, whatever priority strangers claim, and however many keys they use.
TEST_F(FileTransfer, PlayersOfTheSameGameAreServedBeforeStrangers)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    owner.Own(Content);
    const CMwNodRef<CNetServerInfo> address(new CNetServerInfo);
    address->SetAddresses(owner.Transfer.Address.Ip, owner.Transfer.Address.Port, 0);
    auto identity = std::make_shared<CNetRequestData>();
    identity->Kind = CNetRequestData::kGameIdentity;
    const CMwNodRef<CNetConnection> connection(&player.Client.Connect(*address, identity));
    ASSERT_TRUE(RunUntil([&] { return connection->GetStateClass() == CNetConnection::Established; }));
    CNetConnection& incoming = *owner.Server.GetClients().front()->Connection;
    // Makes the player's key known to the owner. The ten other keys used below remain unknown.
    owner.Know(player);
    const auto ask = [&](u32 key, u8 priority) {
        CNetFileTransferForm request(EKind::Request);
        request.Address = player.Transfer.Address;
        request.SenderKey = key;
        request.DestKey = owner.Transfer.P2PKey;
        request.Checksum = ComputeSha256(Content);
        request.AcceptP2P = true;
        request.PriorityLevel = priority;
        // The id is the number of uploads so far, from 0 to 10, so each request is a new one and
        // not a repetition.
        request.IdDownload = u16(owner.Transfer.Uploads.size());
        owner.Transfer.OnFormReceived(request, incoming);
    };
    const u32 playerKey = player.Transfer.P2PKey;
    // Ten unknown keys claim priority 0, the most urgent. The known player asks last and claims
    // only 30, and must still be at the front of the list after one update.
    for (u32 i = 1; i <= 10; ++i) ask(playerKey + i, 0);
    ask(playerKey, 30);
    Run(1);
    ASSERT_EQ(owner.Transfer.Uploads.size(), 11u);
    EXPECT_EQ(owner.Transfer.Uploads[0]->PeerRecord->P2PKey, playerKey);
}

// Neither a player who wants many files at once nor players whose programs hang may keep the others from being served.
TEST_F(FileTransfer, GreedyOrHangingPlayersDoNotBlockAllUploads)
{
    constexpr u32 kPlaces = 3;
    for (const bool doHang : { false, true }) {
        SCOPED_TRACE(doHang);
        Players.clear();
        SPlayer& owner = AddPlayer();
        owner.Bandwidth = 30000;
        owner.Transfer.Limits.MaxUploads = kPlaces;
        // In the first round one player asks for 30 files, ten times as many as there are places,
        // because later passes reuse the last player. In the second round each pass adds a player,
        // and the loop ends after the third, which is enough to take all places.
        for (u32 i = 0; i < kPlaces * 10; ++i) {
            const std::string content = Content.substr(i), name = std::to_string(i) + ".tga";
            owner.Own(content, name.c_str());
            SPlayer& greedy = doHang || i == 0 ? AddPlayer() : *Players.back();
            greedy.Know(owner);
            greedy.Want(content, Widen(name).c_str());
            if (doHang)
                greedy.Client.Filter = greedy.Server.Filter = [](const CNetFileTransferForm& form) {
                    // The program that hangs is imitated by losing the offers: these players have
                    // asked for files but do not react when the owner wants to start.
                    return form.Kind != EKind::TransferStart;
                };
            if (doHang && i + 1 == kPlaces) break;
        }
        // Counts the uploads that hold channels, not those that merely wait.
        const auto count = [&] {
            return std::ranges::count_if(owner.Transfer.Uploads, [](const auto& each) { return each->NbChannelsUsed; });
        };
        ASSERT_TRUE(RunUntil([&] { return count() != 0; }));
        // Gives the other uploads 5 s to take the remaining places before the new player asks.
        Run(50);
        owner.Own("small", "small.tga");
        SPlayer& player = AddPlayer();
        player.Know(owner);
        CSystemPackDesc& desc = *player.Packs->GetOrCreatePackDesc(ComputeSha256("small"), u"small.tga");
        player.Transfer.RequestDownload(desc, 100);
        EXPECT_TRUE(RunUntil([&] { return desc.GetFid(); }, 1500)) << "some minutes";
    }
}

// The second player is behind a router: this player can connect to the owner, but nobody can connect to this player.
TEST_F(FileTransfer, PlayerBehindARouterIsServedAfterAShortWait)
{
    SPlayer &owner = AddPlayer(), &first = AddPlayer(), &second = AddPlayer();
    owner.Bandwidth = 30000;
    owner.Own(Content);
    owner.Own("small", "small.tga");
    first.Know(owner);
    first.Want(Content);
    // The owner must be busy before the second player asks, so that this player has to wait.
    ASSERT_TRUE(RunUntil([&] { return owner.Transfer.Send.Used != 0; }));
    const SSilentAddress silent(second.Transfer.Address.Ip);
    // The silent address has the same IP as the player and just another port. Connections that the
    // player opens itself thus still come from the stated IP.
    second.Transfer.Address = silent.Address;
    second.Know(owner);
    CSystemPackDesc& desc = second.Want("small", u"small.tga");
    EXPECT_TRUE(RunUntil([&] { return desc.GetFid(); }, 600)) << "a minute";
}

// A guest and the server exchange files even if nobody can connect to the guest, also after 50 minutes.
TEST_F(FileTransfer, ServerAndGuestBehindARouterExchangeFiles)
{
    SPlayer &server = AddPlayer(), &player = AddPlayer();
    const SSilentAddress router(player.Transfer.Address.Ip);
    player.Transfer.Address = router.Address;
    Join(player, server, server.Transfer.Address, true);
    for (const bool isLater : { false, true }) {
        // Both files differ from those of the first round, and from each other, so all four have
        // to be transferred.
        const std::string song = Content + char(isLater), skin = Content.substr(1) + char(isLater);
        server.Own(song, isLater ? "b.tga" : "a.tga");
        player.Own(skin, isLater ? "d.tga" : "c.tga");
        // Both directions are requested together. The connection that the guest opens has to serve
        // for the upload as well as for the download.
        const CSystemPackDesc &toPlayer = player.Want(song, u"song"), &toServer = server.Want(skin, u"skin");
        EXPECT_TRUE(RunUntil([&] { return toPlayer.GetFid() && toServer.GetFid(); }, 300)) << "half a minute";
        // 3000 frames of one second let 50 minutes pass quickly. Idle connections may be closed in
        // this time, and the second round has to cope with that.
        Core->SetFixedStep(true, 1000);
        Run(3000);
        Core->SetFixedStep(true, 100);
    }
}

// The download of a file that the server has does not wait long for players who do not answer, for example because a
// router blocks them, however many there are.
TEST_F(FileTransfer, UnreachablePlayersDoNotBlockADownload)
{
    SPlayer &server = AddPlayer(), &player = AddPlayer();
    server.Own(Content);
    const SSilentAddress router(player.Transfer.Address.Ip);
    // The fifty players are added before the server. If they were tried one after another, each
    // with its own timeout, the server's turn would come too late.
    for (u32 key = 1; key <= 50; ++key) player.Transfer.AddIPSource({ .Address = router.Address, .Key = key });
    Join(player, server, server.Transfer.Address, true);
    const CSystemPackDesc& desc = player.Want(Content);
    EXPECT_TRUE(RunUntil([&] { return desc.GetFid(); }, 300)) << "half a minute";
}

// Players ask each other for all files. A slow line must not get full of these questions.
TEST_F(FileTransfer, SlowLinesAreNotFloodedWithQuestions)
{
    SPlayer &slow = AddPlayer(), &player = AddPlayer();
    player.Know(slow)->DownloadRate = 400; // what each of 30 players may use of a modem's line
    // Each of the 50 files has its own last character and its own name, so the manager has 50
    // questions for the same player.
    for (char i = 0; i < 50; ++i) player.Want(Content + i, (u"Skins\\" + Widen(std::string(1, 'A' + i))).c_str());
    u32 count = 0;
    // The comma operator makes the filter return true whatever the count is, so the requests are
    // counted but not lost.
    slow.Server.Filter = [&](const CNetFileTransferForm& form) { return count += form.Kind == EKind::Request, true; };
    Run(600);
    // In 600 frames, one minute, between 5 and 15 requests may arrive. The lower limit is there
    // because a player who stops asking altogether would not flood the line either.
    EXPECT_GE(count, 5u);
    EXPECT_LE(count, 15u) << "a minute";
}

TEST_F(FileTransfer, PlayerWhoLackedTheFileIsAskedAgain)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    player.Know(owner);
    CSystemPackDesc& desc = player.Want(Content);
    // The source disappears once the owner has answered that the file is not there. The owner gets
    // the file only after that, so it takes a new question to find it.
    ASSERT_TRUE(RunUntil([&] { return player.Transfer.FindDownload(desc)->Sources.empty(); }));
    owner.Own(Content);
    u32 renewals = 0;
    EXPECT_TRUE(RunUntil(
        [&] {
            if (renewals++ % 100 == 0) player.Transfer.RequestDownload(desc, 0); // the game also repeats its request
            return desc.GetFid();
        },
        600));
}

// An owner offers more files at once than the other player can take. The refused ones are soon offered again.
TEST_F(FileTransfer, RefusedOffersAreSoonRepeated)
{
    constexpr u32 kFiles = 5;
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    player.Bandwidth = 100000;
    // A single place for downloads means that the player must refuse offers while one of the five
    // files is coming.
    player.Transfer.Limits.MaxDownloads = 1;
    MeetAll();
    std::vector<const CSystemPackDesc*> files;
    for (u32 i = 0; i < kFiles; ++i) {
        const std::string name = std::to_string(i) + ".tga", content = Content.substr(i * 1000);
        owner.Own(content, name.c_str());
        files.push_back(&player.Want(content, Widen(name).c_str()));
    }
    // The files have almost 4 MB together and take about 40 s at 100000 bytes per second. With a
    // limit of 80 s, about 40 s are left for all waiting between a refusal and the next offer.
    EXPECT_TRUE(RunUntil([&] { return std::ranges::all_of(files, &CSystemPackDesc::GetFid); }, 800));
}

// The liar offers all files that the player wants, more than the player can take, and sends nothing.
TEST_F(FileTransfer, SourceThatSendsNothingDoesNotBlockDownloads)
{
    SPlayer &server = AddPlayer(), &liar = AddPlayer(), &player = AddPlayer();
    player.Know(liar);
    player.Bandwidth = 100000;
    // The liar never receives the answers to its offers and so does not begin to send, while the
    // player has already set channels aside for it.
    liar.Client.Filter =
        liar.Server.Filter = [](const CNetFileTransferForm& form) { return form.Kind != EKind::SourceAnswer; };
    std::vector<const CSystemPackDesc*> files;
    for (const std::string name : { "a.tga", "b.tga", "c.tga" }) {
        const std::string content = Content + name;
        server.Own(content, name.c_str());
        liar.Own(content, name.c_str());
        files.push_back(&player.Want(content, Widen(name).c_str()));
    }
    // The server joins only when the liar holds some of the player's channels, since the test is
    // about taking them back.
    ASSERT_TRUE(RunUntil([&] { return player.Transfer.Receive.Used != 0; }));
    Join(player, server, server.Transfer.Address, true);
    EXPECT_TRUE(RunUntil([&] { return std::ranges::all_of(files, &CSystemPackDesc::GetFid); }, 900));
}

// A stranger who asks for a file is not asked for files, whatever keys and addresses the requests name.
TEST_F(FileTransfer, RequestsFromStrangersAddNoDownloadSources)
{
    SPlayer &player = AddPlayer(), &stranger = AddPlayer();
    const CMwNodRef<CNetServerInfo> address(new CNetServerInfo);
    address->SetAddresses(player.Transfer.Address.Ip, player.Transfer.Address.Port, 0);
    auto identity = std::make_shared<CNetRequestData>();
    identity->Kind = CNetRequestData::kGameIdentity;
    const CMwNodRef<CNetConnection> connection(&stranger.Client.Connect(*address, identity));
    ASSERT_TRUE(RunUntil([&] { return connection->GetStateClass() == CNetConnection::Established; }));
    CSystemPackDesc& desc = player.Want(Content);
    player.Own("small");
    // Each request has its own address, key and download id, but all of them arrive on one
    // connection.
    for (u32 i = 1; i <= 100; ++i) {
        CNetFileTransferForm request(EKind::Request);
        request.Address = { stranger.Transfer.Address.Ip + i, u16(i) };
        request.SenderKey = i;
        request.DestKey = player.Transfer.P2PKey;
        request.IdDownload = u16(i);
        request.Checksum = ComputeSha256("small");
        request.AcceptP2P = request.UploadEnabled = true;
        player.Transfer.OnFormReceived(request, *player.Server.GetClients().front()->Connection);
    }
    // However many keys are named, one connection gives one known player. The uploads stop at 20
    // of the 100 requests, and the wanted file gets no source, although each request states that
    // its sender can upload.
    EXPECT_EQ(player.Transfer.IPSources.size(), 1u);
    EXPECT_EQ(player.Transfer.Uploads.size(), 20u);
    EXPECT_TRUE(player.Transfer.FindDownload(desc)->Sources.empty());
    stranger.Client.Disconnect(connection.Get(), true, {}, true);
    // What the stranger caused must go away with the connection, within 10 s.
    EXPECT_TRUE(RunUntil([&] { return player.Transfer.IPSources.empty() && player.Transfer.Uploads.empty(); }, 100));
}

// A neighbour behind the same router has the player's address, and can know the player's key. Requests that name both
// do not disturb the player's download.
TEST_F(FileTransfer, ForgedRequestsOfANeighbourDoNotStopADownload)
{
    SPlayer &server = AddPlayer(), &player = AddPlayer(),
            &neighbour = *Players.emplace_back(std::make_unique<SPlayer>(u8(3)));
    // The limit stretches the download to about 27 s. As a forged request comes once a second,
    // many of them arrive while it runs.
    player.Bandwidth = 30000;
    Join(player, server, server.Transfer.Address, true);
    server.Own(Content);
    const CSystemPackDesc& desc = player.Want(Content);
    const CMwNodRef<CNetServerInfo> address(new CNetServerInfo);
    address->SetAddresses(server.Transfer.Address.Ip, server.Transfer.Address.Port, 0);
    auto identity = std::make_shared<CNetRequestData>();
    identity->Kind = CNetRequestData::kGameIdentity;
    CNetFileTransferForm request(EKind::Request);
    request.Address = player.Transfer.Address;
    request.SenderKey = player.Transfer.P2PKey;
    request.DestKey = server.Transfer.P2PKey;
    request.Checksum = ComputeSha256("unknown");
    // One pass has 5 + 5 frames and lasts one second. Each opens a new connection, so the server
    // meets the player's key and address on many connections that are not the player's.
    for (int second = 0; second < 60 && !desc.GetFid(); ++second) {
        const CMwNodRef<CNetConnection> connection(&neighbour.Client.Connect(*address, identity));
        Run(5);
        connection->Send(request);
        Run(5);
    }
    EXPECT_TRUE(desc.GetFid());
}

// The second player waits so long that the idle connection is closed. When the player's turn comes, the session tells
// the player, who then connects again.
TEST_F(FileTransfer, PlayerBehindARouterIsServedAfterAnIdleDisconnect)
{
    const std::string content = MakeContent(3000000), small = "small";
    SPlayer &owner = AddPlayer(), &first = AddPlayer(), &second = AddPlayer();
    owner.Bandwidth = 30000;
    owner.Own(content);
    owner.Own(small, "small.tga");
    // The small file gets rank 1 and the large one rank 0, which goes first. The second player
    // therefore waits until the large file has been sent, about 100 s for 3 MB at 30000 bytes per
    // second.
    owner.Transfer.GetUrgencyRank = [&](const SSha256& checksum) { return checksum == ComputeSha256(small); };
    owner.Know(first);
    first.Know(owner);
    const CSystemPackDesc& urgent = first.Want(content);
    ASSERT_TRUE(RunUntil([&] { return owner.Transfer.Send.Used != 0; }));
    const SSilentAddress silent(second.Transfer.Address.Ip);
    second.Transfer.Address = silent.Address;
    Join(second, owner, owner.Transfer.Address);
    const CNetIPSource* const peer = owner.Transfer.IPSources.back().Get();
    const CSystemPackDesc& desc = second.Want(small, u"small.tga");
    // First the second player's connection has to appear, and then it has to disappear because it
    // is idle. The check that follows confirms that the large file was still on its way at that
    // time, so the connection ended during the wait.
    ASSERT_TRUE(RunUntil([&] { return bool(peer->ConnectionFrom); }));
    ASSERT_TRUE(RunUntil([&] { return !peer->ConnectionFrom; }));
    ASSERT_FALSE(urgent.GetFid());
    ASSERT_TRUE(RunUntil([&] { return urgent.GetFid(); }));
    EXPECT_TRUE(RunUntil([&] { return desc.GetFid(); }, 100)) << "10 s";
    EXPECT_TRUE(peer->ConnectionFrom) << "the file itself does not go through the session";
}

// An upload to a player whose program hangs, or never reads, gives way to the other uploads, even if their files are
// less urgent.
TEST_F(FileTransfer, HangingPlayerDoesNotBlockLessUrgentUploads)
{
    // 30 MB are far more than the buffers of a connection hold. With a small file, the owner could
    // hand over everything even though the other side does not read.
    const std::string content = MakeContent(30000000), small = "small";
    SPlayer &owner = AddPlayer(), &player = AddPlayer(), &hanging = AddPlayer();
    owner.Own(content);
    owner.Own(small, "small.tga");
    owner.Transfer.GetUrgencyRank = [&](const SSha256& checksum) { return checksum == ComputeSha256(small); };
    owner.Know(hanging);
    hanging.Know(owner);
    hanging.Want(content);
    const auto& uploads = owner.Transfer.Uploads;
    ASSERT_TRUE(RunUntil([&] { return !uploads.empty() && uploads[0]->CurrentOffset != 0; }));
    // The player gets no more frames but is kept alive. Destroying the object would close its
    // connections, and the owner would see a player who left instead of one who hangs.
    const std::unique_ptr<SPlayer> stopped = std::move(Players.back());
    Players.pop_back();
    // The owner's bandwidth is reduced to just what the hanging upload uses, at 1000 bytes per
    // second for each channel. The other file can start only if that upload gives its channels
    // back.
    owner.Bandwidth = uploads[0]->NbChannelsUsed * 1000;
    owner.Know(player);
    player.Know(owner);
    const CSystemPackDesc& desc = player.Want(small, u"small.tga");
    EXPECT_TRUE(RunUntil([&] { return desc.GetFid(); }, 1500)) << "some minutes";
}

TEST_F(FileTransfer, RequestsAreRefusedWithAReason)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    owner.Own("small");
    const CMwNodRef<CNetServerInfo> address(new CNetServerInfo);
    address->SetAddresses(owner.Transfer.Address.Ip, owner.Transfer.Address.Port, 0);
    auto identity = std::make_shared<CNetRequestData>();
    identity->Kind = CNetRequestData::kGameIdentity;
    const CMwNodRef<CNetConnection> connection(&player.Client.Connect(*address, identity));
    ASSERT_TRUE(RunUntil([&] { return connection->GetStateClass() == CNetConnection::Established; }));
    std::vector<std::pair<int, int>> answers;
    // Records the kind of each message, with the reason or -1 if something was accepted. Returning
    // false keeps the messages from the player's manager, which has asked for nothing.
    player.Client.Filter = [&](const CNetFileTransferForm& form) {
        answers.emplace_back(form.Kind, form.Accepted ? -1 : form.Reason);
        return false;
    };
    CNetFileTransferForm request(EKind::Request);
    request.Address = player.Transfer.Address;
    request.SenderKey = player.Transfer.P2PKey;
    request.AcceptP2P = true;
    // Sends one request and returns the first message that comes back. The new download id makes
    // each call a separate request, and the list is cleared so that an earlier answer is not taken
    // for the new one.
    const auto ask = [&](u32 key, const SSha256& checksum) {
        request.DestKey = key;
        request.Checksum = checksum;
        answers.clear();
        ++request.IdDownload;
        connection->Send(request);
        EXPECT_TRUE(RunUntil([&] { return !answers.empty(); }));
        return answers.front();
    };
    const SSha256 known = ComputeSha256("small");
    const u32 key = owner.Transfer.P2PKey;
    EXPECT_EQ(ask(key + 1, known), std::pair(2, 0));
    // In the pairs, 2 is an answer, 3 an offer and 7 a web address. Reason 5 stands for content
    // that the owner does not know, whether the checksum is invented or belongs to another file.
    EXPECT_EQ(ask(key, { 1 }), std::pair(2, 5));
    EXPECT_EQ(ask(key, ComputeSha256("other")), std::pair(2, 5));
    EXPECT_EQ(ask(key, known), std::pair(3, 0)) << "an offer";
    owner.Transfer.SetUploadEnabled(false);
    EXPECT_EQ(ask(key, known), std::pair(2, 4));
    request.AcceptUrl = true;
    owner.Packs->PackDescs[0]->Url = "http://a/b";
    // Uploads are switched off here, but the requester now accepts web addresses and the owner
    // knows one, so the address is sent instead of the refusal of the line before.
    EXPECT_EQ(ask(key, known), std::pair(7, 0));
    owner.Transfer.SetUploadEnabled(true);
    request.AcceptP2P = false;
    owner.Packs->PackDescs[0]->Url.clear();
    // The owner could send the file again, but the requester no longer accepts it from players,
    // and there is no address left to tell.
    EXPECT_EQ(ask(key, known), std::pair(2, 8));
    // The stated address no longer fits the connection on which the request comes, so it is
    // refused like the one with the wrong key, although the content is known.
    request.Address = { kLoopbackAddress, 5 };
    EXPECT_EQ(ask(key, known), std::pair(2, 0));
}

TEST_F(FileTransfer, FileStillBeingDownloadedCanBeRequested)
{
    SPlayer &owner = AddPlayer(), &second = AddPlayer(), &third = AddPlayer();
    owner.Own(Content);
    second.Know(owner);
    // The third player knows the second one but not the owner, so the content has to pass through
    // the unfinished download.
    third.Know(second);
    CSystemPackDesc& desc = second.Want(Content);
    ASSERT_TRUE(RunUntil([&] { return second.Transfer.FindDownload(desc)->CurrentOffset > 0; }));
    const CSystemPackDesc& copy = third.Want(Content);
    ASSERT_TRUE(RunUntil([&] { return !second.Transfer.Uploads.empty(); }));
    // The second player has no stored file at this time. The upload without a File shows that it
    // was really started from the unfinished download.
    EXPECT_FALSE(second.Transfer.Uploads[0]->File);
    ASSERT_TRUE(RunUntil([&] { return copy.GetFid(); }));
    EXPECT_TRUE(third.Files.Disk.Read("user/Cache/" + ToLatin1(copy.GetFid()->FileName)) == Content);
}

// Files that the game waits for come within 5 seconds, also after the player has left and joined again. Other files may
// wait for half a minute.
TEST_F(FileTransfer, FilesThatTheGameWaitsForArriveWithinSeconds)
{
    // Real waiting times matter here, so the defaults replace the fixture's values before the
    // first player is created.
    g_NetTransferParams = {};
    for (int i = 0; i < 200; ++i) Core->Frame(); // 20 s, so that the player joins long after the start of the engine
    SPlayer &server = AddPlayer(), &other = AddPlayer(), &player = AddPlayer();
    player.Transfer.WaitForDownload = true;
    std::vector<CSystemPackDesc*> files;
    for (const std::string name : { "a.tga", "b.tga", "c.tga", "d.tga" }) {
        server.Own(name, name.c_str());
        files.push_back(&player.Want(name, (u"Skins\\" + Widen(name)).c_str()));
        EXPECT_TRUE(player.Transfer.MarkDownloadAwaited(*files.back()));
    }
    player.Transfer.WaitForDownload = true; // as if the player had left, and joined again
    for (const CSystemPackDesc* const file : files) EXPECT_TRUE(player.Transfer.MarkDownloadAwaited(*file));
    // Until now the player knew nobody, so the downloads were marked as awaited before they had
    // any source. The mark must still count for sources that come later.
    player.Transfer.AddIPSource(
        { .Address = server.Transfer.Address, .Key = server.Transfer.P2PKey, .IsServer = true });
    player.Know(other);
    constexpr int kFrames = 50; // 5 s, where others may wait for half a minute
    EXPECT_TRUE(RunUntil([&] { return std::ranges::all_of(files, &CSystemPackDesc::GetFid); }, kFrames));
}

// A map has a hundred signs that nobody has any more. Their web site takes connections, but does not answer. The map's
// large item and a player's skin come all the same.
TEST_F(FileTransfer, LostFilesDoNotHoldUpOthers)
{
    g_NetTransferParams = {};
    CScriptedWebServer silent([](const std::string&) { return std::string(CScriptedWebServer::kSilence); });
    CNetMasterServer master;
    SPlayer &server = AddPlayer(), &player = AddPlayer(&master);
    // The large item has 800000 bytes, which take about 19 s at this bandwidth. The limit of 40 s
    // below leaves about as much again for delays.
    server.Bandwidth = 43000;
    Join(player, server, server.Transfer.Address, true);
    std::vector<CSystemPackDesc*> files;
    for (int i = 0; i < 100; ++i) {
        const std::string sign = std::to_string(i);
        files.push_back(player.Packs->GetOrCreatePackDesc(ComputeSha256(sign), Widen(sign)));
        files.back()->Url = silent.GetUrl() + "/" + sign;
    }
    for (const std::string& content : { Content, Content + "skin" }) {
        const std::string name = std::to_string(content.size());
        server.Own(content, name.c_str());
        files.push_back(player.Packs->GetOrCreatePackDesc(ComputeSha256(content), Widen(name)));
    }
    // Indexes 0 to 99 are the lost signs. The two files that the server has come after them, the
    // item first.
    const CSystemPackDesc &skin = *files[101], &item = *files[100];
    u32 renewals = 0;
    const auto areHere = [&] {
        // All missing files are requested again in every hundredth call, the lost ones too, so
        // their downloads keep competing with the other two.
        for (CSystemPackDesc* const file : files)
            if (renewals % 100 == 0 && !file->GetFid()) player.Transfer.RequestDownload(*file, 0); // as the game does
        ++renewals;
        if (!item.GetFid()) player.Transfer.MarkDownloadAwaited(item);
        return item.GetFid() && skin.GetFid();
    };
    // areHere comes first in the condition, so the repeated requests go on while the test waits
    // for the item alone.
    EXPECT_TRUE(RunUntil([&] { return areHere() || item.GetFid(); }, 400)) << "40 s";
    EXPECT_TRUE(RunUntil(areHere, 3000)) << "5 minutes";
    Players.clear();
}

// The slowest line of the settings has nothing left for files, but the game cannot go on without some of them.
TEST_F(FileTransfer, SlowestLineGetsWhatTheGameWaitsFor)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    // Only the rates of the settings are low; Bandwidth keeps its high value. What holds the files
    // back in the first minute is thus the calculation of the limits, and the mark as awaited has
    // to get past it.
    player.Transfer.SetNetworkRates(6272, 3584);
    player.Know(owner);
    owner.Own("item", "item");
    owner.Own("skin", "skin");
    const CSystemPackDesc &item = player.Want("item", u"item"), &skin = player.Want("skin", u"skin");
    Run(600);
    EXPECT_FALSE(item.GetFid() || skin.GetFid());
    player.Transfer.MarkDownloadAwaited(item);
    EXPECT_TRUE(RunUntil([&] { return item.GetFid(); }, 600)) << "a minute";
}

// Players wait as long as the server lets them queue for a file, but not if it has nothing left for files.
TEST_F(FileTransfer, ServerWithTheSlowestLinePromisesNothing)
{
    for (const u32 uploadRate : { 3584, 43000 }) {
        SPlayer &server = AddPlayer(), &player = AddPlayer();
        server.Bandwidth = 0; // the server is busy with others
        CNetIPSource* const peer = Join(player, server, server.Transfer.Address, true);
        // Replaces what the player has been told about the server's upload rate. With 3584 nothing
        // remains for files, so a place in the server's queue is worth nothing, and the player
        // must not rely on it.
        peer->UploadRate = uploadRate;
        server.Own("item");
        const CSystemPackDesc& item = player.Want("item");
        player.Transfer.MarkDownloadAwaited(item);
        Run(300);
        // After 30 s the server has sent nothing in either round. The difference is in what the
        // player concludes from the rate.
        EXPECT_EQ(player.Transfer.FindDownload(item)->IsPromisedByServer(), uploadRate == 43000);
    }
}

// Two items have the same texture, each in its own folder. The player stores it only once.
TEST_F(FileTransfer, PacksWithTheSameContentShareOneFile)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    owner.Own(Content);
    MeetAll();
    const CSystemPackDesc& first = player.Want(Content, u"Items\\A\\a.tga");
    // The second pack is wanted when the first is already being sent, so it gets a download of its
    // own.
    ASSERT_TRUE(RunUntil([&] { return !owner.Transfer.Uploads.empty(); }));
    const CSystemPackDesc& second = player.Want(Content, u"Items\\B\\a.tga");
    ASSERT_NE(&first, &second);
    // the player's machine has no time to check and store files, so both downloads must wait for that
    player.HasTime = false;
    EXPECT_TRUE(RunUntil([&] {
        return std::ranges::count(player.Transfer.Downloads, EDownload::OnTermination,
                                  [](const auto& each) { return each->DownloadState; }) == 2;
    }));
    player.HasTime = true;
    EXPECT_TRUE(RunUntil([&] { return first.GetFid() && second.GetFid(); }));
    // Both descriptions must point to the same file object, and not to two files with equal
    // content.
    EXPECT_EQ(first.GetFid(), second.GetFid());
    EXPECT_TRUE(RunUntil([&] { return player.Transfer.Downloads.empty() && owner.Transfer.Uploads.empty(); }));
}

TEST_F(FileTransfer, TheGameDoesNotWaitForWhatTheServerRefuses)
{
    SPlayer &server = AddPlayer(), &player = AddPlayer();
    const CSystemPackDesc& desc = player.Want(Content);
    const auto isAwaited = [&] { return player.Transfer.MarkDownloadAwaited(desc); };
    // An item counts as awaited as long as the server may still have it: before the server is
    // known, and also until it has answered. The server here does not own the file, so its refusal
    // must end the wait within 10 s.
    EXPECT_TRUE(isAwaited());
    player.Transfer.AddIPSource(
        { .Address = server.Transfer.Address, .Key = server.Transfer.P2PKey, .IsServer = true });
    EXPECT_TRUE(isAwaited());
    EXPECT_TRUE(RunUntil([&] { return !isAwaited(); }, 100));
}

TEST_F(FileTransfer, OnlyANewerWebFileReplacesTheLocalFile)
{
    for (const bool isNewer : { false, true }) {
        SCOPED_TRACE(isNewer);
        CScriptedWebServer web([&](const std::string& request) {
            // The local file is written during the test, so its time lies between the two dates. A
            // HEAD request gets the same headers without the content, which lets the manager
            // compare the dates before it loads anything.
            const std::string date = isNewer ? "Fri, 01 Jan 2100" : "Fri, 01 Jan 2010";
            return "HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: 3\r\nLast-Modified: " + date +
                   " 00:00:00 GMT\r\n\r\n" + (request.starts_with("HEAD") ? "" : "new");
        });
        EXPECT_EQ(Renew(web), isNewer ? "new" : "old");
    }
}

// An address may have moved, or been sold. Then a page such as "For sale" must not replace the file. Neither must the
// sentence of a server that is still preparing the new file.
TEST_F(FileTransfer, UpdateFollowsRedirectsButRefusesWebPages)
{
    const std::string date = "Last-Modified: Fri, 01 Jan 2100 00:00:00 GMT\r\n";
    for (const std::string content : { "new", "\n<!DOCTYPE html><p>For sale", "Please wait." }) {
        CScriptedWebServer web([&](const std::string& request) {
            // Every path other than /moved is redirected there, so even the good content can be
            // reached only by following the redirect.
            if (request.find("/moved") == request.npos) return WebAnswer("301 Moved", "", "Location: /moved\r\n");
            if (request.starts_with("HEAD")) return WebAnswer("200 OK", "", date);
            // The date is newer in all three rounds, and HEAD answers 200, so neither speaks
            // against the replacement. The page can be recognized only by its content, which
            // starts with a line break before the markup, and the sentence by the status 202.
            return WebAnswer(content == "Please wait." ? "202 Accepted" : "200 OK", content, date);
        });
        EXPECT_EQ(Renew(web), content == "new" ? "new" : "old");
    }
}

// Two players use the same skin, and one of them leaves. The download of the skin goes on until nobody uses it any
// more.
TEST_F(FileTransfer, DownloadGoesOnWhileItsPackIsInUse)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    owner.Own(Content);
    player.Know(owner);
    CMwNodRef<CSystemPackDesc> worn = player.Packs->GetOrCreatePackDesc(ComputeSha256(Content), u"Skins\\a.tga");
    player.Transfer.RequestDownload(*worn, 0);
    // `worn` still refers to the description, as a second player with the same skin would.
    // Removing it must therefore fail and leave the download alone.
    EXPECT_FALSE(player.Packs->RemovePackDesc(*worn));
    EXPECT_EQ(player.Transfer.Downloads.size(), 1u);
    // A plain reference does not count as a use. It gives access to the description after `worn`
    // has let go of it, until RemovePackDesc succeeds.
    CSystemPackDesc& left = *worn;
    worn = nullptr;
    EXPECT_TRUE(player.Packs->RemovePackDesc(left));
    EXPECT_TRUE(player.Transfer.Downloads.empty());
}

// The owner of the file cannot be reached, but is told through the session that the player wants it, and connects to
// the player.
TEST_F(FileTransfer, OwnerThatCannotBeReachedConnectsToThePlayer)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    owner.Own(Content);
    // The player is told port 1, where the owner does not listen, while the session itself works.
    // Requests can therefore reach the owner only through the session.
    const CNetIPSource* const peer = Join(player, owner, { owner.Transfer.Address.Ip, 1 });
    const CSystemPackDesc& desc = player.Want(Content);
    ASSERT_TRUE(RunUntil([&] { return desc.GetFid(); }));
    EXPECT_FALSE(peer->IsReachableDirectly());
    EXPECT_TRUE(peer->ConnectionFrom);
}

// An attempt to connect to a player also counts as failed if the download that needed it was cancelled meanwhile. After
// some failures, requests go to that player through the session instead.
TEST_F(FileTransfer, FailedConnectionCountsAfterItsDownloadIsCancelled)
{
    SPlayer& player = AddPlayer();
    const SSilentAddress silent(player.Transfer.Address.Ip);
    CNetIPSource* const peer = player.Transfer.AddIPSource({ .Address = silent.Address, .Key = 1 });
    CSystemPackDesc& desc = player.Want("x");
    // Cancelling before the attempt is under way would test nothing, so this waits until the
    // connection is being made.
    ASSERT_TRUE(RunUntil([&] { return peer->IsConnecting; }));
    player.Transfer.CancelDownloadOfPack(desc);
    ASSERT_TRUE(RunUntil([&] { return !peer->ConnectionTo; }));
    // The field is read by its name. It must be 1 although the download that started the attempt
    // no longer exists when the attempt fails.
    EXPECT_EQ(Member<u32>(*peer, "ConnectionAttempt"), 1u);
}

TEST_F(FileTransfer, RunsAsFastAsItsChannelsAllow)
{
    const std::string content = MakeContent(3000000);
    Core->SetFixedStep(true, 30);
    SPlayer& owner = AddPlayer();
    owner.Own(content);
    u32 time = 0xFFFFFFFF;
    // Each try adds a new player, because the earlier ones already have the file. The loop ends
    // with the first try that takes at most 11 s.
    for (int tries = 0; tries < 5 && time > 11000; ++tries) { // repeated if slow: the disk may be busy
        SPlayer& player = AddPlayer();
        player.Know(owner);
        u32 first = 0, last = 0;
        player.Client.Filter = player.Server.Filter = [&](const CNetFileTransferForm& form) {
            if (form.Kind != EKind::Data) return true;
            // All 300 channels must be granted from the first data message on; otherwise the
            // measured time would include a slow start.
            EXPECT_EQ(form.NbChannels, 300u);
            last = CNetFileTransfer::GetNow();
            if (first == 0) first = last;
            return true;
        };
        const CSystemPackDesc& desc = player.Want(content);
        ASSERT_TRUE(RunUntil([&] { return desc.GetFid(); }));
        // The filters refer to variables of this pass of the loop, but the player lives on in the
        // next one. They must be removed before those variables end.
        player.Client.Filter = player.Server.Filter = nullptr;
        time = last - first;
        // 3 MB at 300 kB/s take 10 s. The measured time is a little shorter, because it only begins when the first data
        // has come.
        EXPECT_GE(time, 9900u);
    }
    EXPECT_LE(time, 11000u);
}

// A small file may use all that the line has left, but gives it back when another player waits, even if its own player
// takes nothing more.
TEST_F(FileTransfer, SmallFilesUseWhatOthersLeave)
{
    const std::string content = MakeContent(30000), other = MakeContent(30001);
    SPlayer &owner = AddPlayer(), &player = AddPlayer(), &hanging = AddPlayer();
    owner.Bandwidth = 15000;
    owner.Own(content);
    owner.Own(other, "b.tga");
    hanging.Know(owner);
    hanging.Want(content);
    const auto& uploads = owner.Transfer.Uploads;
    // 15000 bytes per second are 15 channels, and the small file gets all of them. Nothing is left
    // for the second player unless the first upload gives some back.
    ASSERT_TRUE(RunUntil([&] { return !uploads.empty() && uploads[0]->NbChannelsUsed == 15; }));
    const std::unique_ptr<SPlayer> stopped = std::move(Players.back());
    Players.pop_back();
    player.Know(owner);
    const CSystemPackDesc& desc = player.Want(other, u"Skins\\b.tga");
    EXPECT_TRUE(RunUntil([&] { return desc.GetFid(); }, 200)) << "20 s";
}

// The owner has a fast line, the player a slow one.
TEST_F(FileTransfer, SmallFilesDoNotFloodASlowLine)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    owner.Own(MakeContent(60000));
    player.Bandwidth = 2000;
    player.Know(owner);
    const CSystemPackDesc& desc = player.Want(MakeContent(60000));
    const auto& uploads = owner.Transfer.Uploads;
    // The player can take 2000 bytes per second and so accepts 2 channels. The check below starts
    // only after the owner has learned this; before that, the owner cannot know how slow the line
    // is.
    ASSERT_TRUE(RunUntil([&] { return !uploads.empty() && uploads[0]->NbChannelsUsedValidated == 2; }));
    EXPECT_TRUE(RunUntil([&] {
        // The owner may use more than the 2 accepted channels for a small file, but no more than
        // three times as many. The list can be empty in the last frames, when the upload has
        // ended.
        if (!uploads.empty()) EXPECT_LE(uploads[0]->NbChannelsUsed, 6u);
        return desc.GetFid();
    }));
}

TEST_F(FileTransfer, UploadUsesNoMoreChannelsThanTheReceiverAccepts)
{
    SPlayer &owner = AddPlayer(), &player = AddPlayer();
    owner.Own(Content);
    // 5999 gives 5 channels, because fractions are dropped. The receiver accepts 2, and this lower
    // number decides.
    owner.Bandwidth = 5999;
    player.Bandwidth = 2000;
    player.Know(owner);
    player.Want(Content);
    const auto& uploads = owner.Transfer.Uploads;
    ASSERT_TRUE(RunUntil([&] { return !uploads.empty() && uploads[0]->NbChannelsUsedValidated == 2; }));
    const u32 start = CNetFileTransfer::GetNow();
    EXPECT_EQ(uploads[0]->NbChannelsUsed, 2u);
    player.Bandwidth = 100000;
    ASSERT_TRUE(RunUntil([&] { return uploads[0]->NbChannelsUsed > 2; }));
    // After the receiver's limit has risen, the owner waits at least 15 s before it uses more.
    // Then it goes straight to 5, its own limit, and not to the 100 channels that the receiver
    // could take.
    EXPECT_GE(CNetFileTransfer::GetNow() - start, 15000u);
    EXPECT_EQ(uploads[0]->NbChannelsUsed, 5u);

    CNetFileTransferUpload& upload = *uploads[0];
    // The ceiling follows from the size, with one channel for each full 10000 bytes: 25000 gives 2
    // and 3000000 gives 300. 9999 would give 0, but a transfer needs at least one.
    for (const auto& [size, channels] : { std::pair(25000u, 2u), std::pair(9999u, 1u), std::pair(3000000u, 300u) }) {
        upload.TotalSize = size;
        EXPECT_EQ(upload.GetChannelCeiling(), channels);
    }
}

// Three players fetch a file each from a fourth one. When that player can send less, the least urgent download is the
// first to lose bandwidth.
TEST_F(FileTransfer, LeastUrgentUploadLosesChannelsFirst)
{
    SPlayer& owner = AddPlayer();
    owner.Bandwidth = 30000;
    g_NetTransferParams.MaxChannelPerTransferHigh = 10;
    // SPlayer has already set the same rates. They are set again so that the limits are computed
    // with the new maximum of 10 channels.
    owner.Transfer.SetNetworkRates(1000000, 1000000);
    for (u32 i = 0; i < 3; ++i) {
        const std::string content = Content + char('a' + i);
        owner.Own(content, (std::string(1, char('a' + i)) + ".tga").c_str());
        SPlayer& player = AddPlayer();
        player.Know(owner);
        CSystemPackDesc& desc = *player.Packs->GetOrCreatePackDesc(ComputeSha256(content), u"a.tga");
        // The players ask with priorities 0, 10 and 20, so the owner's list runs from the most
        // urgent upload to the least urgent one.
        player.Transfer.RequestDownload(desc, i * 10);
    }
    const auto held = [&] {
        std::vector<u32> channels;
        for (const auto& upload : owner.Transfer.Uploads) channels.push_back(upload->NbChannelsUsedValidated);
        return channels;
    };
    ASSERT_TRUE(RunUntil([&] { return held() == std::vector<u32>{ 10, 10, 10 }; }));
    // 29 channels would fit, and 30 are in use. A lack of a single channel is tolerated, even for
    // 11 s.
    owner.Bandwidth = 29000;
    Run(110);
    EXPECT_EQ(held(), (std::vector<u32>{ 10, 10, 10 })) << "one does not count";
    // Now 13 channels are too many. They are not taken away in the first 99 frames, or 9.9 s, but
    // soon after ten seconds. The last upload then loses all of its 10 and the middle one 3, which
    // leaves 10, 7 and 0, together 17.
    owner.Bandwidth = 17000;
    Run(99);
    EXPECT_EQ(held(), (std::vector<u32>{ 10, 10, 10 })) << "it may pass";
    Run(5);
    EXPECT_EQ(held(), (std::vector<u32>{ 10, 7, 0 }));
    EXPECT_EQ(owner.Transfer.Send.Used, 17u);
}

TEST_F(FileTransfer, SkipsUpdatesThatFollowTooQuickly)
{
    SPlayer& player = AddPlayer();
    Run(2);
    const auto lastUpdate = [&] { return Member<u32>(player.Transfer, "LastUpdateTime"); };
    const u32 before = lastUpdate();
    // One frame of 29 ms is too short for an update, and two of them are enough. The skipped time
    // is not lost: the second frame sets the time of the update to 58 ms after the previous one.
    Core->SetFixedStep(true, 29);
    Run(1);
    EXPECT_EQ(lastUpdate(), before);
    Run(1);
    EXPECT_EQ(lastUpdate(), before + 58);
}

// Random events happen to three players who fetch files from each other. After each event, the channels that a player
// counts as used must be the sum of those that the player's transfers hold. In the end, ClearAll leaves no transfer and
// no used channel.
TEST_F(FileTransfer, CountsUsedChannelsCorrectlyAfterRandomEvents)
{
    constexpr u32 kPacks = 6;
    // With a fixed seed, the same choices are made in each run.
    std::minstd_rand random(7);
    // Gives a number from 0 to end - 1. The lowest 8 bits of the generator's value are dropped
    // first.
    const auto below = [&](u32 end) { return u32(random() >> 8) % end; };
    std::vector<std::string> contents;
    // The sizes lie between 5000 and 304999 bytes. Each content starts one byte later than the one
    // before, so all six differ.
    for (u32 i = 0; i < kPacks; ++i) contents.push_back(Content.substr(i, 5000 + below(300000)));
    for (u32 i = 0; i < 3; ++i)
        for (u32 pack = i; pack < kPacks; pack += 3)
            (i < Players.size() ? *Players[i] : AddPlayer())
                .Own(contents[pack], (std::to_string(pack) + ".tga").c_str());
    MeetAll();
    std::vector<u32> lastSums(3);
    bool hasAnyArrived = false;
    for (int step = 0; step < 1500; ++step) {
        SPlayer& player = *Players[below(3)];
        CNetFileTransfer& transfer = player.Transfer;
        const std::string& content = contents[below(kPacks)];
        CSystemPackDesc* const desc = player.Packs->FindPackDescByChecksum(ComputeSha256(content));
        // Cases 0 to 12 are disturbances and have one chance in 40 each. The remaining 27 of 40
        // steps want a file, so that transfers keep starting between the disturbances.
        switch (below(40)) {
        case 0:
            // The temporary reference keeps the connection alive during Disconnect, since the
            // peer's own reference may be cleared by the call.
            for (const auto& peer : transfer.IPSources)
                if (peer->ConnectionTo) player.Client.Disconnect(CMwNodRef(peer->ConnectionTo).Get(), true, {}, true);
            break;
        case 1:
            player.Server.DisconnectAll();
            break;
        case 2:
            transfer.SetUploadEnabled(below(4) != 0);
            break;
        case 3:
            transfer.SetDownloadEnabled(below(4) != 0);
            break;
        case 4:
            // The first factor is 0 in half of the cases, so the bandwidth often drops to nothing.
            player.Bandwidth = below(2) * below(400000);
            break;
        case 5:
            if (desc) player.Packs->RemovePackDesc(*desc);
            break;
        case 6:
            if (desc && desc->GetFid()) desc->GetFid()->DeleteOnDisk(true);
            break;
        case 7:
            transfer.RevalidateDownloads();
            break;
        case 8:
            transfer.IsEmissionSaturated = below(2);
            break;
        case 9:
            MeetAll();
            break;
        case 10:
            // The step becomes 30, 5030 or 10030 ms. The long ones let timeouts pass within a
            // single frame, until case 11 brings back 100 ms.
            Core->SetFixedStep(true, 30 + below(3) * 5000);
            break;
        case 11:
            Core->SetFixedStep(true, 100);
            break;
        case 12:
            if (desc) transfer.RequestDownload(*desc, below(3) * 100);
            break;
        default:
            player.Want(content, u"");
        }
        Run(1);
        for (size_t i = 0; i < 3; ++i) {
            const CNetFileTransfer& each = Players[i]->Transfer;
            // All three players are checked after each step, not just the one that was disturbed,
            // because an event at one end also changes the transfers at the other.
            u32 sent = 0, received = 0;
            for (const auto& upload : each.Uploads) sent += upload->NbChannelsUsed;
            for (const auto& download : each.Downloads)
                for (const auto& source : download->Sources) received += source->NbChannelsUsed;
            ASSERT_EQ(sent, each.Send.Used);
            ASSERT_EQ(received, each.Receive.Used);
            // Used, free and returning channels together may not exceed the limit. If the limit
            // has just fallen, the sum may still be above it, but must not grow. With 20 channels
            // in the last step and a limit of 5 now, 20 is accepted and 21 is not.
            const u32 sum = each.Send.Used + each.Send.Left + each.Send.ToRestore;
            ASSERT_LE(sum, std::max(each.Send.BandwidthLimit / 1000, lastSums[i]));
            lastSums[i] = sum;
            // The folder is read only in every hundredth step. The result is needed for the last
            // check: without a single stored file, the sums above would prove little.
            hasAnyArrived |= step % 100 == 0 && Players[i]->CountCached(".tga") > 0;
        }
    }
    for (const auto& player : Players) {
        // ClearAll has to finish everything before it returns, since no frame follows in which
        // channels could be given back or partial files be deleted.
        player->Transfer.ClearAll();
        EXPECT_TRUE(player->Transfer.Uploads.empty() && player->Transfer.Downloads.empty());
        EXPECT_EQ(player->Transfer.Send.Used + player->Transfer.Receive.Used, 0u);
        EXPECT_EQ(player->CountCached("p2p"), 0u);
    }
    EXPECT_TRUE(hasAnyArrived);
}
