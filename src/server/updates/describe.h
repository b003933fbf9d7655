// Objects in full, for clients that have not got them.
#pragma once
#include "net/messages/objects.h"

struct DCB;

FullObjectMessage server_DescribeObject(const DCB& object);   // a person or a moving thing
ObjectDroppedMessage server_DescribeDropped(const DCB& object, uint16_t dropper);
