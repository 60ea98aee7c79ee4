#pragma once

#include "plug/plug.h"

class CPlugTree;

// A resource that makes the content of a tree node on demand. What it makes is not rooted, and goes when it makes
// it again. Several nodes may share a generator.
class CPlugTreeGenerator : public CPlug {
    MW_CLASS(CPlugTreeGenerator, CPlug)

    virtual void Generate(CPlugTree& tree) = 0;
    virtual void ClearGenerated(CPlugTree& tree) = 0;

    bool IsSaveGenerated() const { return Flags & 1; }
    void SetIsSaveGenerated(bool value) { Flags = (Flags & ~1u) | value; }
    bool IsToKeepInSaveAsRelease() const { return Flags & 2; }
    void SetIsToKeepInSaveAsRelease(bool value) { Flags = (Flags & ~2u) | value << 1; }

    u32 Flags = 2;
};
