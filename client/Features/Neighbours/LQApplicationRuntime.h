#pragma once

// What this run of the application has been through. Main thread only.
class LQApplicationRuntime {
public:
    static LQApplicationRuntime& sharedInstance() {
        static LQApplicationRuntime runtime;
        return runtime;
    }

    // Whether the user has played anything since the start.
    bool didStartPlay() const { return didStartPlay_; }
    void playerDidStartPlay() { didStartPlay_ = true; }

private:
    bool didStartPlay_ = false;
};
