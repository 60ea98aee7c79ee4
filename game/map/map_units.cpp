#include "game/map/map_units.h"

#include "game/map/cells.h"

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

// Turns the north to the direction. A place within a box is counted from its corner, which the size moves back to 0.
GmNat3 RotateOffset(const GmNat3& offset, u32 dir, const GmNat3& last = {})
{
    const auto [x, y, z] = offset;
    switch (dir) {
    case kEast:
        return { last.z - z, y, x };
    case kSouth:
        return { last.x - x, y, last.z - z };
    case kWest:
        return { z, y, last.x - x };
    default:
        return offset;
    }
}

// clang-format off
constexpr SMapUnit kUnits[] = {
    {"GetNextDir", Dir, {Dir}, [](Arguments a) { return ToSlot(NextCardinal(a[0].Word)); }},
    {"GetPreviousDir", Dir, {Dir}, [](Arguments a) { return ToSlot(PrevCardinal(a[0].Word)); }},
    {"GetOpposedDir", Dir, {Dir}, [](Arguments a) { return ToSlot(OppositeSide(a[0].Word)); }},
    {"AddDirs", Dir, {Dir, Dir}, [](Arguments a) { return ToSlot(AddCardinal(a[0].Word, a[1].Word)); }},
    {"SubDirs", Dir, {Dir, Dir}, [](Arguments a) { return ToSlot(SubCardinal(a[0].Word, a[1].Word)); }},
    {"GetNeighbourCoord", Cell, {Cell, Dir}, [](Arguments a) { return ToSlot(MoveBySide(ToCell(a[0]), a[1].Word)); }},
    {"GetRotatedOffset", Cell, {Cell, Dir}, [](Arguments a) { return ToSlot(RotateOffset(ToCell(a[0]), a[1].Word)); }},
    {"GetRotatedOffsetPositive", Cell, {Cell, Dir, Cell}, [](Arguments a) {
        const GmNat3 size = ToCell(a[2]);
        return ToSlot(RotateOffset(ToCell(a[0]), a[1].Word, { size.x - 1, 0, size.z - 1 }));
    }},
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
