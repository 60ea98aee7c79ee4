#pragma once

#include "platform/types.h"

// The operations of the machine. Unless a comment says otherwise, A and B are slots of the frame, and so is To, which
// gets the result. In operations whose name ends with "By", B is the number itself. "The place" means the element of
// the text that ran last.

// The run loop does each of these operations itself.
#define SCRIPT_SHORT_OPERATIONS(X)                                                                                     \
    X(Step)           /* counts one instruction */                                                                     \
    X(Enter)          /* counts two instructions, a body and its first statement; A is the place of the body */        \
    X(Mark)           /* sets the place to A */                                                                        \
    X(Jump)           /* goes on at the operation To; sets the place to B, unless B is 0 */                            \
    X(JumpIf)         /* goes on at the operation To if the value in A is true */                                      \
    X(JumpUnless)     /* goes on at the operation To if the value in A is false */                                     \
    X(JumpUnlessLess) /* goes on at the operation To unless A < B; the next ones do the same for other comparisons */  \
    X(JumpUnlessLessEqual)                                                                                             \
    X(JumpUnlessEqual)                                                                                                 \
    X(JumpUnlessNotEqual)                                                                                              \
    X(JumpUnlessLessBy)                                                                                                \
    X(JumpUnlessLessEqualBy)                                                                                           \
    X(JumpUnlessEqualBy)                                                                                               \
    X(JumpUnlessNotEqualBy)                                                                                            \
    X(JumpUnlessGreaterBy)                                                                                             \
    X(JumpUnlessGreaterEqualBy)                                                                                        \
    X(ShortAnd) /* unless A is true, does the same as Jump */                                                          \
    X(ShortOr)  /* if A is true, does the same as Jump */                                                              \
    X(ForBegin) /* goes on at the operation To if the number A is greater than the last one, in the slot after it */   \
    X(ForNext)  /* sets the place to B, unless B is 0; unless A is the last number, adds 1 to it and goes on at To */  \
    X(ForNextEnter) /* the same as ForNext, and does the operation at To, which is an Enter, at once */                \
    X(SetWord)      /* sets To to the number A itself */                                                               \
    X(SetZero)      /* sets all components of To to 0 */                                                               \
    X(Move)                                                                                                            \
    X(MoveVector)                                                                                                      \
    X(MoveHeld)                                                                                                        \
    X(Drop)     /* releases the object that To holds */                                                                \
    X(Constant) /* sets To to the constant with the number A */                                                        \
    X(AddInteger)                                                                                                      \
    X(SubInteger)                                                                                                      \
    X(MulInteger)                                                                                                      \
    X(DivInteger)                                                                                                      \
    X(ModInteger)                                                                                                      \
    X(AddIntegerBy)                                                                                                    \
    X(MulIntegerBy)                                                                                                    \
    X(DivIntegerBy) /* B is neither 0 nor -1 */                                                                        \
    X(ModIntegerBy) /* B is neither 0 nor -1 */                                                                        \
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
    X(GetItem)  /* reads the element with the index B of the array A */                                                \
    X(SetItem)  /* sets the element with the index B of the array To to A */                                           \
    X(Call)     /* calls the function with the number A at the level B; its arguments follow, its result goes to To */ \
    X(Argument) /* A is an argument of the call before it */                                                           \
    X(Return)   /* ends the function with the result A */                                                              \
    X(End)                                                                                                             \
    X(Pause)     /* ends this run; the next one goes on at the operation To */                                         \
    X(SetAlarm)  /* sets To to the time that is A milliseconds ahead */                                                \
    X(JumpIfDue) /* goes on at the operation To if the time in A has come */

