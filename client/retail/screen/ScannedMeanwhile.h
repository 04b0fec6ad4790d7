#pragma once

#include <QObject>
#include <QStringList>
#include <functional>

class QKeyEvent;

// A scanner doesn't wait until a message is read or a batch chosen. What it sends to such a box arrives at the bill
// when the box has closed, and its Enter answers nothing.
class ScannedMeanwhile : public QObject
{
public:
    ScannedMeanwhile(QWidget *window, const std::function<void(const QString &code)> &arrive);

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool takeKey(const QWidget *box, const QKeyEvent &key);
    void sendNext();

    QWidget *m_window;
    std::function<void(const QString &code)> m_arrive;
    QString m_typed; // into the open box, since the last key that was no text
    QStringList m_codes;
};
