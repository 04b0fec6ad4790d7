#pragma once

#include <QPointer>
#include <QWidget>
#include <functional>

class QHBoxLayout;
class QKeyEvent;
class QLabel;
class QLineEdit;

// Boxes above or below a list that find rows in it. Enter finds and empties the box for the next one, Down goes on to
// the list.
class FinderStrip : public QWidget
{
public:
    explicit FinderStrip(QWidget *rows, QWidget *parent = nullptr);

    // A key in the caption, "查找(&S)", leads to the box. `find` may throw Refused.
    QLineEdit *add(const QString &caption, const std::function<void(const QString &typed)> &find);
    void setNote(const QString &text); // stands beside them
    void setFound(const QString &text); // at the right end, how many there are

protected:
    bool eventFilter(QObject *box, QEvent *event) override;

private:
    QPointer<QWidget> m_rows;
    QHBoxLayout *m_boxes;
    QLabel *m_note, *m_found;
};

// What is typed or scanned over a list begins a new text in its box. False: the key types nothing.
bool typeAfresh(QLineEdit &box, const QKeyEvent &key);
