#pragma once

#include "core/buffer.h"
#include "curve/func.h"

// The groups that characters are sorted into.
class CFuncManagerCharacter : public CFunc {
    MW_CLASS(CFuncManagerCharacter, CFunc)

    CFastBuffer<CMwNodRef<CMwNod>> Groups;
};

class CFuncManagerCharacterAdv : public CFuncManagerCharacter {
    MW_CLASS(CFuncManagerCharacterAdv, CFuncManagerCharacter)
};
