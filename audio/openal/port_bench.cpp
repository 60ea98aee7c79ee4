#include "audio/openal/port.h"
#include "hms/sound_source.h"
#include "plug/sound/file_snd.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Frames with 100 sounds in a room that muffles them, while the listener comes closer as fast as a car. "ToPlain" tells
// how many times as long a frame takes as one with 100 sounds that neither the air nor a room changes.
static void HundredSounds(benchmark::State& state)
{
    constexpr int kFrames = 1000;
    setenv("ALSOFT_DRIVERS", "null", 1);
    const CMwNodRef<CPlugFileSndGen> file = new CPlugFileSndGen;
    file->AllocPcm(44100, 1, true, 44100);
    struct SScene {
        SScene(CPlugFileSnd& file, bool isInRoom)
        {
            Port->Init();
            if (isInRoom) Ear->AudioEnvironment = new CPlugAudioEnvironment;
            Port->AddHmsListener(Ear.Get());
            Resource->PlugFile = &file;
            Resource->IsLooping = true;
            Resource->UseLowPassFilter = isInRoom;
            Resource->AirAbsorptionFactor = isInRoom;
            for (int i = 0; i < 100; ++i) {
                CAudioSound& sound = *Port->CreateSound(Resource.Get(), EAudioBalanceGroup::Ambiance);
                sound.Position = { 100, 0, float(i) };
                sound.Play();
            }
        }
        double Measure() const
        {
            return MeasureProcessorTime([&] {
                for (int i = 0; i < kFrames; ++i) {
                    Ear->Location.Transl.x = float(i % 200) / 2; // in m
                    Port->Update();
                }
            });
        }
        const CMwNodRef<COalAudioPort> Port = new COalAudioPort;
        const CMwNodRef<CHmsListener> Ear = new CHmsListener;
        const CMwNodRef<CPlugSound> Resource = new CPlugSound;
    };
    double inRoom = 0, plain = 0;
    for (auto _ : state) {
        inRoom += SScene(*file, true).Measure();
        plain += SScene(*file, false).Measure();
    }
    state.counters["ToPlain"] = inRoom / plain;
    state.counters["FrameInUs"] = inRoom / kFrames / double(state.iterations()) * 1e6;
}
BENCHMARK(HundredSounds)->Iterations(1)->Repetitions(9)->ReportAggregatesOnly()->Unit(benchmark::kMillisecond);
