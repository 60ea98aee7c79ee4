#include "core/class_ids.h"
#include "system/file_kinds.h"

#include <gtest/gtest.h>

TEST(PlugEngine, KnowsFilesByTheirNames)
{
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
