/*
 * Checks how a ghost's samples are written, read back, located in time, recorded and replayed.
 * Helpers build files word by word and read saved ones back as words, so the expectations pin the
 * stored layout itself and not just a round trip. Most tests fill the samples by hand. The last
 * two drive a simulated car, record it into a ghost and let a second car replay that ghost. There
 * z is the time in ms multiplied by a constant speed, which gives the expected place at any
 * moment.
 */
#include "game/replays/ghost.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/compress.h"
#include "scene/vehicles/visuals/car_samples.h"
#include "tests/car_scene.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

#include <cstring>
#include <random>

namespace {

// Values of the stored IsFixedPeriod word. In the current form it also decides how the block ends:
// with a single start time after kFixed, or with a counted list of time differences after
// kOwnTimes.
constexpr u32 kFixed = 1, kOwnTimes = 0;

// What stands inside the compressed block of a ghost's file: class, IsFixedPeriod, a reserved word, period and format
// of the samples, then their data, offsets and times.
std::vector<u32> StoredWords(CGameGhost& ghost)
{
    CClassicBufferMemory file(Save(ghost));
    file.SetPosition(8); // steps over the chunk's id and version
    CClassicArchive archive(file, CClassicArchive::Reads);
    const std::vector<u8> bytes = ReadZlibBlock(archive, 1000);
    std::vector<u32> words(bytes.size() / 4);
    std::memcpy(words.data(), bytes.data(), words.size() * 4);
    return words;
}
// Packs the words, lowest byte first, into a compressed block between the chunk id and the end
// mark. With a chunk other than the default one, the block follows the id directly, without a
// version word.
std::vector<u8> FileOf(std::vector<SWord> words, u32 chunk = 0x0303F006)
{
    std::vector<u8> block;
    for (const SWord& word : words)
        for (u32 i = 0; i < 4; ++i) block.push_back(u8(word.Bits >> 8 * i));
    CClassicBufferMemory file;
    CClassicArchive archive(file, CClassicArchive::Writes);
    archive.DoNat32(&chunk);
    u32 version = 1, end = 0xFACADE01;
    if (chunk == 0x0303F006) archive.DoNat32(&version);
    WriteZlibBlock(archive, -1, block);
    archive.DoNat32(&end);
    return std::move(file.Bytes);
}

// Works only while the samples have a fixed period: this form of Add stores no time, so with own
// times the list of times would fall behind the offsets. The states are zeros, because only their
// sizes matter.
void AddSamples(SGhostSamples& samples, std::initializer_list<u32> sizes)
{
    for (const u32 size : sizes) samples.Add(std::vector<u8>(size));
}

// Goes through GetTime, so the result looks the same whether the times are stored or follow from
// the period: a start time of 7 and a period of 30 give 7 and 37.
std::vector<u32> Times(const SGhostSamples& samples)
{
    std::vector<u32> times;
    for (u32 i = 0; i < samples.GetCount(); ++i) times.push_back(samples.GetTime(i));
    return times;
}

} // namespace

