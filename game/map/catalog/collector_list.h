#pragma once

#include "core/buffer.h"
#include "core/nod.h"
#include "game/identifier.h"

// How many of each collector are in stock.
class CGameCtnCollectorList : public CMwNod {
    MW_CLASS(CGameCtnCollectorList, CMwNod)

    struct SStock : SGameCtnIdentifier {
        u32 Count = 0;
        bool operator==(const SStock&) const = default;
    };

    SStock* Find(const SGameCtnIdentifier& ident); // null if there is none; ignores the author
    SStock& Add(const SGameCtnIdentifier& ident, u32 initialCount)
    {
        return Stocks.emplace_back(SStock{ ident, initialCount });
    }
    void SetCount(const SGameCtnIdentifier& ident, s32 count); // more than 999 become 999; 0 removes the entry
    void RemoveEmpty();

    CFastBuffer<SStock> Stocks;

private:
    u32 Bob = 42;
};
