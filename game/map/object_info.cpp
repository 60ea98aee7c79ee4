/*
 * Tells the engine which fields of an item can be shown, edited and stored, and computes what
 * placing an item needs: the location of a pivot, and how the boxes of two items compare. The
 * order of calls in a chunk handler is the layout of that chunk in the file. The read-only chunks
 * bring older layouts into the same fields that the saved chunks use, or read values only to drop
 * them. A handler with a version stops after the fields which that version has, and the remaining
 * fields keep the values they had.
 */
#include "game/map/object_info.h"

#include "core/archive_fields.h"
#include "core/bits.h"
#include "game/map/attributes.h"
#include "hms/item.h"
#include "scene/objects/link.h"
#include "scene/objects/mobil.h"
#include "system/packs/pack_manager.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnObjectInfo) = {
    .ClassId = 0x0301C000,
    .Factory = MwNew<CGameCtnObjectInfo>,
    .Members = {
        FIELD(ObjectInfoType),
        NODE(PhyModel, CMwNod),
        NODE(VisModel, CMwNod),
        NODE(VisModelStatic, CMwNod),
        NODE(RaceInterfaceFid, CScene2d),
        NODE(DecoratorSolid, CPlugDecoratorSolid),
        NODE(TrafficParams, CPlugTrafficObjectParams, .Access = kRead),
        NODE(TurretParams, CPlugTurretObjectParams, .Access = kRead),
        NODE(Cameras, CMwNod, .Access = kReadWrite | kAdd | kRemove),
        FIELD(DefaultCamName),
        NODE(StemMaterial, CPlugMaterial),
        NODE(StemBumpMaterial, CPlugMaterial),
        NODE(TavokSkinsFids, CMwNod),
        NODE(DefaultSkinFid, CPlugFileZip),
        NODE(DefaultSkinPackDesc, CSystemPackDesc, .Access = kRead),
        FIELD(GroundPoint),
        FIELD(OrbitalCenterHeightFromGround),
        FIELD(OrbitalRadiusBase),
        FIELD(OrbitalPreviewAngle),
        FIELD(PainterGroundMargin),
        NODE(BannerProfileFid, CPlugBitmap),
        NODE(AudioEnvironmentInCar, CPlugAudioEnvironment),
        FIELD(PivotPositions),
        FIELD(PivotRotations),
        BITS(IsFreelyAnchorable, Flags),
        BITS(IsUsable, Flags),
        BITS(YawOnly, Flags),
        FIELD(CubeCenter),
        FIELD(CubeSize),
        FIELD(GridHorizontalSize),
        FIELD(GridVerticalSize),
        FIELD(GridOffset),
        NODE(BaseAttributes, CGameAttributes),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& info, CClassicArchive& archive) {
            // This reference ends with the handler. The item keeps only the model that
            // SetModelFromObject takes from the mobil.
            CMwNodRef<CSceneMobil> mobil;
            archive.DoNodRef(&mobil);
            // A mobil with a motion gives no model, and the model fields stay as they are.
            if (!mobil || mobil->GetMotion()) return;
            info.SetModelFromObject(mobil.Get());
            // The object of the first link comes second, so its model replaces that of the mobil
            // if both go to the same field. If one is static and the other is not, VisModelStatic
            // and VisModel are both set.
            if (!mobil->GetLinks().empty()) info.SetModelFromObject(mobil->GetLinks()[0]->Object.Get());
        }},
        {0x001, kReadOnly, [](Self&, CClassicArchive& archive) { DoUnusedNods(archive, 1); }},
        {0x002, kReadOnly, [](Self& info, CClassicArchive& archive) {
            // This chunk holds the scene as a node, while chunk 0x00C stores the same field
            // through its FidNodRef.
            CMwNodRef<CMwNod> scene;
            archive.DoNodRef(&scene);
            info.RaceInterfaceFid.Set(scene.Get());
        }},
        {0x003, kReadOnly, [](Self&, CClassicArchive& archive) { DoUnusedNods(archive, 1); }},
        {0x004, kReadOnly, [](Self&, CClassicArchive& archive) { DoUnusedNods(archive, 1); }},
        {0x005, kReadOnly, [](Self&, CClassicArchive& archive) { DoUnusedNods(archive, 3); }},
        {0x006, kSaved, [](Self& info, CClassicArchive& archive) {
            // The file holds the name less one, except for the default 0xFFFFFFFF, which is stored
            // unchanged. A name of 5 is written as 4, and 4 is read back as 5.
            u32 stored = info.DefaultCamName == 0xFFFFFFFF ? info.DefaultCamName : info.DefaultCamName - 1;
            archive.DoNat32(&stored);
            info.DefaultCamName = stored == 0xFFFFFFFF ? stored : stored + 1;
        }},
        {0x007, kReadOnly, [](Self&, CClassicArchive& archive) { DoUnusedNods(archive, 3); }},
        {0x008, kSaved, [](Self& info, CClassicArchive& archive) {
            // The loop uses the length that DoCount leaves, so a loaded list need not have the
            // seven entries that the constructor makes.
            archive.DoCount(&info.TavokSkinsFids, sizeof(u32));
            for (FidNodRef<CMwNod>& fid : info.TavokSkinsFids) fid.Archive(archive);
        }},
        {0x009, kSaved, [](Self& info, CClassicArchive& archive) { archive.DoNodList(&info.Cameras); }},
        {0x00A, kSaved, [](Self& info, CClassicArchive& archive) { archive.DoNodRef(&info.DecoratorSolid); }},
        {0x00B, kSaved, [](Self& info, CClassicArchive& archive) {
            archive.DoNodRef(&info.StemMaterial);
            archive.DoNodRef(&info.StemBumpMaterial);
        }},
        {0x00C, kSaved, [](Self& info, CClassicArchive& archive) { info.RaceInterfaceFid.Archive(archive); }},
        {0x00D, kReadOnly, [](Self&, CClassicArchive& archive) {
            // The references are read one by one and dropped, because the archive must move past
            // them to reach the data that follows.
            std::vector<CMwNodRef<CSystemFid>> unused;
            archive.DoCount(&unused, sizeof(u32));
            for (CMwNodRef<CSystemFid>& fid : unused) archive.DoFid(&fid);
        }},
        {0x00E, kReadOnly, [](Self&, CClassicArchive& archive) { DoUnusedNods(archive, 4); }},
        {0x00F, kReadOnly, [](Self& info, CClassicArchive& archive) { info.ArchivePreviewSettings(archive); }},
        {0x010, kSaved, [](Self& info, CClassicArchive& archive) { info.BannerProfileFid.Archive(archive); }},
        {0x011, kReadOnly, [](Self&, CClassicArchive& archive) { DoUnusedNods(archive, 9); }},
        {0x012, kSaved, [](Self& info, CClassicArchive& archive) {
            info.ArchivePreviewSettings(archive);
            // Chunk 0x00F has the same settings without this angle, so an item that has only that
            // chunk keeps the default of 0.15.
            archive.DoReal(&info.OrbitalPreviewAngle);
        }},
        {0x013, kSaved, [](Self& info, CClassicArchive& archive) { archive.DoNodRef(&info.AudioEnvironmentInCar); }},
        {0x014, kSaved, [](Self& info, CClassicArchive& archive) { archive.DoNodRef(&info.BaseAttributes); }},
        {0x015, kSaved, [](Self& info, CClassicArchive& archive) { archive.DoUncheckedEnum(&info.ObjectInfoType); }},
        {0x016, kSaved, [](Self& info, CClassicArchive& archive) { info.DefaultSkinFid.Archive(archive); }},
        {0x017, kReadOnly, [](Self& info, CClassicArchive& archive) {
            u32 version = 0;
            // A bit-field has no address to hand to DoBool, so the value goes through a local
            // variable. Chunk 0x018 does the same, while chunk 0x01D stores all flags at once.
            bool isSet = false;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoBool(&isSet);
            info.Flags.IsFreelyAnchorable = isSet;
        }},
        {0x018, kReadOnly, [](Self& info, CClassicArchive& archive) {
            u32 version = 0;
            bool isSet = false;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoBool(&isSet);
            info.Flags.IsUsable = isSet;
        }},
        {0x019, kSaved, [](Self& info, CClassicArchive& archive) {
            // This is the version to write. When loading, CheckChunkVersion puts the version of
            // the file in its place.
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNodRef(&info.PhyModel);
            archive.DoNodRef(&info.VisModel);
            // Version 0 ends after VisModel, so reading another reference would run into whatever
            // follows.
            if (version >= 1) archive.DoNodRef(&info.VisModelStatic);
        }},
        {0x01A, kSaved, [](Self& info, CClassicArchive& archive) { archive.DoNodRef(&info.TrafficParams); }},
        {0x01B, kSaved, [](Self& info, CClassicArchive& archive) { archive.DoNodRef(&info.TurretParams); }},
        {0x01C, kSaved, [](Self& info, CClassicArchive& archive) {
            // Version 0 holds only the pivot positions, version 1 adds the box, and version 2 adds
            // the grid. PivotRotations are in none of them, so loading leaves them alone.
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoArray(&info.PivotPositions);
            if (version < 1) return;
            info.CubeCenter.Archive(archive);
            info.CubeSize.Archive(archive);
            if (version < 2) return;
            archive.DoReal(&info.GridHorizontalSize);
            archive.DoReal(&info.GridVerticalSize);
            info.GridOffset.Archive(archive);
        }},
        {0x01D, kSaved, [](Self& info, CClassicArchive& archive) { DoBits(archive, &info.Flags); }},
        {0x030FB000, kReadOnly, [](Self& info, CClassicArchive& archive) {
            // The one value to keep lies between a string and a file reference that are dropped,
            // so all three must be read in this order.
            CFastStringInt unused;
            FidNodRef<CMwNod> unusedFile;
            archive.DoStringInt(&unused);
            archive.DoNodRef(&info.BaseAttributes);
            unusedFile.Archive(archive);
        }},
        {0x030FB001, kReadOnly, [](Self& info, CClassicArchive& archive) { archive.DoUncheckedEnum(&info.ObjectInfoType); }},
    },
    .HeaderChunks = {
        {0x000, kSaved, [](Self& info, CClassicArchive& archive) { archive.DoUncheckedEnum(&info.ObjectInfoType); }},
        {0x001, kSaved, [](Self&, CClassicArchive& archive) {
            // A zero is written each time, and a number read from a file is ignored.
            u32 none = 0;
            archive.DoNat32(&none);
        }},
    },
};
// clang-format on

