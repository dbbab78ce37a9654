/*
 * Registers UEditorEngine with the object system, once for the program.
 */
#include "KvEditorEngine.h"

KV_IMPLEMENT_CLASS(UEditorEngine)
