#pragma once

void MeasureCompilerAlone(); // measures the compiler in its own process; call this before the core starts
