// Shots of others on a client: each is a round of its own here, with the host's id, so that it flies as the host's.
#pragma once

struct SentShot;

void client_ShowShot(const SentShot& shot);
