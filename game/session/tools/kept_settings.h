#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "core/text/text.h"

#include <map>

class CGameCtnNetwork;

// Most of what the owner's tools set on a server is saved at once, and is there again at the next start of the program.
// The file holds each setting under the name of the method that sets it. So another program that uses the same folder,
// or another version of this one, can change some settings and leave the others as they are.
struct SKeptSettings {
    // Values of settings, by the methods that set them. The file holds them enciphered.
    using FValues = std::map<CFastString, std::vector<u8>>;

    FValues OfOwner; // what the owner's tools have set last
    // Values that RestoreSettings puts back. If players have changed a setting by a vote: its value from before. If a
    // password was typed in the menus, which is for one server only: the password that tools have set. While the menus
    // ask for the settings of a new server: all settings as they were.
    FValues FormerValues;
    FValues Unsaved; // values that could not be written into the file yet
    // the player has confirmed in the menus how many people can join, and the profile keeps these numbers
    bool AreMaxCountsConfirmed = false;
};

void SaveUnsavedSettings(SKeptSettings& kept); // tries again to save them, because the disk may have room now

// Notices which settings change while this object lives. The owner's changes are kept in the file, changes by voters
// only until the server stops.
class CServerSettingsKeeper {
public:
    enum EOwnersOrVoters { Owners, Voters };
    explicit CServerSettingsKeeper(CGameCtnNetwork* session, EOwnersOrVoters whose = Owners);
    CServerSettingsKeeper(const CServerSettingsKeeper&) = delete;
    ~CServerSettingsKeeper();

    // The method that a tool has called; null if the method has refused. The setting of this method is kept like a
    // changed one, even if its value is the same as before.
    const char* CalledMethod = nullptr;

private:
    const CMwNodLink<CGameCtnNetwork> m_Session;
    const EOwnersOrVoters m_Whose;
    const SKeptSettings::FValues m_Before;
};

bool IsSetByTools(const CGameCtnNetwork& session, const char* method);
// Call it when the menus begin to ask for the settings of a new server. Clears the passwords that no tool has set,
// because each is for one server alone.
void BeginEditingServerSettings(CGameCtnNetwork& session);
void AcceptEditedServerSettings(CGameCtnNetwork& session);
void RestoreSettings(CGameCtnNetwork& session);
// Replaces the settings of the mode's script by those that the owner has set for `mode`. Does nothing if the present
// settings are for this mode already.
void RestoreModeSettings(CGameCtnNetwork& session, const CFastStringInt& mode);
void LoadServerSettings(CGameCtnNetwork& session);
