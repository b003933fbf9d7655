/*
 * Binds a UDP socket to a port of a range and moves datagrams through it, with or without a
 * checksum frame. Open tries the ports, then sets up the buffers, and closes the socket again if a
 * later step fails. Send asks the address filter, wraps the datagram in the send buffer and hands
 * it to the system. Receive goes the other way and takes the frame off inside the receive buffer,
 * so its result points into that buffer.
 */
#include "vexa/wire/socket.h"
#include "core/bytes/crc.h"
#include "platform/socket.h"
#include "vexa/system/random.h"
#include "vexa/text/address.h"
#include <algorithm>
#include <cstring>

// ---- Frames ----
//
// | integrity word, 4 bytes | datagram |
//
// Below 32 bytes the word is the datagram's checksum. From there on the checksum travels in the lowest bits of the
// first 32 bytes, and the word holds the bits that were there.

static constexpr size_t HEAD = 4, CARRIERS = 32;
static constexpr size_t LONG_HEAD_LENGTH = 9;   // where a long head says how long it is

// Puts the word's bits into the carriers and gives back those that were there.
static uint32_t SwapLowBits(uint8_t* bytes, uint32_t word) {
    uint32_t old = 0;
    // Bit i of the word goes to byte i: a word of 5 sets the lowest bits of bytes 0 and 2 and
    // clears those of the other 30. A second call with the returned value undoes the first.
    for (uint32_t i = 0; i < CARRIERS; ++i) {
        old |= (bytes[i] & 1u) << i;
        bytes[i] = static_cast<uint8_t>((bytes[i] & ~1u) | (word >> i & 1));
    }
    return old;
}

size_t VexaUdpSocket::WrapFrame(std::span<const uint8_t> datagram, std::span<uint8_t> frame) {
    if (datagram.empty() || frame.size() < datagram.size() + HEAD) return 0;
    uint32_t word = crc_Compute(datagram.data(), datagram.size());
    std::memcpy(frame.data() + HEAD, datagram.data(), datagram.size());
    // The checksum is taken before the swap, so the receiver has to swap back before it can
    // compare.
    if (datagram.size() >= CARRIERS) word = SwapLowBits(frame.data() + HEAD, word);
    for (size_t i = 0; i < HEAD; ++i) frame[i] = static_cast<uint8_t>(word >> (8 * i));
    return datagram.size() + HEAD;
}

// Restores the datagram; when the checksum is another one it stays as it came.
static bool Restore(std::span<uint8_t> datagram, uint32_t word) {
    if (datagram.size() < CARRIERS) return crc_Compute(datagram.data(), datagram.size()) == word;
    uint32_t crc = SwapLowBits(datagram.data(), word);
    if (crc_Compute(datagram.data(), datagram.size()) == crc) return true;
    // UnwrapFrame may try the same bytes again from another offset, so a failed try must leave no
    // trace.
    SwapLowBits(datagram.data(), crc);
    return false;
}

std::span<uint8_t> VexaUdpSocket::UnwrapFrame(std::span<uint8_t> frame) {
    if (frame.size() <= HEAD) return {};
    ByteReader head(frame);
    uint32_t word = head.U32();
    // An ordinary frame can begin with a zero word too, for instance when the first 32 bytes of
    // its datagram are all even. So the long head is only tried first, with the second word as its
    // checksum; when that does not hold, the plain reading follows.
    if (word == 0 && frame.size() > LONG_HEAD_LENGTH) {
        size_t length = frame[LONG_HEAD_LENGTH];
        if (length < frame.size() && Restore(frame.subspan(length), head.U32())) return frame.subspan(length);
    }
    return Restore(frame.subspan(HEAD), word) ? frame.subspan(HEAD) : std::span<uint8_t>();
}

// ---- The socket ----

