#include "core/log.h"
#include "game/current_game.h"
#include "game/online/ctn_server_info.h"
#include "game/players/player_info.h"

#include <cstdlib>

// Reads a record as other machines may send it. If it can be read, it must be possible to write it and read it again.
// From the second copy on, nothing may change.
template <class T, class F> static void PassOn(std::span<const u8> data, F archive)
{
    std::vector<u8> bytes(data.begin(), data.end()), before;
    for (u32 hop = 0; hop < 3; ++hop) {
        const CMwNodRef<T> record(new T);
        CClassicBufferMemory in(bytes), out;
        CClassicArchive reader(in, CClassicArchive::Reads), writer(out, CClassicArchive::Writes);
        if (record.Nod()->IsKindOf(ClassIdOf<CGamePlayerInfo>)) CurrentGame().LocalPlayer.SetNod(record.Nod());
        try {
            archive(*record, reader);
        } catch (const CClassicBufferException&) {
            if (hop != 0) std::abort();
            return;
        }
        archive(*record, writer);
        before = std::exchange(bytes, out.Bytes);
    }
    if (bytes != before) std::abort();
}

extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    if (size == 0) return 0;
    const CLogCapture quiet;
    const std::span<const u8> rest(data + 1, size - 1);
    const auto state = [&](CGameCtnNetServerInfo& server, CClassicArchive& archive) {
        server.ArchiveState(archive, EServerInfoUpdate(1 + data[0] % 3));
    };
    const auto answer = [](CGameCtnNetServerInfo& server, CClassicArchive& archive) {
        server.WritesDetails = true; // so that `Archive` writes the details, too
        server.Archive(archive);
    };
    const auto player = [&](CGamePlayerInfo& info, CClassicArchive& archive) {
        info.NetArchive(archive, 1 + data[0] % 3);
    };
    switch (data[0] / 3 % 3) {
    case 0:
        PassOn<CGamePlayerInfo>(rest, player);
        break;
    case 1:
        PassOn<CGameCtnNetServerInfo>(rest, state);
        break;
    default:
        PassOn<CGameCtnNetServerInfo>(rest, answer);
    }
    return 0;
}
