#pragma once

#include "core/file_budget.h"
#include "core/stream.h"

// Bytes that came inside other data, such as a file in a zip archive. The memory that is taken for the content of these
// bytes counts against the budget of the other data.
class CBudgetedBuffer : public CClassicBufferMemory {
public:
    CBudgetedBuffer(std::vector<u8> bytes, std::shared_ptr<CFileBudget> budget)
        : CClassicBufferMemory(std::move(bytes)), Budget(std::move(budget))
    {
    }

    // Returns the budget of the data that `buffer` came inside, or null for a file of its own. Code that reads on after
    // the buffer is gone must hold the budget.
    static std::shared_ptr<CFileBudget> Find(const CClassicBuffer& buffer)
    {
        const auto* const part = dynamic_cast<const CBudgetedBuffer*>(&buffer);
        return part ? part->Budget : nullptr;
    }

    // If the content of a file needs more bytes than the file has, takes the difference from a budget: that of the data
    // that `buffer` came inside, or else one for a file of this size. Returns false if the budget does not allow it.
    static bool TakeWhatGrows(const CClassicBuffer& buffer, u64 fileSize, u64 contentSize)
    {
        const std::shared_ptr<CFileBudget> ofWhole = Find(buffer);
        CFileBudget own(fileSize);
        return contentSize <= fileSize || (ofWhole ? *ofWhole : own).Take(contentSize - fileSize);
    }

    const std::shared_ptr<CFileBudget> Budget;
};
