#include "plug/shading/shader_apply.h"

#include "tests/fixtures.h"

#include <gtest/gtest.h>

// What every visible tree of an imported solid carries.
TEST(ShaderApply, NewOnesAreSavedLikeThis)
{
    CPlugShaderApply shader;
    EXPECT_EQ(ToHex(Save(shader)), ToHex(Hex(R"(
        07 20 00 09  FF FF FF FF  00 00 00 00  FF FF FF FF              // no function, no passes
        16 20 00 09  00 98 03 B0  F0 FF 00 00  00 00 80 3F  FF FF FF FF  01 00
        18 20 00 09  00 00 00 00
        19 20 00 09  0D 00 00 00                                        // the files for special passes
            FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF
            FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF
            FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF
            FF FF FF FF FF FF FF FF
        1B 20 00 09  00 00 00 00  00 00 80 BF  00 00 80 BF
        1C 20 00 09  01 00 00 00  FF FF FF FF  FF FF FF FF
        1D 20 00 09  00 00 00 00
        03 40 00 09  00 00 80 3F 00 00 80 3F 00 00 80 3F  00 00 80 3F 00 00 80 3F 00 00 80 3F 00 00 80 3F
                     00 00 80 3F 00 00 80 3F 00 00 80 3F 00 00 A0 41  00 00 80 3F 00 00 80 3F 00 00 80 3F
                     00 00 00 00 00 00 00 00 00 00 00 00  00 00 80 3F 00 00 80 3F 00 00 80 3F 00 00 80 3F
                     05 00 00 00
        02 60 02 09  00 00 00 00
        04 60 02 09  01 01 01 01
        0A 60 02 09  01 00 00 26  7F 00 7F 00  02 00 00 00
        0C 60 02 09  0A 00 00 00  00 00 00 00
        10 60 02 09  00
        01 DE CA FA)")));
}
