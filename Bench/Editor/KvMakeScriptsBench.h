#pragma once

void MeasureCompilerAlone(); // call this before the core starts
