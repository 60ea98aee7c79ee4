#pragma once

#include "scene/vehicles/vehicle.h"

// A vehicle that tools can drive, by forces on its body. Tools can also keep numbers in the vehicle, each under a name.
class CSceneVehicleScript : public CSceneVehicle {
    MW_CLASS(CSceneVehicleScript, CSceneVehicle)

    CMwNodRef<CMwNod> GameplayScript;
    SHmsDynaItem* Body = nullptr; // not owned by the vehicle

    // The latest contact.
    CMwNodRef<CMwNod> Contact_Item1, Contact_Item2;
    u32 Contact_Material1 = 0, Contact_Material2 = 0;
    GmVec3 Contact_Normal, Contact_Position, Contact_RelativeSpeed, Contact_Replacement;
    bool Contact_StillExists = false;

private:
    // Functions that fail if the vehicle has no body.
    template <class F> EMwParamResult UseBody(const F& use);
    EMwParamResult GetVehicleSpeed(GmVec3& speed);
    EMwParamResult GetVehiclePosition(GmVec3& position);
    EMwParamResult GetVehicleRotation(GmIso4& location);
    EMwParamResult AddVehicleTorque(const GmVec3& torque);
    EMwParamResult AddVehicleForce(const GmVec3& force, const GmVec3& point);
    EMwParamResult AddWorldForce(const GmVec3& force, const GmVec3& point);
    // LetReal must declare a name first. For other names, GetReal gives 0, and SetReal does nothing.
    void GetReal(const CFastString& name, float& value);
    void SetReal(const CFastString& declaredName, float value);
    EMwParamResult LetReal(const CFastString& newName, float value); // fails if `newName` is declared already
    float* FindReal(const CFastString& name);

    std::vector<std::pair<CFastString, float>> m_Reals;
};
