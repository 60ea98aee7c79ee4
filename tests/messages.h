#pragma once

#include "control/label.h"
#include "control/lookup.h"
#include "tests/menus.h"

// What the game tells its player.
inline void ShowMessages(CGameDialogs& dialogs)
{
    dialogs.Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
}
inline std::string TakeMessage(CGameDialogs& dialogs) // which is closed; "" for none
{
    if (!dialogs.IsDialogShown()) return "";
    auto* const label = FindNamed<CControlLabel>(dialogs.Dialogs->GetCurrentFrame(), "LabelMessage");
    const std::string text = label ? ToUtf8(label->GetText()) : "";
    dialogs.HideDialogs();
    return text;
}
