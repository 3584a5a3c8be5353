#pragma once

// Starts every library of the kernel, so that models of any class can be read. Call it before anything else of the
// facade; calls after the first return at once. Any thread may call it.
void vtk_initLibraries();
