#pragma once

#include <QPointer>
#include <QString>
#include <optional>

class QDialog;
class QWidget;

enum class Sign { Info, Warning, Error };

// Shows a text and waits for 确定. `at` is the widget or window that it belongs to.
void tell(QWidget *at, const QString &text, Sign sign = Sign::Warning, const QString &title = {});

struct Question
{
    enum Buttons { YesNo, OkCancel };

    Buttons buttons = YesNo;
    // What Enter does. Leave it when a yes could lose something.
    bool yesIsDefault = false;
    Sign sign = Sign::Info;
    QString title = {};
};

// True after 是 or 确定; false after 否, 取消 and Esc.
bool ask(QWidget *at, const QString &text, const Question &question = {});
// The same where leaving with Esc must not count as 否: then nothing comes back.
std::optional<bool> askOrLeave(QWidget *at, const QString &text, const Question &question = {});

// The same as tell(), for places where a box must not open at once: inside a change of focus or row, or while an editor
// hands over its value. What follows from the same event isn't shown again. Then the focus returns to `back`.
void tellSoon(
    QWidget *at, const QString &text, QWidget *back = nullptr, Sign sign = Sign::Warning, const QString &title = {});

// Runs a dialog that nobody has asked for, or that comes after a wait: what was typed before anybody could see it is no
// answer, and arrives at the window below afterwards.
int answerOf(const QPointer<QDialog> &box);

// For a box in which nothing is typed: the letter in a caption works without Alt too, and no code is an answer.
void takeLetters(QDialog *box);

// The window under a box that has just closed has the focus again. Some desktops forget it when two close together.
void wakeBelow(const QWidget *closed);

// The title of boxes that are given none.
void setMessageTitle(const QString &title);
