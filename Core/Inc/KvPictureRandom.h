#pragma once

#include "KvTypes.h"

// While one lives, this thread's random numbers come from a second sequence. Drawing takes its numbers there: a game takes
// the same course however often it is drawn.
class CORE_API FPictureRandom
{
public:
    FPictureRandom();
    ~FPictureRandom();
    FPictureRandom(const FPictureRandom&) = delete;
    FPictureRandom& operator=(const FPictureRandom&) = delete;

private:
    UBOOL bWasPicture;
};
