// Tests content from strangers that is made to do harm: small files and scripts that need gigabytes of memory, or
// hours. Each kind of content but scripts has a row in `kKinds`.
#include "core/log.h"
#include "core/text/format.h"
#include "function/shaders.h"
#include "platform/processor_time.h"
#include "plug/file/file_tga.h"
#include "plug/shading/gpu/file_hlsl.h"
#include "plug/shading/load_parameters.h"
#include "plug/shading/material_custom.h"
#include "plug/shading/material_fx.h"
#include "plug/shading/shader_apply.h"
#include "plug/shading/shader_pass.h"
#include "system/zip/zip_reader.h"
#include "system/zip/zip_writer.h"
#include "tests/allocations.h"
#include "tests/fixtures.h"
#include "tests/scripts.h"
#include "xml/script.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

using FBytes = std::vector<u8>;

// Makes forty lists inside each other. Each list holds the next inner one twice, so that the innermost object is there
// 2^40 times.
template <class List, class Holds> CMwNodRef<List> MakeDoublingLists(CMwNod* innermost, Holds List::*elements)
{
    using Element = typename Holds::value_type;
    Element last = static_cast<decltype(Element().Get())>(innermost);
    CMwNodRef<List> list;
    for (int i = 0; i < 40; ++i) {
        list = new List;
        list.Get()->*elements = { last, last };
        last = list.Get();
    }
    return list;
}

FBytes MakeShader()
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->FuncShader = MakeDoublingLists(new CFuncShaderFxFactor, &CFuncShaders::FuncShaders).Get();
    return SaveFile(*shader);
}

FBytes MakeEffects()
{
    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial;
    material->MaterialFx = MakeDoublingLists(new CPlugMaterialFxFlags, &CPlugMaterialFxs::MaterialFxs).Get();
    return SaveFile(*material);
}

