/*
 * Exercises the trim, mesh shaping and changing of sails, and the reading and blending of the boat
 * states stored in replays. The sail tests build bare sails with `NewSail`, set public fields by
 * hand and step the object with `UpdateTrim`, `Update` or `Advance`, so the expected numbers
 * depend on the defaults of `CBoatSail`. Steps within a test build on each other: the head sail
 * change, for instance, carries the state of both sails from one request to the next. The record
 * tests work on byte buffers and check the read position as well as the values.
 */
#include "core/log.h"
#include "core/stream.h"
#include "plug/geometry/solid.h"
#include "scene/vehicles/boats/boat_param.h"
#include "scene/vehicles/boats/boat_record.h"
#include "scene/vehicles/boats/head_sail_change.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"

using EType = EBoatSailType;
using EState = EBoatSailState;

namespace {

// The returned state holds a counted reference to the new `CBoatSail`, so the settings live on
// after the local reference is gone. Apart from the type, the sail keeps its defaults.
CMwNodRef<CBoatSailState> NewSail(EType type)
{
    const CMwNodRef<CBoatSail> sail = new CBoatSail;
    sail->SailType = type;
    return new CBoatSailState(sail.Get());
}

} // namespace

TEST(BoatSailState, SailAngleFollowsTheSheetTarget)
{
    const CMwNodRef<CBoatSailState> genoa = NewSail(EType::Genoa);
    EXPECT_EQ(genoa->SailState, EState::Down);
    genoa->SailState = EState::Up;
    // `Awa` is above 0, so the wind comes from starboard and the resulting angles are negative,
    // although `SheetTarget` is set to a positive 0.5.
    const SBoatWind wind{ 5, 1, 5, 1 };
    genoa->SheetTarget = 0.5f;
    genoa->UpdateTrim(wind, 0, 0.1f);
    // In a single step of 0.1 s the genoa swings out by about 0.059 rad, not by the whole 0.5: its
    // speed is limited.
    EXPECT_NEAR(genoa->SailAngle, -0.0587266f, 1e-6f);
    EXPECT_EQ(genoa->SheetSound, CBoatSailState::EasesOut);

    const CMwNodRef<CBoatSailState> spi = NewSail(EType::Spi);
    spi->SheetTarget = 0.5f;
    spi->UpdateTrim(wind, 0, 0.1f);
    // The spinnaker reaches the full 0.5 rad in one step and makes no sheet sound, so the exact
    // comparison is possible here.
    EXPECT_EQ(spi->SailAngle, -0.5f);
    EXPECT_EQ(spi->SheetSound, CBoatSailState::Silent);
}

// Designers can change the speeds of a sail while its boat sails. A senseless speed, such as infinity, must do no
// lasting harm: once the speed is right again, the sail moves as usual.
TEST(BoatSailState, RecoversFromInvalidSpeeds)
{
    // One state goes through all twelve combinations of speed and value, so damage from one round
    // would also show up in the later ones.
    const CMwNodRef<CBoatSailState> spi = NewSail(EType::SpiAsym);
    const SBoatWind wind{ 5, 1, 5, 1 };
    CBoatSail& sail = *spi->Sail;
    for (float* speed : { &sail.BoomSpeed, &sail.SailSpeedCoefSheet, &sail.SailSpeedCoefEaseOut })
        for (const float wild : { NAN, INFINITY, -INFINITY, 1e30f }) {
            const float usual = std::exchange(*speed, wild);
            // Five steps, half a second, are enough for a bad speed to reach the angles. If an
            // angle became NaN, adding to it would leave it NaN even with the right speed back in
            // place.
            for (u32 i = 0; i < 5; ++i) spi->UpdateTrim(wind, 0, 0.1f);
            *speed = usual;
            // 200 steps are 20 s of sailing, time for the sail and its boom to come back to the
            // middle, where the untouched sheet target has them. `EXPECT_NEAR` also fails on NaN,
            // because a comparison with NaN is false.
            for (u32 i = 0; i < 200; ++i) spi->UpdateTrim(wind, 0, 0.1f);
            EXPECT_NEAR(spi->BoomAngle, 0, 0.01f) << wild;
            EXPECT_NEAR(spi->SailAngle, 0, 0.01f) << wild;
        }
}

