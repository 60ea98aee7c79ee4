/*
 * Tests the stored form of CPlugOpModel: exact bytes, each way to store indices, and the fallback
 * to plain values. Most tests save a model, load it and compare the lists. Others load words put
 * together by hand or expect that saving fails. Many models have a single mesh and no triangles,
 * which keeps the corner lists empty.
 */
#include "plug/model/op_model.h"

#include "core/log.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

namespace {

CMwNodRef<CPlugOpModel> MakeModel(SPlugOpModelMesh mesh)
{
    const CMwNodRef<CPlugOpModel> model = new CPlugOpModel;
    model->Data.Meshes = { std::move(mesh) };
    return model;
}

// Both sides go through ToHex, so the spacing and notes in `hex` do not matter.
bool Holds(const std::vector<u8>& file, const char* hex)
{
    return ToHex(file).find(ToHex(Hex(hex))) != std::string::npos;
}

} // namespace

TEST(OpModel, SavesPackedNormalsUvsAndIndices)
{
    SPlugOpModelMesh mesh{};
    // Bits 1 and 3 give 0x0A, the attribute flags in the bytes below.
    mesh.AttributeFlags = 1 << mesh.kNormals | 1 << mesh.kUvs0;
    mesh.TriangleCount = mesh.TriangleFlags = 1;
    // In ten bits each, 1 becomes 511, 0 stays 0 and -1 becomes 0x201, together the word
    // 0x201001FF.
    mesh.Normals = { { 1, 0, -1 } };
    // The ranges are 0 to 1 for u and 0 to 2 for v, so the last pair lies halfway in both and is
    // stored as 0x7FFF twice.
    mesh.Uvs0 = { { 0, 0 }, { 1, 2 }, { 0.5f, 1 } };
    mesh.CornerIndices[mesh.kNormals] = { 0, 0, 0 };
    // Stored as the 16-bit differences 2, -2 and 1.
    mesh.CornerIndices[mesh.kUvs0] = { 2, 0, 1 };
    mesh.TriangleValues = { 7 };
    const auto model = MakeModel(mesh);
    SPlugOpModelData& data = model->Data;
    data.MeshInstanceMeshes = data.MeshInstanceItems = std::vector<u32>(11);
    data.RootInstances = { 3, 4, 4, 10 };
    // With two items, the file holds the whole list of items twice.
    data.ItemIds = { CMwId::FromNumber(5), CMwId::FromNumber(6) };
    data.ItemWords = { 8, 9 };
    data.Groups = { { { 1, 2 }, {} } };
    data.ValuePairs = { { { 1 }, { 2 } } };

    const std::vector<u8> file = Save(*model);
    EXPECT_TRUE(Holds(file, R"(08 00 00 00  09 00 00 00                               // the last words of the items
        05 00 00 00  06 00 00 00  00 00 00 00  08 00 00 00  09 00 00 00              // the items once more
        00 00 00 00  00 00 00 00  01 00 00 00                                        // no ids, a mesh
        00 00 00 00  01 00 00 00  0A 00 00 00  01 00 00 00
        01 00 00 00  FF 01 10 20                                                     // one normal, packed
        00 00 00 00  00 00 00 00  00 00 80 3F  00 00 00 40                           // the range of the mesh's UVs
        03 00 00 00  00 00 00 00  FF FF FF FF  FF 7F FF 7F
        03 00 00 00  00 00 00 00 00 00  03 00 00 00  02 00 FE FF 01 00               // the corners of the mesh
        01 00 00 00  07 00 00 00)"));
    // The root instances end the block: their count, the same count as the length of the packed
    // list, the differences 3, 1, 0, 6, and the end marker.
    EXPECT_TRUE(Holds(file, "04 00 00 00  04 00 00 00  03 00 01 00 00 00 06 00  01 DE CA FA"));
    CPlugOpModel loaded;
    ASSERT_TRUE(Load(loaded, file));
    EXPECT_EQ(loaded.Data.RootInstances, data.RootInstances);
    EXPECT_EQ(loaded.Data.Meshes[0].CornerIndices, mesh.CornerIndices);
    EXPECT_EQ(ToHex(Save(loaded)), ToHex(file));
}

TEST(OpModel, ReadsEveryFormOfIndices)
{
    // Packed forms begin with their own length, 2, and with differences the second index is 2 - 5
    // = -3. The last case has a length of 1 where the count says 2, so it must be refused.
    const struct {
        u32 Mode;
        std::vector<SWord> Indices;
        bool IsValid;
    } cases[] = {
        { 0, { 5, 2 }, true },     { 1, { 2, u16(5), u16(2) }, true },
        { 2, { 2, 5, -3 }, true }, { 3, { 2, u16(5), u16(-3) }, true },
        { 2, { 1, 5 }, false },
    };
    for (const auto& [mode, indices, isSound] : cases) {
        // A zero, the mode, and the counts of items, of both id lists and of meshes.
        std::vector<SWord> words = { 0, mode, 0, 0, 0, 0 };
        // the numbers of instances, groups and pairs, and the lengths of packed lists: all 0
        words.insert(words.end(), (mode ? 6 : 2) + 2, 0);
        words.push_back(2);
        words.insert(words.end(), indices.begin(), indices.end());
        CPlugOpModel model;
        EXPECT_EQ(Load(model, MakeStoredObject(0x090B9000, words)), isSound) << mode;
        EXPECT_EQ(model.Data.RootInstances == std::vector<u32>({ 5, 2 }), isSound) << mode;
    }
}

TEST(OpModel, TextureCoordinatesDoNotDriftWhenSavedAgain)
{
    SPlugOpModelMesh mesh{};
    mesh.AttributeFlags = 1 << mesh.kUvs1;
    // Near 1000, neighbouring floats are about 0.00006 apart, but a step of v is only about
    // 0.00001, so several steps decode to the same float. This is where rounding down could drift.
    for (u32 i = 0; i <= 5000; ++i) mesh.Uvs1.push_back({ -0.3f + float(i) / 2500, 1000 + float(i) / 7000 });
    const auto model = MakeModel(mesh);
    // The first save may change the values slightly, so the later ones are compared with its
    // result. Loading into the same model works because the block clears the data first.
    ASSERT_TRUE(Load(*model, Save(*model)));
    const std::vector<GmVec2> first = model->Data.Meshes[0].Uvs1;
    // Entry 2500 was -0.3 + 1, and one step of u is about 0.00003.
    EXPECT_NEAR(first[2500].x, 0.7f, 1e-4f);
    for (u32 i = 0; i < 20; ++i) ASSERT_TRUE(Load(*model, Save(*model)));
    EXPECT_TRUE(model->Data.Meshes[0].Uvs1 == first);
}

TEST(OpModel, KeepsValuesThatDoNotFitThePackedForm)
{
    SPlugOpModelMesh mesh{};
    mesh.AttributeFlags = 1 << mesh.kNormals | 1 << mesh.kUvs0;
    // The 2 is outside -1 to 1, so normals are saved as floats. The infinite u below does the same
    // for the texture coordinates.
    mesh.Normals = { { 0, 2, 0 } };
    mesh.Uvs0 = { { 1, 2 }, { INFINITY, 0 } };
    const auto model = MakeModel(mesh);
    // The second index does not fit into 16 bits, so the block uses differences of 32 bits.
    model->Data.RootInstances = { 1, 0xFFFFFFFF };
    CPlugOpModel loaded;
    ASSERT_TRUE(Load(loaded, Save(*model)));
    EXPECT_EQ(loaded.Data.RootInstances, model->Data.RootInstances);
    EXPECT_EQ(loaded.Data.Meshes[0].Normals, mesh.Normals);
    EXPECT_EQ(loaded.Data.Meshes[0].Uvs0, mesh.Uvs0);
}

TEST(OpModel, IsNotSavedWithInvalidOrTooManyItems)
{
    const CLogCapture quiet;
    CPlugOpModel model;
    model.Data.ItemIds.resize(2);
    EXPECT_TRUE(SaveFile(model).empty()); // the model has two items, but its ItemWords are empty
    model.Data.ItemIds.resize(10000);
    // The words now match the items, so only the size of the repeated lists is left to prevent
    // saving.
    model.Data.ItemWords.resize(10000);
    EXPECT_TRUE(SaveFile(model).empty());
}
