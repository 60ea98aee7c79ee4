#pragma once

// A method bound to an object. Two bound methods are equal if they call the same method of the same object, so that a
// bound method can be found again in a list.
template <class R, class... A> struct SMwBoundMethod {
    void* Object = nullptr;
    R (*Function)(void*, A...) = nullptr;

    R operator()(A... arguments) const { return Function(Object, arguments...); }
    bool operator==(const SMwBoundMethod&) const = default;
};
template <auto Method, class... A, class T> auto MwBind(T& object)
{
    using Result = decltype((object.*Method)(A()...));
    return SMwBoundMethod<Result, A...>{ &object, [](void* nod, A... arguments) -> Result {
                                            return (static_cast<T*>(nod)->*Method)(arguments...);
                                        } };
}