TEST(Ghost, FilesStoreSampleSizesAndTimeDifferences)
{
    const CMwNodRef<CGameGhost> ghost = new CGameGhost;
    // Without samples the block has eight words: five for the header, then the data size, the
    // sample count and the start time. No first offset and no step follow a count of 0.
    EXPECT_EQ(StoredWords(*ghost), (std::vector<u32>{ 0, kFixed, 0, 0, 0, 0, 0, 0 }));

    AddSamples(ghost->EditSamples(), { 40, 40, 40, 40 });
    std::vector<u32> words = StoredWords(*ghost);
    // The 160 bytes of data fill 40 words, which begin at index 6 after the header and the size.
    // The rest shows that equal steps are stored once: count 4, first offset 0, step 40, start
    // time 0.
    words.erase(words.begin() + 6, words.begin() + 46); // removes the data of the samples
    EXPECT_EQ(words, (std::vector<u32>{ 0, kFixed, 0, 0, 0, 160, 4, 0, 40, 0 }));

    ghost->EditSamples().Clear();
    // The sizes are multiples of 4, so the data ends on a whole word and the offsets after it can
    // be compared as words.
    for (const auto& [time, size] : { std::pair(0, 40), { 16, 52 }, { 33, 4 } })
        ghost->AppendSample(u32(time), std::vector<u8>(size_t(size)));
    words = StoredWords(*ghost);
    words.erase(words.begin() + 6, words.begin() + 30);
    // The steps 40 and 52 differ, so 0xFFFFFFFF stands in place of a common step and the
    // differences follow. The size of the last sample is not among them, as that sample ends where
    // the data ends. The times 0, 16 and 33 become 0, 16 and 17.
    EXPECT_EQ(words, (std::vector<u32>{ 0, kOwnTimes, 0, 0, 0, 96, 3, 0, 0xFFFFFFFF, 40, 52, 3, 0, 16, 17 }));

    const CMwNodRef<CGameGhost> loaded = new CGameGhost;
    ASSERT_TRUE(Load(*loaded, Save(*ghost)));
    EXPECT_EQ(Times(loaded->GetSamples()), (std::vector<u32>{ 0, 16, 33 }));
    EXPECT_EQ(loaded->GetSamples().Get(1).size(), 52u);
}

TEST(Ghost, ReadsOldFileLayouts)
{
    constexpr u32 k = 0x0303F000;
    // After any header words, a file holds the data size 4 and one word of data. In the first case
    // the period is 75 - 25 = 50, and the times begin at 0 although the first pair says 5. A
    // single pair leaves nothing to subtract, so ReadOldest takes its usual period. The last file
    // stores the times 7 and 9 as they are; the current form would read the same words as 7 and
    // 16.
    const struct {
        std::vector<u8> File;
        std::vector<u32> Times;
        u32 Format = 0;
    } cases[] = {
        // three pairs of offset and time; the last two times give the period
        { MakeStoredObject(k, { 4, 0, 3, 0, 5, 1, 25, 2, 75 }), { 0, 50, 100 } },
        { MakeStoredObject(k, { 4, 0, 2, 0, 0, 2, 20 }), { 0, 20 } },
        { MakeStoredObject(k, { 4, 0, 1, 0, 7 }), { 0 } },
        { MakeStoredObject(k | 1, { 4, 0, 2, 0, 2, 30 }), { 0, 30 } },
        { MakeStoredObject(k | 2, { 4, 0, 2, 0, 2, 30, 9 }), { 0, 30 }, 9 },
        { MakeStoredObject(k | 3, { 4, 0, 2, 0, 2, 2, 7, 9, 0, 30, 9 }), { 7, 9 }, 9 },
        { MakeStoredObject(k | 3, { 4, 0, 2, 0, 2, 1, 7, 1, 30, 9 }), { 7, 37 }, 9 },
        { FileOf({ 5, kFixed, 0, 30, 9, 4, 0, 2, 0, 2 }, k | 5), { 0, 30 }, 9 },
        { FileOf({ 5, kOwnTimes, 0, 30, 9, 4, 0, 2, 0, 2, 2, 7, 9 }, k | 5), { 7, 9 }, 9 },
    };
    for (const auto& [file, times, format] : cases) {
        SCOPED_TRACE(ToHex(file));
        const CMwNodRef<CGameGhost> ghost = new CGameGhost;
        ASSERT_TRUE(Load(*ghost, file));
        EXPECT_EQ(Times(ghost->GetSamples()), times);
        EXPECT_EQ(ghost->GetSamples().Format, format);
    }
    const CMwNodRef<CGameGhost> ghost = new CGameGhost;
    ASSERT_TRUE(Load(*ghost, MakeStoredObject(k | 4, { 0x0A401000 })));
    EXPECT_EQ(ghost->GetSamples().ClassId, 0x0A401000u);
    // The block ends with no samples but one time. Check drops that time before it compares the
    // counts; otherwise 1 time against 0 samples would refuse the file.
    EXPECT_TRUE(Load(*ghost, FileOf({ 5, kOwnTimes, 0, 30, 9, 0, 0, 1, 0 }))) << "emptied ghosts kept a time";
}

