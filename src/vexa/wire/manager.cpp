/*
 * Carries datagrams between one socket, the in-process queue loopBack and the instances. Process
 * runs Receive before the other steps, so that these can act on what the same call has read.
 * Receive takes datagrams from ReadOne, drops some by simulated loss, strips the frame from those
 * of the network, answers junction requests itself and hands the rest to Dispatch, which
 * unscrambles each and asks the instances in order until one takes it. SendRaw is the way out; for
 * address 0 it writes the record that ReadOne picks up.
 */
#include "vexa/wire/manager.h"
#include "platform/system/machine.h"
#include "platform/system/timer.h"
#include "vexa/text/address.h"
#include "vexa/text/scramble.h"
#include <algorithm>

static constexpr int ERRORS_IN_A_ROW = 16;   // then the socket is left alone until the next pass

// Junction frames. A request: | 0x1071 | 48 | address, 4 bytes | port, 2 | 2 unused | instance id, 4 | 32 unused |;
// the answer: | 0x1072 | 4 |.
static constexpr uint16_t JUNCTION_REQUEST = 0x1071, JUNCTION_ANSWER = 0x1072;
static constexpr size_t JUNCTION_SIZE = 48;

VexaNPManager::VexaNPManager(VexaLibContext* context) : context_(context) {
    options.firstPort = options.lastPort = 4096;
    options.portStep = 1;
    options.frameSendBuffer = options.frameReceiveBuffer = 131072;
    options.drain = true;
    random_.SeedFromTime();
    netLog.Init("_netlog.txt", VexaLog::BUFFERED, VexaLog::FRESH_FILE | VexaLog::TIME_STAMPS, 5000);
}

// Each End must take its instance off the list, as Remove does, or the loop does not finish. The
// socket closes last, so that instances can still send while they end.
VexaNPManager::~VexaNPManager() {
    while (!instances_.empty()) instances_.back()->End();
    CloseSocket();
}

VexaNPManager* VexaNPManager::Create(VexaLibContext* context) {
    return VexaNew<VexaNPManager>(context, "VexaNPManager", context);
}
void VexaNPManager::Destroy(VexaNPManager** manager) { VexaDelete(manager); }

// ---- Instances ----

void VexaNPManager::Add(VexaNPInstance* instance) {
    // Goes from -1 to 1, so that 0 stays the mark of an instance without an id.
    lastId_ = lastId_ == -1 ? 1 : lastId_ + 1;
    instance->id = lastId_;
    instances_.push_back(instance);
}

void VexaNPManager::Remove(VexaNPInstance* instance) { std::erase(instances_, instance); }

VexaNPInstance* VexaNPManager::FindProtocol(int32_t id) const {
    auto found =
        std::find_if(instances_.begin(), instances_.end(), [id](const auto* instance) { return instance->id == id; });
    return found == instances_.end() ? nullptr : *found;
}

bool VexaNPManager::HasPeerInRange(uint32_t a, uint32_t b) const {
    uint32_t low = std::min(VexaNet::HostOrder(a), VexaNet::HostOrder(b));
    uint32_t high = std::max(VexaNet::HostOrder(a), VexaNet::HostOrder(b));
    return std::any_of(instances_.begin(), instances_.end(),
                       [&](const auto* instance) { return instance->HasPeerInRange(low, high); });
}

void VexaNPManager::FlushLogs() {
    netLog.Flush();
    for (VexaNPInstance* instance : instances_) instance->FlushLogs();
}

uint32_t VexaNPManager::RandomKey() {
    for (;;)
        if (uint32_t key = machine_Random32()) return key;
}

// ---- The socket ----

int VexaNPManager::OpenSocket() {
    // The old socket goes first, since it may hold the only port that the options allow.
    CloseSocket();
    socket_ = VexaUdpSocket::Open(context_, options);
    if (socket_) largestPass_ = cutPasses_ = 0;
    return socket_ ? 0 : -1;
}

