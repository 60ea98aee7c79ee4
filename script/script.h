#pragma once

#include "script/compilation.h"
#include "script/machine/operations.h"
#include "script/machine/value.h"
#include "script/setting.h"
#include "script/traits/storage.h"

class CScriptLibraryFunction;

// An element of the text: the position that errors in it get, and how many other elements it lies within.
struct SScriptPlace {
    s32 Line, Column;
    u32 File;
    u32 NestingLevel;
    u32 FirstOperation; // the index in CScript::Code at which the element begins
};

// A function that a script has or includes. Its frame begins with the parameters.
struct SScriptFunction {
    CFastString Name;
    const SScriptType* ResultType;
    std::vector<const SScriptType*> Parameters = {};
    // The C++ function to call, if the program provides this function, which then has no operations. Null for functions
    // of scripts, and once the library of the C++ function is gone.
    const CScriptLibraryFunction* Native = nullptr;
    bool IsIncluded = false; // comes from a text or library that the script includes
    u32 FirstOperation = 0;  // the index of the function's first operation
    u32 FrameSize = 0;
    std::vector<u32> PayloadSlots = {};
    u32 DeepestNestingLevel = 0;
};

// A variable that belongs to an object.
struct SScriptTrait {
    CFastString Name;  // the name that the object has for the variable
    CFastString Alias; // the name that the script uses
    const SScriptType* Type;
    EScriptTraitKind Kind;
    bool IsReadOnly;
};

// A compiled script. Any number of contexts can run it. All these contexts must be destroyed before the script is.
class CScript {
public:
    CScript(const SScriptCompilationParams& params) : Params(params) {}
    // Returns how deep the script may nest statements, values and calls. 0xFFFFFFFF means any depth.
    u32 MaxLevel() const { return u32(Params.MaxDepth); }
    ~CScript();
    CScript(const CScript&) = delete;

    SScriptCompilationParams Params;
    CFastStringInt KeptSource; // empty unless Params.KeepSource is set
    std::vector<SScriptOperation> Code;
    // For each operation, an index in `Places`: the element that has begun last when the operation runs; 0 if the
    // compiler cannot tell.
    std::vector<u32> CodePlaces;
    std::vector<SScriptPlace> Places = std::vector<SScriptPlace>(1);
    std::vector<CFastStringInt> Files;
    std::vector<SScriptPayload*> Constants;
    // The types that operations refer to. If the Detail of an operation is a type, it is an index into this list.
    std::vector<const SScriptType*> DetailTypes;
    std::vector<const SMwMemberInfo*> Members;
    CScriptTypes Types;

    std::vector<SScriptFunction> Functions; // the first is main
    std::vector<const SScriptType*> Globals;
    CScriptSettings Settings;
    std::vector<SScriptTrait> Traits;
    struct SEngineListLoop {
        // Indices in `Code`: where a loop over a list of an engine object begins, and the operation at the end of each
        // pass that checks whether the list has kept its length.
        u32 FirstOperation, CountCheck;
    };
    std::vector<SEngineListLoop> EngineListLoops;
    CScriptMemoryUse InsertedLabelTextMemory;
};

// Returns null if the text has errors; the log says which.
std::unique_ptr<CScript> CompileScript(std::string_view text, const SScriptCompilationParams& params,
                                       SScriptCompilationLog* log);
// Lists the text itself, the texts that it extends, then those that they include, each followed by its own includes.
// Texts that are not found are left out, and so are included ones with errors. If the text itself cannot be parsed, it
// is the only one in the list.
std::vector<SScriptDependency> ListScriptDependencies(std::string_view text, CSystemFid* file,
                                                      const SScriptCompilationParams& params);
