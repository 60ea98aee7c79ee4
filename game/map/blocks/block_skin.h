#pragma once

#include "core/text/text.h"
#include "system/packs/pack_desc.h"

// What the screens of a block show.
class CGameCtnBlockSkin : public CMwNod {
    MW_CLASS(CGameCtnBlockSkin, CMwNod)

    CFastStringInt Text = u"!3";
    bool IsDirty = true;
    CMwNodRef<CSystemPackDesc> PackDesc, ParentPackDesc;
};
