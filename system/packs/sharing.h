#pragma once

#include "core/text/text.h"

class CSystemFid;

// Whether a file may leave this computer. That depends on where it lies and what it is. It is not given away just
// because something of others names it.
enum class ESharing {
    Never,     // settings, profiles with their passwords, caches; and files outside their folder that a link leads to
    IfChosen,  // maps, scripts, screenshots: only if their owner plays or packs them
    WithItems, // files that blocks and items are made of: shared together with these
    ByName,    // signs, songs, films
};
ESharing GetSharing(CSystemFid& file);
// Judges a file without regard to where links lead. This is for what only its owner sees, which gives nothing away.
ESharing GetSharingOfName(CSystemFid& file);
// Tells whether a file is for its owner alone, whatever it is called and wherever links lead: settings, profiles,
// caches.
bool IsPrivate(CSystemFid& file);
// Tells whether players who get `item` also get `part`. If an owner keeps all items behind a link, their parts lie
// there, too.
bool IsSharedWithItem(CSystemFid& part, CSystemFid& item);
CFastString ExplainLinkTo(CSystemFid& file); // a text for the log; empty unless only a link keeps the file from others
// Logs that other players do not get a file, although `namedBy` uses it. Each case is logged only once, because hosts
// look again at each change of the map.
void LogUnsharedFile(CSystemFid& file, const CFastString& namedBy);
