/*
 * Saves and loads a container's children and the state of its controls. ArchiveContent stores the
 * children with the container itself, unless AcceptOwnControls is set; ArchiveState then stores
 * them for the single copy. Both go through ArchiveChildren and ArchiveChild. The same methods
 * read and write, depending on archive.IsWriting, so both directions must handle the same fields
 * in the same order. ArchiveState handles the controls' state last, because loading looks up
 * children that must exist by then.
 */
#include "control/container.h"
#include "core/chunk_rows.h"
#include "core/commands/cmd_block.h"
#include "core/known_version.h"
#include "scene/objects/mobil_ptr.h"

#include <algorithm>

void CControlContainer::ArchiveContent(CClassicArchive& archive)
{
    DoFields(archive, AcceptOwnControls, UseScript, CreateScript);
    // Without a script, UseScript must not stay set, or ArchiveChildren would leave children
    // marked as created by a script out of the next save.
    if (!archive.IsWriting && !CreateScript) UseScript = false;
    if (!AcceptOwnControls) ArchiveChildren(archive);
}

void CControlContainer::ArchiveChildren(CClassicArchive& archive)
{
    std::vector<u32> indices;
    for (u32 i = 0; archive.IsWriting && i < Childs.size(); ++i) {
        CControlBase& child = *Childs[i];
        if (child.IsNotArchived || (UseScript && child.IsCreatedByScript)) continue;
        // From here on the child counts as an ordinary one, so it is still saved if UseScript is
        // set later.
        child.IsCreatedByScript = false;
        indices.push_back(i);
    }
    // Written as 0 and ignored on loading, but it must stay, or the fields after it would be read
    // from the wrong place.
    DoFields(archive, u32());
    if (archive.IsWriting) {
        DoFields(archive, u32(indices.size()));
        for (u32 index : indices) ArchiveChild(archive, index, &Childs[index]);
        return;
    }
    archive.DoCount(&indices, 2 * sizeof(u32));
    for (size_t i = 0; i < indices.size(); ++i) {
        CMwNodRef<CControlBase> child;
        // The index is the place the child will get. A null child takes no place: with two
        // children present, if the first one loaded is null, the next is loaded for index 2 again.
        ArchiveChild(archive, u32(Childs.size()), &child);
        if (!child) continue;
        Childs.push_back(child);
        child->Parent = this;
    }
}

void CControlContainer::ArchiveChild(CClassicArchive& archive, u32, CMwNodRef<CControlBase>* child)
{
    enum EEncoding : u32 { Plain = 1, ByModel, InTable };
    EEncoding encoding = InTable;
    DoFields(archive, encoding);
    if (encoding == Plain) {
        DoFields(archive, *child);
    } else if (encoding == ByModel || encoding == InTable) {
        CMwNodRef<CSceneMobil> mobil = child->Get();
        DoMobilPtr(archive, &mobil, encoding == InTable);
        auto* const control = NodAs<CControlBase>(mobil.Get());
        if (mobil && !control) archive.ThrowCorrupted("A container holds an object that is not a control");
        if (!archive.IsWriting) *child = control;
    } else
        archive.ThrowCorrupted("A control is stored in a form that this program does not know", kNewerVersionCode);
    // ArchiveChildren sets Parent right after each child is loaded, so a control listed twice is
    // caught here the second time. A control that holds this container would close a cycle.
    if (!archive.IsWriting && *child && ((*child)->Parent || IsSameOrInside(**child)))
        archive.ThrowCorrupted("A control lies in two containers, or in itself");
}

// The search stops at a container that accepts its own controls, so no container in the result
// lies inside another. ArchiveState can therefore empty one without removing the next.
void CControlContainer::CollectOwnControlContainers(std::vector<CMwNodRef<CControlContainer>>& acceptingOwnControls,
                                                    bool includeModelled)
{
    if (AcceptOwnControls) {
        acceptingOwnControls.emplace_back(this);
        return;
    }
    for (const CMwNodRef<CControlBase>& child : Childs)
        if (auto* const container = NodAs<CControlContainer>(child.Get());
            container && (includeModelled || !container->GetModel()))
            container->CollectOwnControlContainers(acceptingOwnControls, includeModelled);
}

void CControlContainer::ClearModel()
{
    CControlBase::ClearModel();
    std::vector<CMwNodRef<CControlContainer>> containers;
    CollectOwnControlContainers(containers, false);
    // From now on ArchiveContent saves the children of these containers, and ArchiveState no
    // longer does.
    for (const CMwNodRef<CControlContainer>& container : containers) container->AcceptOwnControls = false;
}

void CControlContainer::ArchiveState(CClassicArchive& archive)
{
    CControlBase::ArchiveState(archive);
    u32 version = 3;
    if (!CheckChunkVersion(archive, &version)) return;
    std::vector<CMwNodRef<CControlContainer>> containers;
    CollectOwnControlContainers(containers, version < 2);
    u32 count = u32(containers.size());
    DoFields(archive, count);
    if (archive.IsWriting) {
        for (const CMwNodRef<CControlContainer>& container : containers) {
            DoFields(archive, container->Id);
            container->ArchiveChildren(archive);
        }
    } else {
        // Empties the containers even if the file lists no children for them, so what came from
        // the model does not mix with what is loaded.
        for (const CMwNodRef<CControlContainer>& container : containers) container->RemoveAllControls();
        for (; count > 0; --count) {
            if (containers.empty()) archive.ThrowCorrupted("The file has controls for a container that does not exist");
            const auto id = ReadField<CMwId>(archive);
            const auto place = std::ranges::find(containers, id, [](const auto& container) { return container->Id; });
            (place == containers.end() ? containers.front() : *place)->ArchiveChildren(archive);
        }
    }
    u8 ofControls = 0xFF; // the newest version, because the file does not tell the version of the controls' state
    if (version >= 3) ArchiveControlState(archive, &ofControls);
}

// The state of each child is stored as a block of its own, so that programs without this child can skip it. Children
// without an id are left out: they could not be found again, and an empty id marks the end of the list.
void CControlContainer::ArchiveControlState(CClassicArchive& archive, u8* version)
{
    *version = 1;
    const auto children = Childs;
    if (archive.IsWriting) {
        for (const CMwNodRef<CControlBase>& child : children) {
            CClassicBufferMemory state;
            CClassicArchive inner(state, CClassicArchive::Writes, archive.ChunkAudience);
            u8 ofChild = 0;
            if (child->Id.IsAssigned()) child->ArchiveControlState(inner, &ofChild);
            // Covers children without an id as well as those that wrote nothing.
            if (state.Bytes.empty()) continue;
            DoFields(archive, child->Id, ofChild);
            archive.DoArray(&state.Bytes);
        }
        DoFields(archive, CMwId());
        return;
    }
    for (;;) {
        const auto id = ReadField<CMwId>(archive);
        if (!id.IsAssigned()) break;
        auto ofChild = ReadField<u8>(archive);
        CClassicBufferMemory state;
        archive.DoArray(&state.Bytes);
        CControlBase* const child = FindControlById(id, false);
        // The child's bytes have been read already, so the archive stands at the next id.
        if (!child) continue;
        CClassicArchive inner(state, CClassicArchive::Reads, archive.ChunkAudience);
        child->ArchiveControlState(inner, &ofChild);
        if (state.GetPosition() != state.GetSize())
            archive.ThrowCorrupted("The stored state belongs to another control");
    }
}
