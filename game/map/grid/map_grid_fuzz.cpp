#include "core/log.h"
#include "tests/map_environment.h"

// Reads arbitrary bytes as the chunks of a map, and sets the map up for a game twice. Maps come from anybody: a damaged
// one must not crash the game.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    static const SMapEnvironment* const s_Environment = [] {
        const auto* const environment = new SMapEnvironment;
        environment->SetSize({ 5, 12, 5 });
        return environment;
    }();
    if (size == 0) return 0;
    const CLogCapture quiet;
    const bool useBaked = data[0] & 1;
    const CMwNodRef<CGameCtnChallenge> map = s_Environment->NewMap();
    CClassicBufferMemory buffer(std::vector<u8>(data + 1, data + size));
    CSystemArchiveNod archive(buffer, CClassicArchive::Reads);
    try {
        archive.DoRoot(*map);
    } catch (const CClassicBufferException&) {
        return 0; // the game does not open a map that it cannot read
    }
    map->Identifier.Collection = CMwId("Moon");
    for (u32 time = 0; time < 2; ++time) {
        map->InitChallenge({}, useBaked);
        if (map->Grid) EmptySceneQueues(map->Grid->Scene);
        map->ClearBlocks(false);
    }
    return 0;
}