void VexaNPManager::DrainSocket() {
    if (socket_) socket_->Drain();
}

int VexaNPManager::SetSendBufferSize(int bytes) {
    options.sendBuffer = bytes;
    return socket_ ? socket_->SetSendBufferSize(bytes) : 0;
}

int VexaNPManager::SetRecvBufferSize(int bytes) {
    options.receiveBuffer = bytes;
    return socket_ ? socket_->SetRecvBufferSize(bytes) : 0;
}

int VexaNPManager::SetSocketOption3(int bytes) {
    options.frameSendBuffer = bytes;
    if (socket_) socket_->SetFrameSendBufferSize(bytes);
    return 0;
}

int VexaNPManager::SetSocketOption4(int bytes) {
    options.frameReceiveBuffer = bytes;
    if (socket_) socket_->SetFrameRecvBufferSize(bytes);
    return 0;
}

int VexaNPManager::SetReceiveBuffer(int bytes) {
    // Negative sizes must become 0 before the cast, which would make them huge.
    receiveBuffer_ = static_cast<size_t>(std::max(bytes, 0));
    return 0;
}

bool VexaNPManager::IsLost(int percent) { return percent > 0 && percent >= random_.Range(0, 100); }

int VexaNPManager::SendRaw(uint32_t address, int port, Datagram datagram, bool framed) {
    if (IsLost(sendLoss)) return 0;
    if (address == 0) {
        // The port travels low byte first, 4096 as 0x00 0x10, and ReadOne puts it together again.
        const uint8_t head[2] = {static_cast<uint8_t>(port), static_cast<uint8_t>(port >> 8)};
        return loopBack.WriteRecord(head, datagram);
    }
    if (!socket_ || socket_->Send(address, port, datagram, framed) != 0) return -1;
    if (sendRate) sendRate->Add(static_cast<int>(datagram.size()));
    return 0;
}

// ---- Receiving ----

// From this process first, then from the network; what comes from there still has its frame.
int VexaNPManager::ReadOne(uint32_t* address, int* port, std::span<uint8_t>* datagram) {
    int headLength, length;
    if (!loopBack.PeekRecord(&headLength, &length))
        return socket_ ? socket_->Receive(address, port, datagram, /*framed=*/false) : VexaUdpSocket::NOTHING;
    uint8_t head[2];
    // The span handed out for a local record points into this buffer and holds only until the next
    // call.
    loopBackBuffer_.resize(static_cast<size_t>(length));
    loopBack.ReadRecord(head, &headLength, loopBackBuffer_, &length);
    *address = 0;
    *port = head[0] | head[1] << 8;
    *datagram = loopBackBuffer_;
    return 0;
}

