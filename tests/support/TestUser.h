#pragma once

#include <QPoint>
#include <QRect>
#include <QString>
#include <functional>

class QWidget;

// What a user does with the keyboard. Keys go to the window that has the focus, as the user's do, and so through its
// shortcuts and modal boxes.
void press(const QString &keys); // "F6", "Ctrl+S", "Down, Down, Return"
void type(const QString &text); // as fast as a scanner
void typeByHand(const QString &text); // the keys say that she has taken her time
void click(const QWidget *widget, const QPoint &at, Qt::KeyboardModifiers modifiers = {});

// Saves what a window looks like as FOLDER/name.png when the environment variable PICTURES names a folder.
void picture(QWidget *window, const QString &name);

// Where the screen doesn't show what it would if all of the widget were painted anew. Empty: nowhere.
QRect outdated(QWidget *widget);

// As long as it lives, the clock of the program is a day ahead.
struct Tomorrow
{
    Tomorrow();
    ~Tomorrow();
    const QByteArray zone = qgetenv("TZ");
};

// The answer that a message box or dialog will get, said before it opens. `text` is a part of the box's text or of the
// dialog's title. A box without an answer fails the test with its text; so does an answer that nothing has asked for.
class [[nodiscard]] Answer
{
public:
    explicit Answer(const QString &text, const QString &keys = QStringLiteral("Return"));
    Answer(const QString &text, const std::function<void()> &use);
    ~Answer();
    Answer(const Answer &) = delete;
    Answer &operator=(const Answer &) = delete;

    bool mustBeAsked = true;
    bool isForAll = false; // as many boxes as come and have no answer of their own

private:
    friend class BoxWatcher;
    QString m_text;
    std::function<void()> m_use;
    bool m_given = false;
};