TEST(BoatSailState, SheetAngleIsSmallerBeforeTheSailIsHoisted)
{
    const CMwNodRef<CBoatSailState> genoa = NewSail(EType::Genoa);
    genoa->Sail->SheetAngleMin = 0.2f;
    const SBoatWind wind{ 5, 1, 5, 1 };
    // The requested 0.05 is below the minimum of 0.2. With the sail up the minimum applies in full
    // and gives 0.2; during PrepareHaulUp the result is a tenth of it, 0.02. Both are negative, as
    // the wind comes from starboard.
    for (const auto& [state, target] : { std::pair(EState::Up, -0.2f), std::pair(EState::PrepareHaulUp, -0.02f) }) {
        genoa->SailState = state;
        genoa->SheetTarget = 0.05f;
        // `SheetTarget` is both input and output of `UpdateTrim`, so the second step starts from
        // the result of the first. If the reduction piled up, the second step would give 0.002
        // instead of 0.02.
        for (u32 i = 0; i < 2; ++i) {
            genoa->UpdateTrim(wind, 0, 0.1f);
            EXPECT_FLOAT_EQ(genoa->SheetTarget, target);
        }
    }
}

// As modelled, the sail of this test is nearly flat and stands at x = 0. The wind makes it bulge.
TEST(BoatSailState, ShapesTheSailMeshWithoutChangingTheModel)
{
    // Both trees of the new solid, and the trees of each further solid made here, point to the
    // same mesh. That is what makes a change to the model detectable at the end.
    const auto newSolid = [](const CMwNodRef<CPlugVisualIndexedTriangles>& mesh) {
        const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
        solid->SetTree(new CPlugTree);
        for (const char* name : { "Jib", "JibFlat" }) {
            const CMwNodRef<CPlugTree> tree = new CPlugTree;
            tree->Name = CMwId(name);
            tree->SetVisual(mesh.Get());
            solid->GetTree()->AddChild(tree.Get());
        }
        return solid;
    };
    const CMwNodRef<CPlugVisualIndexedTriangles> mesh = new CPlugVisualIndexedTriangles;
    // Both boxes reach from y = 0 to 10 and are 0.02 thick; the wider one reaches from z = -2 to
    // 2. The half diagonal of the whole mesh is therefore about 5.4 long.
    for (const float half : { 1.f, 2.f }) mesh->AddBox({ { 0, 5, 0 }, { 0.01f, 5, half } }, { 1, 1, 1, 1 });
    mesh->ComputeBBox();
    const CMwNodRef<CPlugSolid> boat = newSolid(mesh);
    for (const EType type :
         { EType::MainSail, EType::Genoa, EType::Spi, EType::Code0, EType::StaySail, EType::SpiAsym, EType::None }) {
        const CMwNodRef<CBoatSailState> state = NewSail(type);
        state->Sail->SailId = CMwId("Jib");
        EXPECT_FALSE(state->Bind(*boat)); // the boat's solid has no model yet
        boat->Model = newSolid(mesh);
        state->Sail->SailFlatId = CMwId("JibFlat");
        ASSERT_TRUE(state->Bind(*boat));
        CPlugTree& tree = *boat->FindTreeById(CMwId("Jib"));
        state->SailState = EState::Up;
        // A sail's file may hold NaN instead of a number.
        const float speed = std::exchange(state->Sail->VisualShiverSpeedCoef, NAN);
        // One update with a NaN speed comes before the real checks. If the NaN stayed in the state
        // and reached the mesh, the size checks below would fail.
        state->Update({ 5, 1, 7, 0.8f }, 0.1f, false);
        state->Sail->VisualShiverSpeedCoef = speed;
        for (const bool isReefed : { false, true })
            for (const EState sailState : { EState::PrepareHaulUp, EState::HaulUp, EState::Up, EState::HaulDown })
                for (const float done : { 0.f, 0.5f, 0.95f, 1.f }) {
                    state->Sail->IsReefingGear = isReefed;
                    state->SailState = sailState;
                    state->SailStateCoef = done;
                    state->ShownSailAngle = -0.3f;
                    // Hiding the tree first proves that `Update` itself shows the sail again in
                    // each of these four states, even at the very start or end of a manoeuvre.
                    state->HideTrees();
                    EXPECT_FALSE(tree.Flags.IsVisible);
                    state->Update({ 5, 1, 7, 0.8f }, 0.1f, false);
                    EXPECT_TRUE(tree.Flags.IsVisible);
                    const GmBoxAligned& box = tree.Visual->GetBBox();
                    // 12 is about twice the size of the flat model: it leaves room for the bulge,
                    // but catches vertices that fly off. NaN fails here too, since it is not less
                    // than 12.
                    EXPECT_LT(Length(box.HalfDiag), 12) << u32(type) << " " << u32(sailState) << " " << done;
                    // More than 0.02 means at least twice the modelled half thickness of 0.01, so
                    // the mesh was really bent and not just shown as it is.
                    if (sailState == EState::Up && type <= EType::Genoa) EXPECT_GT(box.HalfDiag.x, 0.02f) << u32(type);
                }
        EXPECT_EQ(mesh->GetBBox().HalfDiag.x, 0.01f); // the mesh is unchanged, because other boats have it, too
        // Without its model the boat is again in the state that the failing `Bind` at the start of
        // the next round expects.
        boat->Model = nullptr;
    }
}

