#include "core/members/member_path.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "tests/sources.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <iterator>

// Pages name members of the menus as texts. If such a name is mistyped, the control cannot be used, and no message says
// why.
TEST(MenuMembers, ExistIfPagesBindControlsToThem)
{
    // Buttons that name these members do nothing, because the menus do not have such members.
    constexpr std::string_view kMissing[] = {
        "MenuMain_OnMultiplayer",
        "MenuStatistics",
        "MenuChooseChallenge_OnSaveSettings",
    };
    const CMwNodRef<CGameCtnMenusDrovaSphere> menus(new CGameCtnMenusDrovaSphere);
    ForEachSource(FindSources() / "game", [&](const fs::path& path) {
        if (path.stem().native().ends_with("_test")) return;
        std::ifstream file(path);
        const std::string text(std::istreambuf_iterator<char>(file), {});
        for (size_t start = 0; (start = text.find("BindMenuControls(", start)) != text.npos; ++start) {
            const std::string call = text.substr(start, text.find(");", start) - start);
            for (size_t at = 0; (at = call.find("{ \"", at)) != call.npos; ++at) {
                char member[200];
                SMwMemberPath found;
                if (std::sscanf(&call[at], "{ \"%*[^\"]\", \"%199[^\"]", member) == 1 &&
                    std::ranges::count(kMissing, std::string_view(member)) == 0)
                    EXPECT_EQ(found.SetFromText(*menus, member), 0) << path << ": the menus have no " << member;
            }
        }
    });
}
