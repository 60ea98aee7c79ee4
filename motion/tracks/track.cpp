/*
 * Registers the base class of the tracks, with its owner readable only.
 */
#include "motion/tracks/track.h"

MW_CLASS_TABLE(CMotionTrack) = {
    .ClassId = 0x08033000,
    .Factory = MwNew<CMotionTrack>,
    .Members = { VALUE(CMwNod*, Owner, .Access = kRead, GET(GetOwnerNod)) },
};