TEST(Ghost, DamagedFilesAreRefused)
{
    // With 4 bytes of data GetMaxCount allows 4 + 36000 samples, which both large counts exceed.
    // The offset 2 + 0xFFFFFFFF has to be added in 64 bits: in 32 bits it would wrap to 1, which
    // lies inside the data.
    const std::vector<SWord> cases[] = {
        { 5, kFixed, 0, 30, 9, 4, 0, 2, 0, 5, 0 }, // the second sample begins beyond the data
        // the third sample begins 0xFFFFFFFF bytes after the second one
        { 5, kFixed, 0, 30, 9, 4, 0, 3, 0, 0xFFFFFFFF, 2, 0xFFFFFFFFu, 0 },
        { 5, kFixed, 0, 30, 9, 4, 0, 0x0FFFFFFF, 0, 0, 0 },             // 0x0FFFFFFF samples, but no data at all
        { 5, kFixed, 0, 30, 9, 4, 0, 100000, 0, 0, 0 },                 // too few bytes for so many samples
        { 5, kOwnTimes, 0, 30, 9, 4, 0, 2, 0, 2, 1, 0 },                // the second sample has no time
        { 5, kOwnTimes, 0, 30, 9, 4, 0, 2, 0, 2, 2, 5000, u32(-4900) }, // the second sample is earlier than the first
        { 5, kFixed, 0, 0x7FFFFFFF, 9, 4, 0, 2, 0, 2, 0 },              // the ghost would last for weeks
        { 5, kOwnTimes, 0, 30, 9, 4, 0, 2, 0, 2, 2, 100, 1 << 28 },     // the ghost would last for three days
    };
    for (const auto& words : cases) EXPECT_FALSE(Load(*CMwNodRef(new CGameGhost), FileOf(words)));
    const CMwNodRef<CGameGhost> endless = new CGameGhost;
    // Resizes the data directly, because Add refuses a state that would bring it to kMaxBytes.
    endless->EditSamples().Data.resize(SGhostSamples::kMaxBytes + 1);
    EXPECT_FALSE(Load(*CMwNodRef(new CGameGhost), Save(*endless))) << "more than anybody records";
}

TEST(Ghost, LocateFindsTheSamplesAroundATime)
{
    SGhostSamples fixed, own;
    // Both objects get samples at 0, 50 and 100 ms, so Locate must give the same answers through
    // its division by the period and through its search in the times.
    fixed.Period = 50;
    AddSamples(fixed, { 1, 1, 1 });
    for (const u32 time : { 0u, 50u, 100u }) own.Add(std::vector<u8>(1), time);
    // A fixed period counts one more period after the last sample, 3 * 50 ms, while own times give
    // only the span from the first to the last.
    EXPECT_EQ(fixed.GetDuration(), 150u);
    EXPECT_EQ(own.GetDuration(), 100u);
    // 49 of 50 ms gives the factor 0.98. Exactly at the last sample there is no later one to blend
    // with, so 100 already counts as outside, whereas 0 is still inside.
    constexpr struct {
        s64 Ms;
        u32 First, Second;
        float Factor;
    } cases[] = { { -60, 0, 0, 0 },   { -1, 0, 0, 0 },  { 0, 0, 1, 0 },  { 49, 0, 1, 0.98f },
                  { 75, 1, 2, 0.5f }, { 100, 2, 2, 0 }, { 900, 2, 2, 0 } };
    for (const SGhostSamples* const samples : { &fixed, &own })
        for (const auto& [ms, first, second, factor] : cases) {
            SCOPED_TRACE(ms);
            const auto place = samples->Locate(ms * 1000000);
            ASSERT_TRUE(place);
            EXPECT_EQ(place->First, first);
            EXPECT_EQ(place->Second, second);
            EXPECT_FLOAT_EQ(place->Factor, factor);
            EXPECT_EQ(place->IsOutside, first == second);
        }
    EXPECT_FALSE(SGhostSamples().Locate(0));
}

