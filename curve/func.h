#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "core/nod.h"

// Base of the classes that compute values, such as curves, and of those that change other objects over time.
class CFunc : public CMwNod {
    MW_CLASS(CFunc, CMwNod)
};

// What a function remembers about an object that it changes. The code that applies the function owns this state.
class CFuncState {
public:
    virtual ~CFuncState() = default;
};
using CFuncStateRef = std::unique_ptr<CFuncState>;

// Returns the state as a T. If it is missing or of another type, a new T replaces it.
template <class T> T& GetFuncState(CFuncStateRef& state)
{
    T* own = dynamic_cast<T*>(state.get());
    if (!own) state.reset(own = new T);
    return *own;
}

// Base of the functions that change something over time, in cycles.
class CFuncPlug : public CFunc {
    MW_CLASS(CFuncPlug, CFunc)

    void SetPeriod(float seconds); // a negative period becomes 0
    void SetPhase(float phase);    // a phase outside 0 to 1 becomes the nearer limit
    float GetCyclicInput(u32 timeMs) const;

    float Period = 1;
    float Phase = 0; // from 0 to 1: the part of a cycle by which the tree, visual or light runs ahead of the clock
    bool AutoCreateMotion = true;
    bool RandomizePhase = false;
    CMwId InputVal; // the name of the value in FuncInputValues that a CFuncShader uses in place of the time
};

class CFuncShader : public CFuncPlug {
    MW_CLASS(CFuncShader, CFuncPlug)

    virtual CFuncStateRef NewCache(CPlugShader& shader) const;
    virtual void Apply(float x, CPlugShader& shader, CFuncStateRef& cache) = 0;
    void ApplyAt(float x, CPlugShader& shader, CFuncStateRef& cacheOrNull);     // makes the cache if there is none
    virtual void Update(u32 timeMs, CPlugShader& shader, CFuncStateRef& cache); // `timeMs`: global clock
    // Removes the texture transform of the layer that this function drives. The function's other changes stay.
    virtual void Restore(CPlugShader& shader, CFuncStateRef& cache);
    virtual void OnShaderLoaded(CPlugShader&) {} // called for a shader that was loaded with this function

    virtual const CFastString* GetLayerName() const { return nullptr; } // the layer that this function drives, or null
    // The functions in this list, or null if this is no list.
    virtual CFastArray<CMwNodRef<CFuncShader>>* GetFuncs() { return nullptr; }
    // Removes the first function that drives the layer. This is either `*holder` itself, which then becomes null, or a
    // function in the list that `*holder` is. Returns false if there is none.
    static bool RemoveLayerFuncs(CMwNodRef<CFuncShader>* holder, CMwId layer);
};

class CFuncTree : public CFuncPlug {
    MW_CLASS(CFuncTree, CFuncPlug)

    virtual bool ChangesLocation() const { return true; }
    virtual void Apply(float x, CPlugTree& tree, CFuncStateRef& state) = 0;
};

class CFuncVisual : public CFuncPlug {
    MW_CLASS(CFuncVisual, CFuncPlug)

    virtual void Apply(float x, CPlugVisual& visual, CFuncStateRef& state) = 0;
};
