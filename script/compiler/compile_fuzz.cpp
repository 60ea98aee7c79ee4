/*
 * Turns fuzzer input into script text and traps if script memory stays in use.
 */
#include "script/fuzz_text.h"
#include "tests/scripts.h"

extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    ScriptMessages(FuzzText(data, size));
    if (SScriptMemoryCounter::s_Used != 0) __builtin_trap();
    return 0;
}
