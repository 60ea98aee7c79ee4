#pragma once

#include "script/compilation.h"
#include "script/machine/operations.h"
#include "script/machine/value.h"
#include "script/setting.h"
#include "script/traits/storage.h"

class CScriptLibraryFunction;

// An element of the text: where errors are reported, and how many others it lies within.
struct SScriptPlace {
    s32 Line, Column;
    u32 File;
    u32 Level;
    u32 Operation; // the first that belongs to it
};

// Its frame begins with the parameters.
struct SScriptFunction {
    CFastString Name;
    const SScriptType* Type;
    std::vector<const SScriptType*> Parameters = {};
    const CScriptLibraryFunction* Native = nullptr; // of the program, without operations
    bool IsIncluded = false;                        // from a library
    u32 Begin = 0;                                  // its first operation
    u32 FrameSize = 0;
    std::vector<u32> HeldSlots = {};
    u32 DeepestLevel = 0;
};

// A variable that belongs to an object.
struct SScriptTrait {
    CFastString Name;  // as the object knows it
    CFastString Alias; // as the script does
    const SScriptType* Type;
    EScriptTraitKind Kind;
    bool IsReadOnly;
};

// A checked program, ready for any number of contexts, which end before it does.
class CScript {
public:
    CScript(const SScriptCompilationParams& params) : Params(params) {}
    u32 MaxLevel() const { return u32(Params.MaxDepth); } // -1: none
    ~CScript();
    CScript(const CScript&) = delete;

    SScriptCompilationParams Params;
    CFastStringInt Source; // if that is kept
    std::vector<SScriptOperation> Code;
    std::vector<u32> CodePlaces; // beside the code: what ran last when it begins; 0 where only the run can tell
    std::vector<SScriptPlace> Places = std::vector<SScriptPlace>(1);
    std::vector<CFastStringInt> Files;
    std::vector<SScriptPayload*> Constants;
    std::vector<const SScriptType*> DetailTypes; // by an operation's Detail
    std::vector<const SMwMemberInfo*> Members;
    CScriptTypes Types;

    std::vector<SScriptFunction> Functions; // the first is main
    std::vector<const SScriptType*> Globals;
    CScriptSettings Settings;
    std::vector<SScriptTrait> Traits;
    struct SListLoop {
        u32 Begin, End; // operations: the last one checks the count of the list
    };
    std::vector<SListLoop> ListLoops;
    CScriptMemoryShare InsertedText;
};

// Null when the text has errors; the log says which.
std::unique_ptr<CScript> CompileScript(std::string_view text, const SScriptCompilationParams& params,
                                       SScriptCompilationLog* log);
// The text itself, what it extends, then what they include, each with its own includes behind it. What is not found or
// cannot be used is left out.
std::vector<SScriptDependency> ListScriptDependencies(std::string_view text, CSystemFid* file,
                                                      const SScriptCompilationParams& params);
