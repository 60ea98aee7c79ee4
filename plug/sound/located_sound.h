#pragma once

#include "plug/sound/sound.h"

class CPlugLocatedSound : public CMwNod {
    MW_CLASS(CPlugLocatedSound, CMwNod)

    CMwNodRef<CPlugSound> Sound;
    GmIso4 Loc;
};

// The sound of a film or a picture. SetImage tells which film or picture it is; files do not hold that.
class CPlugSoundVideo : public CPlugSound {
    MW_CLASS(CPlugSoundVideo, CPlugSound)

    void SetImage(CMwNod* image);

    CMwNodRef<CPlugFileVideo> Video;
    CMwNodRef<CPlugFileImg> ImageNonVideo;
};
