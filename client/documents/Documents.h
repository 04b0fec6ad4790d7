#pragma once

class Modules;

// The window of every business document.
void registerDocuments(Modules &modules);
