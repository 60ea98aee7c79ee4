#pragma once

class CGameCtnApp;

// The cars that drive on the lanes of the map during a game. They stand at the same places at the start of each round.
class CPlaygroundTraffic {
public:
    explicit CPlaygroundTraffic(CGameCtnApp& app);
    CPlaygroundTraffic(const CPlaygroundTraffic&) = delete;
    ~CPlaygroundTraffic();

    void Start(); // until then, the cars stand still

private:
    CGameCtnApp& m_App;
};
