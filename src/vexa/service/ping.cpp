#include "vexa/service/ping.h"
#include "platform/system/process.h"
#include "platform/system/timer.h"
#include "vexa/text/address.h"
#include <algorithm>
#include <chrono>

static constexpr uint32_t POLL_INTERVAL = 100;   // milliseconds
static constexpr uint8_t ECHO_REPLY = 0, ECHO_REQUEST = 8;

// ---- Packets ----

uint16_t VexaNet::InetChecksum(std::span<const uint8_t> bytes) {
    uint32_t sum = 0;
    for (size_t i = 0; i < bytes.size(); ++i) sum += static_cast<uint32_t>(bytes[i]) << (i % 2 ? 8 : 0);
    for (int fold = 0; fold < 2; ++fold) sum = (sum & 0xFFFF) + (sum >> 16);
    return static_cast<uint16_t>(~sum);
}

// | 8 | 0 | checksum, 2 bytes | process id, 2 | sequence, 2 | tick, 4 | "A" to 32 bytes |
Bytes VexaNet::BuildEcho(uint16_t sequence) {
    ByteWriter out;
    out.U8(ECHO_REQUEST);
    out.U8(0);
    out.U16(0);
    out.U16(process_Id());
    out.U16(sequence);
    out.U32(time_TickMs());
    while (out.Position() < 32) out.U8('A');
    uint16_t sum = InetChecksum(out.Data());
    out.From(2)[0] = static_cast<uint8_t>(sum);
    out.From(2)[1] = static_cast<uint8_t>(sum >> 8);
    return out.Release();
}

// ---- The list ----

VexaPingManager::~VexaPingManager() {
    Cancel();
    icmp_Close(&socket_);
}

VexaPingEntry* VexaPingManager::AddTarget(VexaText name, int32_t user) {
    if (name.Missing()) return nullptr;
    Cancel();
    VexaPingEntry& entry = targets_.emplace_back();
    entry.name = name;
    entry.user = user;
    entry.namesakes = &names_[entry.name];
    entry.namesakes->push_back(&entry);
    entry.sameNameIndex = static_cast<int>(entry.namesakes->size());
    ++changes_;
    return &entry;
}

void VexaPingManager::RemoveTarget(VexaPingEntry** entry) {
    if (!*entry) return;
    Cancel();
    std::vector<VexaPingEntry*>* namesakes = (*entry)->namesakes;
    std::erase(*namesakes, *entry);
    for (int index = 0; VexaPingEntry * each : *namesakes) each->sameNameIndex = ++index;
    targets_.remove_if([entry](const VexaPingEntry& target) { return &target == *entry; });
    *entry = nullptr;
    ++changes_;
}

void VexaPingManager::RemoveAll() {
    Cancel();
    targets_.clear();
    names_.clear();
    ++changes_;
}

VexaPingEntry* VexaPingManager::FindTarget(VexaText name) {
    auto found = std::find_if(targets_.begin(), targets_.end(),
                              [name](const auto& entry) { return VexaStr::EqualNoCase(entry.name, name); });
    return found == targets_.end() ? nullptr : &*found;
}

int VexaPingManager::PercentAnswered() const {
    auto answered = std::count_if(targets_.begin(), targets_.end(),
                                  [](const auto& entry) { return entry.state == VexaPingEntry::ANSWERED; });
    return targets_.empty() ? 100 : static_cast<int>(100 * static_cast<size_t>(answered) / targets_.size());
}

// ---- Running ----

void VexaPingManager::Tell(const std::vector<VexaPingEntry*>& entries) {
    int changes = changes_;
    for (VexaPingEntry* entry : entries) {
        if (onChange) onChange(entry);
        if (changes != changes_) return;   // the owner changed the list: the others may be gone
    }
}

int VexaPingManager::Start() {
    Cancel();
    std::vector<VexaPingEntry*> all;
    for (VexaPingEntry& entry : targets_) {
        entry.state = VexaPingEntry::RESOLVING;
        entry.changed = false;
        entry.attempts = 0;
        all.push_back(&entry);
    }
    Tell(all);
    lastPoll_ = time_TickMs() - POLL_INTERVAL;
    SetState(RUNNING);
    if (targets_.empty()) SetState(DONE);
    if (state_ == RUNNING &&
        worker_.Start([](VexaThread*, void* manager) { static_cast<VexaPingManager*>(manager)->Work(); }, this) != 0)
        SetState(NO_THREAD);
    return state_ == NO_THREAD ? -1 : 0;
}

