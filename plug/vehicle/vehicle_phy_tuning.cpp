/*
 * Keeps a list of tunings and the index of the selected one. Tools change the list through Add and
 * RemoveAt, which admit only the list's item class and pull the index back when the list gets too
 * short for it. They can also read a checksum of the selected tuning.
 */
#include "plug/vehicle/vehicle_phy_tuning.h"

#include "core/compress.h"
#include "core/text/format.h"
#include "plug/physics/strict_version.h"
#include "system/archive_nod.h"

// clang-format off
MW_CLASS_TABLE(CPlugVehiclePhyTuning) = {
    .ClassId = 0x090EB000,
    .Factory = MwNew<CPlugVehiclePhyTuning>,
    .Members = {FIELD(InTuningCycle)},
    .Chunks = {
        {0x000, kSaved, STORES(it.Id, it.ExtraNod, it.ExtraReal)},
        {0x001, kSaved, STORES(it.InTuningCycle)},
    },
};

MW_CLASS_TABLE(CPlugVehiclePhyTunings) = {
    .ClassId = 0x090EC000,
    .Factory = MwNew<CPlugVehiclePhyTunings>,
    .Members = {
        VALUE(CFastString, Crc, .Access = kRead, GET(GetCrc)),
        NODE(Tunings, CPlugVehiclePhyTuning, .Access = kReadWrite | kAdd | kRemove, .ElementName = "Tuning",
             ADD(Add), SUB(RemoveAt)),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& list, CClassicArchive& archive) {
            archive.DoNodList(&list.Tunings);
            // An index from a file may lie beyond the list, so GetSelected and GetCrc test it.
            archive.DoNat32(&list.SelectedIndex);
        }},
    },
};
// clang-format on

CPlugVehiclePhyTuning* CPlugVehiclePhyTunings::GetSelected() const
{
    return SelectedIndex < Tunings.size() ? Tunings[SelectedIndex].Get() : nullptr;
}

// The checksum covers the saved form of the selected tuning, without editor data. It is empty when
// the index is beyond the list, and FFFFFFFF when the entry is null or cannot be saved.
CFastString CPlugVehiclePhyTunings::GetCrc() const
{
    if (SelectedIndex >= Tunings.size()) return {};
    CClassicBufferMemory file;
    CPlugVehiclePhyTuning* const tuning = GetSelected();
    if (!tuning || !CSystemArchiveNod::SaveNodToBuffer(file, *tuning, kSaveWithoutEditorData)) return "FFFFFFFF";
    return Format("%08X", ComputeCrc32(file.Bytes));
}

void CPlugVehiclePhyTunings::Add(CPlugVehiclePhyTuning* tuning)
{
    if (tuning && tuning->IsKindOf(ItemClassId)) Tunings.emplace_back(tuning);
}

void CPlugVehiclePhyTunings::RemoveAt(u32 index)
{
    if (index >= Tunings.size()) return;
    Tunings.erase(Tunings.begin() + index);
    // The test against 0 keeps the unsigned index from wrapping when the last entry goes.
    if (SelectedIndex != 0 && SelectedIndex >= Tunings.size()) --SelectedIndex;
}
