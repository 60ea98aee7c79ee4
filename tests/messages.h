#pragma once

#include "control/label.h"
#include "control/lookup.h"
#include "tests/menus.h"

// Gives the dialogs a frame, so that the game can show messages to its player.
inline void AddMessageFrame(CGameDialogs& dialogs)
{
    dialogs.Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
}
// Closes the message, and returns its text. Returns "" if no message is shown.
inline std::string TakeMessage(CGameDialogs& dialogs)
{
    if (!dialogs.IsDialogShown()) return "";
    auto* const label = FindNamed<CControlLabel>(dialogs.Dialogs->GetCurrentFrame(), "LabelMessage");
    const std::string text = label ? ToUtf8(label->GetText()) : "";
    dialogs.HideDialogs();
    return text;
}
