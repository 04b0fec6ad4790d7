#pragma once

#include <QString>

class QWidget;
class Session;

// Packs that came or went without a document, as they are reported to the drug trace platform.
struct Movement
{
    QString way; // of the window, 入库 or 出库
    QString kind; // 盘盈入库 ...
    QString type; // the platform's number for it
    QString codes; // each behind a comma
    QString number = {}; // once it was sent, and nobody has answered
};

// Reports it, and writes it down once the platform has it. A report that got no answer may have arrived: it stays
// written down as such, also when the program ends, and is only sent again, under its old number, when the platform
// doesn't know it.
void reportMovement(QWidget *at, Session &session, Movement &movement);

// One that got no answer; without a number when there is none.
Movement unansweredMovement(const Session &session, const QString &way);
