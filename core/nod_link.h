#pragma once

#include "core/nod.h"

// Points to a node without holding it, and to nothing once that is gone.
class CMwNodLinkBase : private CMwNod {
public:
    explicit CMwNodLinkBase(CMwNod* nod = nullptr) { SetNod(nod); }
    CMwNodLinkBase(const CMwNodLinkBase& other) : CMwNodLinkBase(other.m_Nod) {}
    CMwNodLinkBase& operator=(const CMwNodLinkBase& other) { return SetNod(other.m_Nod), *this; }
    ~CMwNodLinkBase() override { SetNod(nullptr); }

    explicit operator bool() const { return m_Nod; }
    CMwNod* Nod() const { return m_Nod; }
    void SetNod(CMwNod* nod)
    {
        if (m_Nod) m_Nod->RemoveDependant(this);
        m_Nod = nod;
        if (m_Nod) m_Nod->AddDependant(this);
    }

private:
    void OnDependencyReleased(CMwNod&) override { SetNod(nullptr); }
    void OnDependencyDestroyed(CMwNod&) override { m_Nod = nullptr; }

    CMwNod* m_Nod = nullptr;
};

template <class T> class CMwNodLink : public CMwNodLinkBase {
public:
    CMwNodLink() = default;
    CMwNodLink(T* nod) : CMwNodLinkBase(nod) {}

    T* Get() const { return static_cast<T*>(Nod()); }
    T* operator->() const { return Get(); }
    T& operator*() const { return *Get(); }
};
template <class T> inline constexpr EMwParam ParamKind<CMwNodLink<T>> = EMwParam::Class;
template <class T>
inline constexpr SMwNodSlot NodSlot<CMwNodLink<T>> = {
    ClassIdOf<T>,
    [](void* slot) { return static_cast<CMwNodLink<T>*>(slot)->Nod(); },
    [](void* slot, CMwNod* nod) { static_cast<CMwNodLink<T>*>(slot)->SetNod(nod); },
};
