// What a client who comes in is told of each object. net/client/joining/objects.cpp makes the objects of it.
#pragma once
#include "net/messages/worldtables.h"
#include "world/objects/dcb/persondcb.h"

StaticRecord server_DescribeStatic(const DCB& object);
MovingRecord server_DescribeMoving(VehicleDcb& object);
PersonRecord server_DescribePerson(const PersonDcb& person);
MarkerRecord server_DescribeMarker(const MarkerDcb& marker);