void VexaPingManager::Cancel() {
    worker_.Stop();
    SetState(READY);
}

int VexaPingManager::SetState(int to) {
    if (to < NO_THREAD || to > DONE) return -1;
    if (to == state_) return 0;
    if (state_ == RUNNING) {
        worker_.Stop();
        times.End();
    }
    if (to == RUNNING) {
        times.Begin();
        lastSend_ = time_TickMs() - static_cast<uint32_t>(sendInterval) - 1;   // the first request goes at once
    }
    state_ = to;
    return 0;
}

bool VexaPingManager::IsPending() {
    return std::any_of(targets_.begin(), targets_.end(), [](const auto& entry) { return entry.state > 0; });
}

void VexaPingManager::Poll() {
    if (state_ != RUNNING || time_TickMs() - lastPoll_ < POLL_INTERVAL) return;
    lastPoll_ = time_TickMs();
    std::vector<VexaPingEntry*> news;
    results_.Lock();
    bool pending = IsPending();   // with the results: the last one must not be missed
    for (VexaPingEntry& entry : targets_)
        if (std::exchange(entry.changed, false)) news.push_back(&entry);
    results_.Unlock();

    if (!pending) SetState(DONE);
    Tell(news);   // their results are final
}

// ---- The worker ----

void VexaPingManager::Finish(VexaPingEntry* entry, int result, uint32_t roundTrip) {
    VexaLock lock(&results_);
    for (VexaPingEntry* same : *entry->namesakes) {
        same->address = entry->address;
        same->roundTrip = roundTrip;
        same->state = result;
        same->changed = true;
    }
}

void VexaPingManager::Work() {
    while (!worker_.StopRequested() && IsPending()) {
        for (VexaPingEntry& entry : targets_)
            if (entry.IsPinged() && !worker_.StopRequested()) Step(&entry);
        Receive();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
}

void VexaPingManager::Step(VexaPingEntry* entry) {
    uint32_t now = time_TickMs();
    switch (entry->state) {
    case VexaPingEntry::RESOLVING:
        entry->address = VexaNet::ResolveFirstAddress(entry->name);
        if (entry->address == 0)
            Finish(entry, VexaPingEntry::UNKNOWN_HOST, 0);
        else
            entry->state = VexaPingEntry::SENDING;
        break;
    case VexaPingEntry::SENDING:
        if (socket_.handle < 0)
            Finish(entry, VexaPingEntry::NO_SOCKET, 0);
        else if (now - lastSend_ > static_cast<uint32_t>(sendInterval))
            Send(entry);
        break;
    case VexaPingEntry::WAITING:
        if (now - entry->sentAt <= static_cast<uint32_t>(replyTimeout)) break;
        if (entry->attempts < attempts)
            entry->state = VexaPingEntry::SENDING;
        else
            Finish(entry, VexaPingEntry::TIMED_OUT, now - entry->sentAt);
        break;
    default:
        break;
    }
}

void VexaPingManager::Send(VexaPingEntry* entry) {
    Bytes request = VexaNet::BuildEcho(entry->requests++);
    lastSend_ = time_TickMs();
    int result = icmp_Send(&socket_, entry->address, request.data(), static_cast<int>(request.size()));
    if (result == SOCKET_NOTHING) return;   // no space: again in the next round
    if (result != 0) {
        Finish(entry, VexaPingEntry::SEND_FAILED, 0);
        return;
    }
    ++entry->attempts;
    entry->sentAt = lastSend_;
    entry->state = VexaPingEntry::WAITING;
}

void VexaPingManager::Receive() {
    uint8_t packet[1024];
    uint32_t from;
    for (int length; socket_.handle >= 0 && (length = icmp_Receive(&socket_, &from, packet, sizeof packet)) >= 0;) {
        ByteReader in(packet, static_cast<size_t>(length));
        bool reply = in.U8() == ECHO_REPLY;
        in.Skip(3);
        bool ours = in.U16() == static_cast<uint16_t>(process_Id());
        in.Skip(2);
        uint32_t tick = in.U32();
        if (in.Failed() || !reply || !ours) continue;
        for (VexaPingEntry& entry : targets_)
            if (entry.IsPinged() && entry.address == from && entry.state > 0)
                Finish(&entry, VexaPingEntry::ANSWERED, time_TickMs() - tick);
    }
}
