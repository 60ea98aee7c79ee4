#pragma once

class CGameCtnChallengeInfo;
class TiXmlElement;

// Reads what the player has reached on a map from an answer of the master server.
void ReadPlayerMapScore(const TiXmlElement& entry, CGameCtnChallengeInfo& map);
