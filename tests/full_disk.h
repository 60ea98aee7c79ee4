#pragma once

#include <csignal>
#include <sys/resource.h>

// While this object lives, no file can grow beyond `bytes`, as on a disk that is full.
class CFullDisk {
public:
    explicit CFullDisk(rlim_t bytes) : m_Handler(std::signal(SIGXFSZ, SIG_IGN))
    {
        getrlimit(RLIMIT_FSIZE, &m_Former);
        const rlimit small = { bytes, m_Former.rlim_max };
        setrlimit(RLIMIT_FSIZE, &small);
    }
    CFullDisk(const CFullDisk&) = delete;
    ~CFullDisk()
    {
        setrlimit(RLIMIT_FSIZE, &m_Former);
        std::signal(SIGXFSZ, m_Handler);
    }

private:
    void (*const m_Handler)(int);
    rlimit m_Former;
};