CGameCtnObjectInfo::CGameCtnObjectInfo()
{
    KeepIconFid = IconUseAutoRender = true;
    TavokSkinsFids.resize(7);
}

// Old items hold an object of a scene, which shows a model from another file. The item takes over that model.
void CGameCtnObjectInfo::SetModelFromObject(const CSceneObject* object)
{
    // If the object, its item, the solid or the model is missing, both fields stay unchanged. The
    // same goes for a model without a Fid.
    const CHmsItem* const item = object ? object->GetItem() : nullptr;
    const CPlugSolid* const solid = item ? item->GetSolid() : nullptr;
    if (solid && solid->Model && solid->Model->Fid)
        (item->Flags.IsVisionStatic ? VisModelStatic : VisModel) = solid->Model.Get();
}

// Chunks 0x00F and 0x012 share this layout, so a change to the order or number of fields here
// breaks the reading of both.
void CGameCtnObjectInfo::ArchivePreviewSettings(CClassicArchive& archive)
{
    GroundPoint.Archive(archive);
    archive.DoReal(&PainterGroundMargin);
    archive.DoReal(&OrbitalCenterHeightFromGround);
    archive.DoReal(&OrbitalRadiusBase);
}

// Looks the pack up anew on each call, so the result follows a change of DefaultSkinFid. Without a
// skin file or a pack manager, the stored link becomes null, too.
CSystemPackDesc* CGameCtnObjectInfo::GetDefaultSkinPackDesc()
{
    CSystemPackManager* const manager = CSystemPackManager::s_Instance;
    DefaultSkinPackDesc = DefaultSkinFid.Fid && manager ? &manager->GetPackDescForFid(*DefaultSkinFid.Fid) : nullptr;
    return DefaultSkinPackDesc.Get();
}