TEST(HeadSailChange, ChangeTheHeadSailStepByStep)
{
    const CMwNodRef<CBoatSailState> genoa = NewSail(EType::Genoa), spi = NewSail(EType::Spi);
    CHeadSailChange headSailChange;
    EXPECT_FALSE(headSailChange.Request(nullptr));
    EXPECT_TRUE(headSailChange.Request(genoa.Get()));
    EXPECT_EQ(headSailChange.GetTargetType(), EType::Genoa);
    headSailChange.Advance(1.5f); // half way through the second manoeuvre: each takes a second
    // The first second went into PrepareHaulUp, and the remaining 0.5 s bring HaulUp to one half.
    EXPECT_EQ(genoa->SailState, EState::HaulUp);
    EXPECT_EQ(genoa->SailStateCoef, 0.5f);
    EXPECT_FALSE(headSailChange.Request(genoa.Get()));
    // The step is longer than the 0.5 s still needed; the change ends cleanly, and the genoa
    // becomes the head sail.
    headSailChange.Advance(1);
    EXPECT_EQ(headSailChange.HeadSail, genoa);
    EXPECT_FALSE(headSailChange.IsRunning());

    // The crew goes back to the old sail, and lowers the new one from where it is.
    EXPECT_TRUE(headSailChange.Request(spi.Get()));
    // The new sail goes up first: 1 s for its preparation, then a quarter of the hoisting, while
    // the genoa is still the head sail.
    headSailChange.Advance(1.25f);
    EXPECT_EQ(spi->SailStateCoef, 0.25f);
    EXPECT_EQ(headSailChange.GetSecondHeadSailType(), EType::Spi);
    EXPECT_TRUE(headSailChange.Request(genoa.Get()));
    // Lowering continues from the height reached: 0.25 - 0.125 = 0.125. These fractions are exact
    // in binary, so `EXPECT_EQ` works on them.
    headSailChange.Advance(0.125f);
    EXPECT_EQ(spi->SailStateCoef, 0.125f);
    EXPECT_FALSE(headSailChange.Request(genoa.Get()));
    headSailChange.Advance(0.25f);
    EXPECT_EQ(spi->SailState, EState::Down);
    EXPECT_EQ(headSailChange.HeadSail, genoa);
    EXPECT_FALSE(headSailChange.IsRunning());

    // Manoeuvres without duration, and one that is null, must not stop the change or divide by
    // zero: a single millisecond runs through all of them.
    for (auto* manoeuvre : { &spi->Sail->ManoeuvrePrepareHaulUp, &spi->Sail->ManoeuvreHaulUp })
        (*manoeuvre)->Duration = 0;
    genoa->Sail->ManoeuvrePrepareHaulDown = nullptr;
    genoa->Sail->ManoeuvreHaulDown->Duration = 0;
    EXPECT_TRUE(headSailChange.Request(spi.Get()));
    headSailChange.Advance(0.001f);
    EXPECT_EQ(headSailChange.HeadSail, spi);
    EXPECT_EQ(genoa->SailState, EState::Down);
    EXPECT_EQ(spi->SailStateCoef, 1);
}

