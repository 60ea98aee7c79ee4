// The parts that a zone creates only when they are needed: the packer of its scenery, its moving models, probes and
// batches.
#include "hms/geom_batch_set.h"
#include "hms/item.h"
#include "hms/lightmap/probe_partition.h"
#include "hms/mgr_vis_dyna.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/particle_node.h"
#include "hms/zone.h"

// Takes the corpora of kStatic first, then those of kStaticCaster. The result is a snapshot of
// plain pointers: it does not follow later changes of category and does not keep the corpora
// alive.
std::vector<CHmsCorpus*> CHmsZone::GetStaticCorpora()
{
    std::vector<CHmsCorpus*> corpora;
    for (EHmsCategory category : { kStatic, kStaticCaster })
        for (const CMwNodRef<CHmsCorpus>& corpus : CorpusCats[category]) corpora.push_back(corpus.Get());
    return corpora;
}

void CHmsZone::SetupVertexPacker(const SHmsVPackerParams& params)
{
    // a copy, because the packer may make corpora dynamic, which changes the list
    const std::vector<CHmsCorpus*> scenery = GetStaticCorpora();
    if (m_VertexPacker && scenery.empty()) return m_VertexPacker->SetParams(params);
    // The old packer is destroyed before its successor is made. Assigning the new one directly
    // would construct it while the old one still exists.
    DeleteVertexPacker();
    m_VertexPacker = std::make_unique<CHmsZoneVPacker>(params);
    m_VertexPacker->SetZone(*this);
    m_VertexPacker->SetParams(params);
    for (CHmsCorpus* corpus : scenery) m_VertexPacker->AddCorpus(*corpus);
    // Lights of kinds below GxLight::Point are passed over, even if they are static.
    for (u32 kind = GxLight::Point; kind < CorpusLights.GetCategoryCount(); ++kind)
        for (CHmsCorpusLight* light : CorpusLights[kind])
            if (light->Light->UpdateType == CHmsLight::Static) m_VertexPacker->AddLight(*light);
}

void CHmsZone::DeleteVertexPacker() { m_VertexPacker.reset(); }

void CHmsZone::PreparePackerPicking()
{
    if (!m_VertexPacker) return;
    m_VertexPacker->BuildPickList();
    m_VertexPacker->BuildSurfaces();
}

// Without a packer, the result is a default GmNat3, so callers need no check of their own.
GmNat3 CHmsZone::GetPackerCellCountExponents() const
{
    return m_VertexPacker ? m_VertexPacker->GetCellCountExponents() : GmNat3();
}

// The pointer to member picks the one exponent to replace; the other two are read back from the
// packer. Passing the packer's present box to Build() keeps the box while the grid changes.
// Without a packer, the new value is dropped.
void CHmsZone::SetPackerCellCountExponent(u32 GmNat3::*axis, u32 exponent)
{
    GmNat3 exponents = GetPackerCellCountExponents();
    exponents.*axis = exponent;
    if (m_VertexPacker) m_VertexPacker->Build(exponents, &m_VertexPacker->GetBox());
}

// The counterpart of SetPackerCellCountExponent(): it keeps the exponents and calls Build()
// without a box.
void CHmsZone::VPackerForceBBoxUpdate()
{
    if (m_VertexPacker) m_VertexPacker->Build(GetPackerCellCountExponents());
}

// Creates the manager if there is none yet, so even a caller that only wants to look at it brings
// it into being.
CHmsMgrVisDyna& CHmsZone::GetMgrVisDyna()
{
    if (!m_MgrVisDyna) m_MgrVisDyna = std::make_unique<CHmsMgrVisDyna>(*this);
    return *m_MgrVisDyna;
}

CHmsLightProbePartition& CHmsZone::GetLightProbePartition()
{
    if (!m_LightProbePartition) m_LightProbePartition = std::make_unique<CHmsLightProbePartition>(*this);
    return *m_LightProbePartition;
}

void CHmsZone::SetParticleNode(CHmsParticleNode* node)
{
    if (node == m_ParticleNode.Get()) return;
    if (m_ParticleNode && m_ParticleNode->Zone == this) m_ParticleNode->Zone = nullptr;
    if (node && node->Zone) return;
    m_ParticleNode = node;
    if (node) node->Zone = this;
}

CHmsParticleNode* CHmsZone::GetParticleNode() const { return m_ParticleNode.Get(); }

CPlugTree& CHmsZone::AddBatchModel(CPlugSolid2Model& model)
{
    // The first model brings the batch set into being. Its item does not go through
    // CHmsZone::AddItem(): the corpus is tied to zone and item by hand, and GeomInstancingCorpus
    // makes it reachable. Zone and Item are set before the item is given the corpus.
    if (!m_GeomBatches) {
        m_GeomBatches = std::make_unique<SHmsGeomBatchSet>();
        CHmsCorpus& corpus = *m_GeomBatches->Corpus;
        corpus.Zone = this;
        corpus.Item = m_GeomBatches->Item.Get();
        corpus.Item->AddCorpus(corpus);
        GeomInstancingCorpus = &corpus;
    }
    return m_GeomBatches->AddModel(model);
}

// The batch set and GeomInstancingCorpus stay, even after the last model has gone.
void CHmsZone::RemoveBatchModel(const CPlugSolid2Model& model)
{
    if (m_GeomBatches) m_GeomBatches->RemoveModel(model);
}

bool CHmsZone::AppendBatchInstance(const CPlugSolid2Model& model, const GmIso4& location, const GmVec4& color)
{
    // Also false as long as AddBatchModel() has never been called, because there is no set to
    // append to.
    return m_GeomBatches && m_GeomBatches->AppendInstance(model, location, color);
}

void CHmsZone::HideEmptyBatches()
{
    if (m_GeomBatches) m_GeomBatches->HideEmptyBatches();
}
