/*
 * Describes two classes to the object system: a sound with a transform, whose chunk holds first
 * the reference and then the transform, and the sound of a film or picture, which has no chunk of
 * its own and gets its image from SetImage.
 */
#include "plug/sound/located_sound.h"

#include "core/archive.h"

// clang-format off
MW_CLASS_TABLE(CPlugLocatedSound) = {
    .ClassId = 0x09061000,
    .Factory = MwNew<CPlugLocatedSound>,
    .Members = {
        NODE(Sound, CPlugSound),
        FIELD(Loc),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& located, CClassicArchive& archive) {
            archive.DoNodRef(&located.Sound);
            located.Loc.Archive(archive);
        }},
    },
};

MW_CLASS_TABLE(CPlugSoundVideo) = {
    .ClassId = 0x09065000,
    .Factory = MwNew<CPlugSoundVideo>,
    .Members = {
        NODE(Video, CPlugFileVideo, .Access = kRead),
        NODE(ImageNonVideo, CPlugFileImg, .Access = kRead),
    },
};
// clang-format on

void CPlugSoundVideo::SetImage(CMwNod* image)
{
    const bool isVideo = image && image->IsKindOf(ClassIdOf<CPlugFileVideo>);
    // At most one of the two references is set; null or a node of another class clears both.
    Video.SetNod(isVideo ? image : nullptr);
    ImageNonVideo.SetNod(!isVideo && image && image->IsKindOf(ClassIdOf<CPlugFileImg>) ? image : nullptr);
    SetDirty();
}
