#pragma once

class Session;

// Prepares member days and points days, which the shop's own functions may change. Every till does it when it opens.
// True when the shop has member days.
bool refreshDailyRules(Session &session);
void refreshPointsRules(Session &session); // whether today counts, and how much
