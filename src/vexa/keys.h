// Protocol keys: what every program that speaks the protocol, and every file that was stored, agrees on. Changing one
// value shuts out the peers and makes stored texts unreadable. The keys hide; they do not protect.
#pragma once
#include <cstdint>

inline constexpr char VEXA_BANNER[] = "Vexa utility and network library, version 0.0.2";
inline constexpr char VEXA_WIRE_VERSION[] = "Vexa NP 0.0.2, reliable datagrams for sessions and their lobby";   // "NVS"

inline constexpr char VEXA_DATAGRAM_KEY[] =
    "k4vd8;r1tqz7mw0xh3cy9fbn5gj2lps6e8ua4iroxw1d7v";   // bodies of all datagrams
inline constexpr char VEXA_GATEWAY_KEY[] = "MQXTRBW";   // gateway requests and replies
inline constexpr char VEXA_SETTINGS_KEY[] =
    "7RWK2PXT9HBQ4MZD8VNC3GJF6LYS1AUE5OIT0KXW2RBQP";                       // scrambled texts in settings files
inline constexpr char VEXA_SERVER_LIST_KEY[] = "5820617394402857196630";   // the online service's list of games
inline constexpr char VEXA_LOGIN_KEY[] =
    "TJ4WQ8ZKB2XN6VRD9HGM3FYC7PLS5EAUT1OIK0WXB4QZN8RVD2HJ";   // the login that the online service remembers

// How form fields are hidden that the online service's pages name a key for (menu/web/fieldscramble.cpp).
inline constexpr uint8_t FIELD_CHECKSUM_START = 83;
inline constexpr uint8_t FIELD_RAMP_MULTIPLIER = 37, FIELD_RAMP_START = 11;
inline constexpr uint8_t FIELD_STEP_MULTIPLIER = 13, FIELD_STEP_START = 5;
inline constexpr uint16_t FIELD_SEED_MULTIPLIER = 257, FIELD_SEED_START = 1291;
inline constexpr uint32_t FIELD_RAND_MULTIPLIER = 48653;   // leaves 1 when divided by 4: the full period

inline constexpr uint32_t VEXA_RAND_MULTIPLIER = 25173;   // leaves 1 when divided by 4: the full period
inline constexpr uint32_t VEXA_DEFAULT_SEED = 4711;       // of the scrambler without a key
inline constexpr uint32_t VEXA_KEY_SEED = 29;             // added to every key's seed

// Each connection draws its own key from these.
inline constexpr char VEXA_KEY_LETTERS[] = "0123456789BCDFGHJKLMNPQRSTVWXYZ";
inline constexpr int VEXA_CONNECTION_KEY_LENGTH = 63;

static_assert(sizeof VEXA_WIRE_VERSION <= 76 && sizeof VEXA_DATAGRAM_KEY == 47 && sizeof VEXA_GATEWAY_KEY == 8 &&
              sizeof VEXA_SETTINGS_KEY == 46 && sizeof VEXA_SERVER_LIST_KEY == 23 && sizeof VEXA_LOGIN_KEY == 53 &&
              sizeof VEXA_KEY_LETTERS == 32 && VEXA_RAND_MULTIPLIER % 4 == 1 && FIELD_RAND_MULTIPLIER % 4 == 1);
