/*
 * Writes a byte count in the largest decimal unit that it exceeds, or else as a grouped number of
 * bytes.
 */
#include "game/dialogs/byte_size.h"

#include "core/text/format.h"
#include "game/application/translated.h"

CFastStringInt FormatByteSize(u64 bytes)
{
    static constexpr struct {
        u64 Unit;
        const char16_t* Name;
    } kUnits[] = { { 1'000'000'000, u"|Unit|GB" }, { 1'000'000, u"|Unit|MB" }, { 1'000, u"|Unit|kB" } };
    for (const auto& [unit, name] : kUnits) {
        // Exactly 1,000 bytes are still written as bytes.
        if (bytes <= unit) continue;
        const int decimals = bytes > 10 * unit ? 1 : 2;
        // The division cuts off the rest: 52,438,000 gives 5243 hundredths, shown as 52.4.
        const u64 hundredths = bytes / (unit / 100);
        return Widen(Format("%.*f", decimals, double(hundredths) / 100)) + Translated(name);
    }
    return Widen(Grouped(bytes)) + Translated(u"|Unit|Bytes");
}