void VexaNPManager::Receive(int budget) {
    uint32_t start = time_TickMs();
    int bytes = 0, errors = 0;
    // The first read happens whatever the budget, so that even a budget of 0 makes some progress.
    for (bool first = true; errors < ERRORS_IN_A_ROW; first = false) {
        // Whatever was read counts: junk must not hold the tick any longer than good datagrams.
        if (!first && budget >= 0 && time_TickMs() - start >= static_cast<uint32_t>(budget)) {
            ++cutPasses_;
            break;
        }
        uint32_t address;
        int port;
        std::span<uint8_t> datagram;
        // Asked before ReadOne, which takes the record out.
        bool fromHere = loopBack.Used() > 0;
        int result = ReadOne(&address, &port, &datagram);
        if (result == VexaUdpSocket::NOTHING) break;
        // One good read starts the count anew; only failures in succession end the pass.
        errors = result == 0 ? 0 : errors + 1;
        if (result != 0 || datagram.empty() || (!fromHere && address == 0)) continue;   // address 0 is trusted

        if (!fromHere) {
            if (onRaw) onRaw(address, port, datagram);
            bytes += static_cast<int>(datagram.size());
            if (receiveRate) receiveRate->Add(static_cast<int>(datagram.size()));
        }
        // Comes after onRaw and receiveRate, so simulated losses still show up there.
        if (IsLost(receiveLoss)) {
            if (onDropped)
                onDropped(address, port, datagram, receiveLoss >= 100 ? VexaNPDrop::ALL_LOST : VexaNPDrop::LOST);
            continue;
        }
        if (!fromHere) {
            std::span<uint8_t> payload = VexaUdpSocket::UnwrapFrame(datagram);
            // Nothing left after unwrapping counts as a bad frame, and so does a payload that is
            // too long. onDropped gets the datagram with its frame still on.
            if (payload.empty() || payload.size() >= receiveBuffer_) {
                if (onDropped) onDropped(address, port, datagram, VexaNPDrop::BAD_FRAME);
                continue;
            }
            datagram = payload;
            if (onFramed) onFramed(address, port, datagram);
            ByteReader head(datagram);
            // Junction requests belong to no instance, so they are caught before Dispatch would
            // unscramble them. The size test also assures the 16 bytes that AnswerJunction goes
            // through.
            if (datagram.size() >= JUNCTION_SIZE && head.U16() == JUNCTION_REQUEST && head.U16() == JUNCTION_SIZE) {
                if (onJunction) onJunction(address, port, datagram);
                AnswerJunction(datagram);
                continue;
            }
        }
        // For local datagrams this is the first size test; those from the network have passed it
        // above.
        if (datagram.size() < receiveBuffer_) Dispatch(address, port, datagram);
    }
    largestPass_ = std::max(largestPass_, bytes);
}

// All instances share one key, so the body is unscrambled once, where it lies.
void VexaNPManager::Dispatch(uint32_t address, int port, std::span<uint8_t> datagram) {
    static const VexaScrambleKey key(VEXA_DATAGRAM_KEY);
    // Needs at least one byte, which Receive has made sure of. The type itself is not scrambled.
    VexaNPDatagram parts{address, port, datagram[0], false, datagram.subspan(1)};
    // Changes the caller's buffer, so onTaken and onDropped see the body unscrambled.
    key.Decode(parts.body);
    // An index stays usable if an instance changes the list while it handles the datagram; an
    // iterator might not.
    for (size_t i = 0; i < instances_.size(); ++i) {
        VexaNPInstance* instance = instances_[i];
        if (!instance->Dispatch(parts)) continue;
        if (onTaken) onTaken(instance, address, port, datagram);
        return;
    }
    if (onDropped) onDropped(address, port, datagram, VexaNPDrop::NOBODYS);
}

void VexaNPManager::AnswerJunction(Datagram request) {
    ByteReader in(request.subspan(4));
    uint32_t address = in.U32();
    int port = in.U16();
    in.Skip(2);
    uint32_t instanceId = in.U32();
    for (const VexaNPInstance* instance : instances_) {
        if (!instance->answersJunction || instance->instanceId != instanceId) continue;
        ByteWriter answer;
        answer.U16(JUNCTION_ANSWER);
        answer.U16(4);
        // The answer goes to the address named in the request, not to its sender. With address 0
        // it would end up in loopBack.
        if (address != 0) SendRaw(address, port, answer.Data());
        return;
    }
}

void VexaNPManager::Process(int steps, int budget) {
    if (steps & NP_RECEIVE) {
        if (receiveBuffer_ > 0) Receive(budget);
        netLog.Poll();
    }
    // Walks a copy and looks each pointer up in the real list before using it: if A ends B, B is
    // still in the copy but no longer in instances_, and is passed over. An instance added
    // meanwhile waits for the next call.
    if (steps & ~NP_RECEIVE)
        for (VexaNPInstance* instance : std::vector(instances_))
            if (std::find(instances_.begin(), instances_.end(), instance) != instances_.end())   // one may end another
                instance->Process(steps & ~NP_RECEIVE);
}
