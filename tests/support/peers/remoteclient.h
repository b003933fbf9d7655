// A client of the administration console, written from docs/server.md alone. It shares no code with the program, so
// that a mistake in one of them shows.
#pragma once
#include <string>
#include <vector>

class RemoteClient {
public:
    explicit RemoteClient(int port, int receiveBuffer = 0);   // bytes; 0: as the system likes it
    ~RemoteClient();
    RemoteClient(const RemoteClient&) = delete;
    RemoteClient& operator=(const RemoteClient&) = delete;

    void SendRaw(const std::string& bytes);
    void SendFrame(const std::string& payload);
    void SendText(const std::string& text) { SendFrame(text + '\0'); }
    void Login(const std::string& name, const std::string& password);   // the greeting must have come

    // What has come since the last call. None of these waits.
    void Read();
    bool Closed() const { return closed_; }

    std::vector<std::string> answers;   // payloads without their last zero byte; the greeting is none of them
    std::string key;                    // of the greeting; empty: not there yet

private:
    int socket_ = -1;
    bool closed_ = false;
    std::string received_;
};
