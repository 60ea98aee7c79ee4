#include "motion/tracks/func.h"

#include "core/chunk_rows.h"
#include "core/class_registry.h"
#include "core/members/member_kind.h"

using SEntry = SMwMemberPath::SEntry;

MW_CLASS_TABLE(CMotionFunc) = {
    .ClassId = 0x08027000,
    .Factory = MwNew<CMotionFunc>,
    .Members = { NODE(Func, CMwNod, SET(SetFunc)) },
    .Chunks = { { 0x000, kSaved, RUNS(archive.DoNodRef(&it.Func); it.ArchivePaths(archive)) } },
};

namespace {

// Reads or writes one step of a path to a member. Returns false if a file names a kind of step, or a member, that this
// program does not have.
bool ArchiveEntry(CClassicArchive& archive, u32 kind, SEntry& entry)
{
    if (kind > SEntry::IdKey) return false;
    entry.Kind = decltype(entry.Kind)(kind);
    if (kind == SEntry::Member) {
        u32 id = entry.Info ? entry.Info->Id() : 0;
        archive.DoNat32Hex(&id);
        if (!archive.IsWriting) entry.Info = GetMemberInfoById(id);
        return entry.Info;
    }
    if (kind == SEntry::Index) return archive.DoNat32(&entry.Value), true;
    CMwId key;
    key.Value = entry.Value;
    CFastString text = archive.IsWriting ? key.GetText() : "";
    DoFields(archive, true, text);
    key.SetText(text);
    entry.Value = key.Value;
    return true;
}

// Reads or writes the kinds of all steps of a path, then the steps themselves. A path with an unknown step is read as
// an empty one.
void ArchivePath(CClassicArchive& archive, SMwMemberPath& path)
{
    std::vector<u32> kinds;
    for (const SEntry& entry : path.Entries) kinds.push_back(entry.Kind);
    DoList(archive, kinds);
    path.Entries.resize(kinds.size());
    bool isSound = true;
    for (size_t i = 0; i < kinds.size(); ++i) isSound &= ArchiveEntry(archive, kinds[i], path.Entries[i]);
    if (!isSound) path.Entries.clear();
}

// Paths come from files: they may change values, but neither run actions nor replace nodes.
bool TakesValue(const SMwMemberPath& path, EMwParam kind)
{
    const auto [member, type] = path.GetTargetInfo();
    return member && (member->Access & kWrite) && type == kind && type != EMwParam::Action && type != EMwParam::Proc &&
           type != EMwParam::Class && !IsList(type);
}

} // namespace

void CMotionFunc::SetFunc(CMwNod* func)
{
    Func = func;
    InputPathInFunc = OutputPathInFunc = {};
}

void CMotionFunc::ArchivePaths(CClassicArchive& archive)
{
    for (SMwMemberPath* path : { &TargetPathInOwner, &InputPathInFunc, &OutputPathInFunc }) ArchivePath(archive, *path);
}

void CMotionFunc::Run()
{
    if (!Func || !GetOwner() || !TakesValue(InputPathInFunc, EMwParam::Real)) return;
    const float input = GetNormedValue();
    SMwParamValue output;
    if (Func->ParamSetByPath(InputPathInFunc, &input) == kParamDone &&
        Func->ParamGetByPath(OutputPathInFunc, &output) == kParamDone &&
        TakesValue(TargetPathInOwner, OutputPathInFunc.GetTargetInfo().Type))
        GetOwner()->GetNod().ParamSetByPath(TargetPathInOwner, output.Ptr);
}
