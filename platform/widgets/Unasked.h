#pragma once

#include <QDialog>
#include <QElapsedTimer>
#include <QPointer>

// While it lives, the next box opens by itself, perhaps under somebody's fingers: a key that comes so early was meant
// for the window below, gets there, and the box closes again.
class Unasked : public QObject
{
public:
    Unasked();

    bool isToRepeat() const { return m_isToRepeat; } // nobody can have read it

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    QPointer<QWidget> m_box; // events also come while it is deleted, and no dialog any more
    QElapsedTimer m_time; // since it opened
    bool m_isToRepeat = false;
};