// For each of these operations, the context has a method of the same name. Where an operation needs the number of
// components of a vector, this number is its Detail.
#define SCRIPT_LONG_OPERATIONS(X)                                                                                      \
    X(CheckReals) /* fails if a component of To is infinite or not a number */                                         \
    X(AddReals)                                                                                                        \
    X(SubReals)                                                                                                        \
    X(ScaleReals)                                                                                                      \
    X(ToReals)                                                                                                         \
    X(AddIntegers)                                                                                                     \
    X(SubIntegers)                                                                                                     \
    X(ScaleIntegers)                                                                                                   \
    X(GetComponent)   /* B is the number of the component of A */                                                      \
    X(SetComponent)   /* sets the component with the number B of To to A */                                            \
    X(GetComponentAt) /* the same as GetComponent, but B is a slot */                                                  \
    X(SetComponentAt) /* the same as SetComponent, but B is a slot */                                                  \
    X(Equal)          /* Detail is the type of A and B */                                                              \
    X(LessText)                                                                                                        \
    X(LessEqualText)                                                                                                   \
    X(ToText) /* Detail is the type of A */                                                                            \
    X(Concat)                                                                                                          \
    X(Log)      /* writes A to the log; Detail is its type */                                                          \
    X(Assert)   /* fails with the text B if A is false */                                                              \
    X(NewArray) /* Detail is the type of the array */                                                                  \
    X(Append)   /* adds the value A with the key B to the array To */                                                  \
    X(Reverse)  /* reverses the array To */                                                                            \
    X(GetItemVector)                                                                                                   \
    X(SetItemVector)                                                                                                   \
    X(GetItemHeld)                                                                                                     \
    X(SetItemHeld)                                                                                                     \
    X(TakeItem)     /* moves the element with the index B out of the array A, until SetItem puts it back */            \
    X(FindKey)      /* finds the index of the key B in the array A, or fails; Detail is the type of B */               \
    X(FindOrAddKey) /* the same as FindKey, but adds a missing key */                                                  \
    X(HasKey)                                                                                                          \
    X(RemoveKey)                                                                                                       \
    X(KeyAt) /* reads the key at the index B of the array A */                                                         \
    X(Count)                                                                                                           \
    X(AddItem)   /* adds A to the list To */                                                                           \
    X(FindValue) /* finds the index of the value B in the array A; -1 if there is none */                              \
    X(RemoveValue)                                                                                                     \
    X(KeyOf)                                                                                                           \
    X(Sort)        /* sorts a copy of the array A, by its keys if Detail is not 0 */                                   \
    X(GetPath)     /* finds the path to the member with the number B of the object A */                                \
    X(GetMember)   /* reads the member with the number B of the object A */                                            \
    X(SetMember)   /* sets the member with the number B of the object To to A */                                       \
    X(GetItemPath) /* from here to CheckListCount, lists are those of engine objects; Detail is the type of a key B */ \
    X(GetListItem)                                                                                                     \
    X(SetListItem)                                                                                                     \
    X(CountList)                                                                                                       \
    X(AddToList)                                                                                                       \
    X(FindInList)                                                                                                      \
    X(FindKeyInList)                                                                                                   \
    X(RemoveFromList) /* removes the element with the index B from the list A; To tells whether it was there */        \
    X(ClearList)      /* removes all elements of the list A */                                                         \
    X(CheckListCount) /* fails if the count of the list A is no longer B; the loop over the pair To ends there */      \
    X(GetGlobal)      /* A is the number of a global variable */                                                       \
    X(SetGlobal)      /* sets the global variable with the number To to A */                                           \
    X(TakeGlobal)     /* moves the value of the global variable with the number A out, until SetGlobal puts it back */ \
    X(DeclareTrait)   /* declares the trait with the number B for the object To; A is its value if it is new */        \
    X(GetTrait)       /* reads the trait with the number B of the object A */                                          \
    X(SetTrait)       /* sets the trait with the number B of the object To to A */                                     \
    X(CountWork)      /* counts the number A as work: the operations of a long statement */                            \
    X(GetSetting)     /* A is the number of a setting */                                                               \
    X(CallLibrary)    /* calls the library function with the number A; its arguments follow */                         \
    X(CallMethod)     /* calls the method with the number B of the object A; its result and arguments follow */        \
    X(IsOfClass)      /* B is the id of a class; Detail is the answer for Null */

enum class EScriptOperation : u16 {
#define X(name) name,
    SCRIPT_SHORT_OPERATIONS(X) SCRIPT_LONG_OPERATIONS(X)
#undef X
};

// How a value is copied to another slot: one word, the whole slot, or a reference that is counted. The Detail of
// Return, and of the arguments of Call and CallLibrary, is one of these constants.
constexpr u32 kCopyWord = 0, kCopySlot = 1, kCopyPayload = 2;

constexpr u32 kThis = 0xFFFFFFFF; // in place of a slot: the object that the script runs for; in Assert: no text

struct SScriptOperation {
    EScriptOperation Code;
    u16 Detail = 0;
    u32 To = 0, A = 0, B = 0;
};
