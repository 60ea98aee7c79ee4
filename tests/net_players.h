/*
 * Runs several players in one process, although the engine keeps its file tree, pack manager and
 * list of maps in globals. Each player owns its own set of these, and SActive exchanges them with
 * the globals for as long as one call lasts. Work on the machine goes through Do or Frame, so that
 * it finds this player's files and not those of the player who ran before.
 */
#pragma once

#include "game/map/lists/map_info_cache.h"
#include "game/session/file_transfer.h"
#include "system/std_folders.h"
#include "tests/installation.h"
#include "tests/net_machines.h"

// A player of a networked game, with separate files and a separate list of maps, at the address 127.0.0.NUMBER.
template <class Session = CGameCtnNetwork> struct SNetPlayer {
    SNetPlayer(const char* login, u8 number) : Machine(login)
    {
        constexpr SSystemStdFolders::SDesc kKinds[] = { { u"Skins\\", SSystemStdFolders::kOfUser },
                                                        { u"Cache\\", SSystemStdFolders::kOfUser } };
        Folders.Register(*Files->GetDataFolder(), *Files->GetUserFolder(), kKinds);
        Packs->SetStdFolders(Folders);
        Machine->Config.BindAddress = SockAddrFromOctets(127, 0, 0, number);
        Machine->PackManager = Packs.Get();
        Do([&] { Machine->InitNetwork(Folders.GetFolder(SSystemStdFolders::kOfUser, 1), 1 << 30); });
    }
    ~SNetPlayer()
    {
        // Shutting down needs this player's globals too, hence Do. Files, Folders and Packs are
        // declared before Machine, so they outlive it.
        Do([&] { Machine->ShutdownNetwork(); });
        Machine->PackManager = {};
    }

    template <class F> auto Do(F action)
    {
        const SActive active(*this);
        return Machine.Do(action);
    }
    void Frame(u32 ms = 10)
    {
        const SActive active(*this);
        Machine.Frame(ms);
    }

    CInstallation Files;
    SSystemStdFolders Folders;
    const CMwNodRef<CSystemPackManager> Packs = new CSystemPackManager;
    CNetMachine<Session> Machine;

private:
    // While an SActive lives, the file tree, the packs and the list of maps are those of `Player`.
    struct SActive {
        explicit SActive(SNetPlayer& player)
            : Player(player), Engine(std::exchange(CSystemEngine::s_Instance, player.Files.operator->())),
              Packs(std::exchange(CSystemPackManager::s_Instance, player.Packs.Get()))
        {
            // A nested swap would undo the outer one: m_Maps then holds the previous list, and
            // swapping again would bring that list back into use.
            if (!IsNested()) std::swap(MapInfoCache(), Player.m_Maps);
        }
        ~SActive()
        {
            // The test looks at the saved Engine, not at the global, so it gives the same answer
            // here as in the constructor.
            if (!IsNested()) std::swap(MapInfoCache(), Player.m_Maps);
            CSystemPackManager::s_Instance = Packs;
            CSystemEngine::s_Instance = Engine;
        }
        bool IsNested() const { return Engine == Player.Files.operator->(); } // Do was called within Do
        SNetPlayer& Player;
        CSystemEngine* const Engine;
        CSystemPackManager* const Packs;
    };
    CGameMapInfoCache m_Maps;
};
