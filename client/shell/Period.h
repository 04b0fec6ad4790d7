#pragma once

#include <QString>

#include <functional>

class Field;
class FieldGroup;
class QWidget;
class Session;

// No day is no question: texts compare with it, so that stock was 0 and nothing was sold before it.
void requireDay(FieldGroup &fields, Field &day);
// Refuses days from start_rq to end_rq that end before they begin: nothing would be found, and nobody told why.
void checkPeriod(FieldGroup &fields);

// Whether the date of a paper is meant as it stands. One far from today is asked about, and only once: lists of the
// last weeks don't show it, so it is rather a slip.
bool isMeant(const Session &session, const QString &caption, const QString &date,
    const std::function<bool(const QString &question)> &isSure, int daysAhead = 7);
// The same of a field of a window, when it has one that can be typed into.
void checkDay(QWidget *at, const Session &session, FieldGroup &fields, const QString &name);
