#pragma once

#include "core/compress.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

// The size and the sum of what files hold of the object, worked out apart from this program.
inline void ExpectStoredAs(CMwNod& nod, size_t size, u32 crc)
{
    const std::vector<u8> bytes = Save(nod);
    EXPECT_EQ(bytes.size(), size) << nod.GetClassInfo().Name;
    EXPECT_EQ(ComputeCrc32(bytes), crc) << nod.GetClassInfo().Name << ": " << ToHex(bytes);
}
