#include "core/class_registry.h"
#include "core/compress.h"
#include "tests/fixtures.h"
#include "tests/sources.h"

#include <gtest/gtest.h>

#include <format>
#include <fstream>

// What a new object of each class looks like in files, with and without what only editors need: a field that joins a
// chunk which files have already makes all of them unreadable, and a test that reads what it has written sees nothing.
// New fields get a chunk of their own, or a version. The table is made by this test; what is right, others have read.
TEST(StoredForms, AreThoseOfTheFilesThatPeopleHave)
{
    std::string forms;
    for (const CMwClassInfo* info : AllClasses()) {
        if (!info->Factory || std::string_view(info->Name).starts_with("CTest")) continue;
        const CMwNodRef<CMwNod> nod(info->Factory());
        if (info->ClassId == ClassIdOf<CHmsLightMap> || info->ClassId == ClassIdOf<CGameCtnChallenge> ||
            info->IsKindOf(ClassIdOf<CGameCtnBlockInfo>))
            nod->OnArchiveRead(); // loaded ones always have a mood, parameters, or the slots of their kind
        const std::vector<u8> all = SaveFile(*nod, 0), lean = SaveFile(*nod);
        forms += std::format("{} {} {:08X} {} {:08X}\n", info->Name, all.size(), ComputeCrc32(all), lean.size(),
                             ComputeCrc32(lean));
    }
    const std::filesystem::path known = FindSources() / "tests/stored_forms.txt", made = "stored_forms.txt";
    std::ofstream(made) << forms;
    EXPECT_EQ(forms, "");
}
