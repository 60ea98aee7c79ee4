#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CPlugFileImg;
class CSystemData;
class TiXmlElement;

// An entry of a ranking, which the master server sends page by page. Derived classes may read more, depending on what
// is ranked.
class CGameLadderRanking : public CMwNod {
    MW_CLASS(CGameLadderRanking, CMwNod)

    virtual CMwNodRef<CGameLadderRanking> NewRanking() const { return new CGameLadderRanking; }
    virtual bool ReadXml(const TiXmlElement& entry); // returns false if the entry has no name
    CPlugFileImg* GetLogoImage() const;
    CPlugFileImg* GetSubGroupLogoImage() const;

    CFastStringInt Name, Path;
    CFastString Login, ScoreStr;
    u32 Ranking = 0, Ranking2 = 0, Score = 0, Stars = 0, ChildsCount = 0;
    bool IsFolder = false;
    CMwNodRef<CSystemData> Logo, SubGroupLogo;
};
