#pragma once

#include "core/text/text.h"

class CSystemFid;

// Whether a file may leave this computer. That depends on where it lies and what it is.
enum class ESharing {
    Never,     // settings, profiles with their passwords, caches; and files that are only links to another place
    IfChosen,  // maps, scripts, screenshots: given away only if their owner plays them or puts them into a pack
    WithItems, // what blocks and items are made of: shared together with them
    ByName,    // signs, songs, films: also given to players who only know their names
};
ESharing GetSharing(CSystemFid& file);
// Like GetSharing, but does not check where links lead. So the result alone does not allow to send the file to others.
ESharing GetSharingIgnoringLinks(CSystemFid& file);
// Tells whether a file is for its owner alone: settings, profiles, caches.
bool IsPrivate(CSystemFid& file);
// Returns whether players who get `item` also get `part`. A part that lies behind a link out of its top folder, such as
// Blocks, is only shared with items behind the same link.
bool IsSharedWithItem(CSystemFid& part, CSystemFid& item);
// If only a link keeps the file from other players, returns a sentence for the log that tells how to share it. Returns
// an empty text otherwise.
CFastString ExplainLinkThatBlocksSharing(CSystemFid& file);
// Logs that other players do not get a file, although `namedBy` uses it. Each case is logged only once, because hosts
// look again at each change of the map.
void LogUnsharedFile(CSystemFid& file, const CFastString& namedBy);
