#pragma once

#include "platform/types.h"

// The operations of the machine. Unless a comment says otherwise, To, A and B are slots of the frame. In operations
// whose name ends with "By", B is the number itself. A place is the element of the text that ran last.

// Each is a few instructions of the run loop.
#define SCRIPT_SHORT_OPERATIONS(X)                                                                                     \
    X(Step)   /* counts one instruction */                                                                             \
    X(Enter)  /* counts two, such as a body and its first statement; A is the place between */                         \
    X(Mark)   /* the place is A */                                                                                     \
    X(Jump)   /* to the operation To, with place B if there is one */                                                  \
    X(JumpIf) /* A, to To; so all that follow */                                                                       \
    X(JumpUnless)                                                                                                      \
    X(JumpUnlessLess)                                                                                                  \
    X(JumpUnlessLessEqual)                                                                                             \
    X(JumpUnlessEqual)                                                                                                 \
    X(JumpUnlessNotEqual)                                                                                              \
    X(JumpUnlessLessBy)                                                                                                \
    X(JumpUnlessLessEqualBy)                                                                                           \
    X(JumpUnlessEqualBy)                                                                                               \
    X(JumpUnlessNotEqualBy)                                                                                            \
    X(JumpUnlessGreaterBy)                                                                                             \
    X(JumpUnlessGreaterEqualBy)                                                                                        \
    X(ShortAnd)     /* unless A, with place B */                                                                       \
    X(ShortOr)      /* if A, with place B */                                                                           \
    X(ForBegin)     /* if A lies behind its end, the slot after it */                                                  \
    X(ForNext)      /* with the next A, and place B if there is one, unless A is at its end */                         \
    X(ForNextEnter) /* the same, to an Enter, which it does too */                                                     \
    X(SetWord)      /* to A itself */                                                                                  \
    X(SetZero)      /* To: all of its components */                                                                    \
    X(Move)                                                                                                            \
    X(MoveVector)                                                                                                      \
    X(MoveHeld)                                                                                                        \
    X(Drop)     /* To */                                                                                               \
    X(Constant) /* A of the constants */                                                                               \
    X(AddInteger)                                                                                                      \
    X(SubInteger)                                                                                                      \
    X(MulInteger)                                                                                                      \
    X(DivInteger)                                                                                                      \
    X(ModInteger)                                                                                                      \
    X(AddIntegerBy)                                                                                                    \
    X(MulIntegerBy)                                                                                                    \
    X(DivIntegerBy) /* neither 0 nor -1 */                                                                             \
    X(ModIntegerBy) /* neither 0 nor -1 */                                                                             \
    X(NegateInteger)                                                                                                   \
    X(LessInteger)                                                                                                     \
    X(LessEqualInteger)                                                                                                \
    X(EqualInteger)                                                                                                    \
    X(NotEqualInteger)                                                                                                 \
    X(LessIntegerBy)                                                                                                   \
    X(LessEqualIntegerBy)                                                                                              \
    X(EqualIntegerBy)                                                                                                  \
    X(NotEqualIntegerBy)                                                                                               \
    X(GreaterIntegerBy)                                                                                                \
    X(GreaterEqualIntegerBy)                                                                                           \
    X(Not)                                                                                                             \
    X(ToReal)                                                                                                          \
    X(AddReal)                                                                                                         \
    X(SubReal)                                                                                                         \
    X(MulReal)                                                                                                         \
    X(DivReal)                                                                                                         \
    X(NegateReal)                                                                                                      \
    X(LessReal)                                                                                                        \
    X(LessEqualReal)                                                                                                   \
    X(EqualReal)                                                                                                       \
    X(GetItem)  /* B of the list A */                                                                                  \
    X(SetItem)  /* B of the list To becomes A */                                                                       \
    X(Call)     /* the function A, whose result goes to To, at level B; its arguments follow */                        \
    X(Argument) /* A */                                                                                                \
    X(Return)   /* A, or nothing */                                                                                    \
    X(End)                                                                                                             \
    X(Pause)     /* then goes on at To */                                                                              \
    X(SetAlarm)  /* A milliseconds from now */                                                                         \
    X(JumpIfDue) /* to To, when A is an alarm of the past */

