/*
 * Checks that visuals and index buffers survive a file, and that visuals which contradict
 * themselves do not load. Many tests start from MakeQuad, save it, load the bytes into a new
 * visual and save that one again. Equal bytes then show that nothing was lost, even in values that
 * the test does not look at. Where the stored form itself matters, FindChunk and WordAt read the
 * bytes directly.
 */
#include "core/log.h"
#include "plug/geometry/visuals/index_buffer.h"
#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "tests/fixtures.h"
#include "tests/surfaces.h"

#include <gtest/gtest.h>

namespace {

// Two triangles over four corners. Some normals are not of length 1, and one colour is out of range.
CMwNodRef<CPlugVisualIndexedTriangles> MakeQuad()
{
    CMwNodRef<CPlugVisualIndexedTriangles> visual(new CPlugVisualIndexedTriangles);
    visual->SetVertexArray({ { { 0, 0, 0 }, { 0, 0, 1 }, { 1, 1, 1, 1 } },
                             { { 2, 0, 0 }, { 1, 0, -1 }, { 1, 0.5, 0, 1 } },
                             { { 2, 2, 0 }, { 0, 1.5, 0 }, { 2, -1, 0, 0.25 } },
                             { { 0, 2, 0 }, { 0, 0.01f, 0 }, { 0, 0, 0, 0 } } });
    // The triangles share the diagonal from corner 0 to corner 2. The highest index is 3, so 4 is
    // the first invalid one.
    visual->GetIndices() = { 0, 1, 2, 0, 2, 3 };
    visual->AddTexCoordLayer();
    const auto uvs = visual->FindVertexData<GmVec2>(TexCoordUsage(0));
    for (u32 i = 0; i < 4; ++i) uvs[i] = { float(i), -float(i) };
    visual->ComputeBBox();
    return visual;
}

u32 WordAt(const std::vector<u8>& bytes, size_t at)
{
    // The lowest byte comes first: 04 C0 02 09 gives 0x0902C004.
    return u32(bytes[at] | bytes[at + 1] << 8 | bytes[at + 2] << 16 | bytes[at + 3] << 24);
}

// Returns where the content of a chunk begins.
size_t FindChunk(const std::vector<u8>& file, u32 id)
{
    // Goes byte by byte because chunks need not begin at a multiple of four. The sum in the
    // condition also keeps files of less than four bytes from being read beyond their end.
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
    // The second word differs from the one that a new buffer saves, so flags that get lost would
    // show in the bytes compared at the end.
    const char* stored = "00 70 05 09 05 00 00 00 01 00 00 00 FF FF 01 DE CA FA ";
    ASSERT_TRUE(Load(*buffer, stored));
    EXPECT_TRUE(Member<bool>(*buffer, "IsStatic"));
    EXPECT_EQ(Member<u32>(*buffer, "IndexType"), 1u);
    EXPECT_STREQ(buffer->GetClassInfo().FindMember("IndexType")->ValueNames()[1], "32b");
    EXPECT_EQ(ToHex(Save(*buffer)), stored);
}

TEST(StoredVisual, PacksNormalsAndColors)
{
    const auto visual = MakeQuad();
    visual->SetStoredForm(true, true);
    const std::vector<u8> file = Save(*visual);
    const size_t vertices = FindChunk(file, 0x0902C004);
    // A packed vertex takes 20 bytes: 12 for the position, 4 for the normal and 4 for the colour.
    // This is the normal (1, 0, -1) of corner 1, with ten bits for each axis from the lowest up:
    // 0x1FF is 511, then 0, then 0x201, which is -511.
    EXPECT_EQ(WordAt(file, vertices + 20 + 12), 0x201001FFu);
    // The bytes are alpha, red, green and blue from the highest down. Green 0.5 is 127.5 of 255
    // and is cut to 0x7F.
    EXPECT_EQ(WordAt(file, vertices + 20 + 16), 0xFFFF7F00u);
    // Red 2 is limited to 0xFF and green -1 to 0, while alpha 0.25 is 63.75 and becomes 0x3F.
    EXPECT_EQ(WordAt(file, vertices + 40 + 16), 0x3FFF0000u) << "beyond full intensity";

    const CMwNodRef<CPlugVisualIndexedTriangles> loaded(new CPlugVisualIndexedTriangles);
    ASSERT_TRUE(Load(*loaded, file));
    // Packed normals come back with 1 as their largest component, not with length 1: this one
    // keeps both ones, and 1.5 and 0.01 in the next two corners both become 1.
    EXPECT_EQ(loaded->GetVertexArray()[1].Normal, GmVec3(1, 0, -1));
    EXPECT_EQ(loaded->GetVertexArray()[2].Normal, GmVec3(0, 1, 0));
    EXPECT_EQ(loaded->GetVertexArray()[3].Normal, GmVec3(0, 1, 0));
    EXPECT_EQ(ToHex(Save(*loaded)), ToHex(file));
}

// Checks how many bytes each vertex takes in a file, not counting its texture coordinates, and which values a loaded
// vertex has in place of those that the file leaves out.
TEST(StoredVisual, StoredFormDecidesWhichVertexValuesAreSaved)
{
    // A position takes 12 bytes, a normal 12 or packed 4, a colour 16 or packed 4. All of them
    // together give 40. With UsedOnly, normals and colours that are not in use are left out: the
    // last case has a position and a packed colour, so 16. Without it they are saved even if
    // unused, as the colours in the second case.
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
        // FindChunk returns the place after the id, so 4 is subtracted to get the end of the
        // vertex chunk.
        EXPECT_EQ(FindChunk(file, 0x0906A001) - 4 - vertices, 4 * vertexSize + 8);

        const CMwNodRef<CPlugVisualIndexedTriangles> loaded(new CPlugVisualIndexedTriangles);
        ASSERT_TRUE(Load(*loaded, file));
        EXPECT_EQ(ToHex(Save(*loaded)), ToHex(file));
        // Corner 3 suits this check because its values differ from those that stand in for missing
        // ones: its normal has y = 0.01 and its red is 0, while both are 1 if the file leaves them
        // out. A packed normal gives 1 as well.
        EXPECT_EQ(loaded->GetVertexArray()[3].Normal.y,
                  usesNormals || !usedOnly ? loaded->GetFlags().PacksNormals ? 1 : 0.01f : 1);
        EXPECT_EQ(loaded->GetVertexArray()[3].Color.x, usesColors || !usedOnly ? 0 : 1);
    }
}

