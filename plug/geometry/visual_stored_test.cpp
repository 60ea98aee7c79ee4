/*
 * Saves index buffers and visuals, compares the stored bytes with expected ones, then loads them
 * and saves again. The second save must repeat the first, which shows that a loaded visual also
 * remembers the form in which it was stored.
 */
#include "core/log.h"
#include "plug/geometry/index_buffer.h"
#include "plug/geometry/visual_indexed_triangles.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

namespace {

// Two triangles over four corners, as a mesh comes from the importer.
CMwNodRef<CPlugVisualIndexedTriangles> MakeQuad()
{
    CMwNodRef<CPlugVisualIndexedTriangles> visual(new CPlugVisualIndexedTriangles);
    // The last two normals are longer and shorter than 1, and the third colour goes beyond 0 to 1
    // at both ends, so packing has to change them.
    visual->SetVertexArray({ { { 0, 0, 0 }, { 0, 0, 1 }, { 1, 1, 1, 1 } },
                             { { 2, 0, 0 }, { 1, 0, -1 }, { 1, 0.5, 0, 1 } },
                             { { 2, 2, 0 }, { 0, 1.5, 0 }, { 2, -1, 0, 0.25 } },
                             { { 0, 2, 0 }, { 0, 0.01f, 0 }, { 0, 0, 0, 0 } } });
    visual->GetIndices() = { 0, 1, 2, 0, 2, 3 };
    visual->AddTexCoordLayer();
    const auto uvs = visual->FindVertexData<GmVec2>(TexCoordUsage(0));
    for (u32 i = 0; i < 4; ++i) uvs[i] = { float(i), -float(i) };
    visual->ComputeBBox();
    return visual;
}

// The lowest byte comes first, so 00 70 05 09 reads as 0x09057000. Four bytes must exist from `at`
// on.
u32 WordAt(const std::vector<u8>& bytes, size_t at)
{
    return u32(bytes[at] | bytes[at + 1] << 8 | bytes[at + 2] << 16 | bytes[at + 3] << 24);
}

// Where the content of a chunk begins.
size_t FindChunk(const std::vector<u8>& file, u32 id)
{
    // Tries every byte position and takes the first match, as chunks need not be aligned. Without
    // a match the test is marked as failed but goes on with 0.
    for (size_t i = 0; i + 4 <= file.size(); ++i)
        if (WordAt(file, i) == id) return i + 4;
    ADD_FAILURE() << "no chunk " << std::hex << id;
    return 0;
}

} // namespace

TEST(IndexBuffer, KeepsItsFlags)
{
    const CMwNodRef<CPlugIndexBuffer> buffer(new CPlugIndexBuffer);
    EXPECT_EQ(ToHex(Save(*buffer)), "00 70 05 09 02 00 00 00 00 00 00 00 01 DE CA FA ");
    const char* stored = "00 70 05 09 05 00 00 00 01 00 00 00 FF FF 01 DE CA FA ";
    ASSERT_TRUE(Load(*buffer, stored));
    EXPECT_TRUE(Member<bool>(*buffer, "IsStatic"));
    EXPECT_EQ(Member<u32>(*buffer, "IndexType"), 1u);
    EXPECT_STREQ(buffer->GetClassInfo().FindMember("IndexType")->ValueNames()[1], "32b");
    // Nothing that was loaded may be lost or normalised, or the bytes would differ.
    EXPECT_EQ(ToHex(Save(*buffer)), stored);
}

TEST(StoredVisual, PacksNormalsAndColors)
{
    const auto visual = MakeQuad();
    visual->SetStoredForm(true, true);
    const std::vector<u8> file = Save(*visual);
    const size_t vertices = FindChunk(file, 0x0902C004);
    // A packed vertex takes 20 bytes: 12 for the position, 4 for the normal, 4 for the colour. So
    // this is the normal of vertex 1, with 10 bits for each component from the lowest up: 511, 0
    // and -511 for (1, 0, -1).
    EXPECT_EQ(WordAt(file, vertices + 20 + 12), 0x201001FFu);
    // Alpha is the highest byte, then red, green and blue. 0.5 becomes 0x7F, as 127.5 is rounded
    // down.
    EXPECT_EQ(WordAt(file, vertices + 20 + 16), 0xFFFF7F00u);
    EXPECT_EQ(WordAt(file, vertices + 40 + 16), 0x3FFF0000u) << "beyond full intensity";

    const CMwNodRef<CPlugVisualIndexedTriangles> loaded(new CPlugVisualIndexedTriangles);
    ASSERT_TRUE(Load(*loaded, file));
    EXPECT_EQ(loaded->GetVertexArray()[1].Normal, GmVec3(1, 0, -1));
    // Lengths 1.5 and 0.01 both come back as 1, while (1, 0, -1) above is not shortened to unit
    // length.
    EXPECT_EQ(loaded->GetVertexArray()[2].Normal, GmVec3(0, 1, 0));
    EXPECT_EQ(loaded->GetVertexArray()[3].Normal, GmVec3(0, 1, 0));
    EXPECT_EQ(ToHex(Save(*loaded)), ToHex(file));
}

// Bytes that each vertex takes, and what a reader gets for what was left out.
TEST(StoredVisual, HoldsWhatIsWanted)
{
    // The sizes add up from 12 bytes of position, 12 or packed 4 of normal, and 16 or packed 4 of
    // colour. UsedOnly leaves out what the visual does not use: the last case keeps the position
    // and a packed colour, 12 + 4 = 16.
    const struct {
        bool PacksNormals, PacksColors, UsedOnly, UsesNormals, UsesColors;
        u32 VertexSize;
    } cases[] = {
        { false, false, false, false, false, 40 }, { true, false, false, true, false, 32 },
        { false, true, true, true, true, 28 },     { false, false, true, false, false, 12 },
        { true, true, true, false, true, 16 },
    };
    for (const auto& [packsNormals, packsColors, usedOnly, usesNormals, usesColors, vertexSize] : cases) {
        SCOPED_TRACE(vertexSize);
        const auto visual = MakeQuad();
        visual->SetStoredForm(packsNormals, packsColors, usedOnly);
        visual->SetUseVertexNormal(usesNormals);
        visual->SetUseVertexColor(usesColors);
        const std::vector<u8> file = Save(*visual);
        const size_t vertices = FindChunk(file, 0x0902C004);
        // The next chunk's id takes the 4 bytes that are subtracted. The other 8 bytes of the
        // content are the same in all cases.
        EXPECT_EQ(FindChunk(file, 0x0906A001) - 4 - vertices, 4 * vertexSize + 8);

        const CMwNodRef<CPlugVisualIndexedTriangles> loaded(new CPlugVisualIndexedTriangles);
        ASSERT_TRUE(Load(*loaded, file));
        EXPECT_EQ(ToHex(Save(*loaded)), ToHex(file));
        // Vertex 3 was made with 0.01 here and a red of 0, so a value of 1 shows that the field
        // was left out and filled in, or, for the normal, that it was packed.
        EXPECT_EQ(loaded->GetVertexArray()[3].Normal.y,
                  usesNormals || !usedOnly ? loaded->GetFlags().PacksNormals ? 1 : 0.01f : 1);
        EXPECT_EQ(loaded->GetVertexArray()[3].Color.x, usesColors || !usedOnly ? 0 : 1);
    }
}
