#pragma once

#include "core/text/text.h"

class XmlReader;

// What the server says at a time. Whatever it holds is collected first: it counts once its end has arrived.
struct SNetXmppStanza {
    struct SItem {
        CFastString Jid, Subscription;
    };

    CFastString Name, Id, From, Type;
    CFastString Body, Show, Status; // UTF-8
    CFastString BoundJid;
    CFastString QueryNamespace;
    std::vector<SItem> Items; // of the list of friends
    std::vector<CFastString> Mechanisms;
};

bool ReadStanza(XmlReader& reader, SNetXmppStanza* stanza); // false when none has begun
