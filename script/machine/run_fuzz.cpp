#include "script/fuzz_text.h"
#include "tests/scripts.h"

// Runs arbitrary texts that compile. The scripts must pause, go on and end without harm, and leave no value in memory.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    SScriptMemoryCounter::s_Limit = 16 << 20;
    CMwNodRef<CTestScripted> nod = new CTestScripted;
    nod->Parts = { new CTestScripted, new CTestScripted };
    nod->Parts[0]->Id.SetName("A");
    nod->Next = nod->Parts[1];
    nod->Weights = { 1, 2 };
    RunScript(FuzzText(data, size), nod.Get(), { .MaxInstructions = 10'000 });
    nod = {}; // destroys the object, with the variables that the script declared for it
    if (SScriptMemoryCounter::s_Used != 0) __builtin_trap();
    return 0;
}