TEST(Ghost, IgnoresLateSamplesAndDoesNotGlideOverGaps)
{
    const std::vector<u8> state(4);
    const CMwNodRef<CGameGhost> ghost = new CGameGhost;
    EXPECT_FALSE(ghost->AppendSampleFixed(0, state)) << "without a period";
    // The last argument is the moment that becomes time 0, so 1500 is stored as 500.
    ghost->ClearForAppending(0, 12, 50, 1000);
    // The second 1600 and the late 1550 return true but add no sample. The sample at 610, which no
    // call passes in, stands between 600 and the far later 19000.
    for (const u32 time : { 1500u, 1600u, 1600u, 1550u, 20000u }) EXPECT_TRUE(ghost->AppendSampleFixed(time, state));
    EXPECT_EQ(Times(ghost->GetSamples()), (std::vector<u32>{ 500, 600, 610, 19000 })) << "still until it is back";

    // HasRoomFor wants the sum below kMaxBytes, so a state of exactly that size would not even fit
    // into an empty ghost.
    EXPECT_FALSE(ghost->AppendSample(20000, std::vector<u8>(SGhostSamples::kMaxBytes)));
    EXPECT_EQ(ghost->GetSamples().GetCount(), 4u);
}

TEST(Ghost, CopiesShareSamplesUntilTheyAreEdited)
{
    const CMwNodRef<CGameGhost> ghost = new CGameGhost, copy = new CGameGhost;
    AddSamples(ghost->EditSamples(), { 4 });
    copy->ShareSamples(*ghost);
    EXPECT_EQ(&copy->GetSamples(), &ghost->GetSamples());
    // Archive is not const, as it both reads and writes, yet saving must not give the copy samples
    // of its own.
    Save(*copy);
    EXPECT_EQ(&copy->GetSamples(), &ghost->GetSamples());
    copy->EditSamples().Clear();
    EXPECT_EQ(ghost->GetSamples().GetCount(), 1u);
}

// The car drives 30 m a second, and sends a message every 1.1 s.
TEST(Ghost, RecordsTheCarOfAnotherPlayerAsItsMessagesTell)
{
    SCarScene scene;
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    core->StartSimulation(true);
    core->IsSimulationEnabled = true;
    core->SetFixedStep(true, 50);
    const auto car = scene.AddCar(CSceneMobil::EControl::Extrapolated),
               shown = scene.AddCar(CSceneMobil::EControl::Recorded);
    const CMwNodRef<CGameGhost> ghost = new CGameGhost;
    ghost->StartRecording(car.Get(), 2000);
    for (u32 sent = 1100; core->GetGameTime() < 8000;) {
        core->Frame();
        // A message arrives in a frame after the moment it describes, and ReadState gets that
        // earlier moment. The expected sample times are therefore those of the messages, not of
        // the frames.
        if (core->GetGameTime() > sent) {
            CClassicBufferMemory message;
            WriteCarSample(message, ECarSampleFormat::Full, { { 0, 0, float(sent) * 0.03f }, {}, { 0, 0, 30 }, {} }, {},
                           {}, {});
            message.SetPosition(0);
            EXPECT_TRUE(car->ReadState({ message, sent }, nullptr, 0, 12));
            sent += 1100;
        }
        scene.Scene->Update(core->GetGameTime(), 0.05f);
    }
    ghost->StopRecording();
    // Recording starts at 2000, so the messages from 2200 to 7700 give 200 to 5700. Time 0 holds
    // the state sent at 1100, with z = 1100 * 0.03 = 33.
    EXPECT_EQ(Times(ghost->GetSamples()), (std::vector<u32>{ 0, 200, 1300, 2400, 3500, 4600, 5700 }));
    EXPECT_NEAR(ghost->GetSamples().GetPosition(0).z, 33, 0.1f) << "the last place that was known at the start";

    ghost->StartReplay(shown.Get(), 2000);
    const auto getJumpsAfterShowing = [&](u32 ms) {
        // kNsPerMs has 64 bits, and so has the product: 7600 ms are 7.6 billion ns, more than a
        // u32 holds.
        ghost->ReplayAt(ms * kNsPerMs);
        scene.Scene->Update(ms, 0.02f);
        EXPECT_NEAR(shown->GetLocationPtr()->Transl.z, float(ms) * 0.03f, 0.1f) << ms;
        return shown->GetVis()->CurState.TeleportCount;
    };
    // The first showing may itself count as a jump, so the count is taken after it. The loop then
    // passes the sample of 3300, and the 33 m between two samples must not count as a jump.
    const u8 jumps = getJumpsAfterShowing(2200);
    for (u32 ms = 2220; ms < 4000; ms += 20) EXPECT_EQ(getJumpsAfterShowing(ms), jumps) << ms;
    EXPECT_NE(getJumpsAfterShowing(7600), jumps) << "the viewer has skipped a part of the film";
}