TEST(BoatRecord, ReadsTheBoatStatesOfReplays)
{
    const CLogCapture log;
    constexpr const char* kStored = R"(
        00 00 80 3F 00 00 00 40 00 00 40 40  00 00 00 00 00 00  // the position, and how the boat is turned
        66 26  71 1C  BF  05  40                                // the boat's speed, the wind, the water's stream
        A0 6B  5E 94 2F 8A FF 11  FF 7F FF 7F 00 2E             // the three sails)";
    SBoatRecord record;
    CClassicBufferMemory buffer(Hex(kStored));
    ASSERT_TRUE(record.Read(buffer, SBoatRecord::Version5));
    // The record takes 12 + 6 + 7 + 14 bytes, row by row, so a position of 39 shows that nothing
    // was skipped or left over.
    EXPECT_EQ(buffer.GetPosition(), 39u);
    EXPECT_EQ(record.Location.Transl, (GmVec3{ 1, 2, 3 }));
    EXPECT_NEAR(record.Speed, 5, 1e-3f);
    EXPECT_NEAR(record.WindSpeed, 10, 1e-3f);
    EXPECT_NEAR(record.WindDirection, 1.565f, 1e-3f);
    EXPECT_NEAR(record.StreamSpeed, 0.98f, 1e-3f);
    EXPECT_EQ(record.Sails[0].Type, EType::MainSail);
    EXPECT_NEAR(record.Sails[0].Angle, -0.5f, 1e-3f);
    EXPECT_EQ(record.Sails[1].Type, EType::Genoa);
    EXPECT_EQ(record.Sails[1].State, EState::Up);
    EXPECT_NEAR(record.Sails[1].Angle, 0.5f, 1e-3f);
    EXPECT_NEAR(record.Sails[1].BoomAngle, 0.25f, 1e-3f);
    EXPECT_EQ(record.Sails[2].Type, EType::None);

    std::vector<u8> bytes = Hex(kStored);
    bytes.back() = 0xFF; // type 7 and state 7, which do not exist
    CClassicBufferMemory unknown(bytes);
    // Unknown types and states do not make the read fail. They become None and Down, so that the
    // rest of the record stays usable.
    ASSERT_TRUE(record.Read(unknown, SBoatRecord::Version5));
    EXPECT_EQ(record.Sails[2].Type, EType::None);
    EXPECT_EQ(record.Sails[2].State, EState::Down);
    std::ranges::fill_n(bytes.begin(), 4, u8(0xFF)); // a position that is no number
    // Two inputs must be refused: the one whose position is NaN, and one of 38 bytes, one byte too
    // short.
    for (const std::vector<u8>& damaged : { bytes, std::vector<u8>(38) }) {
        CClassicBufferMemory data(damaged);
        EXPECT_FALSE(record.Read(data, SBoatRecord::Version5));
        // A failed read leaves the record as it was: the position still comes from the first
        // successful read.
        EXPECT_EQ(record.Location.Transl.x, 1);
    }
    // Older formats have other lengths. The buffer is longer than any of them, so the read
    // position afterwards gives the length of the format.
    for (const auto& [format, size] : { std::pair(1u, 26u), std::pair(2u, 24u), std::pair(4u, 31u) }) {
        CClassicBufferMemory data(std::vector<u8>(100));
        EXPECT_TRUE(record.Read(data, format));
        EXPECT_EQ(data.GetPosition(), size);
    }
    CClassicBufferMemory data(std::vector<u8>(100));
    EXPECT_TRUE(SBoatControlMessage().Read(data));
    EXPECT_EQ(data.GetPosition(), 21u);
}

TEST(BoatRecord, InterpolatesSailsOnlyIfTheyHaveTheSameType)
{
    SBoatRecord a, b;
    a.StreamSpeed = 4;
    b.StreamSpeed = 5;
    // The short way from 3 to -3 leads across pi, a distance of about 0.28 rad. Half way lies pi
    // or -pi, which are the same direction, hence the `fabs`; a plain average would give 0.
    a.Sails[0].Angle = 3;
    b.Sails[0].Angle = -3;
    // A genoa and a spinnaker cannot be blended, so the result keeps the angle 0.5 of the first
    // record instead of 0.6.
    a.Sails[1] = { EType::Genoa, EState::Up, 0, 1, 0.5f, 0.5f };
    b.Sails[1] = { EType::Spi, EState::Up, 0, 0, 0.7f, 0.7f };
    a.Sails[2] = { EType::Spi, EState::Up, 0, 0, 0.5f, 0 };
    b.Sails[2] = { EType::Spi, EState::Up, 0, 0, -0.5f, 0 };
    const SBoatRecord between = SBoatRecord::Interpolate(a, b, 0.5f);
    EXPECT_EQ(between.StreamSpeed, 4.5f);
    EXPECT_NEAR(std::fabs(between.Sails[0].Angle), kPi, 1e-5f);
    EXPECT_EQ(between.Sails[1].Angle, 0.5f);
    EXPECT_EQ(between.Sails[2].Angle, 0.5f); // a spinnaker that changes sides keeps its first angle
}
