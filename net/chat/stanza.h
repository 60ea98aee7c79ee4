#pragma once

#include "core/text/text.h"

class XmlReader;

// One element of the server's XML stream, such as a message. Its contents are collected here first, because they only
// count when the end of the element has arrived.
struct SNetXmppStanza {
    struct SItem {
        CFastString Jid, Subscription;
    };

    CFastString Name, Id, From, Type;
    CFastString Body, Show, Status; // UTF-8
    bool HasBody = false;
    CFastString BoundJid;
    CFastString QueryNamespace;
    std::vector<SItem> Items; // the friends that a roster answer or push names
    std::vector<CFastString> Mechanisms;
};

// Returns false if no element has begun. Throws if only a part of the stanza has arrived.
bool ReadStanzaIfBegun(XmlReader& reader, SNetXmppStanza* stanza);
