#pragma once

class CGameCtnChallengeInfo;
class TiXmlElement;

// What the player has reached on a map, as the master server tells it.
void ReadPlayerMapScore(const TiXmlElement& entry, CGameCtnChallengeInfo& map);
