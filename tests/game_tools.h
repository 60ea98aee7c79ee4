#pragma once

#include "game/session/tools/methods.h"
#include "net/remote/remote_control.h"
#include "tests/net_machines.h"

#include <gtest/gtest.h>

#include <list>
#include <optional>

struct CActiveRpc {
    CActiveRpc() { RpcInit(); }
    ~CActiveRpc() { RpcShutdown(); }
};

// A server of the networked game, and its players. `Call` runs a method of the server, as tools do.
class CGameToolsTest : public testing::Test {
protected:
    CGameToolsTest() { Host.emplace("host").Host(); }

    CFastString Call(const char* method, std::initializer_list<CFastString> values = {}, ERpcLevel level = kRpcAdmin,
                     u32 version = 0)
    {
        SRpcUser caller{ .Level = level, .ApiIndex = version };
        CFastString response;
        const auto process = [&] { RpcProcessRequest(Request(method, values), &response, caller); };
        Host ? Host->Do(process) : process();
        return response;
    }
    static CFastString Request(const char* method, std::initializer_list<CFastString> values = {})
    {
        CFastString xml =
            CFastString("<?xml version=\"1.0\"?><methodCall><methodName>") + method + "</methodName><params>";
        for (const CFastString& value : values) xml += "<param><value>" + value + "</value></param>";
        return xml + "</params></methodCall>";
    }
    static CFastString Int(s64 value) { return "<int>" + std::to_string(value) + "</int>"; }
    static CFastString Bool(bool value) { return CFastString("<boolean>") + (value ? "1" : "0") + "</boolean>"; }
    static CFastString Struct(std::initializer_list<std::pair<const char*, CFastString>> members)
    {
        CFastString xml = "<struct>";
        for (const auto& [name, value] : members)
            xml += CFastString("<member><name>") + name + "</name><value>" + value + "</value></member>";
        return xml + "</struct>";
    }
    static CFastString Array(std::initializer_list<CFastString> values)
    {
        CFastString xml = "<array><data>";
        for (const CFastString& value : values) xml += "<value>" + value + "</value>";
        return xml + "</data></array>";
    }
    static CFastString Double(const char* value) { return CFastString("<double>") + value + "</double>"; }

    // Adds a player who plays on this server from another computer.
    CNetMachine<>& Join(const CFastString& login)
    {
        CNetMachine<>& player = Players.emplace_back(login);
        player.Join(*Host);
        Run(20);
        player.Do([&] { SetGameState(*player, kNetPlaying, true); });
        Run(60);
        // Tools control the newest session, which is now that of the new player. This call gives them the session of
        // the host again.
        RegisterToolMethods(**Host);
        return player;
    }
    // Adds a player who plays on this server, but never sends anything.
    CGameNetPlayerInfo& AddPlayer(const CFastString& login, u8 id)
    {
        Host->AddSilentPlayer(login, id);
        CGameNetPlayerInfo& player = *(*Host)->PlayerInfos.back();
        player.State = kNetPlaying;
        Host->Do([&] { (*Host)->UpdatePlayingPlayers(player); });
        return player;
    }
    void Run(int frames)
    {
        while (frames-- > 0) {
            Host->Frame();
            for (CNetMachine<>& player : Players) player.Frame();
        }
    }

    const CActiveRpc ActiveRpc;
    std::optional<CNetMachine<>> Host;
    std::list<CNetMachine<>> Players;
};

inline bool Has(const CFastString& text, std::string_view part) { return text.find(part) != text.npos; }
inline constexpr const char* kAnswersTrue = "<boolean>1</boolean>";
