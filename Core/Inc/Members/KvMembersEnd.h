// Undefines the row macros of member tables.

#undef KV_AT
#undef KV_ATS
#undef KV_BIT
#undef KV_SPARES
#undef KV_GAP
#undef KV_SECOND_BASE
#undef KV_OPAQUE
#undef KV_UNSHARED
#undef KV_SHARED_ENUM
#undef KV_SHARED_STRUCT
#undef KV_NATIVE
#undef KV_LATENT
#undef KV_ITERATOR
#undef KV_POLL
#undef KV_EVENT
#undef KV_NATIVE_EVENT
