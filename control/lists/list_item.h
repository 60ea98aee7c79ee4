#pragma once

#include "core/gm/gm_2d.h"
#include "core/id.h"
#include "core/nod.h"

// A row of a list, with members for texts, numbers and objects. Each column of a `CControlList` names the member that
// it shows.
class CControlListItem : public CMwNod {
    MW_CLASS(CControlListItem, CMwNod)

    static constexpr u32 kNoTime = 0xFFFFFFFF;

    CFastString Str1, Str2, Str3, Str4, Str5, Str6, Str7;
    CFastStringInt StrInt1, StrInt2, StrInt3, StrInt4;
    CFastStringInt StrInt5, StrInt6, StrInt7, ToolTip; // not in files
    bool NoTextTranslation = false; // true if the texts may come from players: then cards do not translate them
    u32 Nat1 = 0, Nat2 = 0, Nat3 = 0, Nat4 = 0, Nat5 = 0, Nat6 = 0;
    u32 Time1 = kNoTime, Time2 = kNoTime, Time3 = kNoTime;
    float Real1 = 0, Real2 = 0, Real3 = 0;
    GmVec2 MapCoordOrigin, MapCoordTarget;
    CMwNodRef<CMwNod> Nod1, Nod2, Nod3;
    bool IsSelected = false;
    CMwId ItemId;
    CMwNodRef<CMwNod> RowNod; // the object that the row stands for
};
