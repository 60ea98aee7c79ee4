#pragma once

class CSystemFid;

// An object that uses one file until a better one has been downloaded.
class CSystemFidListener {
public:
    virtual void OnFidReplaced(CSystemFid& old, CSystemFid& fid) = 0;

protected:
    ~CSystemFidListener() = default;
};
