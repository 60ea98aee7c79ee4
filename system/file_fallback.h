#pragma once

#include "core/nod.h"

// A kind of file that has a substitute: if such a file is there but cannot be read, CreateFallback gives another object
// in its place, so that files which refer to it still load.
class CSystemFileWithFallback {
public:
    virtual CMwNodRef<CMwNod> CreateFallback() const = 0;

protected:
    ~CSystemFileWithFallback() = default;
};
