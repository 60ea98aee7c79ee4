#pragma once

// For programs that Ctrl+C, a closed terminal or another program may end: the files that they have not finished writing
// go first. To be called before there are other threads.
void RemoveUnfinishedFilesWhenEnded();
