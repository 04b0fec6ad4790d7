#pragma once

#include "client/shell/Report.h"

#include <QDialog>

class QPushButton;

enum class WhatNext { New = 2, Leave = 3 };

// After a save: what was stored can be looked at and printed, as often as wanted, until the user goes on.
class WhatNextDialog : public QDialog
{
public:
    WhatNextDialog(QWidget *at, const QString &title);

    QPushButton *add(const QString &caption, const std::function<void()> &work);
    void setEscape(QPushButton *button) { m_escape = button; } // Esc presses it
    void leave(WhatNext choice) { done(int(choice)); }

protected:
    void reject() override; // one of the two must be chosen

private:
    QPushButton *m_escape = nullptr;
};

// The same for windows that print one report.
WhatNext askWhatNext(QWidget *at, Report report, const QString &title = QStringLiteral("单据退出"));
