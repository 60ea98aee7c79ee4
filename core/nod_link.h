#pragma once

#include "core/bound.h"
#include "core/nod.h"

// Points to a node without keeping it alive. Becomes null when the node is gone.
class CMwNodLinkBase {
public:
    explicit CMwNodLinkBase(CMwNod* nod = nullptr) { SetNod(nod); }
    CMwNodLinkBase(const CMwNodLinkBase& other) : CMwNodLinkBase(other.m_Nod) {}
    CMwNodLinkBase& operator=(const CMwNodLinkBase& other) { return SetNod(other.m_Nod), *this; }
    virtual ~CMwNodLinkBase() { SetNod(nullptr); }

    explicit operator bool() const { return m_Nod; }
    CMwNod* Nod() const { return m_Nod; }
    void SetNod(CMwNod* nod);

private:
    friend CMwNod;
    // Called when the node goes; the link is already empty. `released` is the node if it can still be used, because its
    // last reference was just dropped. `released` is null if the node is already being destroyed.
    virtual void OnNodEnds(CMwNod* /*released*/) {}

    CMwNod* m_Nod = nullptr;
    CMwNodLinkBase** m_PointerToThis = nullptr; // the address of the pointer that leads to this link in the node's list
    CMwNodLinkBase* m_Next = nullptr;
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

// A link that also tells its owner when the node goes, with the argument of OnNodEnds:
//   CMwNodWatch<CPlugTree> m_Tree{ MwBind<&CSceneObjectLink::OnTreeEnds, CMwNod*>(*this) };
template <class T> class CMwNodWatch : public CMwNodLink<T> {
public:
    explicit CMwNodWatch(SMwBoundMethod<void, CMwNod*> onEnd, T* nod = nullptr) : CMwNodLink<T>(nod), m_OnEnd(onEnd) {}

private:
    void OnNodEnds(CMwNod* released) override { m_OnEnd(released); }

    SMwBoundMethod<void, CMwNod*> m_OnEnd;
};

// Returns a reference that keeps an object alive during a call, or null for an object that is not held by references.
template <class T> CMwNodRef<T> Hold(T* nod) { return nod && nod->GetRefCount() > 0 ? nod : nullptr; }

// A call to a method of an object. It does nothing once the object is gone. For a parameter of the type
// CMwNodCall<u32>, write { *this, &CMyScreen::OnSelect }.
template <class... A> class CMwNodCall {
public:
    CMwNodCall() = default;
    template <class T>
    CMwNodCall(T& owner, void (std::type_identity_t<T>::*method)(A...))
        : m_Owner(&owner), m_Method(static_cast<void (CMwNod::*)(A...)>(method))
    {
    }

    explicit operator bool() const { return bool(m_Owner); }
    void operator()(A... arguments) const
    {
        const auto held = Hold(m_Owner.Get());
        if (m_Owner) (m_Owner.Get()->*m_Method)(arguments...);
    }

private:
    CMwNodLink<CMwNod> m_Owner;
    void (CMwNod::*m_Method)(A...) = nullptr;
};
