#pragma once

// Measures how long it takes to compile all scripts in a separate process. That process is a copy of this
// one, and starts the core itself. The core can be started only once in a process, so call this function
// before the core is started here.
void MeasureCompilerAlone();
