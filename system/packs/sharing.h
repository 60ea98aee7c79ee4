#pragma once

#include "core/text/text.h"

class CSystemFid;

// What may leave this computer. A file is judged by where it lies and what it is: that something of others names it is
// no reason to give it away.
enum class ESharing {
    Never,     // settings, profiles with their passwords, caches; and what a link leads to, out of its folder
    IfChosen,  // maps, scripts, screenshots: their owner plays or packs them himself
    WithItems, // what blocks and items are made of
    ByName,    // signs, songs, films
};
ESharing GetSharing(CSystemFid& file);
// By its name alone, wherever links lead: what its owner sees himself gives nothing away.
ESharing GetSharingOfName(CSystemFid& file);
// For its owner alone, whatever it is called and wherever links lead: settings, profiles, caches.
bool IsPrivate(CSystemFid& file);
// Whoever gets the item gets this part of it. One who keeps all his items behind a link has their parts there, too.
bool IsSharedWithItem(CSystemFid& part, CSystemFid& item);
CFastString ExplainLinkTo(CSystemFid& file); // for the log, where nothing but that keeps it from others; else empty
void LogKeptFile(CSystemFid& file, const CFastString& namedBy); // once: hosts look again at each change of the map
