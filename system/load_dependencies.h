#pragma once

#include "system/redirects.h"

// What an object depends on that is being loaded from a file: parameters, and other files with theirs.
class CLoadDependencies {
public:
    void AddLoaded(CSystemFid& fid) { m_Loaded.push_back(&fid); } // with the object: its parameters count too
    void AddNamed(CSystemFid& fid) { m_Named.push_back(&fid); }
    // What stands in for a file or a folder that the object refers to. That none does counts as well.
    CSystemFid& Redirect(CSystemFid& fid) { return ApplyFidRedirects(fid, &m_Used); }
    CSystemFids& Redirect(CSystemFids& folder) { return ApplyFolderRedirects(folder, &m_Used); }
    void Collect(CMwNod& nod, const CSystemFid& fid); // what the object itself says
    void Finish(const CMwNod& nod, CSystemFid& fid);  // the file id keeps the parameters

private:
    CSystemFidParameters m_Used{ true };
    std::vector<CMwNodRef<CSystemFid>> m_Loaded, m_Named;
};
