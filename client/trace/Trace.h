#pragma once

class Modules;

// Codes of drugs and medical devices: matched to goods, looked up, and reported to the platforms.
void registerTrace(Modules &modules);
