#pragma once

#include "core/buffer.h"
#include "curve/func.h"

// Groups of characters. They are only loaded and saved: nothing uses them.
class CFuncManagerCharacter : public CFunc {
    MW_CLASS(CFuncManagerCharacter, CFunc)

    CFastBuffer<CMwNodRef<CMwNod>> Groups;
};

class CFuncManagerCharacterAdv : public CFuncManagerCharacter {
    MW_CLASS(CFuncManagerCharacterAdv, CFuncManagerCharacter)
};
