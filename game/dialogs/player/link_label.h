#pragma once

#include "control/lookup.h"
#include "core/text/format.h"
#include "game/application/translated.h"
#include "game/current_game.h"
#include "game/online/master_server.h"

// Shows `text` as a link to a page that the master server names. Hides the label if the master server names no such
// page.
inline void ShowLinkLabel(CControlBase* screen, const char* name, const char* masterServerLinkName,
                          std::u16string_view text)
{
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    const SGameNamedValue* const address = server ? server->FindLinkEntry(masterServerLinkName) : nullptr;
    CControlBase* const label = FindControlByName(screen, name);
    SetControlVisible(label, address);
    if (address) SetControlText(label, FormatArgs(u"$l[%1]%2$l", { Widen(address->Text), Translated(text) }));
}
