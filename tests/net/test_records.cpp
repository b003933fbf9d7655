// The bytes of the game's messages, written out by hand, and the small codecs.
#include "net/codecs/compact.h"
#include "net/codecs/tickets.h"
#include "net/messages/combat.h"
#include "net/messages/joining.h"
#include "net/messages/mission.h"
#include "net/messages/players.h"
#include "net/messages/talk.h"
#include "net/messages/worldupdate.h"
#include <gtest/gtest.h>
#include <sstream>

static Bytes Hex(const std::string& text) {
    Bytes bytes;
    std::istringstream words(text);
    for (std::string word; words >> word;)
        for (size_t i = 0; i < word.size(); i += 2)
            bytes.push_back(static_cast<uint8_t>(std::stoi(word.substr(i, 2), nullptr, 16)));
    return bytes;
}

template <typename Message> static Bytes Write(Message message) {
    ByteWriter out;
    net_WriteMessage(&out, message);
    return out.Release();
}

template <typename Message> static Message Read(const Bytes& bytes) {
    ByteReader in(bytes);
    return net_ReadMessage<Message>(&in);
}

// It is written as these bytes, and they read as what is written the same way.
template <typename Message> static void Expect(int id, const Message& message, const std::string& hex) {
    EXPECT_EQ(Message::ID, id);
    EXPECT_EQ(Write(message), Hex(hex)) << id;
    EXPECT_EQ(Write(Read<Message>(Hex(hex))), Hex(hex)) << id;
}

static constexpr FixedVec AT = {0x10000, -0x20000, 0x30000};
static const std::string AT_HEX = " 00000100 0000feff 00000300 ", PLACE_HEX = " 0100 feff 0300 ";

TEST(Records, Requests) {
    Expect(6, ShotRequest{0x10001, 2, 0x12, 3, AT, -1, 4, 0xFFFF, 5, 6, 0x8C, 7, {1, -1, 2, 3, 4}},
           "01000100 0200 12 03" + AT_HEX + "ffffffff 04000000 ffff 0500 06 8c 07 0100 ffff 0200 0300 0400");
    Expect(11, EnterRequest{"a", 1, 2, 0x01070109}, "6100 01000000 02000000 09010701");
    Expect(14, RespawnRequest{{0xFFFE}}, "feff");
    Expect(22, SeatWeaponRequest{true}, "0100");
    Expect(24, DropRequest{9900, 3, {0, 1}, 2, -1, 7, AT, 0x40, 0xF0, 2, 37200},
           "ac26 03 0000 0100 0000 0000 0000 0000 0200 ffffffff 07000000" + AT_HEX + "40 f0 02 50910000");
    Expect(25, PickUpRequest{{0x1002}}, "0210");
    Expect(26, DoorRequest{{0x2001, 3, 2}}, "0120 0300 02");
    Expect(29, StanceRequest{169}, "a900");
    Expect(34, PlayerInfoRequest{1, INFO_ALL | INFO_WALK}, "01 f75c");
    Expect(35, RosterRequest{}, "");
    Expect(37, ReloadRequest{{0x1001, -1}}, "0110 ffff");
    Expect(39, LeaveSeatRequest{{1, 0x1002}}, "0100 0210 0000");
    Expect(47, LoadoutRequest{1, 8, 195, {{4, {2, -1, 0}}}}, "01 08 c3000000 04 02 ff 00 ff");
    Expect(52, FireClockRequest{{0x30000}}, "00000300");
}

TEST(Records, WorldUpdates) {
    static const std::string PLAYER = "02 0110 6400 fdff", NO_VEHICLE = "ffff";
    WorldUpdateMessage update{.origin = AT, .flags = 4, .counter = 4, .stance = 2, .carried = 0x1001, .health = 100};
    update.mana = -3;
    update.records = {UPDATE_END};
    update.start_countdown = 1, update.respawn = 2, update.medic = 3, update.spawn_point = 4;
    update.armory = 5, update.breath = 6, update.seat = 255, update.zone_mask = 0x12;
    Expect(10, update, AT_HEX + "04 04 010203040506ff 12000000" + PLAYER + " 00");
    update.counter = 8;
    Expect(10, update, AT_HEX + "04 08 010203040506ff 12000000" + PLAYER + NO_VEHICLE + " 00");
    update.vehicle = 0x1002, update.gun_yaw = -1, update.gun_pitch = 2;
    Expect(10, update, AT_HEX + "04 08 010203040506ff 12000000" + PLAYER + "0210 ffff 0200 00");
    update.counter = 5, update.breath_limit = 20, update.fall_speed = 13, update.load = 9, update.seconds_left = -1;
    Expect(10, update, AT_HEX + "04 05 140d0009 ffff" + PLAYER + " 00");
    update.counter = 6, update.environment = {1000, 256, 0x8000, 75, 4, 5, 6, 7};
    Expect(10, update, AT_HEX + "04 06 e803 0001 0080 4b04050607" + PLAYER + " 00");
    update.counter = 7;
    Expect(10, update, AT_HEX + "04 07" + PLAYER + " 00");
    update.for_host = true;   // whose program has the server's objects
    EXPECT_EQ(Write(update), Hex(AT_HEX + "04 07"));
    update.counter = 8;
    EXPECT_EQ(Write(update), Hex(AT_HEX + "04 08 010203040506ff 12000000"));
}

