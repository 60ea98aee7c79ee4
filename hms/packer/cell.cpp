/*
 * Keeps each object of a cell either in a batch or in the list of single objects, and moves it
 * between the two as objects come and go. The object's Batch pointer tells which it is: Pack()
 * clears it for a single object, and Unpack() reads it to know where to look, so Unpack() needs an
 * object that was packed before. Elements are found by address, and a removal changes the order of
 * a list.
 */
#include "hms/packer/cell.h"

// Removes the first element for which `projection` returns `key`. The last element takes its place.
template <class T, class Key, class Projection = std::identity>
static void RemoveFirst(std::vector<T>& list, const Key* key, Projection projection = {})
{
    const auto found = std::ranges::find(list, key, projection);
    if (found == list.end()) return;
    std::swap(*found, list.back());
    list.pop_back();
}

bool CHmsVPackerCell::IsInUse() const
{
    return !Objects.empty() || !LodNodes.empty() || !BallLights.empty() || !SpotLights.empty();
}

void CHmsVPackerCell::Pack(SHmsVPackerObject& object)
{
    if (Key.IsInGrid() && object.IsPackable()) {
        if (SHmsVPackerBatch* batch = FindBatch(object)) return batch->Add(object);
        if (SHmsVPackerObject* partner = FindPartner(object)) return NewBatch(object, *partner);
    }
    object.Batch = nullptr; // after CHmsZoneVPacker::Build(), this may still point to a batch that is gone
    SingleObjects.push_back(&object);
}

SHmsVPackerBatch* CHmsVPackerCell::FindBatch(const SHmsVPackerObject& object) const
{
    for (const auto& batch : Batches)
        if (batch->CanTake(object)) return batch.get();
    return nullptr;
}

SHmsVPackerObject* CHmsVPackerCell::FindPartner(const SHmsVPackerObject& object) const
{
    // SingleObjects also holds objects that cannot be packed, so the partner has to be tested,
    // too.
    for (SHmsVPackerObject* single : SingleObjects)
        if (object.CanMergeWith(*single, single->Location, single->VertexCount) && single->IsPackable()) return single;
    return nullptr;
}

void CHmsVPackerCell::NewBatch(SHmsVPackerObject& object, SHmsVPackerObject& partner)
{
    RemoveFirst(SingleObjects, &partner);
    SHmsVPackerBatch& batch = *Batches.emplace_back(std::make_unique<SHmsVPackerBatch>(object));
    // If just one of the two has a LodNode, the other one, which the batch draws, is added first.
    batch.Add(partner.LodNode ? object : partner);
    batch.Add(partner.LodNode ? partner : object);
}

void CHmsVPackerCell::Unpack(SHmsVPackerObject& object)
{
    SHmsVPackerBatch* const batch = object.Batch;
    if (!batch) return RemoveFirst(SingleObjects, &object);
    batch->Remove(object);
    // This destroys the batch, so `batch` must not be used afterwards.
    if (batch->IsEmpty()) RemoveFirst(Batches, batch, &std::unique_ptr<SHmsVPackerBatch>::get);
}

void CHmsVPackerCell::AddLodNode(SHmsVPackerLodNode& node)
{
    if (std::ranges::count(node.OctreeKeys, Key)) return;
    node.OctreeKeys.push_back(Key);
    LodNodes.push_back(&node);
    // With far distances of 50, 100 and 400, this takes 100, past which only the last level is
    // left. The tree needs at least two levels.
    LargestLodDistance = std::max(LargestLodDistance, node.Tree->GetFarZs().end()[-2]);
}

void CHmsVPackerCell::RemoveLight(const CHmsCorpusLight& light)
{
    RemoveFirst(BallLights, &light, &SLightBallLoc::Corpus);
    RemoveFirst(SpotLights, &light, &SLightSpotLoc::Corpus);
}
