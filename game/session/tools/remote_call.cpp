/*
 * Turns the XML of a remote call into texts that can be shown to players who vote on it.
 * DescribeRemoteCall checks and parses the request, then makes a text of each parameter, going
 * down into structures. It keeps two forms: Parameters holds the values one by one, and
 * ParametersWithMapNames is one line for reading, in which the index of a map gives way to its
 * name.
 */
#include "game/session/tools/remote_call.h"

#include "core/text/format.h"
#include "game/map/lists/challenge_info.h"
#include "game/online/ctn_server_info.h"
#include "game/session/tools/vote_rules.h"
#include "net/remote/message_check.h"
#include "net/remote/rpc_text.h"
#include "system/fids.h"

namespace {

// Declared early because a structure may contain further ones, so TextOf and ListMembers call each
// other.
CFastString TextOf(const xmlrpc_value* value);

// Writes a structure as "Login=bob, Max=5", in the order in which the library lists its members.
CFastString ListMembers(const xmlrpc_value* value)
{
    CRpcEnv fault;
    CFastString list;
    const int count = xmlrpc_struct_size(fault, const_cast<xmlrpc_value*>(value));
    for (int i = 0; i < count; ++i) {
        xmlrpc_value *key = nullptr, *member = nullptr;
        xmlrpc_struct_read_member(fault, const_cast<xmlrpc_value*>(value), u32(i), &key, &member);
        if (fault.IsFault()) break;
        // Reading a member hands out references to the key and the value, which these two release
        // at the end of each turn.
        const CRpcValue heldKey(key), heldMember(member);
        list += (list.empty() ? "" : ", ") + ReadRpcText(fault, key) + '=' + TextOf(member);
    }
    return list;
}

CFastString TextOf(const xmlrpc_value* value)
{
    CRpcEnv fault;
    switch (xmlrpc_value_type(const_cast<xmlrpc_value*>(value))) {
    case XMLRPC_TYPE_INT: {
        xmlrpc_int32 number = 0;
        xmlrpc_read_int(fault, value, &number);
        return FormatInteger(number, true);
    }
    case XMLRPC_TYPE_BOOL: {
        xmlrpc_bool isTrue = false;
        xmlrpc_read_bool(fault, value, &isTrue);
        return isTrue ? "True" : "False";
    }
    case XMLRPC_TYPE_DOUBLE: {
        double number = 0;
        xmlrpc_read_double(fault, value, &number);
        // Three significant digits: 0.12345 becomes "0.123", and 1234.5 becomes "1.23e+03".
        return Format("%.3g", double(float(number)));
    }
    case XMLRPC_TYPE_STRING:
        return ReadRpcText(fault, value);
    case XMLRPC_TYPE_STRUCT:
        return ListMembers(value);
    // Arrays, bytes and other types have no text. They still take their place in Parameters but
    // are left out of the line for reading.
    default:
        return {};
    }
}

// Returns null if the game has no list of maps.
const CGameServerMaps* FindMaps(const CGameNetwork& session)
{
    const auto* const server = NodAs<CGameCtnNetServerInfo>(session.ServerInfo.Get());
    return server ? server->Maps : nullptr;
}

std::optional<CFastString> FindMapName(const CGameServerMaps& maps, const CFastString& index)
{
    const std::vector<CGameServerMaps::SMap> all = maps.GetServerMaps();
    s32 number = -1;
    // The sign has to be checked before the conversion to size_t, which would make a huge number
    // of -1. With three maps, "2" is known, and "3" is not.
    const bool isKnown = ParseInteger(index, &number) && number >= 0 && size_t(number) < all.size();
    return isKnown ? std::optional(ToUtf8(all[size_t(number)].Info->Name)) : std::nullopt;
}

} // namespace

std::optional<SRemoteCallText> DescribeRemoteCall(const CGameNetwork& session, const CFastString& given)
{
    const CFastString request = ReplaceUnsupportedCharacters(given);
    if (!IsSafeMessage(request)) return {};
    CRpcEnv fault;
    const char* method = nullptr;
    xmlrpc_value* values = nullptr;
    xmlrpc_parse_call(fault, request.data(), request.size(), &method, &values);
    if (fault.IsFault()) return {};
    const CRpcValue held(values);
    // Copies the name, which the library has allocated for the caller, so it can be freed in the
    // next line.
    SRemoteCallText call{ .Method = method };
    std::free(const_cast<char*>(method));

    const int count = xmlrpc_array_size(fault, values);
    for (int i = 0; i < count; ++i) {
        xmlrpc_value* value = nullptr;
        xmlrpc_array_read_item(fault, values, u32(i), &value);
        const CRpcValue heldValue(value);
        const CFastString text = TextOf(value);
        const bool isNumber = xmlrpc_value_type(value) == XMLRPC_TYPE_INT;
        CFastString& parameter = call.Parameters.emplace_back(text);
        if (isNumber) std::erase(parameter, ' '); // makes "10000" of "10 000"
        // Only a first parameter that is a number can name a map, and only for methods that take
        // an index.
        const bool namesMap = i == 0 && isNumber && TakesMapIndex(call.Method);
        CFastString shown = text;
        if (const CGameServerMaps* const maps = namesMap ? FindMaps(session) : nullptr) {
            const std::optional<CFastString> name = FindMapName(*maps, parameter);
            // An unknown index still gets a placeholder in the line, and the flag lets the caller
            // tell it from a map of that name.
            shown = name.value_or("???");
            call.IsMapUnknown = !name;
        }
        if (!shown.empty()) call.ParametersWithMapNames += (call.ParametersWithMapNames.empty() ? "" : ", ") + shown;
    }
    return call;
}
