#pragma once

#include "core/nod.h"

// A kind of file that is not worth failing a load for: when one does not load, another object takes its place.
class CSystemFileWithFallback {
public:
    virtual CMwNodRef<CMwNod> CreateFallback() const = 0;

protected:
    ~CSystemFileWithFallback() = default;
};
