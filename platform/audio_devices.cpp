/*
 * Lists audio devices by asking OpenAL, whose functions are found at run time. GetAudioLibrary
 * fills one shared table of them, and ListAudioDevices picks the queries that the extensions allow
 * and lets AddDevices collect the names. OpenAL is called only through the table, so a caller can
 * pass its own.
 */
#include "platform/audio_devices.h"

#include "platform/library.h"

#include <algorithm>

const SAudioLibrary* GetAudioLibrary()
{
    static SAudioLibrary s_Functions = {};
    static const bool s_IsWhole = [] {
        CHostLibrary library("libopenal.so.1");
        library.Find(s_Functions.IsExtensionPresent, "alcIsExtensionPresent");
        library.Find(s_Functions.GetString, "alcGetString");
        library.Find(s_Functions.GetError, "alcGetError");
        return library.IsWhole();
    }();
    return s_IsWhole ? &s_Functions : nullptr;
}

namespace {

struct SQueries {
    int Default, List;
};
constexpr SQueries kAllPlayback = { 0x1012, 0x1013 }, kPlayback = { 0x1004, 0x1005 }, kCapture = { 0x311, 0x310 };

void AddDevices(const SAudioLibrary& library, SQueries queries, std::vector<std::string>& names)
{
    const auto ask = [&](int what) {
        const char* const text = library.GetString(nullptr, what);
        // GetError comes first because it also clears the error, which would otherwise spoil the
        // next question. A failure counts as an empty text.
        return library.GetError(nullptr) == 0 && text ? text : "";
    };
    const auto add = [&](const char* name) {
        if (*name && std::ranges::find(names, name) == names.end()) names.push_back(name);
    };
    add(ask(queries.Default));
    // The names stand one behind the other, each with a zero at its end, and an empty one ends the
    // list: "A\0B\0\0" gives A, then B.
    for (const char* name = ask(queries.List); *name; name += std::string_view(name).size() + 1) add(name);
}

} // namespace

std::vector<std::string> ListAudioDevices(bool playback, bool capture, const SAudioLibrary* library)
{
    std::vector<std::string> names;
    if (!library) return names;
    const auto has = [&](const char* extension) {
        const bool isPresent = library->IsExtensionPresent(nullptr, extension);
        return library->GetError(nullptr) == 0 && isPresent;
    };
    const bool listsAll = has("ALC_ENUMERATE_ALL_EXT");
    if (!listsAll && !has("ALC_ENUMERATION_EXT")) return names;
    if (playback) AddDevices(*library, listsAll ? kAllPlayback : kPlayback, names);
    if (capture) AddDevices(*library, kCapture, names);
    return names;
}
