#pragma once

#include "system/redirects.h"

// What an object that is being loaded depends on: parameters, and other files with theirs.
class CLoadDependencies {
public:
    // Notes a file whose object was loaded for this one: what that object depends on counts as well.
    void AddLoaded(CSystemFid& fid) { m_Loaded.push_back(&fid); }
    void AddNamed(CSystemFid& fid) { m_Named.push_back(&fid); }
    // Redirect returns what the load parameters, such as those of a skin, put in the place of the file or folder. If
    // they replace nothing, it returns the file or folder itself. In both cases, the object depends on these
    // parameters.
    CSystemFid& Redirect(CSystemFid& fid) { return ApplyFidRedirects(fid, &m_UsedParameters); }
    CSystemFids& Redirect(CSystemFids& folder) { return ApplyFolderRedirects(folder, &m_UsedParameters); }
    void Collect(CMwNod& nod, const CSystemFid& fid); // adds the dependencies that nod.CollectDependencies lists
    void Finish(const CMwNod& nod, CSystemFid& fid);  // writes the result to fid.Parameters

private:
    CSystemFidParameters m_UsedParameters{ true };
    std::vector<CMwNodRef<CSystemFid>> m_Loaded, m_Named;
};
