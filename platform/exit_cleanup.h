#pragma once

// Deletes the temporary files of CHostFile and CopyFile when Ctrl+C, a closed terminal or the request of another
// program ends this one. Call this before there are other threads.
void InstallSignalCleanup();
