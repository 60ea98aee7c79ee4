#pragma once

#include "core/text/text.h"

#include <functional>
#include <optional>

class CGameCtnApp;

// What the user's desktop shows for an import. Without it no file is chosen, nothing is replaced, and messages go to
// the log.
struct SImportDialogs {
    struct SFileKind {
        std::u16string_view Label, Patterns; // separated by ';'
    };
    std::function<std::optional<CFastStringInt>(const CFastStringInt& title, const SFileKind& kind)> OpenFile = {};
    std::function<void(const CFastStringInt& title, const CFastStringInt& text)> ShowMessage = {};
    std::function<bool(const CFastStringInt& title, const CFastStringInt& question)> AskYesNo = {};
};
inline SImportDialogs s_ImportDialogs;

// Files from elsewhere become the game's. Nothing when the player cancels, and when it fails, after a message.
std::optional<u32> ImportMusicFile(CGameCtnApp& app);             // its place among the user's musics
std::optional<CFastStringInt> ImportAvatarFile(CGameCtnApp& app); // its name
