/*
 * Checks that the shared empty instance returns once the current one is destroyed, and that
 * destroying another instance changes nothing.
 */
#include "game/current_game.h"

#include <gtest/gtest.h>

TEST(CurrentGame, ReturnsTheInstanceMadeCurrentWhileItExists)
{
    const SCurrentGame& none = CurrentGame();
    {
        SCurrentGame own;
        own.MakeCurrent();
        {
            const SCurrentGame second; // is never made the current one
        }
        EXPECT_EQ(&CurrentGame(), &own);
    }
    EXPECT_EQ(&CurrentGame(), &none);
}
