#pragma once

class CSystemFid;

// An object that uses a file, and is told when another one takes its place, such as one that has been downloaded.
class CSystemFidListener {
public:
    virtual void OnFidReplaced(CSystemFid& old, CSystemFid& fid) = 0;

protected:
    ~CSystemFidListener() = default;
};
