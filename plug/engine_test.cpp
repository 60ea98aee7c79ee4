/*
 * Tests what CPlugEngine and its file table provide to the rest of the program: classes found by
 * file name or id, bitmaps read from XML, and the default font. The tests that need files write
 * them to the disk of a CInstallation and then load them through the system's own functions.
 */
#include "plug/engine.h"

#include "core/class_registry.h"
#include "core/log.h"
#include "plug/font/font_bitmap.h"
#include "plug/resource.h"
#include "system/archive_nod.h"
#include "system/file_kinds.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

TEST(PlugEngine, FindsTheClassOfAFileByItsName)
{
    // Case does not matter, and a longer ending such as .Script.txt wins over .txt, which also
    // fits. A name that only consists of the letters of an ending, without the dot, has no class
    // and gives 0xFFFFFFFF.
    const struct {
        const char16_t* Name;
        u32 ClassId;
    } cases[] = {
        { u"a.txt", ClassIdOf<CPlugFileText> },
        { u"a.Script.txt", ClassIdOf<CPlugFileTextScript> },
        { u"A.DDS", ClassIdOf<CPlugFileDds> },
        { u"a.pack.kvz", ClassIdOf<CPlugFilePack> },
        { u"dds", 0xFFFFFFFF },
        { u"a.longextension", 0xFFFFFFFF },
    };
    for (const auto& [name, classId] : cases) EXPECT_EQ(ClassIdFromFileName(name), classId);
}

TEST(PlugEngine, CreatesConcreteButNotAbstractClasses)
{
    const CLogCapture quiet;
    for (u32 classId : { 0x0902B000, 0x0904F000, 0x09015000, 0x09062000, 0x09005000, 0x090BB000, 0x090BE000, 0x09056000,
                         0x09057000, 0x0904B000, 0x09014000, 0x0901E000, 0x0902A000, 0x09009000, 0x09010000, 0x09027000,
                         0x09013000, 0x09016000, 0x09028000, 0x09017000, 0x0903B000, 0x0903C000 }) {
        const CMwNodRef<CMwNod> nod = CreateNodByClassId(classId);
        // The id is compared as well, so that an id which creates an object of some other class
        // fails too.
        EXPECT_TRUE(nod && nod->GetClassId() == classId) << std::hex << classId;
    }
    for (u32 classId : { 0x09006000, 0x0906A000, 0x0904A000, 0x0900A000, 0x090A1000 })
        EXPECT_FALSE(CreateNodByClassId(classId)) << std::hex << classId;
}

TEST(PlugEngine, LoadsBitmapsFromXmlButDoesNotSaveThemThere)
{
    CInstallation files;
    // This adds CPlugBitmapHighLevel to the classes that may be loaded from XML. The list is
    // global, so the entry outlives the temporary engine.
    CPlugEngine().OnRegistered();
    files.Disk.Write("user/A.kvz.xml", "<CPlugBitmapHighLevel/>");
    CSystemFid& file = *files->GetUserFolder()->GetFidByPath(u"A.kvz.xml");
    // The file names CPlugBitmapHighLevel, but its content is reported as CPlugBitmap.
    EXPECT_EQ(file.GetContentClassId(), ClassIdOf<CPlugBitmap>);
    const CMwNodRef<CMwNod> bitmap = CSystemArchiveNod::LoadNodFromFid(file);
    ASSERT_TRUE(bitmap && bitmap->IsKindOf(ClassIdOf<CPlugBitmap>));
    const CLogCapture quiet;
    EXPECT_FALSE(CSystemArchiveNod::SaveNodToFid(file, *bitmap)) << "somebody wrote it";
}

TEST(PlugEngine, HasADefaultFont)
{
    struct CQuietEngine : CPlugEngine {
        void OnRegistered() override {} // CPlugEngine::OnRegistered changes static lists, which other tests use
    };
    CInstallation files;
    // The first path is where the engine's own font is found, the second is a font that is used
    // only once the resources name it.
    for (const char* path : { "app/Resource/Media/Font/Arial.Font.kvz", "app/Own.Font.kvz" }) {
        const std::vector<u8> font = SaveFile(*CMwNodRef<CPlugFontBitmap>(new CPlugFontBitmap));
        files.Disk.Write(path, std::string(font.begin(), font.end()));
    }
    files.Restart();
    // No resource names a font yet, so LoadDefaultFont falls back to the engine's own.
    const CMwNodRef<CPlugFont> font = CPlugEngine::LoadDefaultFont();
    ASSERT_TRUE(font && font->Fid);
    EXPECT_EQ(font->Fid->FileName, u"Arial.Font.kvz");

    // LoadDefaultFont is static and finds the engine through CMwEngineMain::s_Instance, so this
    // object has to live until the second font is loaded.
    CMwEngineMain engines;
    CPlugEngine& engine = engines.RegisterEngine(std::make_unique<CQuietEngine>());
    engine.Resource.Nod = new CPlugResource;
    // Only the file is set here. GetOrLoad reads the font from it when LoadDefaultFont asks for
    // it.
    engine.Resource.Nod->EditFont_Default = files->CreateFidByPath(u":data:\\Own.Font.kvz");
    const CMwNodRef<CPlugFont> own = CPlugEngine::LoadDefaultFont();
    ASSERT_TRUE(own && own->Fid);
    EXPECT_EQ(own->Fid->FileName, u"Own.Font.kvz");
}