// Each is a method of the context. Detail is the number of components, or the type that matters.
#define SCRIPT_LONG_OPERATIONS(X)                                                                                      \
    X(CheckReals) /* To */                                                                                             \
    X(AddReals)                                                                                                        \
    X(SubReals)                                                                                                        \
    X(ScaleReals)                                                                                                      \
    X(ToReals)                                                                                                         \
    X(AddIntegers)                                                                                                     \
    X(SubIntegers)                                                                                                     \
    X(ScaleIntegers)                                                                                                   \
    X(GetComponent) /* B itself */                                                                                     \
    X(SetComponent) /* B itself of To becomes A */                                                                     \
    X(GetComponentAt)                                                                                                  \
    X(SetComponentAt)                                                                                                  \
    X(Equal) /* type */                                                                                                \
    X(LessText)                                                                                                        \
    X(LessEqualText)                                                                                                   \
    X(ToText) /* type */                                                                                               \
    X(Concat)                                                                                                          \
    X(Log)      /* A, type */                                                                                          \
    X(Assert)   /* A, or the text B */                                                                                 \
    X(NewArray) /* type */                                                                                             \
    X(Append)   /* to To the value A with the key B */                                                                 \
    X(Reverse)  /* To */                                                                                               \
    X(GetVectorItem)                                                                                                   \
    X(SetVectorItem)                                                                                                   \
    X(GetItemHeld)                                                                                                     \
    X(SetItemHeld)                                                                                                     \
    X(TakeItem)     /* out of A, whose element B waits to be set again */                                              \
    X(FindKey)      /* the index in A of the key B of that type */                                                     \
    X(FindOrAddKey) /* the same, before a value is set there */                                                        \
    X(HasKey)                                                                                                          \
    X(RemoveKey)                                                                                                       \
    X(KeyAt) /* index B of A */                                                                                        \
    X(Count)                                                                                                           \
    X(AddItem)   /* A to the list To */                                                                                \
    X(FindValue) /* the index in A of the value B, or -1 */                                                            \
    X(RemoveValue)                                                                                                     \
    X(KeyOf)                                                                                                           \
    X(Sort)        /* Detail: by key */                                                                                \
    X(GetPath)     /* to the member B of the object A */                                                               \
    X(GetMember)   /* B of the object A */                                                                             \
    X(SetMember)   /* B of the object To becomes A */                                                                  \
    X(GetItemPath) /* these are lists of engine objects; B is a key of that type */                                    \
    X(GetListItem)                                                                                                     \
    X(SetListItem)                                                                                                     \
    X(CountList)                                                                                                       \
    X(AddToList)                                                                                                       \
    X(FindInList)                                                                                                      \
    X(FindKeyInList)                                                                                                   \
    X(RemoveFromList) /* index B; To tells whether it was there */                                                     \
    X(ClearList)      /* A */                                                                                          \
    X(CheckListCount) /* of A is still B, where the loop over the pair To ends */                                      \
    X(GetGlobal)      /* A of the globals */                                                                           \
    X(SetGlobal)      /* the global To becomes A */                                                                    \
    X(TakeGlobal)     /* A, which waits to be set again */                                                             \
    X(DeclareTrait)   /* B of the traits for the object To, where that lacks it with the value A */                    \
    X(GetTrait)       /* B of the object A */                                                                          \
    X(SetTrait)       /* B of the object To becomes A */                                                               \
    X(Weigh)          /* counts A as work: the operations of a long statement */                                       \
    X(GetSetting)                                                                                                      \
    X(CallLibrary) /* the function A; its arguments follow */                                                          \
    X(CallMethod)  /* B of the object A; its arguments follow, the result first */                                     \
    X(IsOfClass)   /* B itself; Detail is the answer for Null */

enum class EScriptOperation : u16 {
#define X(name) name,
    SCRIPT_SHORT_OPERATIONS(X) SCRIPT_LONG_OPERATIONS(X)
#undef X
};

// How much of a slot a value takes: the detail of arguments and results.
constexpr u32 kWord = 0, kVector = 1, kHeld = 2;

constexpr u32 kThis = 0xFFFFFFFF; // in place of a slot: the object that the script runs for

struct SScriptOperation {
    EScriptOperation Code;
    u16 Detail = 0;
    u32 To = 0, A = 0, B = 0;
};
