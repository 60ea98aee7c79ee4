#include "core/members/member_path.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "tests/sources.h"

#include <gtest/gtest.h>

#include <iterator>
#include <regex>
#include <set>

// Screens name members as texts. Who mistypes one sees its control greyed out, and nothing says why.
TEST(MenuMembers, AreThereWhereScreensNameThem)
{
    const CMwNodRef<CGameCtnMenusDrovaSphere> menus(new CGameCtnMenusDrovaSphere);
    std::set<std::string> unknown;
    const std::regex control(R"(\{\s*"\w+",\s*"([^"]+)\")");
    ForEachSource(FindSources(), [&](const fs::path& path) {
        std::ifstream file(path);
        const std::string text(std::istreambuf_iterator<char>(file), {});
        if (path.stem().native().ends_with("_test")) return;
        for (size_t start = 0; (start = text.find("BindMenuControls(", start)) != text.npos; ++start) {
            const std::string call = text.substr(start, text.find(");", start) - start);
            for (std::sregex_iterator each(call.begin(), call.end(), control), end; each != end; ++each) {
                SMwMemberPath member;
                if (member.SetFromText(*menus, (*each)[1].str()) != 0) unknown.insert((*each)[1]);
            }
        }
    });
    EXPECT_EQ(unknown, std::set<std::string>()) << "no member of the menus: is it mistyped, or lacks its row?";
}
