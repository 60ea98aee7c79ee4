/*
 * Keeps which object of which device stands for which action, and saves it. At run time an action
 * is known by its address in m_Actions, in an archive by its kind, device index and name;
 * ActionIndex links the two. After loading, the order is ResetActions, AddAction for each action,
 * then ResolveLoadedActions. Searches start at this configuration and climb through Parent, and
 * each configuration numbers its own actions, so an ActionIndex only has meaning together with the
 * configuration that holds it.
 */
#include "input/bindings_config.h"

#include "core/chunk_rows.h"
#include "input/device.h"

static void DoField(CClassicArchive& archive, SInputBindingsEntry::SAction& action)
{
    DoFields(archive, action.Kind, action.DeviceIndex, action.Name);
}
static void DoField(CClassicArchive& archive, SInputBindingsEntry& binding)
{
    // ActionIndex is not stored, because it is a position that depends on the order of the
    // AddAction calls. AddAction finds it again from the stored action.
    DoFields(archive, binding.DeviceId, binding.Param, binding.ObjectIndex, binding.Action);
}

// clang-format off
MW_CLASS_TABLE(CInputBindingsConfig) = {
    .ClassId = 0x13006000,
    .Factory = MwNew<CInputBindingsConfig>,
    .Chunks = {
        {0x000, kReadOnly, [](Self& config, CClassicArchive& archive) {
            DoFields(archive, config.Name);
            archive.DoCount(&config.m_Bindings, 20);
            for (auto& binding : config.m_Bindings) DoFields(archive, binding.ObjectIndex, binding.DeviceId, binding.Action);
        }},
        {0x001, kSaved, RUNS(DoList(archive, it.m_DeviceIds))},
        {0x002, kSaved | kSkippable, STORES(it.Name, it.Version)},
        {0x003, kSaved, VERSIONED(1, DoList(archive, it.m_Bindings, 24))},
    },
};
// clang-format on

static SInputBindingsEntry::SAction IdentityOf(const SInputDesc& action)
{
    // ObjectIndex is left out, so two descriptors that differ only in it count as the same action.
    return { action.Kind, action.DeviceIndex, action.Name };
}

void CInputBindingsConfig::ResetActions()
{
    m_Actions.clear();
    for (SInputBindingsEntry& binding : m_Bindings) binding.ActionIndex = CInputDevice::kNone;
}

void CInputBindingsConfig::AddAction(const SInputDesc* action)
{
    const SInputBindingsEntry::SAction identity = IdentityOf(*action);
    for (const SInputDesc* known : m_Actions)
        if (IdentityOf(*known) == identity) return;
    // Parents must have their actions before their children add theirs, or the child would keep an
    // action that belongs to the parent. Here an equal object and device index is enough for a
    // match, even under another name.
    for (const CInputBindingsConfig* parent = Parent.Get(); parent; parent = parent->Parent.Get())
        for (const SInputDesc* known : parent->m_Actions)
            if (IdentityOf(*known) == identity ||
                (known->ObjectIndex == action->ObjectIndex && known->DeviceIndex == action->DeviceIndex))
                return;
    // The size before the push_back is the position that the action is about to get: with two
    // known actions, its bindings get index 2.
    for (SInputBindingsEntry& binding : m_Bindings)
        if (binding.Action == identity) binding.ActionIndex = u32(m_Actions.size());
    m_Actions.push_back(action);
}

void CInputBindingsConfig::ResolveLoadedActions()
{
    // Must wait until the last AddAction. Directly after ResetActions it would remove all
    // bindings, since none has an index then.
    std::erase_if(m_Bindings, [](const SInputBindingsEntry& binding) {
        return binding.ActionIndex == CInputDevice::kNone || binding.ObjectIndex == CInputDevice::kNone;
    });
}

u32 CInputBindingsConfig::IndexOfAction(const SInputDesc* action) const
{
    // Compares addresses, not identities as AddAction does, so callers must pass the very
    // descriptor that was added.
    const auto found = std::ranges::find(m_Actions, action);
    return found == m_Actions.end() ? CInputDevice::kNone : u32(found - m_Actions.begin());
}

// The nearest configuration that knows the action wins. If none does, `*index` ends as kNone.
CInputBindingsConfig* CInputBindingsConfig::FindOwner(const SInputDesc* action, u32* index)
{
    for (CInputBindingsConfig* config = this; config; config = config->Parent.Get())
        if ((*index = config->IndexOfAction(action)) != CInputDevice::kNone) return config;
    return nullptr;
}

