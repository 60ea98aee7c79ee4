#pragma once

#include "core/archive_fields.h"
#include "game/session/tools/method.h"

#include <variant>

class CGameCtnNetwork;

// The value of a server's option. A CFastString is a password, which only administrators may read.
using FOptionValue = std::variant<bool, s32, float, CFastStringInt, CFastString>;
inline void DoField(CClassicArchive& archive, FOptionValue& value)
{
    std::visit([&](auto& each) { DoField(archive, each); }, value);
}

// A setting that the host of a game makes. Its row in server_settings.cpp is all that tools and the settings file need.
// Only the texts of GetServerOptions and SetServerOptions name the options once more.
struct SServerOption {
    // SetServerOptions refuses if a Required option is missing. Of the other groups, it sets all options or none.
    enum EGroup { Alone, Required, Places, Transfers, Referees };

    const char* Name; // in the answer of GetServerOptions
    FOptionValue (*Get)(const CGameCtnNetwork& session);
    // Returns why it has refused, or an empty text if the value is set. Null: the option cannot be set.
    CFastString (*Apply)(CGameCtnNetwork& session, const FOptionValue& value) = nullptr;
    // Set if changes count from the next map on: then this is the present value, and `Get` returns the next one.
    FOptionValue (*GetCurrent)(const CGameCtnNetwork& session) = nullptr;
    FOptionValue (*GetSaved)(const CGameCtnNetwork& session) = nullptr; // what the settings file keeps; null: as `Get`
    EGroup Group = Alone;
    u32 Since = 0;                    // the first version of GetServerOptions that has the option
    const char* FormerName = nullptr; // its name before version 2
    // SetServerOptions stops at the first option that is refused, so tools can rely on the order: the lowest turn
    // first, and within a turn the order of the rows. Options for the SuperAdmin alone come last.
    u32 Turn = 3;
    SToolMethod SetMethod = {}, GetMethod = {}; // the settings file names the option by its SetMethod
};
std::span<const SServerOption> ListServerOptions();
const SServerOption* FindServerOption(std::string_view method); // by the name of its SetMethod or its GetMethod

// The server runs SetOption when a tool calls the SetMethod of an option, and TellOption for its GetMethod.
xmlrpc_value* SetOption(CGameNetwork& session, const SToolCall& call, xmlrpc_value* values);
xmlrpc_value* TellOption(CGameNetwork& session, const SToolCall& call, xmlrpc_value* values);
