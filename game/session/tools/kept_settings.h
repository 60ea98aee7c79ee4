#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "core/text/text.h"

#include <map>

class CGameCtnNetwork;

// What the owner of a server has set is there again at the next start of the program, however this one ends. The file
// holds single settings under the names of the methods that set them: another program of the same folder, or another
// version, changes those that it means.
struct SKeptSettings {
    using FValues = std::map<CFastString, std::vector<u8>>; // as files have them

    FValues OfOwner;             // what his tools have said last
    FValues Lasting;             // comes back when the server stops, whose players have voted, or a page is left
    bool ArePlacesTyped = false; // in the menus: the player's profile has them
};

// Whatever is set while it lives, somebody has set.
class CServerSettingsKeeper {
public:
    enum EWord { Owners, Voters };
    explicit CServerSettingsKeeper(CGameCtnNetwork* session, EWord whose = Owners);
    CServerSettingsKeeper(const CServerSettingsKeeper&) = delete;
    ~CServerSettingsKeeper();

    const char* Said = nullptr; // the setting that was named: it may have been like that before

private:
    const CMwNodLink<CGameCtnNetwork> m_Session;
    const EWord m_Whose;
    const SKeptSettings::FValues m_Before;
};

bool IsSetByTools(const CGameCtnNetwork& session, const char* method);
void BeginTypedSettings(CGameCtnNetwork& session); // for a new server; passwords are for one alone
void AcceptTypedSettings(CGameCtnNetwork& session);
void EndPassingSettings(CGameCtnNetwork& session);
void BeginModeSettings(CGameCtnNetwork& session, const CFastStringInt& mode); // those that its owner has given it
void LoadServerSettings(CGameCtnNetwork& session);
