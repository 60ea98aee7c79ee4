#include "core/class_registry.h"
#include "core/compress.h"
#include "core/text/format.h"
#include "tests/fixtures.h"
#include "tests/sources.h"

#include <gtest/gtest.h>

#include <map>

// What files hold of a new object, with and without what only editors need: the sizes and the sums.
static CFastString DescribeForm(const CMwClassInfo& info)
{
    const CMwNodRef<CMwNod> nod(info.Factory());
    if (info.ClassId == ClassIdOf<CHmsLightMap> || info.ClassId == ClassIdOf<CGameCtnChallenge> ||
        info.IsKindOf(ClassIdOf<CGameCtnBlockInfo>))
        nod->OnArchiveRead(); // loaded ones always have a mood, parameters, or the slots of their kind
    nod->OnCreate();
    const std::vector<u8> all = SaveFile(*nod, 0), lean = Save(*nod);
    return Format("%u %08X %u %08X", u32(all.size()), ComputeCrc32(all), u32(lean.size()), ComputeCrc32(lean));
}

// A field that joins a chunk which files have already makes all of them unreadable, and no test notices that reads what
// it has written itself. So the forms of all classes stand in a table, which this test makes anew.
TEST(StoredForms, AreThoseThatFilesHaveAlready)
{
    const fs::path table = FindSources() / "tests/stored_forms.txt",
                   made = fs::read_symlink("/proc/self/exe").parent_path() / table.filename();
    std::map<std::string, std::string> known;
    std::ifstream lines(table);
    for (std::string name, form; lines >> name && std::getline(lines >> std::ws, form);) known[name] = form;

    std::ofstream file(made);
    for (const CMwClassInfo* info : AllClasses()) {
        if (!info->Factory || std::string_view(info->Name).starts_with("CTest")) continue;
        const CFastString form = DescribeForm(*info);
        file << info->Name << ' ' << form << '\n';
        EXPECT_EQ(known[info->Name], form) << info->Name << " is stored in another way. Files of yesterday cannot be "
                                           << "read if a chunk of theirs has changed: new fields belong into a new "
                                           << "one. If that is so: cp " << made << ' ' << table;
    }
}
