/*
 * Scales the tree of the owner anew in each run, from the location kept by SetOwner(), so that the
 * scales do not multiply from run to run.
 */
#include "motion/tracks/mobil_scale.h"

#include "core/chunk_rows.h"
#include "plug/geometry/tree.h"

MW_CLASS_TABLE(CMotionTrackMobilScale) = {
    .ClassId = 0x0804A000,
    .Factory = MwNew<CMotionTrackMobilScale>,
    .Members = { FIELD(ScaleValue) },
    .Chunks = { { 0x000, kSaved, STORES(it.ScaleValue) } },
};

void CMotionTrackMobilScale::SetOwner(SMotionSceneObject* owner)
{
    CMotionTrack::SetOwner(owner);
    if (const CPlugTree* tree = GetTree()) m_UnscaledTreeLocation = tree->Location;
}

void CMotionTrackMobilScale::StopTrack()
{
    CMotionTrack::StopTrack();
    if (CPlugTree* tree = GetTree()) tree->Flags.UseLocation = false;
}

void CMotionTrackMobilScale::Run()
{
    CPlugTree* const tree = GetTree();
    if (!tree) return;
    // With ScaleValue 0.5, the scale goes from 1 at the value 0 to 1.5 at the value 1.
    const float scale = GetNormedValue() * ScaleValue + 1;
    GmIso4 location = m_UnscaledTreeLocation;
    location.Scale(scale);
    location.Transl *= scale;
    tree->SetLocation(location);
}
