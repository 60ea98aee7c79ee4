#include "motion/tracks/track.h"

MW_CLASS_TABLE(CMotionTrack) = {
    .ClassId = 0x08033000,
    .Factory = MwNew<CMotionTrack>,
    .Members = { VALUE(CMwNod*, Owner, .Access = kRead, GET(GetOwnerNod)) },
};

void CMotionTrack::Watch(CMwNod* nod)
{
    if (m_Watched) m_Watched->RemoveDependant(this);
    m_Watched = nod;
    if (m_Watched) m_Watched->AddDependant(this);
}

void CMotionTrack::OnDependencyDestroyed(CMwNod&)
{
    Watch(nullptr);
    StopTrack();
}
