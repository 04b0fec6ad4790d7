#pragma once

class Modules;

// All windows of the client: every area adds its own there.
void registerWindows(Modules &modules);