// From one port of the range around to the one before it.
static int BindInRange(const VexaUdpOptions& options) {
    int first = options.firstPort, last = options.lastPort, step = options.portStep;
    if (first > 65535) return SOCKET_FAILED;
    VexaNet::NormalizePortRange(&first, &last, &step, 0);
    int count = VexaNet::CountPorts(first, last, step), start = 0;
    if (options.randomStart) {
        VexaRand random;
        random.SeedFromTime();
        start = random.Range(0, count - 1);
    }
    int handle = SOCKET_FAILED;
    // With first 4095, step 4096, 16 ports and start 14, the tries go 61439, 65535, 4095 and so
    // on. No port is tried twice.
    for (int i = 0; i < count && handle < 0; ++i)
        handle = udp_Open(options.address, first + (start + i) % count * step);
    return handle;
}

VexaUdpSocket* VexaUdpSocket::Open(VexaLibContext* context, const VexaUdpOptions& options) {
    int handle = BindInRange(options);
    if (handle < 0) return nullptr;
    auto* socket = VexaNew<VexaUdpSocket>(context, "VexaUdpSocket");
    if (!socket) {
        // No object owns the handle yet; after the assignment below the destructor closes it.
        socket_Close(&handle);
        return nullptr;
    }
    socket->handle_ = handle;
    socket->filter_ = options.filter;
    socket->SetFrameSendBufferSize(options.frameSendBuffer);
    socket->SetFrameRecvBufferSize(options.frameReceiveBuffer);
    if (!socket_GetBound(handle, &socket->address_, &socket->port_) ||
        socket->SetSendBufferSize(options.sendBuffer) != 0 || socket->SetRecvBufferSize(options.receiveBuffer) != 0) {
        Close(&socket);
        return nullptr;
    }
    if (options.drain) socket->Drain();
    return socket;
}

void VexaUdpSocket::Close(VexaUdpSocket** socket) { VexaDelete(socket); }
VexaUdpSocket::~VexaUdpSocket() { socket_Close(&handle_); }

int VexaUdpSocket::SetSendBufferSize(int bytes) { return socket_SetSendBuffer(handle_, bytes) < 0 ? FAILED : 0; }
int VexaUdpSocket::SetRecvBufferSize(int bytes) { return socket_SetReceiveBuffer(handle_, bytes) < 0 ? FAILED : 0; }

int VexaUdpSocket::Send(uint32_t address, int port, std::span<const uint8_t> datagram, bool framed) {
    if (filter_ && filter_->Contains(address, /*countHits=*/true)) return 0;
    if (framed) {
        size_t length = WrapFrame(datagram, sendFrame_);
        // Zero means an empty datagram, or one that does not fit the send buffer together with its
        // 4 bytes.
        if (length == 0) return FAILED;
        datagram = std::span(sendFrame_).first(length);
    }
    return udp_Send(handle_, address, port, datagram.data(), static_cast<int>(datagram.size())) == 0 ? 0 : FAILED;
}

int VexaUdpSocket::Receive(uint32_t* address, int* port, std::span<uint8_t>* datagram, bool framed) {
    int length = udp_Receive(handle_, address, port, receiveFrame_.data(), static_cast<int>(receiveFrame_.size()));
    bool blocked = length >= 0 && filter_ && filter_->Contains(*address, /*countHits=*/true);
    *datagram = std::span(receiveFrame_).first(static_cast<size_t>(blocked ? 0 : std::max(length, 0)));
    if (length < 0) return length == SOCKET_NOTHING ? NOTHING : FAILED;
    // Leaves before the frame check, so that a blocked or zero-length datagram is not reported as
    // a bad frame.
    if (datagram->empty()) return 0;
    if (framed) *datagram = UnwrapFrame(*datagram);
    return framed && datagram->empty() ? FAILED : 0;
}

void VexaUdpSocket::Drain() {
    uint8_t byte;
    // One byte of room is enough, as the contents are dropped. SOCKET_CUT must not end the loop,
    // or the datagrams behind it would stay waiting.
    for (int got = 0; got >= 0 || got == SOCKET_CUT;)
        got = udp_Receive(handle_, /*address=*/nullptr, /*port=*/nullptr, &byte, 1);
}
