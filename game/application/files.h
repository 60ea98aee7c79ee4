#pragma once

class CSystemFid;

// Also one that is read-only. False, and all stays as it was, when the host refuses.
bool DeleteFileAndForget(CSystemFid& file);    // shared content no longer counts it
bool DeleteFileAndRemoveFid(CSystemFid& file); // nor does the file tree
