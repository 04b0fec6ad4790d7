#pragma once

#include <QString>

class QWidget;
class Session;

// The code for a new row of a table of master data, by the table's rule in S_InfoCodeRule: its head, or that of the
// row's class, and the number after the greatest in use. No other workstation gets the same. Refuses when there is no
// rule, and when all numbers are used up.
//
//     goods.set(u"spbh", nextCode(session, u"spkfk"_s, classCode));
QString nextCode(Session &session, const QString &table, const QString &head = {});

// The next number of a series: its name and 8 digits. It is never given twice.
QString nextNumber(const Session &session, const QString &series);

// The digits of the code counted up by one, its length kept: BM009, BM010. Letters among them stay: 1A9, 2A0. Refuses
// after the last one.
QString IncrementTrailingNumber(const QString &code);

// The number at the end raised by `step`, longer when it must be, in capital letters: hyk0099, HYK0100. An empty code
// starts from bh0001, and `at` tells the user so. Nothing for a code that begins with a digit and holds letters.
QString NextCodeNumber(const QString &code, int step = 1, QWidget *at = nullptr);

// The mark of a branch as it is kept: three letters or digits, in capitals. Refuses anything else.
QString branchMark(const QString &typed);
