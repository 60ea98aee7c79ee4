/*
 * Starts programs and later collects their exit codes without waiting. The process id from the
 * start is the key for the second function, which also makes the system forget a program that has
 * ended.
 */
#include "platform/process.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

s32 StartHostProgram(const std::vector<std::string>& arguments, const std::string& folder)
{
    std::vector<char*> texts;
    texts.reserve(arguments.size() + 1);
    for (const std::string& argument : arguments) texts.push_back(const_cast<char*>(argument.c_str()));
    // The null marks the end of the list. The other pointers borrow from `arguments`, which
    // outlives the call.
    texts.push_back(nullptr);

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    if (!folder.empty()) posix_spawn_file_actions_addchdir_np(&actions, folder.c_str());
    pid_t program = 0;
    const int error = posix_spawnp(&program, texts[0], &actions, nullptr, texts.data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    return error == 0 ? program : 0;
}

std::optional<int> TakeProgramExitCode(s32 program)
{
    int status = 0;
    const pid_t ended = waitpid(program, &status, WNOHANG);
    // Zero means that the program still runs.
    if (ended == 0) return {};
    return ended == program && WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}
