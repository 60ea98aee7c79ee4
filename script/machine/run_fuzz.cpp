#include "script/fuzz_text.h"
#include "tests/scripts.h"

// Whatever compiles runs, pauses, goes on and ends without harm, and leaves no value behind.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    SScriptMemory::s_Limit = 16 << 20;
    CMwNodRef<CTestScripted> nod = new CTestScripted;
    nod->Parts = { new CTestScripted, new CTestScripted };
    nod->Parts[0]->Id.SetName("A");
    nod->Next = nod->Parts[1];
    nod->Weights = { 1, 2 };
    RunScript(FuzzText(data, size), nod.Get(), { .MaxInstructions = 10'000 });
    nod = {}; // with what the script declared for it
    if (SScriptMemory::s_Used != 0) __builtin_trap();
    return 0;
}
