#pragma once

#include "script/machine/value.h"

class CScriptExecutionContext;

// A function that the program offers to scripts.
class CScriptLibraryFunction {
public:
    explicit CScriptLibraryFunction(CFastString name) : Name(std::move(name)) {}
    virtual ~CScriptLibraryFunction() = default;

    // Its type, and those of its parameters, as objects of the script's own table.
    virtual const SScriptType* Declare(CScriptTypes& types, std::vector<const SScriptType*>* parameters) const = 0;
    // The result has its type's default before.
    virtual void Invoke(CScriptExecutionContext& context, std::span<const SScriptSlot> arguments,
                        SScriptSlot& result) const = 0;

    const CFastString Name;
};

struct CScriptLibraryDefined {
    CFastString Name;
    std::vector<std::unique_ptr<CScriptLibraryFunction>> Functions;
};

// "MathLib" and "TextLib", which the program always has.
const CScriptLibraryDefined* FindCommonScriptLibrary(std::string_view name);
