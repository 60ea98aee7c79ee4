#pragma once

#include <string_view>

class CGameNetPlayerInfo;
class CGameNetwork;

// What happens on a server, a line each, for whoever runs it and has opened its log.
void LogServerLine(CGameNetwork& session, std::string_view prefix, std::string_view text,
                   const CGameNetPlayerInfo* player = nullptr);
