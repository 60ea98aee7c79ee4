#pragma once

#include "script/machine/value.h"

#include <cstring>
#include <utility>

class CScriptExecutionContext;

// A function that the program offers to scripts.
class CScriptLibraryFunction {
public:
    explicit CScriptLibraryFunction(CFastString name) : Name(std::move(name)) {}
    virtual ~CScriptLibraryFunction() = default;

    // Returns the type of the function's result, and puts the types of its parameters into `parameters`. All these
    // types are objects of `types`.
    virtual const SScriptType* GetSignature(CScriptTypes& types, std::vector<const SScriptType*>* parameters) const = 0;
    // `result` has the default value of its type before the call.
    virtual void Invoke(CScriptExecutionContext& context, std::span<const SScriptSlot> arguments,
                        SScriptSlot& result) const = 0;

    const CFastString Name;
};

// A function that only calculates. Its arguments and its result are numbers, vectors, cells or enumerations, which are
// copied from and to their slots as they are.
template <class R, class... A> class CScriptCalculation : public CScriptLibraryFunction {
public:
    CScriptCalculation(CFastString name, R (*run)(A...)) : CScriptLibraryFunction(std::move(name)), m_Run(run) {}

    const SScriptType* GetSignature(CScriptTypes& types, std::vector<const SScriptType*>* parameters) const override
    {
        *parameters = { types.OfArgument({ ParamKind<A>, 0, false, EnumOrNull<A> })... };
        return types.OfArgument({ ParamKind<R>, 0, false, EnumOrNull<R> });
    }
    void Invoke(CScriptExecutionContext&, std::span<const SScriptSlot> arguments, SScriptSlot& result) const override
    {
        const R value = [&]<size_t... Index>(std::index_sequence<Index...>)
        {
            return m_Run(Read<A>(arguments[Index])...);
        }
        (std::index_sequence_for<A...>());
        std::memcpy(&result, &value, sizeof value);
    }

private:
    template <class T>
    static constexpr bool FitsSlot =
        std::is_trivially_copyable_v<T> && !std::is_pointer_v<T> && sizeof(T) <= sizeof(SScriptSlot);
    static_assert(FitsSlot<R> && (FitsSlot<A> && ...));

    template <class T> static T Read(const SScriptSlot& slot)
    {
        T value;
        std::memcpy(&value, &slot, sizeof value);
        return value;
    }

    R (*const m_Run)(A...);
};

struct CScriptLibraryDefined {
    template <class F> void Add(const char* name, F calculation)
    {
        Functions.emplace_back(new CScriptCalculation(name, +calculation));
    }

    CFastString Name;
    std::vector<std::unique_ptr<CScriptLibraryFunction>> Functions = {};
};

// Returns "MathLib" or "TextLib", which the program always has, and null for other names.
const CScriptLibraryDefined* FindCommonScriptLibrary(std::string_view name);
