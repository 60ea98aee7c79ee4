/*
 * Checks that light map rectangles survive a round trip through a file and return to the right
 * receivers. A scene numbers its rectangles by x, builds a mapping, then clears them, so whatever
 * a receiver holds after `Apply` was handed out by the mapping. `Saved` and `Loaded` pass the
 * mapping through bytes, and `File` writes such bytes by hand, to pin the layout and to present
 * counts that must be refused. The later tests move the receivers and check how the rectangles are
 * shared out by distance.
 */
#include "hms/lightmap/mapping.h"

#include "core/archive_fields.h"
#include "core/compress.h"
#include "core/gm/gm_random.h"
#include "plug/geometry/pre_light.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

namespace {

// Receiver i starts with the rectangle (i, 1, 2, 3).
struct SMappedScene {
    // `Constants` gets its full size here because the receivers keep pointers to its elements;
    // growing it later could leave them dangling.
    explicit SMappedScene(const std::vector<GmVec3>& positions) : Constants(positions.size())
    {
        for (u32 i = 0; i < positions.size(); ++i) {
            Constants[i].LightMapRect = { s32(i), 1, 2, 3 };
            Receivers.push_back({ &Constants[i], nullptr, positions[i] });
        }
    }
    SHmsLightMapMapping BuildAndForget()
    {
        SHmsLightMapMapping mapping;
        mapping.Build(Receivers, { 1024, 512 });
        // Without this, a receiver that `Apply` passed over would still show its starting
        // rectangle and look as if it had been restored.
        for (CHmsSolidVisCst_Static& constants : Constants) constants = {};
        return mapping;
    }
    std::vector<CHmsSolidVisCst_Static> Constants;
    std::vector<SHmsLightMapReceiver> Receivers;
};

// Takes a copy because `Archive` serves reading as well as writing and so is not const.
std::vector<u8> Saved(SHmsLightMapMapping mapping)
{
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    mapping.Archive(archive);
    return buffer.Bytes;
}

SHmsLightMapMapping Loaded(std::vector<u8> bytes)
{
    CClassicBufferMemory buffer(std::move(bytes));
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    SHmsLightMapMapping mapping;
    mapping.Archive(archive);
    // Bytes left over would mean that reading and writing disagree about the layout.
    EXPECT_EQ(buffer.GetPosition(), buffer.GetSize());
    return mapping;
}

// Returns the file of a mapping for an atlas of 1024 x 512 and the box from (0, 0, 0) to (8, 0, 0).
std::vector<u8> File(u32 version, u32 count, std::initializer_list<const char*> blocks)
{
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    DoFields(archive, version, 1024u, 512u, GmVec3(), GmVec3{ 8, 0, 0 }, count);
    for (const char* block : blocks) WriteZlibBlock(archive, 9, Hex(block));
    return buffer.Bytes;
}

} // namespace

TEST(LightMapMapping, RestoresTheRectangleOfEachReceiverFromAFile)
{
    u32 seed = 1;
    std::vector<GmVec3> positions(300);
    // All receivers have the height 8, so the box around them has no extent along y.
    for (GmVec3& p : positions) p = { GmRandRealSeeded(&seed, -500, 500), 8, GmRandRealSeeded(&seed, 0, 100) };
    positions[1] = positions[0];
    SMappedScene scene(positions);
    // the first two receivers have the same position, so that only these sizes tell them apart
    SPlugPreLight large, small;
    large.FirstUvRect = { { 0, 0 }, { 1, 1 } };
    small.FirstUvRect = small.SecondUvRect = { { 0, 0 }, { 0.5f, 0.5f } };
    scene.Receivers[0].PreLight = &large;
    scene.Receivers[1].PreLight = &small;

    const SHmsLightMapMapping mapping = Loaded(Saved(scene.BuildAndForget()));
    // Only the order of the receivers changes. Each still points to its own constants, so
    // rectangle i must come back to `Constants[i]`.
    std::reverse(scene.Receivers.begin(), scene.Receivers.end());
    EXPECT_TRUE(mapping.IsUsable());
    EXPECT_TRUE(mapping.Apply(scene.Receivers, EHmsLightMapSet::Second));
    for (s32 i = 0; i < 300; ++i) EXPECT_EQ(scene.Constants[i].LightMapRect, (SHmsAtlasRect{ i, 1, 2, 3 }));
    // The solid uses only half of its texture range along each axis, so the scale doubles: 2 / 0.5
    // = 4 texels of 1024 and 3 / 0.5 = 6 of 512.
    EXPECT_EQ(scene.Constants[1].GetLightMapTransform(EHmsLightMapSet::Second),
              (GmScaleOffset2{ { 4.f / 1024, 6.f / 512 }, { 1.f / 1024, 1.f / 512 } }));
    // Only the two receivers that share a position need their areas; the other 298 entries keep 0.
    EXPECT_EQ(
        std::count_if(mapping.Entries.begin(), mapping.Entries.end(), [](auto& e) { return e.ReceiverArea != 0; }), 2);
}