TEST(Records, Messages) {
    Expect(15, EntryMessage{7, {AT, 0x40000000, -0x10000, 0}, 9, {0, 30}, {{2, 3, true}}, {{"ab"}}},
           "07000000" + AT_HEX + "0040 ffff 0000 09 00000000 1e000000 " + std::string(126 * 8, '0') +
               " 0100 0200 0300 01 0100 616200");
    Expect(20, TextMessage{7, 255, "hi"}, "07 ff 686900");
    Expect(22, ScoreboardMessage{1, {{2, 3, -1, 5, 1}}, 1, {{}, {6, 7, 8, 9}}, 4, 1},
           "01 01 02 0300 ffff 0500 01 01 000000000000 0600 0700 08 09 04 01");
    Expect(29, SidesGameOverMessage{2, {3, 4}, true, 0}, "02 0300 0400 01 00");
    Expect(29, PlayersGameOverMessage{{"a", "b"}, {5, 1}}, "6100 6200 00 0500 0100 0000 00 ff");
    EXPECT_EQ(Read<SidesGameOverMessage>(Hex("02 feff")).results[0], -2);   // suicides cost points
    Expect(30, CannedMessage{48, 1, 2, 255, -3, 4}, "30 01 02 ff fdff 0400");
    Expect(33, ExplosionMessage{0, 2, 0x1003, AT, 0x40000000}, "00 02 0310" + AT_HEX + "0040");
    Expect(34, ObjectDroppedMessage{0x1001, 9900, "", 0x20, {AT, 0x40000000}, 1, 2, 3, 0x2, {0, 4}, 5, 6, 7},
           "0110 ac26 00 20000000" + AT_HEX + "0040 0000 01 0200 0300 02 0400 0500 0600 0700");
    Expect(40, DialogMessage{"k", 3}, "6b00 0300");
    Expect(47, FlagStateMessage{0x1001, 0x21, AT, 2}, "0110 21" + AT_HEX + "0200 ffff");
    Expect(50, ListChangeMessage{1, "a", 2}, "01 6100 02");
    Expect(50, ListChangeMessage{5, "a", 2}, "05 6100");
    Expect(52, SoundMessage{1, "S", AT}, "01 5300" + PLACE_HEX);
    Expect(53, HandoverMessage{1, 0x1002}, "0100 0210");
    Expect(55, DoorMessage{{0x2001, 2, 1}}, "0120 0200 01");
    Expect(56, DropDoneMessage{1, 2}, "01000000 02000000");
    Expect(63, DirectiveMessage{0, 1, 1, 2, 1}, "00 01000000 01000000 02000000 01");
    Expect(64, BlipsMessage{{{0x2000, 9, 10, 1, 0x83}}}, "01 0020 09 0a 01 83");
    Expect(66, AttributeSwitchesMessage{0x1002}, "0210");
    Expect(70, PlayerInfoMessage{1, 0x1CFF, 2, "n", "t", "c", 3, 4, 5, true, 6, 7, 8, 9},
           "01 ff1c 02 6e00 7400 6300 03 04 05 01 06 07 08 09000000");
    Expect(70, PlayerInfoMessage{1, INFO_NOBODY | INFO_WALK, 2}, "01 00c0");
    Expect(76, RosterMessage{{{1, 2}}}, "01 01 0200");
    Expect(80, TeamChangeMessage{1, 2, 0x304, 5}, "0100 02 0403 05");
    Expect(82, DeathViewMessage{AT}, AT_HEX);
    Expect(83, TakeoverProgressMessage{0x2001, 1, 2, 3, 4, 5}, "0120 01 02 0300 0400 05");
    Expect(84, WoundedMessage{1, 120}, "0100 78");
    Expect(87, PingMessage{{0x102, true}}, "02010000 01");
    Expect(89, OrdnancePlacedMessage{1, 2, 3, 4, 0x1005, 0xFFFF, {AT, 0x40000000, 0x10000, -0x10000}},
           "0100 0200 0300 0400 0510 ffff" + AT_HEX + "0040 0100 ffff 0000");
    Expect(90, LoadoutMessage{5, {{4, {2, -1, 1}}}}, "05 04 02 ff 01 ff");
    Expect(97, FireClockMessage{{0x50000}}, "00000500");
    Expect(106, SquadMessage{1, 2, "n", "t"}, "01 02000000 6e00 7400");
    Expect(106, SquadMessage{2, 2, "n", "t"}, "02 02000000");
    Expect(107, TeamMarkersMessage{{{1, AT, 9, 1, 20}}}, "01 0100" + PLACE_HEX + "0900 01 14");
    Expect(110, SpawnGroupsMessage{{{0x2001, 2, 6, {3, 4}}}}, "01 0120 0200 02 0600 0300 0400");
    Expect(111, CaptureProgressMessage{0x2001, 2, 0x8000, 0x10000, -2, 1, 3}, "0120 02 00800000 00000100 feff 01 03");
    Expect(112, VehicleLimitsMessage{3, {{1201, 2, 255}}}, "03 b104 02 ff 0000");
    Expect(123, ServerInfoMessage{"a", "b", "c", "d", "e", 0x10020, "", "f"},
           "6100 6200 6300 6400 6500 20000100 00 6600");
    Expect(126, BriefingMessage{.second = "b", .first = "a"}, "6200 6100");
    Expect(129, ScoreCounterMessage{-2}, "feffffff");
}