void CInputBindingsConfig::Bind(const SInputDesc* action, const CInputDevice& device, u32 param, u32 object)
{
    const CMwId id = device.InstanceId;
    // The object is freed in the whole chain, because its old action may belong to another
    // configuration than the new one. This happens before the checks below, so it also applies if
    // the action is unknown.
    for (CInputBindingsConfig* config = this; config; config = config->Parent.Get())
        std::erase_if(config->m_Bindings, [&](const SInputBindingsEntry& binding) {
            return binding.ObjectIndex == object && binding.DeviceId == id;
        });
    u32 index = 0;
    CInputBindingsConfig* const owner = FindOwner(action, &index);
    if (!owner || !id.IsAssigned() || object == CInputDevice::kNone) return;
    owner->m_Bindings.push_back({ IdentityOf(*action), index, id, param, object });
    if (!owner->HasDevice(id)) owner->m_DeviceIds.push_back(id);
}

static bool IsOn(const SInputBindingsEntry& binding, CMwId device, u32 param)
{
    // Without a device, `param` is not compared either.
    return !device.IsAssigned() || (binding.DeviceId == device && binding.Param == param);
}

void CInputBindingsConfig::Unbind(const SInputDesc* action, CMwId device, u32 param)
{
    u32 index = 0;
    if (CInputBindingsConfig* owner = FindOwner(action, &index))
        std::erase_if(owner->m_Bindings, [&](const SInputBindingsEntry& binding) {
            return binding.ActionIndex == index && IsOn(binding, device, param);
        });
}

void CInputBindingsConfig::RemoveDevice(CMwId device)
{
    // Parents are not touched, and bindings that still wait for their action stay.
    std::erase_if(m_Bindings, [&](const SInputBindingsEntry& binding) {
        return binding.ActionIndex != CInputDevice::kNone && IsOn(binding, device, 0);
    });
    std::erase_if(m_DeviceIds, [&](CMwId id) { return !device.IsAssigned() || id == device; });
}

bool CInputBindingsConfig::HasDevice(CMwId device) const
{
    return std::ranges::find(m_DeviceIds, device) != m_DeviceIds.end();
}

std::vector<SInputBindingsEntry> CInputBindingsConfig::GetBindings(const SInputDesc* action, CMwId device,
                                                                   u32 param) const
{
    std::vector<SInputBindingsEntry> bindings;
    for (const CInputBindingsConfig* config = this; config; config = config->Parent.Get()) {
        const u32 index = config->IndexOfAction(action);
        if (index == CInputDevice::kNone) continue;
        for (const SInputBindingsEntry& binding : config->m_Bindings)
            if (binding.ActionIndex == index && IsOn(binding, device, param)) bindings.push_back(binding);
        // Stops at the owner of the action, because the same index means another action further
        // up.
        break;
    }
    return bindings;
}

const SInputDesc* CInputBindingsConfig::FindActionForObject(CMwId device, u32 object, u32* param) const
{
    for (const CInputBindingsConfig* config = this; config; config = config->Parent.Get())
        for (const SInputBindingsEntry& binding : config->m_Bindings)
            if (binding.ObjectIndex == object && binding.DeviceId == device) {
                *param = binding.Param;
                // The index is looked up in the configuration that holds the binding, not in this
                // one. The result is null if the action is not known yet, although `*param` is
                // set.
                return config->GetAction(binding.ActionIndex);
            }
    return nullptr;
}

std::vector<CInputBindingsConfig::SConfigBindings> CInputBindingsConfig::GetBindingsWithParents() const
{
    std::vector<SConfigBindings> configs;
    for (const CInputBindingsConfig* config = this; config; config = config->Parent.Get())
        configs.push_back({ config->m_Bindings, config->m_DeviceIds });
    return configs;
}

void CInputBindingsConfig::SetBindingsWithParents(const std::vector<SConfigBindings>& configs)
{
    CInputBindingsConfig* config = this;
    // Pairs the entries with the chain by position, this configuration first. Parents beyond the
    // end of the list keep what they have, and surplus entries are ignored. Actions are not
    // restored, so they must be the same as when the copy was made, or the indices would point to
    // others.
    for (size_t i = 0; config && i < configs.size(); ++i, config = config->Parent.Get()) {
        config->m_Bindings = configs[i].Bindings;
        config->m_DeviceIds = configs[i].DeviceIds;
    }
}