// A file that was loaded is saved as it was, whether its normals and colours are packed or not.
TEST(StoredVisual, KeepsSkinTangentsAndSubVisualsThroughAFile)
{
    for (bool isPacked : { false, true }) {
        const auto visual = MakeSurface(5, 4, TorusAt);
        visual->AddTexCoordLayer(2);
        visual->ComputeNormals();
        visual->ComputeTangents(0, true, true);
        visual->ComputeFaceCull();
        // This must come before the lines that use GetSkin, because it gives the visual its skin.
        visual->SetSkinInfluenceCount(3);
        visual->GetSkin()->Joints = { { CMwId("Arm"), 4 }, { CMwId("Hand"), 5 } };
        // Joint 1 is the last of the two joints, so it is still valid.
        visual->GetSkin()->Vertices[0] = 1;
        visual->SubVisuals = { { visual->GetBBox(), 0, 0 }, { visual->GetBBox(), 30, 12 } };
        visual->FrameIndexRanges = { { 0, 0, visual->GetIndexCount() } };
        visual->SetUseVertexColor(true);
        visual->SetStoredForm(isPacked, isPacked);

        const std::vector<u8> file = SaveFile(*visual);
        const auto loaded = LoadFile<CPlugVisualIndexedTriangles>(file);
        ASSERT_TRUE(loaded);
        EXPECT_EQ(SaveFile(*loaded), file);
        EXPECT_EQ(loaded->GetVertexFormat(), visual->GetVertexFormat());
        EXPECT_EQ(loaded->GetSkin()->Joints[1].Name, CMwId("Hand"));
        // ComputeFaceCull ran before saving, but files always mark its result as unknown.
        EXPECT_TRUE(loaded->GetFlags().IsFaceCullUnknown);
        const auto tangents = visual->FindVertexData<GmVec3>(EPlugVertexUsage::TangentV);
        const auto read = loaded->FindVertexData<GmVec3>(EPlugVertexUsage::TangentV);
        // Packed tangents come back rounded, so they get a wider tolerance.
        for (u32 i = 0; i < tangents.Count; ++i) ASSERT_LT(Length(read[i] - tangents[i]), isPacked ? 0.004f : 1e-9f);
    }
}

