#pragma once

#include <string>

// Whether something succeeded, or why not.
struct SResult {
    std::u16string Why; // for the user, in English; empty after a success

    explicit operator bool() const { return Why.empty(); }
};
