#include "game/session/play/chat.h"

#include "game/session/messages/admin_form.h"
#include "game/session/sending.h"
#include "game/session/server_lists.h"
#include "tests/net_machines.h"

#include <gtest/gtest.h>

// Ann and the host are in one team, Bob and Dan in the other one. Cat and Dan are spectators: Cat watches Ann, and Dan
// watches nobody.
TEST(PlayersChat, ReachesOnlyTheIntendedPlayers)
{
    CNetMachine<> machines[] = { CNetMachine<>("host"), CNetMachine<>("ann"), CNetMachine<>("bob"),
                                 CNetMachine<>("cat"), CNetMachine<>("dan") };
    auto& [host, ann, bob, cat, dan] = machines;
    const auto run = [&](int frames) {
        while (frames--)
            for (auto& machine : machines) machine.Frame();
    };
    host.Host();
    for (auto* const player : { &ann, &bob }) player->Join(host);
    for (auto* const watcher : { &cat, &dan }) watcher->Join(host, EGameRole::Spectator);
    run(30);
    const u8 idOfAnn = ann->LocalPlayer->GetPlayerId(), idOfBob = bob->LocalPlayer->GetPlayerId(),
             idOfHost = host->LocalPlayer->GetPlayerId();
    const auto setTeam = [](CNetMachine<>& machine, u32 team) {
        static_cast<CGamePlayerInfo&>(*machine->LocalPlayer).PlaygroundTeamRequested = team;
        machine->LocalPlayer->MarkChanged();
    };
    for (auto& machine : machines) machine.Do([&] { SetGameState(*machine, kNetPlaying, true); });
    run(120); // time for the host to put the new players into teams
    setTeam(ann, 1);
    setTeam(bob, 2);
    setTeam(cat, 0);
    setTeam(dan, 2);
    for (auto* const watcher : { &cat, &dan }) (*watcher)->LocalPlayer->WishSpectator = true;
    cat->LocalPlayer->SpectatorTargetId = idOfAnn;
    run(120);

    constexpr u8 kAll = SGameChatLine::kEverybody;
    const struct {
        CNetMachine<>& Sender;
        u8 Audience, Target;
        const char* Readers;
    } cases[] = {
        { ann, SGameChatLine::Direct, kAll, "host ann bob cat dan " },
        { ann, SGameChatLine::Direct, idOfBob, "bob " },
        { ann, SGameChatLine::Direct, idOfHost, "host " },
        { ann, SGameChatLine::SpectatorsOfPlayer, idOfAnn, "ann cat " },
        { ann, SGameChatLine::Spectators, idOfAnn, "ann cat dan " },
        { ann, SGameChatLine::Spectators, idOfBob, "bob dan " },
        // Dan watches nobody, and so writes to all spectators
        { dan, SGameChatLine::SpectatorsOfPlayer, kAll, "cat dan " },
        { cat, SGameChatLine::Spectators, kAll, "cat dan " },
        { ann, SGameChatLine::Team, kAll, "host ann " },
        { bob, SGameChatLine::Team, kAll, "bob dan " },
        { cat, SGameChatLine::Team, kAll, "" }, // nobody reads this, because Cat has no team
        { cat, SGameChatLine::Direct, kAll, "host ann bob cat dan " },
        { host, SGameChatLine::Direct, idOfBob, "host bob " },
        { host, SGameChatLine::Team, kAll, "host ann " },
    };
    for (const auto& [sender, audience, target, readers] : cases) {
        SCOPED_TRACE(testing::Message() << sender->LocalPlayer->GetLogin() << int(audience) << " " << int(target));
        sender.Do([&] { SendChatMessage(*sender, { .Text = u"hi", .Target = target, .Audience = audience }); });
        run(10);
        CFastString found;
        for (auto& machine : machines) {
            if (!machine->Chat.Texts.empty()) found += machine->LocalPlayer->GetLogin() + " ";
            machine.Do([&] { ClearChatHistory(*machine); });
        }
        EXPECT_EQ(found, readers);
    }

    // A line of a tool or a mode may be for one player. The host's screen does not show lines for other players.
    host.Do([&] {
        for (const auto* const player : { &ann, &bob, &host })
            SendChatMessage(*host, { .Text = u"Your role",
                                     .Target = (*player)->LocalPlayer->GetPlayerId(),
                                     .Style = SGameChatLine::OfServer });
    });
    run(10);
    for (auto& machine : machines) {
        const bool isTold = &machine == &host || &machine == &ann || &machine == &bob;
        EXPECT_EQ(machine->Chat.Texts.size(), isTold) << machine->LocalPlayer->GetLogin();
        machine.Do([&] { ClearChatHistory(*machine); });
    }

    // Commands, which begin with a slash, go to tools. The host also sees a command in the chat, unless the host
    // ignores the player who has sent it.
    ann.Do([&] { SendChatMessage(*ann, { .Text = u"/" + CFastStringInt(1000, u'a') }); });
    run(10);
    EXPECT_EQ(host->Chat.Texts.at(0).size(), 512u);
    host->Lists->Ignored.Add("ann");
    ann.Do([&] { SendChatMessage(*ann, { .Text = u"/you idiot" }); });
    run(10);
    EXPECT_EQ(host->Chat.Texts.size(), 1u);
    host->Lists->Ignored.Remove("ann");
    for (auto& machine : machines) machine.Do([&] { ClearChatHistory(*machine); });

    // The message names the host as its sender, but all machines must see that Ann has sent it.
    ann.Do([&] {
        CGameNetFormAdmin form(CGameNetFormAdmin::Chat);
        form.Payload.Write(idOfHost, kAll, u8(0), u8(SGameChatLine::OfServer), true, u8(1), CFastStringInt(u"Hi"));
        SendAdminForm(*ann, form);
    });
    run(10);
    for (auto& machine : machines) EXPECT_EQ(GetChatHistoryLines(*machine), std::vector<CFastString>{ "[$<ann$>] Hi" });
}

TEST(PlayersChat, FloodOfOnePlayerLeavesOtherLinesReadable)
{
    CNetMachine<> machines[] = { CNetMachine<>("host"), CNetMachine<>("eve"), CNetMachine<>("ann"),
                                 CNetMachine<>("bob") };
    auto& [host, eve, ann, bob] = machines;
    const auto run = [&](int frames) {
        while (frames--)
            for (auto& machine : machines) machine.Frame();
    };
    host.Host();
    for (auto* const player : { &eve, &ann, &bob }) player->Join(host);
    run(30);
    for (auto& machine : machines) machine.Do([&] { SetGameState(*machine, kNetPlaying, true); });
    run(60);
    const auto say = [](CNetMachine<>& machine, const char16_t* text) {
        machine.Do([&] { SendChatMessage(*machine, { .Text = text }); });
    };
    u32 readable = 0;
    say(ann, u"Vote her out!");
    for (int i = 0; i < 300; ++i) {
        for (int line = 0; line < 5; ++line) say(eve, u"la");
        run(1);
        readable += std::ranges::count(bob->Chat.Texts, u"Vote her out!") != 0;
    }
    EXPECT_GT(readable, 250u);

    run(10);
    say(ann, CFastStringInt(20000, u'a').c_str());
    run(20);
    EXPECT_EQ(bob->Chat.Texts.front(), CFastStringInt(512, u'a'));
}
