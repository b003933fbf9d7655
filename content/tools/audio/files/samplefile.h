// Writes sample files, in each format that the game reads. Nothing in this folder knows the maker: tests use it too.
#pragma once
#include "audio/banks/adpcm.h"
#include "core/bytes/bytes.h"

using Pcm = std::vector<int16_t>;

enum class SampleFormat { Pcm16, Pcm8, Adpcm, Aud1 };
Bytes make_SampleFile(const Pcm& pcm, int rate, SampleFormat format);

// The code that takes the decoder nearest to the sample; moves the state on as the decoder will.
int make_AdpcmCode(int sample, AdpcmState* state);