TEST(LightMapMapping, StoresItsEntriesColumnByColumn)
{
    const char *areas = "00000000 00000000", *sizes = "0200 0300  0200 0300";
    const char *positions = "0010 00F0  0010 0010  0010 0010", *places = "0000 0100  0100 0100";
    SMappedScene scene({ { 0, 0, 0 }, { 8, 0, 0 } });
    EXPECT_EQ(Saved(scene.BuildAndForget()), File(3, 2, { areas, positions, places, sizes, "00000000" }));

    // The oldest files have no areas, and hold their entries in any order.
    EXPECT_TRUE(Loaded(File(0, 2, { "00F0 0010  0010 0010  0010 0010", places, sizes })).Apply(scene.Receivers));
    // This file lists the far entry first, so the receiver at the origin must find the second
    // entry, whose rectangle has x = 1.
    EXPECT_EQ(scene.Constants[0].LightMapRect.x, 1);

    // Counts 1 and 3 do not fit blocks made for two entries. 0x40000002 would fit if sizes were
    // computed in 32 bits: times 4 bytes it wraps to 8, and times 6 bytes to 12, just the sizes
    // for two entries.
    for (u32 count : { 1u, 3u, 0x40000002u })
        EXPECT_THROW(Loaded(File(1, count, { areas, positions, places, sizes })), CClassicBufferException);
    EXPECT_THROW(Loaded(File(1, 2, { areas, positions, places, "0200 0300" })), CClassicBufferException);
}

// Without a limit, a small file could take much memory, because files hold the blocks compressed.
TEST(LightMapMapping, MoreBlocksThanAnAtlasHoldsAreRefused)
{
    // One entry for each 4 x 4 texels: 1024 * 1024 = 1,048,576 in an atlas of 4096 x 4096.
    constexpr u32 kMax = 4096 / 4 * 4096 / 4;
    for (u32 count : { kMax, kMax + 1 }) {
        CClassicBufferMemory file;
        CClassicArchive archive(file, CClassicArchive::Writes);
        DoFields(archive, 0u, 4096u, 4096u, GmVec3(), GmVec3(), count);
        for (const u32 size : { 6, 4, 4 }) WriteZlibBlock(archive, 9, std::vector<u8>(size_t(count) * size));
        if (count == kMax)
            EXPECT_EQ(Loaded(file.Bytes).Entries.size(), count);
        else
            EXPECT_THROW(Loaded(file.Bytes), CClassicBufferException);
    }
}

TEST(LightMapMapping, ReceiversWithoutARectangleGetNoLight)
{
    SMappedScene scene({ { 0, 0, 0 }, { 7, 0, 0 } });
    const SHmsLightMapMapping mapping = scene.BuildAndForget();
    // this position is 65536 steps from the first one; the distance must not count as 0 steps in 16 bits
    scene.Receivers[1].Position.x = 8;
    // Three receivers now compete for two rectangles. The added one at 200 is the farthest from
    // both old positions, so it goes without.
    scene.Receivers[0].Position.x = 100;
    CHmsSolidVisCst_Static added;
    scene.Receivers.push_back({ &added, nullptr, { 200, 0, 0 } });
    EXPECT_FALSE(mapping.Apply(scene.Receivers));
    // With a scale of 0, all texture coordinates land on the one point (1, 1).
    EXPECT_EQ(added.GetLightMapTransform(), (GmScaleOffset2{ { 0, 0 }, { 1, 1 } }));
    // The rectangles have x = 0 and x = 1, so the sum is 1 whichever receiver gets which.
    EXPECT_EQ(scene.Constants[0].LightMapRect.x + scene.Constants[1].LightMapRect.x, 1);
}

