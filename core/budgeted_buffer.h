#pragma once

#include "core/file_budget.h"
#include "core/stream.h"

// Bytes that came in with others, as an entry of an archive does. What is made of them takes from the whole's budget.
class CBudgetedBuffer : public CClassicBufferMemory {
public:
    CBudgetedBuffer(std::vector<u8> bytes, std::shared_ptr<CFileBudget> budget)
        : CClassicBufferMemory(std::move(bytes)), Budget(std::move(budget))
    {
    }

    // Null for a file of its own. Whoever reads on when the buffer has gone holds it.
    static std::shared_ptr<CFileBudget> Find(const CClassicBuffer& buffer)
    {
        const auto* const part = dynamic_cast<const CBudgetedBuffer*>(&buffer);
        return part ? part->Budget : nullptr;
    }

    const std::shared_ptr<CFileBudget> Budget;
};
