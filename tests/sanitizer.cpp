// Asked by the address sanitizer as the tests start. Exceptions fill up the stack that this check keeps, until most of
// the tests' time goes into searching it.
extern "C" const char* __asan_default_options();
extern "C" const char* __asan_default_options() { return "detect_stack_use_after_return=0"; }
