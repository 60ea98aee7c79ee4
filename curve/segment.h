#pragma once

#include "core/buffer_key.h"
#include "curve/func.h"

#include <array>

// A track that is only loaded and saved: nothing uses its values.
class CFuncSegment : public CFunc {
    MW_CLASS(CFuncSegment, CFunc)

    struct SKey {
        float Time = 0;
        std::array<u32, 4> Value{};
    };

    u32 GetKeyCount() const { return Keys.GetKeyCount(); }

    CFastBufferKey<SKey> Keys;
};
