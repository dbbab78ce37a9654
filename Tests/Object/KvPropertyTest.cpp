#include "KvObjectHost.h"
