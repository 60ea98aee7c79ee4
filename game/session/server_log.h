#pragma once

#include <string_view>

class CGameNetPlayerInfo;
class CGameNetwork;

// Writes a line to the server's log, if the code that runs the server has opened one.
void LogServerLine(CGameNetwork& session, std::string_view prefix, std::string_view text,
                   const CGameNetPlayerInfo* player = nullptr);