// A car that drives 10 m a second, recorded for a minute in frames of varying length.
TEST(Ghost, RecordsAndReplaysAccuratelyAtAnyFrameRate)
{
    for (const float rate : { 30.f, 60.f, 144.f }) {
        SCOPED_TRACE(rate);
        SCarScene scene;
        const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
        core->IsEnabled = true;
        const auto car = scene.AddCar(), shown = scene.AddCar(CSceneMobil::EControl::Recorded);
        car->GetCarPhy()->Body->LinearVelocity = { 0, 0, 10 };
        core->StartSimulation(true);
        core->IsSimulationEnabled = true;

        struct SDrive {
            void Tick()
            {
                // Places the car by the time of the simulation, not of the frame, so its position
                // is exact at each tick however long the frames are.
                const u32 now = CMwCmdBufferCore::s_Instance->SimulationTimeMs;
                Car.SetLocation({ {}, { 0, 0, float(now) * 0.01f } });
                Car.Scene->ScenePhy->MgrDynamics->Time = now;
            }
            CSceneVehicleCar& Car;
        } drive{ *car };
        core->GetBuffer(128).AddFastCall(MwBind<&SDrive::Tick>(drive));

        const CMwNodRef<CGameGhost> ghost = new CGameGhost;
        std::mt19937 random(3);
        const auto frame = [&] {
            // The length varies from about half to one and a half times the mean: at 60 frames a
            // second from 9 to 25 ms. The constant seed repeats the same lengths in each run.
            core->SetFixedStep(true, u32(1000 / rate * (0.5f + float(random() % 1000) / 1000)) + 1);
            core->Frame();
        };
        while (core->GetGameTime() < 1000) frame();
        const u32 start = core->RoundUpToPeriod(1, core->GetGameTime() + 1);
        ghost->StartRecording(car.Get(), start);
        while (core->GetGameTime() < start + 60000) frame();
        ghost->StopRecording();
        // One sample per 100 ms makes 600 in a minute; the bounds accept 600 or 601.
        EXPECT_NEAR(ghost->GetSamples().GetCount(), 600.5, 1);

        ghost->StartReplay(shown.Get(), s32(start));
        // Steps of 77 ms land at changing places between samples 100 ms apart, and stopping a
        // second early stays inside the recording.
        for (u32 ms = start; ms < start + 59000; ms += 77) {
            ghost->ReplayAt(ms * 1000000ll);
            scene.Scene->Update(ms, 0.077f);
            // The car covers 1 m in 100 ms, so the tolerance is just over the way between two
            // samples.
            ASSERT_NEAR(shown->GetLocationPtr()->Transl.z, float(ms) * 0.01f, 1.01f) << ms;
        }
    }
}
