/*
 * Reads small handwritten files in which one value is unknown or absent, and checks the code of
 * the exception that ends the reading. Unknown kinds have to give kNewerVersionCode, while a
 * missing type or shape has to give 0. Each row of the table pairs a reading function with the hex
 * text of a file, and one loop runs them all.
 */
#include "core/known_version.h"
#include "core/log.h"
#include "plug/physics/surface.h"
#include "scene/objects/recorded_states.h"
#include "script/traits/containers.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

// Gives the classes that can be made without arguments one function signature, so that the table
// can hold plain pointers. The event list needs a constructor argument and so has its own function
// below.
template <class T> static void Archive(CClassicArchive& archive) { T().Archive(archive); }

static void ArchiveEvents(CClassicArchive& archive)
{
    SSceneTypedEventList(SSceneTypedEventList::Characters).Archive(archive);
}

// A file with a kind of value that only newer programs know must not count as damaged, because the game may move a
// damaged file out of its folder at the next start.
TEST(NewerPrograms, NewKindsOfValuesDoNotCountAsDamage)
{
    // The 200 digits of `rest` add 100 zero bytes to each file, so that reading does not simply
    // run out of data at the value under test.
    const std::string variable = "00200011 02000000 01000000 01000000 54 ", surface = "03C00009 00000000 ",
                      rest(200, '0');
    const struct {
        const char* What;
        void (*Archive)(CClassicArchive&);
        std::string File;
        s32 Code = kNewerVersionCode;
    } cases[] = {
        { "new type of a script's value", Archive<CScriptTraitsMetadata>, variable + "0F000000" },
        { "type that scripts have, and may save one day", Archive<CScriptTraitsMetadata>, variable + "0D000000" },
        { "list by a new type", Archive<CScriptTraitsMetadata>, variable + "07000000 0F000000 02000000" },
        { "list of nothing", Archive<CScriptTraitsMetadata>, variable + "07000000 00000000 00000000", 0 },
        { "new kind of ground", Archive<CPlugSurface>, surface + "FFFFFFFF 01000000 00000000 2D00" },
        { "new shape", Archive<CPlugSurface>, surface + "0D000000 01000000 10000000" },
        { "no shape", Archive<CPlugSurface>, surface + "0D000000 01000000 FFFFFFFF", 0 },
        { "new event", ArchiveEvents, "01000000 1B000000 00000000 00000000" },
    };
    for (const auto& [what, archive, file, code] : cases) {
        SCOPED_TRACE(what);
        const CLogCapture quiet;
        CClassicBufferMemory buffer(Hex(file + rest));
        CClassicArchive reader(buffer, CClassicArchive::Reads);
        // Each file has to end in an exception, those with code 0 included; a normal return is a
        // failure.
        try {
            archive(reader);
            ADD_FAILURE() << "It was read.";
        } catch (const CClassicBufferException& exception) {
            EXPECT_EQ(exception.Code, code);
        }
    }
}
