#include "control/lists/list_item.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CControlListItem) = {
    .ClassId = 0x0700D000,
    .Factory = MwNew<CControlListItem>,
    .Members = {
        FIELD(Str1),
        FIELD(Str2),
        FIELD(Str3),
        FIELD(Str4),
        FIELD(Str5),
        FIELD(Str6),
        FIELD(Str7),
        FIELD(StrInt1),
        FIELD(StrInt2),
        FIELD(StrInt3),
        FIELD(StrInt4),
        FIELD(Nat1),
        FIELD(Nat2),
        FIELD(Nat3),
        FIELD(Nat4),
        FIELD(Nat5),
        FIELD(Nat6),
        FIELD(Time1),
        FIELD(Time2),
        FIELD(Time3),
        FIELD(Real1),
        FIELD(Real2),
        FIELD(Real3),
        FIELD(MapCoordOrigin),
        FIELD(MapCoordTarget),
        NODE(Nod1, CMwNod),
        NODE(Nod2, CMwNod),
        NODE(Nod3, CMwNod),
        FIELD(IsSelected),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.Str1, it.Str2, it.Str3, it.Str4, it.Str5, it.Str6, it.Str7,
            it.StrInt1, it.StrInt2, it.StrInt3, it.StrInt4, it.Nat1, it.Nat2, it.Nat3, it.Nat4,
            it.Time1, it.Time2, it.Time3, it.Real1, it.Real2, it.Real3, it.Nod1, it.Nod2, it.Nod3,
            it.MapCoordOrigin, it.MapCoordTarget, it.ItemId)},
        {0x001, kSaved, STORES(it.Nat5, it.Nat6)},
    },
};
// clang-format on
