/*
 * Tracks which buttons were pressed for one owner, by combining the events it receives with the
 * state that the port reports.
 */
#include "input/held_inputs.h"

#include "input/clicks.h"
#include "input/engine.h"
#include "input/port.h"

#include <algorithm>

bool IsInputHeld(const SInputDesc* input)
{
    const CInputPort* const port = CInputEngine::GetPort();
    return port && input && port->GetInputState(input).Value != 0;
}

bool IsInputNotHeld(const SInputDesc* input) { return CInputEngine::GetPort() && !IsInputHeld(input); }

void CHeldInputs::OnInputEvent(const SInputValue& event)
{
    const auto [input, value] = AsSingleClick(event);
    if (input->Kind != EInputValueKind::Button) return;
    ForgetReleased();
    // Removing the input first keeps it from being listed twice when a press is repeated, and
    // handles the release too.
    std::erase(m_Inputs, input);
    if (value != 0) m_Inputs.push_back(input);
}

void CHeldInputs::ForgetReleased()
{
    const CInputPort* const port = CInputEngine::GetPort();
    const SInputActionMap* const map = port ? port->CurrentActionMap : nullptr;
    if (std::exchange(m_LastSeenActionMap, map) != map) m_Inputs.clear();
    // Without a port the predicate is false, so nothing is removed here.
    std::erase_if(m_Inputs, IsInputNotHeld);
}

bool CHeldInputs::Has(const SInputDesc* input) const { return input && std::ranges::count(m_Inputs, input) != 0; }
