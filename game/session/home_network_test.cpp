// Two homes that a tunnel joins. Each has a network of its own with the same addresses, so that the host's leads
// nowhere at his guest's.
#include "platform/files.h"
#include "tests/net_players.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <optional>
#include <sched.h>
#include <unistd.h>

namespace {

constexpr u32 kHostAddress = 0x0A080001; // in the tunnel

bool RunIn(const std::string& command) { return std::system((command + " >/dev/null 2>&1").c_str()) == 0; }

// A network that this thread can enter.
class CNetworkOfHome {
public:
    CNetworkOfHome()
    {
        if (unshare(CLONE_NEWNET) != 0) throw std::runtime_error("no network of its own");
        m_File = open("/proc/self/ns/net", O_RDONLY);
    }
    CNetworkOfHome(const CNetworkOfHome&) = delete;
    ~CNetworkOfHome() { close(m_File); }

    void Enter() const { setns(m_File, CLONE_NEWNET); }
    std::string GetPath() const { return "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(m_File); }

private:
    int m_File;
};

struct SHome {
    SHome(const char* login, u8 number) : Login(login), Number(number) {}

    void Open()
    {
        Network.Enter();
        Player.emplace(Login, Number);
        Player->Machine->Config.BindAddress = {};
    }
    template <class F> void Do(F action)
    {
        Network.Enter();
        Player->Do(action);
    }
    ~SHome() { Network.Enter(); }

    const char* const Login;
    const u8 Number;
    const CNetworkOfHome Network;
    std::optional<SNetPlayer<>> Player;
};

} // namespace

TEST(HomeNetwork, FilesComeThroughATunnel)
{
    constexpr const char* kIsInside = "TAVOK_TEST_NETWORK";
    if (!getenv(kIsInside)) { // whoever runs the tests is allowed to make networks in one of his own
        if (!RunIn("unshare -Urn ip link add name a type veth peer name b"))
            GTEST_SKIP() << "no networks can be made here";
        const std::string program = std::filesystem::read_symlink("/proc/self/exe");
        const std::string command = std::string(kIsInside) + "=1 unshare -Urn '" + program +
                                    "' --gtest_brief=1 --gtest_filter=HomeNetwork.FilesComeThroughATunnel";
        EXPECT_EQ(std::system(command.c_str()), 0);
        return;
    }
    SHome guest("guest", 3), host("host", 2); // the thread is in the host's
    ASSERT_TRUE(RunIn("ip link add tunnel type veth peer name tunnel netns " + guest.Network.GetPath()));
    for (const SHome* const home : { &guest, &host }) {
        home->Network.Enter();
        const std::string number = std::to_string(home == &host ? 1 : 2);
        ASSERT_TRUE(RunIn("ip link set lo up && ip link add home type veth peer name end && ip link set end up && ip "
                          "link set home up && ip link set tunnel up"
                          " && ip addr add 192.168.1." +
                          number +
                          "0/24 dev home && ip route add default dev home"
                          " && ip addr add 10.8.0." +
                          number + "/24 dev tunnel"));
    }
    for (SHome* const home : { &guest, &host }) home->Open();
    host.Network.Enter();
    host.Player->Machine.Host();
    ASSERT_NE(host.Player->Machine->LocalPlayer->Address.Ip, kHostAddress);
    guest.Network.Enter();
    guest.Player->Machine.Enable();
    guest.Do([&] {
        CGameNetwork& session = *guest.Player->Machine;
        const CMwNodRef<CGameNetServerInfo> server = session.CreateServerInfo();
        server->SetAddress({ kHostAddress, host.Player->Machine->Server->Info->LocalTcp.Port });
        server->UpdateServerInfo();
        session.IsInNetworkGame = true;
        session.Browser->JoinServer(*server, EGameRole::Player, {});
        SetGameState(session, kNetSetUp, true);
    });
    const auto run = [&](int frames) {
        while (frames--)
            for (SHome* const home : { &guest, &host }) {
                home->Network.Enter();
                home->Player->Frame(20);
            }
    };
    run(100);
    std::vector<const CSystemPackDesc*> wanted;
    for (SHome* const home : { &guest, &host }) {
        SNetPlayer<>&own = *home->Player, &other = *(home == &host ? guest : host).Player;
        const std::string content(50'000, home->Login[0]);
        own.Files.Disk.Write("user/Skins/a.tga", content);
        own.Packs->GetPackDescForFid(*own.Files->GetFidByPath(u":user:\\Skins\\a.tga"));
        CSystemPackDesc* const desc = other.Packs->GetOrCreatePackDesc(ComputeSha256(content), u"Skins\\a.tga");
        other.Do([&] { other.Packs->RequestFid(desc, ".", 0xFFFFFFFF); });
        wanted.push_back(desc);
    }
    const auto isHere = [](const CSystemPackDesc* file) { return file->GetFid(); };
    for (int i = 0; i < 3000 && !std::ranges::all_of(wanted, isHere); ++i) run(1);
    EXPECT_TRUE(wanted[0]->GetFid()) << "the guest's";
    EXPECT_TRUE(wanted[1]->GetFid()) << "the host's";
}