// Null can mean that the item has no attributes or that they are of another class. A caller cannot
// tell these cases apart.
CGameAttributes* CGameCtnObjectInfo::GetBaseAttributesOfClass(u32 attributesClassId) const
{
    return BaseAttributes && BaseAttributes->IsKindOf(attributesClassId) ? BaseAttributes.Get() : nullptr;
}

GmIso4 CGameCtnObjectInfo::GetPivotLocation(u32 index) const
{
    GmIso4 location;
    if (index >= PivotPositions.size()) return location;
    // For a pivot at (2, 0, 1), the item moves by (-2, 0, -1), which brings the pivot to the
    // origin.
    location.Transl = -PivotPositions[index];
    // PivotRotations can be shorter than PivotPositions. A pivot without a rotation gives a pure
    // translation.
    if (index >= PivotRotations.size()) return location;
    location.SetFromQuat(PivotRotations[index]);
    // A point is turned before the translation is added, so the translation must be turned as
    // well, or the pivot would miss the origin. This needs the rotation from the line above.
    location.Transl.MultMat3(location);
    return location;
}

// Tries `a` as the larger box first, then `b`. For (4, 2, 2) and (2, 1, 2), the quotients are (2,
// 2, 1), and IsFirstMultiple is set. With the boxes swapped, the first try fails at 0.5, and the
// second sets IsSecondMultiple with the same Ratio. All axes must agree: (4, 1, 1) and (2, 2, 1)
// give false.
bool CompareCubeSizes(const GmVec3& a, const GmVec3& b, SCubeRatio* ratio)
{
    constexpr float kTolerance = 1e-5f;
    *ratio = {};
    // Both boxes serve as divisors below, so sizes near zero have to be refused first. Negative
    // sizes fail here, too.
    for (u32 i = 0; i < 3; ++i)
        if (a[i] < kTolerance || b[i] < kTolerance) return false;
    // Equal boxes succeed with both flags false, so a caller must look at the return value and not
    // only at the flags.
    if (a == b) return true;
    const auto isMultiple = [&](const GmVec3& large, const GmVec3& small) {
        bool isWhole = true;
        for (u32 i = 0; i < 3; ++i) {
            ratio->Ratio[i] = large[i] / small[i];
            // The tolerance applies to the quotient, not to the sizes. It allows for rounding in
            // the division.
            isWhole &= std::fabs(ratio->Ratio[i] - std::round(ratio->Ratio[i])) <= kTolerance;
        }
        return isWhole;
    };
    ratio->IsFirstMultiple = isMultiple(a, b);
    // The second try overwrites Ratio. If it fails as well, the quotients b / a remain there, so
    // Ratio has a meaning only if one of the flags is set.
    if (!ratio->IsFirstMultiple) ratio->IsSecondMultiple = isMultiple(b, a);
    return ratio->IsFirstMultiple || ratio->IsSecondMultiple;
}
