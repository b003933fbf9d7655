/*
 * Asks a gateway for a text over UDP and hands out the answer line by line. Start opens the socket
 * through Enter and runs Work on a worker thread, which repeats the request until Receive accepts
 * an answer, the timeout passes or a stop is asked for. The socket is closed when Enter leaves
 * RUNNING, and NextLine reads only in DONE.
 */
#include "vexa/service/gateway.h"
#include "platform/system/timer.h"
#include "vexa/keys.h"
#include "vexa/text/address.h"
#include "vexa/text/scramble.h"
#include <chrono>

// Also the broadcast address: a request sent there is answered from another address, so Receive
// then takes any sender.
static constexpr uint32_t ANYONE = 0xFFFFFFFF;
static constexpr size_t REQUEST_MOST = 511;   // characters

int VexaGateManager::Start() {
    Stop();
    if (state_ == READY) state_ = host.empty() ? NO_HOST : port == 0 ? NO_PORT : request.empty() ? NO_REQUEST : READY;
    if (state_ != READY) return -1;
    reply_.clear();
    read_ = 0;
    if (SetState(RUNNING) != 0) return -1;
    return worker_.Start([](VexaThread*, void* manager) { static_cast<VexaGateManager*>(manager)->Work(); }, this);
}

int VexaGateManager::SetState(int to) {
    if (to < NO_SOCKET || to > DONE) return -1;
    if (to == state_) return 0;
    worker_.Stop();   // the socket is the worker's until then
    return Enter(to);
}

int VexaGateManager::Enter(int to) {
    if (state_ == NO_HOST || state_ == NO_PORT || state_ == NO_REQUEST) return -1;
    if (state_ == RUNNING) {
        VexaUdpSocket::Close(&socket_);
        times.End();
    }
    if (to == ENDED) reply_.clear();
    if (to == RUNNING) {
        times.Begin();
        socket_ = VexaUdpSocket::Open(context_, local);
        boundAddress_ = socket_ ? socket_->BoundAddress() : 0;
        boundPort_ = socket_ ? socket_->BoundPort() : 0;
    }
    bool failed = to == RUNNING && !socket_;
    state_ = failed ? NO_SOCKET : to;
    return failed ? -1 : 0;
}

void VexaGateManager::Stop() {
    worker_.Stop();
    Enter(READY);
}

bool VexaGateManager::TryStop() {
    worker_.AskToStop();
    return !worker_.Running();
}

void VexaGateManager::Work() {
    uint32_t to = VexaNet::ResolveFirstAddress(host);   // 0 when nobody knows it: then nothing is sent
    Bytes datagram(request.begin(), request.begin() + static_cast<long>(std::min(request.size(), REQUEST_MOST)));
    // With the closing NUL at most 511 + 1 = 512 bytes travel.
    datagram.push_back(0);
    const VexaScrambleKey key(VEXA_GATEWAY_KEY);
    key.Encode(datagram);

    uint32_t start = time_TickMs(), lastSent = start;
    // The unsigned difference holds when the tick counter wraps, and a negative timeout becomes a
    // huge one: -1 allows 4294967295 milliseconds.
    for (bool first = true; !worker_.StopRequested() && time_TickMs() - start <= static_cast<uint32_t>(timeout);) {
        if (to != 0 && (first || time_TickMs() - lastSent > static_cast<uint32_t>(resendInterval))) {
            first = false;
            lastSent = time_TickMs();
            if (socket_->Send(to, port, datagram, /*framed=*/true) == 0 && sendRate)
                sendRate->Add(static_cast<int>(datagram.size()));
        }
        if (Receive(to)) {
            // Enter and not SetState, which would stop the worker, the very thread this runs on.
            // reply_ is filled before DONE lets NextLine at it.
            Enter(DONE);
            return;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
}

// Only the gateway's own answer counts: whoever else wrote could send the player anywhere.
bool VexaGateManager::Receive(uint32_t from) {
    uint32_t address;
    int senderPort;   // a large service may answer from another one
    std::span<uint8_t> datagram;
    if (socket_->Receive(&address, &senderPort, &datagram, /*framed=*/true) != 0 || datagram.empty()) return false;
    if (from != ANYONE && address != from) return false;
    if (receiveRate) receiveRate->Add(static_cast<int>(datagram.size()));
    VexaScrambleKey(VEXA_GATEWAY_KEY).Decode(datagram);
    reply_ = ByteReader(datagram).Text(datagram.size());
    return true;
}

// Returns the number of words, or -1 at the end and outside DONE. A line that starts with // gives
// 0, so callers must go on until -1.
int VexaGateManager::NextLine(std::vector<std::string>* words) {
    words->clear();
    if (state_ != DONE || read_ >= reply_.size()) return -1;
    std::string_view rest;
    std::string line;
    VexaStr::ReadLine(std::string_view(reply_).substr(read_), &rest, &line, reply_.size() + 1);
    // rest is the tail of the reply: with 60 of 100 characters left, the next call starts at 40.
    read_ = reply_.size() - rest.size();
    if (!line.starts_with("//")) *words = VexaStr::Tokenize(line);
    return static_cast<int>(words->size());
}
