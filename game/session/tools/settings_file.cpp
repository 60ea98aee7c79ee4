#include "game/session/tools/settings_file.h"

#include "core/log.h"
#include "core/text/encode.h"
#include "game/current_game.h"
#include "game/session/rounds/map_file.h"
#include "system/crypto/stored_string.h"
#include "system/engine.h"

#include <algorithm>

namespace {

// Some settings of the player's own game are kept apart from those of a dedicated server that uses the same folder. The
// names of their lines end with this mark.
constexpr std::string_view kOfPlayer = " player";
CFastString NameLine(const CFastString& method)
{
    const bool isApart = method == "SetHideServer" || method.starts_with(kModeSettings) ||
                         std::ranges::find(kMenuSettings, method) != std::end(kMenuSettings);
    return isApart && !CurrentGame().IsDedicatedServer ? method + CFastString(kOfPlayer) : method;
}

struct SStoredSettings {
    CFastString Text;
    std::map<CFastString, CFastString> Lines; // the enciphered values, by the names of their lines
};

CSystemFid* FindFile()
{
    CSystemFids* const user = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetUserFolder() : nullptr;
    return user ? user->GetOrCreateFidByPath(u"Config\\Server.dat") : nullptr;
}

CFastString Encipher(const std::vector<u8>& value)
{
    return EncipherStoredString(BytesToHex({ reinterpret_cast<const char*>(value.data()), value.size() }));
}

std::optional<std::vector<u8>> Decipher(std::string_view text)
{
    CFastString hex, bytes;
    if (!DecipherStoredString(text, &hex) || hex.empty() || !ParseHexBytes(hex, &bytes)) return {};
    return std::vector<u8>(bytes.begin(), bytes.end());
}

SStoredSettings ReadLines()
{
    const CSystemFid* const file = FindFile();
    if (!file || !file->Exists()) return {};
    const std::vector<u8> bytes = ReadContent(*file);
    SStoredSettings stored{ .Text = CFastString(bytes.begin(), bytes.end()), .Lines = {} };
    bool isWhole = stored.Text.ends_with('\n');
    for (const CFastString& line : Split(stored.Text, "\n", false)) {
        const size_t end = line.find('=');
        if (end != line.npos)
            stored.Lines[line.substr(0, end)] = line.substr(end + 1);
        else
            isWhole &= line.empty();
    }
    if (!isWhole) // a missing password may have stood in the damaged part, so it counts as damaged
        for (const char* const method : kJoinPasswordSettings) stored.Lines.try_emplace(method);
    return stored;
}

} // namespace

std::map<CFastString, std::optional<std::vector<u8>>> ReadSettingsFile()
{
    std::map<CFastString, std::optional<std::vector<u8>>> settings;
    for (const auto& [name, line] : ReadLines().Lines) {
        const CFastString method = name.substr(0, name.size() - (name.ends_with(kOfPlayer) ? kOfPlayer.size() : 0));
        if (NameLine(method) == name) settings[method] = Decipher(line);
    }
    return settings;
}

bool SaveInSettingsFile(const SKeptSettings::FValues& settings, const std::vector<CFastString>& dropped)
{
    CSystemFid* const file = FindFile();
    if (!file || (settings.empty() && dropped.empty())) return true;
    SStoredSettings stored = ReadLines();
    CFastString text;
    bool isSaved = true;
    for (const auto& [method, value] : settings) {
        CFastString& line = stored.Lines[NameLine(method)];
        if (Decipher(line) == value) continue;
        const CFastString cipher = Encipher(value);
        if (!cipher.empty()) line = cipher; // otherwise, the former value stays
        isSaved &= !cipher.empty();
    }
    for (const CFastString& method : dropped) stored.Lines.erase(NameLine(method));
    for (const auto& [method, line] : stored.Lines) text.append(method).append("=").append(line).append("\n");
    // A network folder may fail for a moment. If the file could not be read, its other settings must not be
    // overwritten.
    const bool mayWrite = !stored.Text.empty() || file->GetSize() == 0;
    isSaved &= text == stored.Text || (mayWrite && file->WriteContent(text));
    if (!isSaved) Log("The settings of the server could not be saved.");
    return isSaved;
}