TEST(Records, WhatIsTooLongIsCutAndWhatIsMissingIsZero) {
    EntryMessage entry;
    entry.locations.assign(256, {std::string(80, 'x')});
    Bytes body = Write(entry);
    EXPECT_LE(body.size(), BODY_MOST);
    auto locations = Read<EntryMessage>(body).locations;
    ASSERT_EQ(locations.size(), 55u);
    EXPECT_EQ(locations.back().name, std::string(63, 'x'));

    EXPECT_EQ(Read<EnterRequest>(Hex("6162")).mission, "ab");
    EXPECT_EQ(Read<PlayerInfoRequest>(Hex("01 ff")).parts, 0);
    EXPECT_EQ(Read<RosterMessage>(Hex("ff 01 0200")).members.size(), 1u);
}

TEST(Codecs, CompactValues) {
    struct {
        int32_t value, packed, back;
    } cases[] = {{100, 0x0030, 96},
                 {-100, 0x0031, -97},
                 {65536, 0x8000, 65536},
                 {131072, 0x4002, 131072},
                 {131071, 0xFFF0, 131040},
                 {0, 0, 0},
                 {-1, 1, -1},
                 {INT32_MIN, 0xFFFF, -2146959361}};
    for (auto [value, packed, back] : cases) {
        EXPECT_EQ(net_PackValue16(value), packed) << value;
        EXPECT_EQ(net_UnpackValue16(static_cast<uint16_t>(packed)), back) << value;
    }
    FixedVec far = {20000 * FIXED_ONE + 77777, 0, 0}, near = {19990 * FIXED_ONE, 0, 0};
    EXPECT_FALSE(net_CanPackVector16(&far, nullptr));
    EXPECT_TRUE(net_CanPackVector16(&far, &near));
}

TEST(Codecs, ATicketOpensOnlyWithItsKey) {
    EXPECT_EQ(codec_ToNibbleText(Hex("12ab")), "CBLK");
    EXPECT_EQ(codec_Crc32(Hex("313233343536373839")), 0x0376E6E7u);
    for (int32_t key : {4711, 4712}) {   // one of them reverses the bytes
        ByteWriter blob;
        for (const std::string& text :
             {std::string("A"), std::string("B"), std::string("pcid"), net_EncodeJoinTicket("me", key)})
            blob.TextZ(text);
        const int32_t ring[] = {5, key}, others[] = {5, 6};
        std::string payload;
        EXPECT_EQ(net_DecodeJoinTicket(blob.Data(), others, "PCID", &payload, 10), -1);
        EXPECT_EQ(net_DecodeJoinTicket(blob.Data(), ring, "PCID", &payload, 1), -1);
        EXPECT_EQ(net_DecodeJoinTicket(blob.Data(), ring, "PCID", &payload, 10), 0);
        EXPECT_EQ(payload, "me");
    }
}
