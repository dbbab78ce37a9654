#pragma once

void MeasureCompilerAlone(); // before the core starts
