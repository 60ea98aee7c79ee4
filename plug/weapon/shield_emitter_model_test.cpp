/*
 * Checks which members of the shield model a file keeps, and how its radii limit each other when
 * set as text through the class table.
 */
#include "plug/weapon/shield_emitter_model.h"

#include "tests/fixtures.h"
#include "tests/members.h"

#include <gtest/gtest.h>

TEST(ShieldEmitterModel, SavesOnlyItsMaterial)
{
    ExpectMembersSurviveFile(CPlugShieldEmitterModel::ClassInfo,
                             { "SphereRadius", "CapRadius", "Duration", "AnimFps" });
}

TEST(ShieldEmitterModel, TheCapIsNeverWiderThanItsSphere)
{
    const struct {
        const char* Name;
        const char16_t* Value;
        float Sphere, Cap, HalfAngle;
    } steps[] = {
        { "CapRadius", u"1", 2, 1, 30 },    { "CapRadius", u"3", 3, 3, 90 },
        { "SphereRadius", u"6", 6, 3, 30 }, { "SphereRadius", u"0.5", 0.5f, 0.5f, 90 },
        { "SphereRadius", u"0", 0, 0, 90 },
    };
    // One shield goes through all the steps, so each row starts from the radii left by the row
    // before: the cap of 3 is still there when the sphere becomes 6.
    CPlugShieldEmitterModel shield;
    for (const auto& [name, value, sphere, cap, halfAngle] : steps) {
        shield.SetMemberText(name, value);
        EXPECT_EQ(shield.GetSphereRadius(), sphere);
        EXPECT_EQ(shield.GetCapRadius(), cap);
        EXPECT_FLOAT_EQ(Member<float>(shield, "HalfAngle"), halfAngle);
    }
}
