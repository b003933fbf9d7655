// The tail of the people pool: soldiers, players and whoever else walks.
#pragma once
#include "world/objects/dcb/dcb.h"

struct PersonDcb : DCB {
    // --- control, written by input, network or AI each tick
    uint32_t control = 0;       // ControlBit
    int8_t axis_forward = 0;    // in a vehicle: throttle, negative is forward
    int8_t axis_strafe = 0;     // in a vehicle: steering
    int8_t axis_turn = 0;       // in a vehicle: the second steering
    int8_t axis_lean = 0;       // in an aircraft: climb
    FixedVec eye_offset;        // from the position; z is the height of the eyes
    FixedVec previous_eyes;     // at the start of the tick, for frames between two ticks
    Angle body_yaw = 0;         // `pose` is where the person looks, this is where it stands
    Fixed lean = 0;             // -1.0 left to 1.0 right
    int32_t moving_ticks = 0;   // since it last stood still
    // After a step up the body is drawn lower for a moment, after one down higher.
    Fixed step = 0, previous_step = 0;

    // --- who it is
    int32_t connection = 0;        // players: the id of the connection that plays it
    int32_t character_class = 0;   // 5 medic, 6 sniper, 7 gunner, 8 rifleman, 9 engineer
    uint16_t avatar = 0;           // packed code of the avatar table
    uint8_t voice = 0;
    ComboObj* combo = nullptr;   // the two models of its avatar
    Fixed carried_weight = 0;    // players: of their weapons and rounds
    int32_t spawn_count = 0;     // computer soldiers: lives left, this one among them; 0 = without limit

    // --- what it is doing
    AnimChannel* body_channel = nullptr;
    AnimChannel* upper_channel = nullptr;
    int32_t body_state = 0;   // animation states
    int32_t requested_body = 0, deferred_body = 0;
    int32_t requested_upper = 0, deferred_upper = 0;
    uint8_t start_frame = 0;   // used once by the next body state
    int32_t forced_animation = 0;
    int32_t hit_animation = 0;   // waits to be played
    int32_t attack_animation = 0, attack_frame = 0;
    uint8_t reload = 0;       // counts down from 80
    int32_t recoil = 0;       // accumulated; widens the aim
    int32_t aim_error = 0;    // from moving
    int32_t loud_ticks = 0;   // for which its last shot is still heard: DCB_LOUD_SHOT

    // --- network. The first five belong to people whom another program moves: world/sim/soldier/remote.h
    FixedPose net_pose;      // as last reported; its position on net_parent, when there is one
    FixedVec net_velocity;   // along the world's axes
    DcbHandle net_parent = DCB_NONE;
    int16_t net_age = 0;   // ticks since
    bool net_runs = false;
    uint8_t place_count = 0;   // rises whenever the host puts them somewhere; what was reported before no longer counts
};
