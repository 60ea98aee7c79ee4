/*
 * Checks that an encapsuled chunk can be read from its first byte on, and that writing ends when
 * an object holds itself. The first test goes through Do, the second calls DoNodPtr directly on an
 * archive of its own.
 */
#include "system/archive_encapsuled_chunk.h"

#include "core/log.h"
#include "core/ref_buffer.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(EncapsuledChunk, CanBeReadWithoutTheRestOfItsArchive)
{
    const CMwNodRef<CMwNod> nod(new CMwRefBuffer);
    CMwId name("Rock"), readName;
    CClassicBufferMemory buffer;
    CClassicArchive writer(buffer, CClassicArchive::Writes);
    name.Archive(writer);
    const size_t before = buffer.Bytes.size();
    // readNone starts with an object, so the last check fails unless a null is really read into
    // it.
    CMwNodRef<CMwNod> held = nod, none, readNod, readNone = nod;
    CSystemArchiveEncapsuledChunk::Do(writer, [&](CClassicArchive& chunk) {
        name.Archive(chunk);
        chunk.DoNodRef(&held);
        chunk.DoNodRef(&none);
    });
    // The frame is eight bytes: the 32-bit 0, then the size, lowest byte first. One byte is
    // compared with the size, so the content must stay below 256 bytes.
    const std::vector<u8> frame(buffer.Bytes.begin() + before, buffer.Bytes.begin() + before + 8);
    EXPECT_EQ(ToHex(frame), ToHex(std::vector<u8>{ 0, 0, 0, 0, u8(buffer.Bytes.size() - before - 8), 0, 0, 0 }));

    buffer.SetPosition(u32(before)); // the reader needs no bytes from before this place
    CClassicArchive reader(buffer, CClassicArchive::Reads);
    CSystemArchiveEncapsuledChunk::Do(reader, [&](CClassicArchive& chunk) {
        readName.Archive(chunk);
        chunk.DoNodRef(&readNod);
        chunk.DoNodRef(&readNone);
    });
    EXPECT_EQ(readName, name);
    ASSERT_TRUE(readNod);
    EXPECT_EQ(readNod->GetClassId(), nod->GetClassId());
    EXPECT_FALSE(readNone);
}

TEST(EncapsuledChunk, ObjectsThatHoldThemselvesAreNotSaved)
{
    const CLogCapture quiet;
    const CMwNodRef<CMwRefBuffer> ring(new CMwRefBuffer);
    ring->Add(ring.Get());
    CClassicBufferMemory buffer;
    CSystemArchiveEncapsuledChunk writer(buffer, CClassicArchive::Writes);
    CMwNod* nod = ring.Get();
    writer.DoNodPtr(&nod, ClassIdOf<CMwNod>);
    EXPECT_TRUE(writer.HasWriteFailed);
    // The ring counts a reference to itself, which would keep it alive after the test.
    ring->RemoveAt(0);
}
