#pragma once

#include "Base/KvTypes.h"

// While an object of this class exists, this thread's random numbers come from a second sequence. Drawing
// code uses it, so that the frame rate has no influence on the game's random numbers.
class CORE_API FPictureRandom
{
public:
    FPictureRandom();
    ~FPictureRandom();
    FPictureRandom(const FPictureRandom&) = delete;
    FPictureRandom& operator=(const FPictureRandom&) = delete;

private:
    UBOOL UsedPictureRandom;
};
