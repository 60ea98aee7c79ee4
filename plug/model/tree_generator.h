#pragma once

#include "plug/plug.h"

class CPlugTree;

// A resource that makes the content of a tree node on demand. What it makes is not rooted, and goes when it makes
// it again. Several nodes may share a generator.
class CPlugTreeGenerator : public CPlug {
    MW_CLASS(CPlugTreeGenerator, CPlug)

    virtual void Generate(CPlugTree& tree) = 0;
    virtual void ClearGenerated(CPlugTree& tree) = 0;
    virtual bool Copies(const CPlugTree&) const { return false; } // into what it makes
    virtual bool CorrectsOlderFiles() const { return false; }     // when it runs over what it made in them

    struct SFlags {
        bool IsSaveGenerated : 1 = false;        // what it made is saved with the tree
        bool IsToKeepInSaveAsRelease : 1 = true; // else only what it made is
        u32 Others : 30 = 0;
    } Flags;
};
