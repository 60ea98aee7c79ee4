/*
 * Tests which values switch an option off, and when the defaults apply.
 */
#include "system/config/command_line.h"

#include <gtest/gtest.h>

TEST(CommandLine, DisabledAndNoTurnAnOptionOff)
{
    const CSystemCommandLine line = { { { "/a", u"Disabled" }, { "/b", u"NO" }, { "/c", u"" }, { "/d", u"nobody" } } };
    // The default is the opposite of the expected result, so returning it by mistake would show.
    for (const auto& [name, value] : { std::pair("/a", false), { "/b", false }, { "/c", true }, { "/d", true } })
        EXPECT_EQ(line.GetOptionBool(name, !value), value) << name;
    EXPECT_TRUE(line.GetOptionBool("/A", true)) << "not the same option";
    EXPECT_EQ(line.GetOptionText("/c", u"x"), u"x");
    EXPECT_EQ(line.GetOptionText("/d", u"x"), u"nobody");
}