FBytes MakeSamplers()
{
    CPlugMaterialCustom custom;
    custom.SkipSamplers.resize(200'000, { CMwId("Dirt"), true });
    return SaveFile(custom);
}

FBytes MakePass()
{
    CPlugShaderPass pass;
    for (int i = 0; i < 60'000; ++i) pass.SkipSamplers.push_back(CMwId(std::to_string(i)));
    // This order is the slowest to read: the pass makes a parameter of each name, and keeps the parameters sorted, so
    // that each one is put before all earlier ones.
    std::ranges::reverse(pass.SkipSamplers);
    return SaveFile(pass);
}

void LoadPass(FBytes bytes)
{
    const CMwNodRef<CMwNod> pass = LoadFile(std::move(bytes), ClassIdOf<CPlugShaderPass>);
    const CMwNodRef<CSystemFid> program = new CSystemFidFile(u"B.VHlsl.txt");
    if (pass) static_cast<CPlugShaderPass&>(*pass).LoadProgram(*program, {});
}

void LoadObject(FBytes bytes) { LoadFile(std::move(bytes), ClassIdOf<CMwNod>); }

FBytes MakeProgram()
{
    std::string text;
    for (int i = 0; i < 100'000; ++i) text += Format("DTwkVInputUsageTc_%d DTwkVSkipMap_%d DTwkVNatural_%d ", i, i, i);
    return { text.begin(), text.end() };
}

void LoadProgram(FBytes bytes)
{
    const CMwNodRef<CPlugFileVHlsl> program = new CPlugFileVHlsl;
    CClassicBufferMemory file(std::move(bytes));
    CSystemFidParameters used;
    std::vector<SFidDependency> files;
    if (program->ReadFromBuffer(file)) program->CollectDependencies(CSystemFidParameters(), used, files);
}

// Makes a picture of 8192 x 8192 pixels in one colour: the header, then runs of 128 pixels.
FBytes MakePicture()
{
    FBytes bytes = Hex("00 00 0A 0000 0000 00 0000 0000 0020 0020 20 28");
    for (u32 i = 0; i < 8192 * 8192 / 128; ++i) bytes.insert(bytes.end(), { 0xFF, 1, 2, 3, 4 });
    return bytes;
}

void LoadPicture(FBytes bytes)
{
    CClassicBufferMemory file(std::move(bytes));
    EXPECT_FALSE(CPlugFileTga().ReadFromBuffer(file));
}

FBytes MakeSkinOf(const FBytes& picture, u32 count)
{
    CZipWriter zip;
    const CZipWriter::SPacked packed = CZipWriter::Pack(picture);
    for (u32 i = 0; i < count; ++i) zip.AddPacked(Format("%u.tga", i), packed);
    FBytes archive;
    zip.Close(&archive);
    return archive;
}

FBytes MakeArchive() { return MakeSkinOf(FBytes(45 << 20), 11); }

void UnpackArchive(FBytes bytes)
{
    const auto zip = CZipReader::Open(std::make_unique<CClassicBufferMemory>(std::move(bytes)));
    if (!zip) return;
    for (const CZipReader::SEntry& entry : zip->GetEntries()) EXPECT_TRUE(zip->OpenEntry(entry));
}

// All pictures of an archive share one limit of memory. A skin has room for only one picture of 8192 x 8192 pixels.
FBytes MakePictureArchive() { return MakeSkinOf(MakePicture(), 3); }

void LoadPictures(FBytes bytes)
{
    const auto zip = CZipReader::Open(std::make_unique<CClassicBufferMemory>(std::move(bytes)));
    ASSERT_TRUE(zip);
    // Keeps all files open, because a closed file no longer counts against the archive's limit of memory.
    std::vector<std::unique_ptr<CClassicBuffer>> files;
    const auto isRead = [&](const auto& entry) {
        return CPlugFileTga().ReadFromBuffer(*files.emplace_back(zip->OpenEntry(entry)));
    };
    EXPECT_EQ(std::ranges::count_if(zip->GetEntries(), isRead), 1);
}

} // namespace

// A car may have five large textures, even if these are of one colour, and so take hardly any bytes in the archive.
TEST(HostileContent, MemoryLimitsStillAllowTheLargestSkins)
{
    constexpr u32 kSide = 4096;
    FBytes picture = Hex("00 00 02 0000 0000 00 0000 0000 0010 0010 20 28");
    picture.resize(picture.size() + kSide * kSide * 4);
    const auto skin = CZipReader::Open(std::make_unique<CClassicBufferMemory>(MakeSkinOf(picture, 5)));
    ASSERT_TRUE(skin);
    EXPECT_TRUE(CPlugFileTga().ReadFromBuffer(*skin->OpenEntry(skin->GetEntries().back())));
}

// The game refuses to read an archive whose content takes too much memory, so it must not write such an archive either.
TEST(HostileContent, ZipWriterRefusesArchivesThatUnpackToTooMuch)
{
    CZipWriter zip;
    const CZipWriter::SPacked empty = CZipWriter::Pack(FBytes(45 << 20));
    for (u32 i = 0; i < 11; ++i) EXPECT_TRUE(zip.AddPacked(std::to_string(i), empty));
    FBytes archive;
    EXPECT_FALSE(zip.Close(&archive));
}

TEST(HostileContent, StaysWithinMemoryAndTimeLimits)
{
    constexpr struct {
        const char* Name;
        FBytes (*Make)();
        void (*Take)(FBytes);
        u64 Room = 64 << 20; // loading may take this many bytes, and 32 for each byte of the content
    } kKinds[] = {
        { "functions of a shader", MakeShader, LoadObject },
        { "effects of a material", MakeEffects, LoadObject },
        { "samplers of a material", MakeSamplers, LoadObject },
        { "samplers of a pass", MakePass, LoadPass },
        { "the text of a program", MakeProgram, LoadProgram },
        { "a picture", MakePicture, LoadPicture },
        { "an archive", MakeArchive, UnpackArchive },
        { "pictures in an archive", MakePictureArchive, LoadPictures, 1 << 30 },
    };
    const CLogCapture quiet;
    for (const auto& [name, make, take, room] : kKinds) {
        SCOPED_TRACE(name);
        FBytes bytes = make();
        const size_t size = bytes.size();
        const u64 start = GetThreadProcessorNs();
        const CAllocations allocations;
        take(std::move(bytes));
        EXPECT_LT(allocations.GetRequestedBytes(), room + 32 * size);
        EXPECT_LT(GetThreadProcessorNs() - start, 60'000'000'000u) << "it used to take minutes";
    }
}

// A script is also stopped if the engine's functions do too much work for the script. Each script of this test first
// runs `Before` and some loops, which use up most of the work that a script may cause. Then the script repeats `Asks`
// until it is stopped.
TEST(HostileContent, ScriptsWithSlowEngineCallsAreStopped)
{
    const struct {
        const char *Before, *Asks;
    } cases[] = {
        { "declare Text X = \"<c/>\"; for (I, 1, 14) X = X ^ X; declare D = Create(\"<a>\" ^ X ^ \"</a>\");",
          "D.Root.GetFirstChild(\"b\");" },
        { "declare Text X = \"<c/>\"; for (I, 1, 10) X = X ^ X;",
          "declare D = Create(\"<a>\" ^ X ^ \"</a>\"); Destroy(D);" },
        { "declare Integer[Vec3] A; for (I, 1, 1000) A[<I * 1., 0., 0.>] = I;",
          "declare B = A.existskey(<0., 1., 0.>);" },
        { "declare Integer[] A; for (I, 1, 50000) A.add(-I);", "declare B = A.sort();" },
    };
    for (const auto& [before, asks] : cases) {
        SCOPED_TRACE(asks);
        const CMwNodRef<CXmlScriptManager> xml = new CXmlScriptManager;
        const CFastString text = CFastString(before) +
                                 "declare T = \"0123456789\"; for (I, 1, 19) T = T ^ T;"
                                 "declare Same = True; for (I, 1, 16) Same = T == T;"
                                 "log(1); for (I, 1, 10000) { " +
                                 asks + " } log(2);";
        const SScriptResult result = RunScript(text, xml.Get(), { ClassIdOf<CXmlScriptManager> });
        EXPECT_EQ(result.Log, "1\n");
        EXPECT_TRUE(result.Error.find("consumming too many ressources") != CFastString::npos) << result.Error;
    }
}

// Each call of F could mean any of the 10,001 functions of this name, so the compiler must not try them all.
TEST(HostileContent, ScriptsWithManyOverloadsCompileQuickly)
{
    CFastString same, other = "Void F(Integer A) { }\n", calls;
    for (int i = 0; i < 10'000; ++i) {
        same += "Void F(Text A) { }\n";
        calls += "F(1);";
    }
    const u64 start = GetThreadProcessorNs();
    EXPECT_EQ(ScriptMessages(same + other + "main() { " + calls + " }"), "");
    EXPECT_LT(GetThreadProcessorNs() - start, 10'000'000'000u);
}
