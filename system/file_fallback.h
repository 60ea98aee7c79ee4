#pragma once

#include "core/nod.h"

// A kind of file that must not make other loads fail: if such a file does not load, CreateFallback gives another object
// in its place.
class CSystemFileWithFallback {
public:
    virtual CMwNodRef<CMwNod> CreateFallback() const = 0;

protected:
    ~CSystemFileWithFallback() = default;
};
