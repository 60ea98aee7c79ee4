#include "core/class_registry.h"
#include "core/log.h"
#include "curve/keys.h"
#include "function/shaders.h"
#include "tests/allocations.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <cstring>

TEST(FuncFiles, AListOfFunctionsInsideItselfFails)
{
    // The file of a list of functions whose only entry is another list. The four bytes between `before` and `after`
    // name the only entry of this inner list: first none, then the inner list itself, and at last the outer list.
    const std::string before = "00 40 01 05  01 00 00 00  01 00 00 00  00 40 01 05  00 40 01 05  01 00 00 00 ";
    const std::string after = " 01 DE CA FA  01 DE CA FA";
    const CLogCapture log;
    CFuncShaders funcs;
    EXPECT_TRUE(Load(funcs, before + "FF FF FF FF" + after));
    EXPECT_FALSE(Load(funcs, before + "01 00 00 00" + after));
    EXPECT_NE(log.Text.find("holds itself"), log.Text.npos);
    EXPECT_FALSE(Load(funcs, before + "00 00 00 00" + after));
}

// Each word of four bytes in the file of a function may be a count, so all of them are made huge, one at a time.
TEST(FuncFiles, HugeCountsAskForNoMemory)
{
    constexpr u32 kFunctionEngine = 0x05, kHuge = 0x00FFFFFF, kRoomToReport = 0x10000;
    const CLogCapture quiet;
    for (const CMwClassInfo* info = CMwClassInfo::s_Head; info; info = info->Next) {
        if (info->ClassId >> 24 != kFunctionEngine || !info->Factory) continue;
        const std::vector<u8> whole = Save(*CMwNodRef<CMwNod>(info->Factory()));
        for (size_t at = 0; at + 4 <= whole.size(); at += 4) {
            std::vector<u8> damaged = whole;
            std::memcpy(&damaged[at], &kHuge, 4);
            const CMwNodRef<CMwNod> func = info->Factory();
            const CAllocations allocations;
            Load(*func, std::move(damaged));
            EXPECT_LT(allocations.GetRequestedBytes(), kRoomToReport) << info->Name << " at " << at;
        }
    }

    CFuncKeysReal curve;
    EXPECT_FALSE(Load(curve, "01 20 00 05  FF FF FF 00  00 00 00 00  01 DE CA FA"));

    // An undamaged file takes memory in proportion to its size.
    for (u32 i = 0; i < 10000; ++i) curve.AppendKey({ float(i), 0 });
    std::vector<u8> file = Save(curve);
    const size_t size = file.size();
    CFuncKeysReal loaded;
    const CAllocations allocations;
    EXPECT_TRUE(Load(loaded, std::move(file)));
    EXPECT_LT(allocations.GetRequestedBytes(), 5 * size);
}