// Each receiver gets a rectangle of its own, even if a file says that receivers are infinitely far from each other.
TEST(LightMapMapping, EachRectangleIsGivenOnce)
{
    std::vector<GmVec3> positions;
    for (u32 i = 0; i < 40; ++i) positions.push_back({ float(i), 0, 0 });
    SMappedScene scene(positions);
    SHmsLightMapMapping mapping = scene.BuildAndForget();
    mapping.BoxMin = { -1e38f, -1e38f, -1e38f };
    // The square of 1e38 exceeds the range of a float, so squared distances can become infinite
    // and no longer tell the entries apart.
    mapping.BoxMax = { 1e38f, 1e38f, 1e38f };
    for (GmVec3& position : positions) position = { 1e38f, 1e38f, 1e38f };
    for (size_t i = 0; i < positions.size(); ++i) scene.Receivers[i].Position = positions[i];
    EXPECT_FALSE(mapping.Apply(scene.Receivers));
    std::set<s32> given;
    for (const CHmsSolidVisCst_Static& constants : scene.Constants) given.insert(constants.LightMapRect.x);
    // The 40 rectangles differ in x, so 40 different values mean that none was given twice and
    // none was left out.
    EXPECT_EQ(given.size(), 40u);
}

// All positions are multiples of 0.5 in a square of about 56 x 56. So all distances are exact, and many of them are
// equal.
TEST(LightMapMapping, NearestMovedReceiversGetTheirRectanglesFirst)
{
    u32 seed = 3;
    const auto isBefore = [](const GmVec3& a, const GmVec3& b) { return std::pair(a.z, a.x) < std::pair(b.z, b.x); };
    const auto scatter = [&](std::vector<GmVec3> points, float shift) {
        while (points.size() < 30)
            points.push_back({ float(GmRandIntSeeded(&seed, 0, 6)) + shift, 0, float(GmRandIntSeeded(&seed, 0, 6)) });
        // Sorting makes the order of indices the order by z, then x, which the search below relies
        // on to settle ties.
        std::sort(points.begin(), points.end(), isBefore);
        return points;
    };
    for (int round = 0; round < 20; ++round) {
        const std::vector<GmVec3> old = scatter({ { 0, 0, 0 }, { 56, 0, 56 } }, 0);
        // The shift of 0.5 along x keeps every moved receiver off every old position, so none
        // finds its entry by an exact match.
        const std::vector<GmVec3> moved = scatter({ { 56.5f, 0, 56 } }, 0.5f);
        SMappedScene scene(moved);
        EXPECT_FALSE(SMappedScene(old).BuildAndForget().Apply(scene.Receivers));

        std::vector<s32> receivers, entries;
        for (s32 i = 0; i < 30; ++i) receivers.push_back(i);
        // A plain reference for `Apply`: take the nearest pair of all that remain, check it,
        // remove both, and repeat.
        for (entries = receivers; !entries.empty();) {
            const auto distance = [&](s32* r, s32* e) { return SquaredLength(moved[*r] - old[*e]); };
            s32 *receiver = &receivers[0], *entry = &entries[0];
            for (s32& r : receivers)
                for (s32& e : entries)
                    if (distance(&r, &e) < distance(receiver, entry)) std::tie(receiver, entry) = std::pair(&r, &e);
            ASSERT_EQ(scene.Constants[*receiver].LightMapRect.x, *entry);
            // The cast makes a copy. A reference into the vector would change its value while
            // `std::erase` moves the elements.
            std::erase(receivers, s32(*receiver));
            std::erase(entries, s32(*entry));
        }
    }
}
