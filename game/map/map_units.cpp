#include "game/map/map_units.h"

#include "game/map/blocks/block_info_variant.h"

namespace {

enum EKind { Dir, Cell };
using Arguments = std::span<const SScriptSlot>;

struct SMapUnit {
    const char* Name;
    EKind Result;
    std::initializer_list<EKind> Parameters;
    SScriptSlot (*Run)(Arguments arguments);
};

class CMapUnit : public CScriptLibraryFunction {
public:
    explicit CMapUnit(const SMapUnit& unit) : CScriptLibraryFunction(unit.Name), m_Unit(unit) {}

    const SScriptType* Declare(CScriptTypes& types, std::vector<const SScriptType*>* parameters) const override
    {
        const SScriptType* const kinds[] = {
            types.Get({ .Kind = EScriptType::Enum, .Enum = EnumOfValue<ECardinalDir> }),
            types.Get(EScriptType::Int3),
        };
        for (const EKind kind : m_Unit.Parameters) parameters->push_back(kinds[kind]);
        return kinds[m_Unit.Result];
    }
    void Invoke(CScriptExecutionContext&, Arguments arguments, SScriptSlot& result) const override
    {
        result = m_Unit.Run(arguments);
    }

private:
    const SMapUnit& m_Unit;
};

SScriptSlot ToSlot(u32 dir) { return { .Word = dir }; }
SScriptSlot ToSlot(const GmNat3& cell) { return { .Integers = { s32(cell.x), s32(cell.y), s32(cell.z) } }; }
GmNat3 ToCell(const SScriptSlot& slot)
{
    return { u32(slot.Integers[0]), u32(slot.Integers[1]), u32(slot.Integers[2]) };
}

SScriptSlot RotateOffset(const SScriptSlot& offset, u32 dir, const GmNat3& size)
{
    const auto& [x, y, z] = offset.Integers;
    const GmInt3 turned = RotateUnitOffset({ x, y, z }, size, dir);
    return { .Integers = { turned.x, turned.y, turned.z } };
}

// clang-format off
constexpr SMapUnit kUnits[] = {
    {"GetNextDir", Dir, {Dir}, [](Arguments a) { return ToSlot(NextCardinal(a[0].Word)); }},
    {"GetPreviousDir", Dir, {Dir}, [](Arguments a) { return ToSlot(PrevCardinal(a[0].Word)); }},
    {"GetOpposedDir", Dir, {Dir}, [](Arguments a) { return ToSlot(OppositeSide(a[0].Word)); }},
    {"AddDirs", Dir, {Dir, Dir}, [](Arguments a) { return ToSlot(AddCardinal(a[0].Word, a[1].Word)); }},
    {"SubDirs", Dir, {Dir, Dir}, [](Arguments a) { return ToSlot(SubCardinal(a[0].Word, a[1].Word)); }},
    {"GetNeighbourCoord", Cell, {Cell, Dir}, [](Arguments a) { return ToSlot(MoveBySide(ToCell(a[0]), a[1].Word)); }},
    {"GetRotatedOffset", Cell, {Cell, Dir}, [](Arguments a) { return RotateOffset(a[0], a[1].Word, {1, 1, 1}); }},
    {"GetRotatedOffsetPositive", Cell, {Cell, Dir, Cell},
     [](Arguments a) { return RotateOffset(a[0], a[1].Word, ToCell(a[2])); }},
};
// clang-format on

} // namespace

const CScriptLibraryDefined& MapUnitsLibrary()
{
    static const CScriptLibraryDefined s_Library = [] {
        CScriptLibraryDefined library{ "MapUnits", {} };
        for (const SMapUnit& unit : kUnits) library.Functions.push_back(std::make_unique<CMapUnit>(unit));
        return library;
    }();
    return s_Library;
}
