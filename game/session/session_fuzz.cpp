/*
 * Feeds forms built from arbitrary bytes to a server or to a player, and aborts if two players
 * then share an id or a login, or if anything was logged. The two machines live on from one input
 * to the next, so each run adds its silent players anew and removes everybody at the end.
 */
#include "core/log.h"
#include "game/session/messages/admin_form.h"
#include "game/session/messages/playground_sync_form.h"
#include "game/session/messages/types.h"
#include "game/session/receiving.h"
#include "tests/net_machines.h"

#include <cstdlib>

// Needs at least 3 bytes: one that selects the type and two for the length of the body, low byte
// first. Lengths 5 and 1 mean 5 + 256 = 261 bytes, cut to what is left. `input` then starts at the
// next message, even if the form reads less than its body.
static CMwNodRef<CNetNod> ReadForm(std::span<const u8>& input)
{
    const std::span<const SNetFormType> types = GetGameFormTypes();
    const SNetFormType& type = types[input[0] % types.size()];
    const size_t size = std::min<size_t>(input.size() - 3, input[1] | input[2] << 8);
    CClassicBufferMemory body({ input.begin() + 3, input.begin() + 3 + size });
    input = input.subspan(3 + size);
    CMwNodRef<CNetNod> form(static_cast<CNetNod*>(type.Create()));
    CClassicArchive archive(body, CClassicArchive::Reads);
    form->Archive(archive);
    return form;
}

// Gives one message after the other to a server or a player. Damaged messages end the connection. No message may lead
// to two players with the same id or login, or to a line in the log.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    if (size == 0) return 0;
    CLogCapture log;
    CGameNetFormPlaygroundSync::s_RecordSize = 13;
    static CNetMachine<>* const s_Host = [] {
        auto* const host = new CNetMachine<>("host");
        host->Host();
        return host;
    }();
    static CNetMachine<>* const s_Guest = new CNetMachine<>("ada");
    // An odd first byte selects the host, an even one the guest.
    CNetMachine<>& machine = data[0] & 1 ? *s_Host : *s_Guest;
    const SNetServerConnectionRef bob = s_Host->AddSilentPlayer("bob", 5), eve = s_Host->AddSilentPlayer("eve", 6);
    std::span<const u8> input(data + 1, size - 1);
    machine.Do([&] {
        try {
            while (input.size() >= 3) {
                const CMwNodRef<CNetNod> form = ReadForm(input);
                // The host gets every form as if bob had sent it. The guest gets admin forms only,
                // and others are dropped after reading.
                if (&machine == s_Host)
                    OnFormFromClient(*machine, *form, *bob);
                else if (auto* const admin = NodAs<CGameNetFormAdmin>(form.Get()))
                    OnAdminFormReceived(*machine, *admin, nullptr);
            }
        } catch (const CClassicBufferException&) {
        }
    });
    auto players = machine.ListPlayers();
    // Compares neighbours only, which relies on ListPlayers being ordered by id.
    for (size_t i = 1; i < players.size(); ++i)
        if (players[i].first == players[i - 1].first) std::abort();
    std::ranges::sort(players, {}, &std::pair<u8, CFastString>::second);
    for (size_t i = 1; i < players.size(); ++i)
        if (players[i].second == players[i - 1].second) std::abort();
    // Loops over a copy, because RemovePlayer changes the list.
    machine.Do([&] {
        for (const auto& player : std::vector((*machine).PlayerInfos.begin(), (*machine).PlayerInfos.end()))
            RemovePlayer(*machine, *player);
    });
    // The host is cleared even after a run with the guest, since bob and eve joined it.
    s_Host->Do([&] {
        for (const auto& player : std::vector((*s_Host)->PlayerInfos.begin(), (*s_Host)->PlayerInfos.end()))
            RemovePlayer(**s_Host, *player);
        (*s_Host)->Server->Players.clear();
    });
    if (!log.Text.empty()) std::abort();
    return 0;
}
