#pragma once

#include "core/nod_link.h"
#include "game/map/blocks/block_info.h"

// What distinguishes the kinds of blocks: the slots for the pieces of their variants, and the cells of a new model.
struct SBlockKindInfo {
    u32 ClassId;
    EBlockKind Kind;
    std::initializer_list<const char*> GroundSlots, AirSlots;
    u32 DefaultUnitCount = 1; // how many cells a new model has, one above the other
};

// Declares a kind that adds nothing to the base class.
#define BLOCK_KIND(name)                                                                                               \
    class name : public CGameCtnBlockInfo {                                                                            \
        MW_CLASS(name, CGameCtnBlockInfo)                                                                              \
    }
BLOCK_KIND(CGameCtnBlockInfoClassic);
BLOCK_KIND(CGameCtnBlockInfoSlope);
// Terrain: the ground of one zone, and the ground where several zones meet.
BLOCK_KIND(CGameCtnBlockInfoFlat);
BLOCK_KIND(CGameCtnBlockInfoTransition);

// A block of terrain between two zones.
class CGameCtnBlockInfoFrontier : public CGameCtnBlockInfo {
    MW_CLASS(CGameCtnBlockInfoFrontier, CGameCtnBlockInfo)

    CGameCtnBlockInfoFrontier();

    // False: the model may lack the cells for the height between its two zones. If it has only one cell, the collection
    // adds the others.
    bool HasHeightUnits = false;
};

class CGameCtnBlockInfoRoad : public CGameCtnBlockInfo {
    MW_CLASS(CGameCtnBlockInfoRoad, CGameCtnBlockInfo)

    CMwNodRef<CGameCtnBlockInfoSlope> Slope;
};

// A model whose blocks fill a rectangle together: it has pieces for the middle, the sides and the corners.
class CGameCtnBlockInfoRectAsym : public CGameCtnBlockInfo {
    MW_CLASS(CGameCtnBlockInfoRectAsym, CGameCtnBlockInfo)

    // Turns the slot of a side by `dir`. `unturnedSlot` and the result run from 1 for North to 4 for West.
    static u32 GetTShapedSlot(u32 unturnedSlot, u32 dir) { return (unturnedSlot + dir - 1) % 4 + 1; }
    // Turns the slot of a corner by `dir`. `unturnedSlot` and the result run from 5 for North-West to 8 for South-West.
    static u32 GetCornerSlot(u32 unturnedSlot, u32 dir) { return (unturnedSlot + dir - 5) % 4 + 5; }
};

enum class EClipType : u32 { ClassicClip, FreeClipSide, FreeClipTop, FreeClipBottom };
template <>
inline constexpr SMwEnum EnumOf<EClipType> = { "EnumClipType::",
                                               { "ClassicClip", "FreeClipSide", "FreeClipTop", "FreeClipBottom" } };

// The end of a block at one side of a cell. Two blocks connect if their clips there fit together. A clip is also the
// block that closes a side which is left open.
class CGameCtnBlockInfoClip : public CGameCtnBlockInfo {
    MW_CLASS(CGameCtnBlockInfoClip, CGameCtnBlockInfo)

    CGameCtnBlockInfoClip();
    void Archive(CClassicArchive& archive) override;
    void OnArchiveRead() override;
    EBlockKind GetKind() const override { return IsFreeClip() ? EBlockKind::FreeClip : EBlockKind::Clip; }

    bool IsFreeClip() const { return ClipType != EClipType::ClassicClip; }
    bool HasSameIdentity(const CGameCtnBlockInfoClip& other) const; // ignores the authors
    bool IsCompatibleClip(const CGameCtnBlockInfoClip* other) const;
    bool IsCompatibleFreeClip(const CGameCtnBlockInfoClip& replacingClip, u32 dirThis, u32 dirReplacing) const;

    CMwId ASymmetricalClipId; // the clip to which this one connects; unassigned: to clips of the same name
    EClipType ClipType = EClipType::ClassicClip;
    bool IsFullFreeClip = false;
    bool IsExclusiveFreeClip = false;
    bool CanBeDeletedByFullFreeClip = true;
    bool HasPassingPoint = false;
    float PassingPointPosX = 0, PassingPointPosY = 0, PassingPointRoll = 0, PassingPointPitch = 0;

    // While a clip is being read, variants that use it may be loaded. Their UpdateDerived is called once more when the
    // clip has been read.
    bool IsBeingRead() const;
    void UpdateAfterReading(CGameCtnBlockInfoVariant& variant) { m_VariantsToUpdate.emplace_back(&variant); }

private:
    bool ConnectsTo(const CGameCtnBlockInfoClip& other) const;
    void ReadOldPartner(CClassicArchive& archive);

    enum class EReading { NotYet, Now, Done } m_Reading = EReading::NotYet;
    std::vector<CMwNodLink<CGameCtnBlockInfoVariant>> m_VariantsToUpdate;
};

enum class EPylonAmount : u32 { Four, Eight };
template <> inline constexpr SMwEnum EnumOf<EPylonAmount> = { "PylonAmount", { "Pylons x 4", "Pylons x 8" } };
enum class EPylonPlacement : u32 { RoadCore, RoadExterior };
template <>
inline constexpr SMwEnum EnumOf<EPylonPlacement> = { "PylonPlacement",
                                                     { "Sustain Road Core", "Sustain Road Exterior" } };

// A pylon: it holds up blocks that stand in the air.
class CGameCtnBlockInfoPylon : public CGameCtnBlockInfo {
    MW_CLASS(CGameCtnBlockInfoPylon, CGameCtnBlockInfo)

    CGameCtnBlockInfoPylon() { IsInternal = true; }
    void OnArchiveRead() override;

    EPylonAmount PylonAmount = EPylonAmount::Eight;
    EPylonPlacement PylonPlacement = EPylonPlacement::RoadExterior;
    float PylonOffset = 4;
    s32 BlockHeightOffset = -1;
};
