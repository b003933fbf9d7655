// The rows that arrive through a socket. All traffic stays on this machine's loopback address.
#include "fuzz/readers.h"
#include "vexa/programs.h"

// Random bytes never get past the handshake, so the input spoils a real conversation. For each datagram that arrives
// it holds a number of changes, and for each change a place and a byte. Without any the talk goes through.
static void Spoil(ByteReader* script, std::span<const uint8_t> arrived) {
    static const VexaScrambleKey key(VEXA_DATAGRAM_KEY);
    std::span datagram(const_cast<uint8_t*>(arrived.data()), arrived.size());   // the socket's own buffer
    key.Decode(datagram.subspan(1));
    for (int changes = script->U8() % 8; changes > 0; --changes) {
        size_t place = script->U8() % datagram.size();
        datagram[place] = script->U8();
    }
    key.Encode(datagram.subspan(1));
}

bool fuzz_Conversation(const FuzzInput& input) {
    constexpr int TICKS = 40;
    constexpr size_t SIZES[] = {0, 20, 300, 3000};   // the last one is cut into parts
    ByteReader script(input.bytes);
    Program host, guest;
    host.protocol->StartHost();
    for (Program* program : {&host, &guest})
        program->manager->onFramed = [&](uint32_t, int, auto datagram) { Spoil(&script, datagram); };

    // The input also comes as it is, from a stranger: with a sound frame, and without.
    for (bool framed : {true, false}) guest.manager->SendRaw(ADDRESS_SELF, host.Port(), input.bytes, framed);
    host.Tick();
    guest.Join(host.Port());
    bool sent = false;
    for (int tick = 0; tick < TICKS; ++tick) {
        guest.Tick();
        host.Tick();
        VexaNPConnection* peer = host.Peer();
        if (!peer || std::exchange(sent, true)) continue;
        for (size_t size : SIZES) peer->SendMessage(TEXT_MESSAGE, Bytes(size, 'x'));
        peer->SendMessage(TEXT_MESSAGE, Bytes(3000, 'y'), 0, 0, NP_TRANSFER);
    }
    return guest.inbox.messages.size() == std::size(SIZES) + 1;
}
