/*
 * Lets DeclareCore call the declaration of Object, which it needs first.
 */
#pragma once

#include "../KvScriptPackages.h"

void DeclareObject();
