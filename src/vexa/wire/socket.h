// The UDP socket of the protocol and of the gateway lookup: the first free port of a range, and a frame around each
// datagram that tells whether it arrived as it was sent. Never waits. Belongs to one thread.
#pragma once
#include "core/bytes/bytes.h"
#include "vexa/memory.h"
#include "vexa/wire/ipfilter.h"

struct VexaUdpOptions {
    uint32_t address = 0;   // to bind to; 0: any
    int firstPort = 4095, lastPort = 65535, portStep = 4096;
    bool randomStart = false;                                  // begin anywhere in the range
    int sendBuffer = 65536, receiveBuffer = 65536;             // the system's, in bytes
    int frameSendBuffer = 65536, frameReceiveBuffer = 65536;   // the longest datagram with its frame
    bool drain = false;                                        // throw away what is waiting at once
    VexaIpFilter* filter = nullptr;
};

class VexaUdpSocket {
public:
    enum Result { FAILED = -1, NOTHING = -2 };

    static VexaUdpSocket* Open(VexaLibContext* context, const VexaUdpOptions& options);   // null: no port is free
    static void Close(VexaUdpSocket** socket);

    // 0 or FAILED. What goes to a blocked address counts as sent.
    int Send(uint32_t address, int port, std::span<const uint8_t> datagram, bool framed);
    // 0, NOTHING or FAILED (also for a bad frame). The datagram stays valid until the next call; it is empty when it
    // came from a blocked address.
    int Receive(uint32_t* address, int* port, std::span<uint8_t>* datagram, bool framed);
    void Drain();

    // The system may grant less than was asked for. 0 or FAILED.
    int SetSendBufferSize(int bytes);
    int SetRecvBufferSize(int bytes);
    void SetFrameSendBufferSize(int bytes) { sendFrame_.resize(static_cast<size_t>(std::max(bytes, 0))); }
    void SetFrameRecvBufferSize(int bytes) { receiveFrame_.resize(static_cast<size_t>(std::max(bytes, 0))); }

    uint32_t BoundAddress() const { return address_; }
    int BoundPort() const { return port_; }

    // The frame: the length with it, or 0 when there is nothing to wrap or no space.
    static size_t WrapFrame(std::span<const uint8_t> datagram, std::span<uint8_t> frame);
    // Takes the frame off where it lies; empty when it does not hold.
    static std::span<uint8_t> UnwrapFrame(std::span<uint8_t> frame);

    VexaUdpSocket() = default;
    ~VexaUdpSocket();
    VexaUdpSocket(const VexaUdpSocket&) = delete;
    VexaUdpSocket& operator=(const VexaUdpSocket&) = delete;

private:
    int handle_ = -1;
    uint32_t address_ = 0;
    int port_ = 0;
    Bytes sendFrame_, receiveFrame_;
    VexaIpFilter* filter_ = nullptr;
};
