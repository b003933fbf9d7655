// Draws the debris of the world: the pieces that fly and those that lie. Called by the world pass; the queue is flushed
// there.
#pragma once

struct CameraFrustum;

void debris_Gather(CameraFrustum* camera);   // what this view shows of it
void debris_Draw();
