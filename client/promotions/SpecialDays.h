#pragma once

class QWidget;
class Session;

// Days on which members pay less, and those on which they get more points: each with goods that have rules of their
// own.
QWidget *memberDays(Session &session);
QWidget *pointsRules(Session &session);
