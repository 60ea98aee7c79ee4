#pragma once

#include "core/nod.h"

// Recorded words and bytes. Only their recorder knows what they mean.
class CPlugDataTape : public CMwNod {
    MW_CLASS(CPlugDataTape, CMwNod)

    u32 TapeWord = 0;
    std::vector<u32> ListA, ListB;
    std::vector<u8> StreamA;
    u32 TapeWord2 = 0;
    std::vector<u8> StreamB;

private:
    void ArchiveFirstHalf(CClassicArchive& archive);
};
