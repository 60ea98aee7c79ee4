#pragma once

#include "core/archive_fields.h"

class CGameNetwork;
struct SNetServerConnection;

// A line that a player or the server writes. Lines go through the server, unless `IsLocal` is set.
struct SGameChatLine {
    // Messages hold the numbers: add new values at the end.
    enum EAudience : u8 { Direct, SpectatorsOfPlayer, Spectators, Team };
    enum EStyle : u8 { OfPlayer, OfServer = 16, OfServerGreen, OfServerRed }; // lines of the server have no name
    static constexpr u8 kEverybody = 255, kLocalPlayer = 255;

    void Archive(CClassicArchive& archive) // reads or writes the line as messages carry it: u8(1) counts its texts
    {
        DoFields(archive, Sender, Target, Audience, Style, IsLocal, u8(1), Text);
    }

    CFastStringInt Text;
    // Sender: the id of a player, CGameNetForm::kServer, or kLocalPlayer for the local player. Target: the id of a
    // player, or kEverybody.
    u8 Sender = kLocalPlayer, Target = kEverybody;
    u8 Audience = Direct, Style = OfPlayer;
    bool IsLocal = false; // only shown at this machine
};

// Returns false if the line cannot be sent. A line that a tool has forwarded goes to the players at other machines, but
// is neither shown here nor told to tools.
bool SendChatMessage(CGameNetwork& session, SGameChatLine line, bool isForwarded = false);
void ReceiveChat(CGameNetwork& session, CClassicArchive& archive, const SNetServerConnection* client);

void ClearChatHistory(CGameNetwork& session);
std::vector<CFastString> GetChatHistoryLines(const CGameNetwork& session); // as shown, the oldest first
