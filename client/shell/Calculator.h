#pragma once

class Session;

// The calculator of this computer, or the program that the shop has named in its settings file.
void startCalculator(const Session &session);
