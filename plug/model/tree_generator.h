#pragma once

#include "plug/plug.h"

class CPlugTree;

// A resource that makes the content of a tree node on demand. The trees that it makes are not rooted, and are mostly
// replaced when it runs again. Several nodes may share a generator.
class CPlugTreeGenerator : public CPlug {
    MW_CLASS(CPlugTreeGenerator, CPlug)

    virtual void Generate(CPlugTree& tree) = 0;
    virtual void ClearGenerated(CPlugTree& tree) = 0;
    // whether the generator copies this tree into what it makes
    virtual bool Copies(const CPlugTree&) const { return false; }
    // Returns true if Generate also repairs faulty content from older files, so that it may have to run although the
    // node has content.
    virtual bool CorrectsOlderFiles() const { return false; }

    struct SFlags {
        bool IsSaveGenerated : 1 = false;        // what the generator made is saved with the tree
        bool IsToKeepInSaveAsRelease : 1 = true; // if false, release files lack the generator, but hold what it made
        u32 Others : 30 = 0;
    } Flags;
};
