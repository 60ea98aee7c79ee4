// Two homes that a tunnel connects. Both use the same range of addresses, so the host's address leads nowhere in the
// guest's home. The guest's computer has no network yet when the game opens its ports.
#include "tests/net_players.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <optional>
#include <sched.h>
#include <unistd.h>

namespace {

bool RunQuietly(const std::string& command) { return std::system((command + " >/dev/null 2>&1").c_str()) == 0; }

// A player with a network of their own.
class CHome {
public:
    explicit CHome(u8 number) : Number(number)
    {
        if (unshare(CLONE_NEWNET) != 0) throw std::runtime_error("no network of its own");
        m_Network = open("/proc/self/ns/net", O_RDONLY);
    }
    CHome(const CHome&) = delete;
    ~CHome()
    {
        Enter();
        m_Player.reset();
        close(m_Network);
    }

    SNetPlayer<>& Enter() // sockets that are opened from now on belong to this network
    {
        setns(m_Network, CLONE_NEWNET);
        if (!m_Player) {
            m_Player.emplace(Number == 1 ? "host" : "guest", Number);
            m_Player->Machine->Config.BindAddress = {};
        }
        return *m_Player;
    }
    std::string GetPath() const { return "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(m_Network); }
    bool Wire()
    {
        Enter();
        const std::string number = std::to_string(Number);
        return RunQuietly("ip link set lo up && ip link set tunnel up && ip addr add 10.8.0." + number +
                          "/24 dev tunnel && ip link add home type veth peer name others && ip link set others up && "
                          "ip link set home up && ip addr add 192.168.1.10" +
                          number + "/24 dev home && ip route add default dev home");
    }

    const u8 Number;

private:
    int m_Network;
    std::optional<SNetPlayer<>> m_Player;
};

void Join(CGameNetwork& session, const SSockAddr& address)
{
    const CMwNodRef<CGameNetServerInfo> server = session.CreateServerInfo();
    server->SetAddress(address);
    server->UpdateServerInfo();
    session.IsInNetworkGame = true;
    session.Browser->JoinServer(*server, EGameRole::Player, {});
    SetGameState(session, kNetSetUp, true);
}

void ShareThroughTunnel()
{
    const SSockAddr tunnel = SockAddrFromOctets(10, 8, 0, 1);
    // Each constructor moves this thread into a new network. So the thread is now in the host's network.
    CHome guest(2), host(1);
    ASSERT_TRUE(RunQuietly("ip link add tunnel type veth peer name tunnel netns " + guest.GetPath()));
    guest.Enter().Machine.Enable();
    ASSERT_TRUE(guest.Wire() && host.Wire());
    CNetMachine<CGameCtnNetwork>& server = host.Enter().Machine;
    server.Host();
    ASSERT_NE(server->LocalPlayer->Address.Ip, tunnel.Ip);
    guest.Enter().Do([&] { Join(*guest.Enter().Machine, { tunnel.Ip, server->Server->Info->LocalTcp.Port }); });
    const auto run = [&](int frames) {
        while (frames--)
            for (CHome* const home : { &guest, &host }) home->Enter().Frame(20);
    };
    run(100);
    std::vector<const CSystemPackDesc*> wanted;
    for (CHome* const home : { &guest, &host }) {
        SNetPlayer<>&owner = home->Enter(), &other = (home == &host ? guest : host).Enter();
        const std::string content(50'000, char('0' + home->Number));
        owner.Files.Disk.Write("user/Skins/a.tga", content);
        owner.Packs->GetPackDescForFid(*owner.Files->GetFidByPath(u":user:\\Skins\\a.tga"));
        CSystemPackDesc* const desc = other.Packs->GetOrCreatePackDesc(ComputeSha256(content), u"Skins\\a.tga");
        other.Do([&] { other.Packs->RequestFid(desc, ".", 0xFFFFFFFF); });
        wanted.push_back(desc);
    }
    const auto isHere = [](const CSystemPackDesc* file) { return file->GetFid(); };
    for (int i = 0; i < 3000 && !std::ranges::all_of(wanted, isHere); ++i) run(1); // waits a minute at most
    EXPECT_TRUE(wanted[0]->GetFid()) << "the guest's";
    EXPECT_TRUE(wanted[1]->GetFid()) << "the host's";
}

} // namespace

// On Linux, users may create networks inside a user namespace of their own. So the test starts this program again in
// such a namespace.
TEST(HomeNetwork, FilesComeThroughATunnel)
{
    constexpr const char* kIsInside = "TAVOK_TEST_NETWORK";
    if (getenv(kIsInside)) return ShareThroughTunnel();
    if (!RunQuietly("unshare -Urn ip link add name a type veth peer name b"))
        GTEST_SKIP() << "no networks can be made here";
    const std::string program = std::filesystem::read_symlink("/proc/self/exe");
    const std::string command = std::string("env -u GTEST_TOTAL_SHARDS -u GTEST_SHARD_INDEX ") + kIsInside +
                                "=1 unshare -Urn '" + program +
                                "' --gtest_brief=1 --gtest_filter=HomeNetwork.FilesComeThroughATunnel";
    EXPECT_EQ(std::system(command.c_str()), 0);
}
