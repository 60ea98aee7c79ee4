#include "script/fuzz_text.h"
#include "script/parser/parse_tree.h"

// Any text must give a tree, or an error in the log.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    SScriptCompilationLog log;
    const auto tree = ParseScriptText(FuzzText(data, size), {}, {}, log);
    if (!tree->Root && !log.HasErrors()) __builtin_trap();
    return 0;
}
