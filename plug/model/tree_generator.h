#pragma once

#include "plug/plug.h"

class CPlugTree;

// A resource that makes the content of a tree node on demand. The trees that it makes are marked by a cleared flag
// IsRooted, and are mostly replaced when it runs again. Several nodes may share a generator.
class CPlugTreeGenerator : public CPlug {
    MW_CLASS(CPlugTreeGenerator, CPlug)

    virtual void Generate(CPlugTree& tree) = 0;
    virtual void ClearGenerated(CPlugTree& tree) = 0;
    // Returns true if Generate copies the given tree. Such a tree cannot have this generator itself.
    virtual bool Copies(const CPlugTree&) const { return false; }
    // Returns true if Generate also repairs faulty content from older files, so that it may have to run although the
    // node has content.
    virtual bool CorrectsOlderFiles() const { return false; }

    struct SFlags {
        bool IsSaveGenerated : 1 = false;        // what the generator made is saved with the tree
        bool IsToKeepInSaveAsRelease : 1 = true; // if false, files for players hold what it made, but no generator
        u32 Others : 30 = 0;
    } Flags;
};
