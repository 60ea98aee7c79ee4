#include "game/online/ctn_master_server.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/online/remote_buffer_pool.h"
#include "platform/web.h"
#include "tests/master_server_stand_in.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

namespace {

// Measures what is done with an answer once its XML is parsed.
struct SMeasuredMaster : CGameCtnMasterServer {
    void HandleContent(CNetMasterServerRequest& request, const CFastString& name, const TiXmlElement& content) override
    {
        Reading = MeasureProcessorTime([&] { CGameCtnMasterServer::HandleContent(request, name, content); });
    }
    double Reading = 0;
};

// `count` is both the total in `<n>` and the number of entries, so that a single page can hold the
// whole list.
std::string MakeRanking(u32 count)
{
    std::string answer = "<c><n>" + std::to_string(count) + "</n><i>";
    for (u32 i = 0; i < count; ++i) {
        const std::string number = std::to_string(i);
        answer += "<i><n>Player " + number + "</n><pa>World|Europe|France</pa><w>player" + number + "</w><h>" + number +
                  "</h><g>" + number + "</g><k>0</k><x>" + number + "</x><j>2</j></i>";
    }
    return answer + "</i></c>";
}

} // namespace

// "share" is the time for reading the page, divided by the time for parsing its XML.
static void ReadRankingPage(benchmark::State& state)
{
    const auto core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    CStandInMasterServer server;
    server.Answers["GetRankings"] = MakeRanking(u32(state.range(0)));
    SMeasuredMaster master;
    master.IsEnabled = true;
    master.ServerAddr = "127.0.0.1";
    master.ServerSecurePort = server.Web.Port;
    CGameRemoteBufferPool& rankings = *master.GetRemotePool("Rankings");
    rankings.DataInfo->Default_PerPageCount = CGameRemoteBuffer::kMaxPerPage;
    for (auto _ : state) {
        CXmlTree xml;
        const double parsing = MeasureProcessorTime([&] { xml.LoadFromMemory(server.Answers.at("GetRankings")); });
        // Gives the list an unknown TotalCount again, which the loop below waits on. With a list
        // that is already filled, the loop would end before anything was read.
        rankings.DeleteAllBuffers();
        CGameRemoteBuffer& list = *rankings.GetBuffer({ { "t", 9 } });
        CGameRemoteBuffer::FItems items;
        list.GetRange(0, 0, 0, &items);
        while (list.TotalCount == CGameRemoteBuffer::kUnknown) {
            PerformWebTransfers(1);
            core->Frame();
        }
        // Because of UseManualTime, this is the time that counts, so the transfer and the frames
        // are left out.
        state.SetIterationTime(master.Reading);
        state.counters["share"] = master.Reading / parsing;
    }
}
BENCHMARK(ReadRankingPage)
    ->Arg(1000)
    ->Arg(10000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
