/*
 * Checks the first bytes of a saved turret, and that its members survive a file.
 */
#include "plug/weapon/turret_object_params.h"

#include "tests/fixtures.h"
#include "tests/members.h"

#include <gtest/gtest.h>

TEST(TurretObjectParams, KeepsItsStoredLayoutAndMembers)
{
    CPlugTurretObjectParams turret;
    const std::vector<u8> file = Save(turret);
    // Chunk id, version 3, the unused byte, then a ShootPeriod of 1000.
    EXPECT_TRUE(ToHex(file).starts_with("00 60 0D 09 03 00 00 00 00 E8 03 00 00"));
    ExpectMembersSurviveFile(CPlugTurretObjectParams::ClassInfo);
}
