#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "core/nod.h"

// What the tunings of all kinds of vehicles have.
class CPlugVehiclePhyTuning : public CMwNod {
    MW_CLASS(CPlugVehiclePhyTuning, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }

    CMwId Id;
    CMwNodRef<CMwNod> ExtraNod; // files keep this and the next field, but no code uses them
    float ExtraReal = 0;
    bool InTuningCycle = false;
};

// The tunings of a vehicle, which drives with the selected one.
class CPlugVehiclePhyTunings : public CMwNod {
    MW_CLASS(CPlugVehiclePhyTunings, CMwNod)

    CPlugVehiclePhyTuning* GetSelected() const;
    // A checksum of the selected tuning, by which tools can tell whether two computers have the same one. The checksum
    // does not depend on the form of the files. The text is empty without a selection.
    CFastString GetCrc() const;

    void Add(CPlugVehiclePhyTuning* tuning); // ignores a tuning that is not of the class ItemClassId
    void RemoveAt(u32 index);

    CFastBuffer<CMwNodRef<CPlugVehiclePhyTuning>> Tunings;
    u32 ItemClassId = ClassIdOf<CPlugVehiclePhyTuning>;
    u32 SelectedIndex = 0;
};
