/*
 * Lets tools read and push a vehicle's body, and keep named numbers in the vehicle. Functions that
 * need the body go through UseBody, which refuses when there is none, while the number functions
 * share m_Reals through FindReal and work without a body.
 */
#include "scene/vehicles/vehicle_script.h"

#include "core/chunk_rows.h"
#include "core/members/member_path.h"
#include "hms/physics/dyna_item.h"

#include <algorithm>

// The one chunk stores GameplayScript alone, so the contact fields and m_Reals are not in what
// this class saves.
MW_CLASS_TABLE(CSceneVehicleScript) = {
    .ClassId = 0x0A023000,
    .Factory = MwNew<CSceneVehicleScript>,
    .Members = {
        NODE(GameplayScript, CMwNod),
        NODE(Contact_Item1, CMwNod),
        NODE(Contact_Item2, CMwNod),
        FIELD(Contact_Material1),
        FIELD(Contact_Material2),
        FIELD(Contact_Normal),
        FIELD(Contact_Position),
        FIELD(Contact_RelativeSpeed),
        FIELD(Contact_Replacement),
        FIELD(Contact_StillExists),
        METHOD(AddVehicleForce, "Force", "Point"),
        METHOD(AddVehicleTorque, "Torque"),
        METHOD(AddWorldForce, "Force", "Point"),
        METHOD(GetVehiclePosition, "Position"),
        METHOD(GetVehicleRotation, "Rotation"),
        METHOD(GetVehicleSpeed, "Speed"),
        METHOD(GetReal, "Name", "Value"),
        METHOD(SetReal, "Name", "Value"),
        METHOD(LetReal, "Name", "Value"),
    },
    .Chunks = { {0x000, kSaved, STORES(it.GameplayScript)} },
};

// Calls `use` at once, so the lambdas below can capture by reference and use Body unchecked. On
// failure an output parameter keeps its old value.
template <class F> EMwParamResult CSceneVehicleScript::UseBody(const F& use)
{
    if (!Body) return kParamFailed;
    use();
    return kParamDone;
}

EMwParamResult CSceneVehicleScript::GetVehicleSpeed(GmVec3& speed)
{
    return UseBody([&] { speed = Body->LinearVelocity; });
}

EMwParamResult CSceneVehicleScript::GetVehiclePosition(GmVec3& position)
{
    return UseBody([&] { position = Body->Location.Transl; });
}

EMwParamResult CSceneVehicleScript::GetVehicleRotation(GmIso4& location)
{
    // Copies the whole transform, so the result holds the translation as well as the rotation.
    return UseBody([&] { location = Body->Location; });
}

EMwParamResult CSceneVehicleScript::AddVehicleTorque(const GmVec3& torque)
{
    return UseBody([&] { Body->AddLocalTorque(torque); });
}

EMwParamResult CSceneVehicleScript::AddVehicleForce(const GmVec3& force, const GmVec3& point)
{
    return UseBody([&] { Body->AddLocalForceAtLocalPoint(force, point); });
}

EMwParamResult CSceneVehicleScript::AddWorldForce(const GmVec3& force, const GmVec3& point)
{
    return UseBody([&] { Body->AddForceAtPoint(force, point); });
}

// The pointer aims into m_Reals, so don't keep it across a LetReal, whose emplace_back can move
// the elements.
float* CSceneVehicleScript::FindReal(const CFastString& name)
{
    const auto found = std::ranges::find(m_Reals, name, &std::pair<CFastString, float>::first);
    return found == m_Reals.end() ? nullptr : &found->second;
}

void CSceneVehicleScript::GetReal(const CFastString& name, float& value)
{
    const float* const real = FindReal(name);
    value = real ? *real : 0;
}

void CSceneVehicleScript::SetReal(const CFastString& declaredName, float value)
{
    if (float* real = FindReal(declaredName)) *real = value;
}

EMwParamResult CSceneVehicleScript::LetReal(const CFastString& newName, float value)
{
    // Keeps names unique, so the first match in FindReal is the only one.
    if (FindReal(newName)) return kParamFailed;
    m_Reals.emplace_back(newName, value);
    return kParamDone;
}