// A file does not load if the indices, frames, parts, joints or streams of its visual do not fit together.
TEST(StoredVisual, RefusesFilesWithInvalidIndicesOrRanges)
{
    const CLogCapture quiet;
    using CVisual = CPlugVisualIndexedTriangles;
    // Each function changes a sound quad with 4 vertices and 6 indices. The first case shows that
    // the quad itself loads, so a refusal comes from the change.
    const struct {
        const char* Name;
        bool IsValid;
        void (*Change)(CVisual&);
    } cases[] = {
        { "as it is", true, [](CVisual&) {} },
        { "frames that share their indices", true,
          [](CVisual& v) {
              // Eight vertices give each frame four, and both frames use the same six indices,
              // which reach up to 3.
              v.SetVertexCount(8), v.FrameIndexRanges = { { 0, 0, 6 }, { 4, 0, 6 } };
          } },
        { "parts", true,
          [](CVisual& v) {
              v.SubVisuals = { { {}, 0, 0 }, { {}, 3, 1 } };
          } },
        { "an index beyond the vertices", false, [](CVisual& v) { v.GetIndices()[2] = 4; } },
        { "an index beyond its frame", false,
          [](CVisual& v) {
              // The second frame begins at vertex 2, so the first has only two vertices, but its
              // indices reach up to 3.
              v.FrameIndexRanges = { { 0, 0, 6 }, { 2, 0, 6 } };
          } },
        { "a frame beyond the vertices", false,
          [](CVisual& v) {
              v.FrameIndexRanges = { { 5, 0, 0 } };
          } },
        { "frames out of order", false,
          [](CVisual& v) {
              v.FrameIndexRanges = { { 3, 0, 0 }, { 1, 0, 0 } };
          } },
        { "a range beyond the indices", false,
          [](CVisual& v) {
              // In 32 bits, 3 + 0xFFFFFFFF wraps around to 2, so a check that adds the two would
              // accept this range.
              v.FrameIndexRanges = { { 0, 3, 0xFFFFFFFF } };
          } },
        { "ranges that overlap", false,
          [](CVisual& v) {
              // The second range is empty, but it begins at index 3, before the first one ends at
              // 6.
              v.FrameIndexRanges = { { 0, 0, 6 }, { 4, 3, 0 } };
          } },
        { "a part beyond the indices", false,
          [](CVisual& v) {
              // The visual has 6 indices, so a part could still begin at 6, but not at 7.
              v.SubVisuals = { { {}, 7, 0 } };
          } },
        { "parts out of order", false,
          [](CVisual& v) {
              // The first indices rise from 0 to 3, but the first vertices fall from 2 to 1.
              v.SubVisuals = { { {}, 0, 2 }, { {}, 3, 1 } };
          } },
        { "a joint that does not exist", false, [](CVisual& v) { v.SetSkinInfluenceCount(2); } },
        { "streams of different lengths", false,
          [](CVisual& v) {
              for (u32 count : { 4, 5 }) {
                  v.VertexStreams.emplace_back(new CPlugVertexStream);
                  v.VertexStreams.back()->SetFormat(VertexFormatBit(EPlugVertexUsage::Position), count);
              }
          } },
    };
    for (const auto& [name, isSound, change] : cases) {
        const auto visual = MakeQuad();
        change(*visual);
        // Saving does not check the visual, so even an invalid one gets into a file, and loading
        // has to refuse it.
        EXPECT_EQ(bool(LoadFile<CVisual>(SaveFile(*visual))), isSound) << name;
    }
}

TEST(StoredVisual, KeepsVertexStreamsThroughAFile)
{
    const auto visual = MakeQuad();
    // Copied first, because SetVertexCount(0) below removes the visual's own vertices. From then
    // on the stream is the only source of positions.
    const std::vector<SPlugVisual3DVertex> vertices(visual->GetVertexArray().begin(), visual->GetVertexArray().end());
    const u32 format = visual->GetVertexFormat() | VertexFormatBit(EPlugVertexUsage::BlendIndices);
    visual->SetVertexCount(0);
    visual->VertexStreams.emplace_back(new CPlugVertexStream);
    visual->VertexStreams[0]->SetFormat(format, 4);
    for (u32 i = 0; i < 4; ++i) visual->FindVertexData<GmVec3>(EPlugVertexUsage::Position)[i] = vertices[i].Pos;
    EXPECT_EQ(visual->GetVertexSizeBytes(), 36u); // position, joints, normal and a texture layer
    visual->ComputeBBox();

    const std::vector<u8> file = SaveFile(*visual);
    const auto loaded = LoadFile<CPlugVisualIndexedTriangles>(file);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(SaveFile(*loaded), file);
    EXPECT_EQ(loaded->GetVertexCount(), 4u);
    EXPECT_EQ(loaded->FindVertexData<GmVec3>(EPlugVertexUsage::Position)[2], GmVec3(2, 2, 0));
    // The ray goes down through (1.5, 0.5), inside the first triangle, so this needs both the
    // indices and the positions from the stream.
    EXPECT_TRUE(loaded->RayIntersect({ { 1.5f, 0.5f, 1 }, { 0, 0, -1 } }));
}

TEST(StoredVisual, LoadsFilesWithNullVertexStreams)
{
    const CMwNodRef<CPlugVisualIndexedTriangles> visual(new CPlugVisualIndexedTriangles);
    // The list of streams has one null reference. ArchiveContent removes it before FindFault looks
    // at the streams.
    ASSERT_TRUE(Load(*visual, R"(
        0F 60 00 09  00 00 00 00  F0 04 08 00  00 00 00 00  0A 00 00 00  01 00 00 00  FF FF FF FF  00 00 00 00
                     00 00 00 00 00 00 00 00 00 00 00 00  00 00 80 BF 00 00 80 BF 00 00 80 BF  00 00 00 00  FF FF FF FF
        01 DE CA FA)"));
    EXPECT_EQ(visual->GetVertexCount(), 0u);
}

// If a visual fails to load, it can still be saved, and the new file loads.
TEST(StoredVisual, CanBeSavedAfterAFailedLoad)
{
    const CLogCapture quiet;
    const CMwNodRef<CPlugVisualIndexedTriangles> visual(new CPlugVisualIndexedTriangles);
    // A tangent for a visual without vertices.
    EXPECT_FALSE(Load(*visual, "04 C0 02 09  01 00 00 00  00 00 80 3F 00 00 00 00 00 00 00 00"));
    // This fails if the refused load leaves anything behind that does not fit a visual without
    // vertices.
    EXPECT_TRUE(LoadFile<CPlugVisualIndexedTriangles>(SaveFile(*visual)));
}
