/*
 * Registers two engines that note their calls in s_Order, and checks lookup, creation by class id
 * and the order of shutdown.
 */
#include "core/engine.h"

#include <gtest/gtest.h>

TEST(Engines, ShutDownInReverseOrderOfRegistration)
{
    static std::string s_Order;
    struct CNoted : CMwEngine {
        using CMwEngine::CMwEngine;
        // Id 1 gives 'b' and id 2 gives 'c'; capitals stand for shutdown.
        void OnRegistered() override { s_Order += char('a' + (EngineId >> 24)); }
        void Shutdown() override { s_Order += char('A' + (EngineId >> 24)); }
    };
    {
        CMwEngineMain main;
        CNoted& first = main.RegisterEngine(std::make_unique<CNoted>(1));
        main.RegisterEngine(std::make_unique<CNoted>(2));
        EXPECT_EQ(CMwEngineMain::s_Instance->GetEngine(1), &first);
        EXPECT_FALSE(main.GetEngine(12));
        const CMwNodRef<CMwNod> made(first.CreateByClassId(ClassIdOf<CMwNod>));
        EXPECT_TRUE(made);
        EXPECT_FALSE(main.GetEngine(2)->CreateByClassId(ClassIdOf<CMwNod>));
    }
    // `main` has been destroyed by now, which shut the engines down.
    EXPECT_EQ(s_Order, "bcCB");
    EXPECT_FALSE(CMwEngineMain::s_Instance);
}
