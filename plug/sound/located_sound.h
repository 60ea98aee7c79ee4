#pragma once

#include "plug/sound/sound.h"

class CPlugLocatedSound : public CMwNod {
    MW_CLASS(CPlugLocatedSound, CMwNod)

    CMwNodRef<CPlugSound> Sound;
    GmIso4 Loc;
};

// The sound of a film, or of a picture shown in its place. SetImage tells which; files do not hold it.
class CPlugSoundVideo : public CPlugSound {
    MW_CLASS(CPlugSoundVideo, CPlugSound)

    void SetImage(CMwNod* image);

    CMwNodRef<CPlugFileVideo> Video;
    CMwNodRef<CPlugFileImg> ImageNonVideo;
};
