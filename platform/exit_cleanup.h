#pragma once

// Deletes files that are not completely written when Ctrl+C, a closed terminal or the request of another program ends
// this one. Call this before there are other threads.
void InstallExitCleanup();
