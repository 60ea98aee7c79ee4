#include "function/enum.h"

#include "core/archive.h"
#include "core/ref_buffer.h"
#include "plug/shading/shader.h"

#include <algorithm>

// A shader that shows a picture on a control is out of the scene's light.
static void PrepareValue(CMwNod* value)
{
    if (!value || !value->IsKindOf(CPlugShader::ClassInfo.ClassId)) return;
    CPlugShader& shader = static_cast<CPlugShader&>(*value);
    shader.SetShadowRecvGroups(0);
    shader.RenderFlags.ProjectorReceiver = false;
    shader.RenderFlags.IsFogEyeZEnable = shader.RenderFlags.IsFogPlaneEnable = false;
}

static void SetValueSlot(void* slot, CMwNod* value)
{
    MwSetCounted(slot, value);
    PrepareValue(value);
}

// clang-format off
MW_CLASS_TABLE(CFuncEnum) = {
    .ClassId = 0x0500E000,
    .Factory = MwNew<CFuncEnum>,
    .Members = {
        ROW(Values, ParamKind<decltype(Values)>, .Offset = offsetof(Self, Values), .Array = ArrayOps<decltype(Values)>,
            .Slot = {ClassIdOf<CPlug>, MwGetCounted, SetValueSlot}, .Access = kReadWrite | kAdd | kRemove,
            .ElementName = "Solid", ADD(AddValue), SUB(RemoveValue)),
        FIELD(WantedCount, SET(SetWantedCount)),
        FIELD(AtlasX, SET(SetAtlasX)),
        FIELD(AtlasY, SET(SetAtlasY)),
        FIELD(ValuesAtlasYs),
        FIELD(MinTexCoord),
        FIELD(MaxTexCoord),
        FIELD(TexSize),
        NODE(IconIndexs, CMwRefBuffer),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& func, CClassicArchive& archive) {
            archive.DoNodRefs(&func.Values);
            func.ForgetCells();
            func.WantedCount = 0;
        }},
        {0x001, kReadOnly, [](Self& func, CClassicArchive& archive) {
            archive.DoNat32(&func.WantedCount);
            archive.DoNodRefs(&func.Values);
            func.ForgetCells();
        }},
        {0x002, kReadOnly, [](Self& func, CClassicArchive& archive) { func.Id.Archive(archive); }},
        {0x003, kReadOnly, [](Self& func, CClassicArchive& archive) { archive.DoNat32(&func.AtlasX); }},
        {0x004, kReadOnly, [](Self& func, CClassicArchive& archive) { func.ArchiveAll(archive); }},
        {0x005, kSaved, [](Self& func, CClassicArchive& archive) {
            func.ArchiveAll(archive);
            func.MinTexCoord.Archive(archive);
            func.MaxTexCoord.Archive(archive);
        }},
        {0x006, kSaved, [](Self& func, CClassicArchive& archive) { archive.DoNodRef(&func.IconIndexs); }},
        {0x007, kSaved, [](Self& func, CClassicArchive& archive) { func.TexSize.Archive(archive); }},
    },
};
// clang-format on

void CFuncEnum::ArchiveAll(CClassicArchive& archive)
{
    archive.DoNat32(&WantedCount);
    archive.DoNodRefs(&Values);
    Id.Archive(archive);
    archive.DoNat32(&AtlasX);
    archive.DoNat32(&AtlasY);
    archive.DoArray(&ValuesAtlasYs);
}

void CFuncEnum::OnArchiveRead()
{
    SetAtlasX(AtlasX);
    SetAtlasY(AtlasY);
    for (const CMwNodRef<CPlug>& value : Values) PrepareValue(value.Nod());
}

void CFuncEnum::SetAtlasX(u32 count) { AtlasX = std::max(count, 1u); }
void CFuncEnum::SetAtlasY(u32 count) { AtlasY = std::max(count, 1u); }

void CFuncEnum::AddValue(CPlug* value)
{
    if (!value || WantedCount != 0) return;
    ValuesAtlasYs.resize(Values.size(), kNoCell);
    Values.push_back(value);
    ValuesAtlasYs.push_back(kNoCell);
    PrepareValue(value);
}

void CFuncEnum::RemoveValue(u32 index)
{
    if (index >= Values.size()) return;
    if (WantedCount != 0) {
        Values[index] = nullptr;
        return;
    }
    Values.erase(Values.begin() + index);
    if (index < ValuesAtlasYs.size()) ValuesAtlasYs.erase(ValuesAtlasYs.begin() + index);
}

void CFuncEnum::SetWantedCount(u32 count)
{
    if (count > kMaxCount) return;
    WantedCount = count;
    if (count == 0) return;
    Values.resize(count);
    ValuesAtlasYs.resize(count, kNoCell);
}
