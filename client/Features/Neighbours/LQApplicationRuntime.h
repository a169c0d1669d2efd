#pragma once

// What this run of the application has been through. Main thread only.
class LQApplicationRuntime {
public:
    static LQApplicationRuntime& sharedInstance() {
        static LQApplicationRuntime runtime;
        return runtime;
    }

    // Whether the user has played anything since the start.
    bool didStartPlay() const { return m_didStartPlay; }
    void playerDidStartPlay() { m_didStartPlay = true; }

private:
    bool m_didStartPlay = false;
};
