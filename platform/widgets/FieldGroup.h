#pragma once

#include "platform/data/Values.h"
#include "platform/widgets/Field.h"

#include <QObject>
#include <QPointer>
#include <optional>

class Dataset;

// The fields of one window, in the order in which Enter and the arrows walk through them. When the focus leaves a
// field, what was typed is brought into its stored form and written; what is refused stays in its field, marked, until
// the program has another value for it, and gets the focus back after the message. A button with the property
// `leavesAll`, as 取消, may be clicked all the same.
class FieldGroup : public QObject
{
public:
    explicit FieldGroup(QWidget *window);

    void add(Field *field);
    const QList<Field *> &fields() const { return m_fields; }
    Field *field(QStringView name) const; // in any letter case; null when there is none

    QString text(QStringView name) const; // empty when there is none
    void setText(QStringView name, const QString &text); // nothing when there is none
    Values values() const;
    void setValues(const Values &values); // those that have a field

    // Fields whose names are columns show the current row, and write into it.
    void bind(Dataset &data);
    void showRow() { fillAll(Anew); } // as it is, whatever has been typed over it
    // While one lives, the fields don't follow each step of some work: they show the row as it is at the end, or when a
    // dialog opens meanwhile.
    class Quiet
    {
    public:
        explicit Quiet(FieldGroup &fields);
        ~Quiet();

    private:
        FieldGroup &m_fields;
    };
    // Takes what is still being typed, as before saving; throws when it is refused, with the focus on that field.
    void collect();

    // Whether something would be lost now: typed since it was shown, or since it was last stored. A bound row is stored
    // with its dataset; of other fields the window says when.
    bool hasChanges() const;
    void setStored();
    bool isTyping() const; // something that its row doesn't have yet

    // Opens the list behind a box: with what has just been typed there, or whole, also when nobody knows that.
    void openList(Field &field, const std::function<void(bool isTyped)> &open);

    void focus(Field &field);
    void focusFirst();
    void focusNext(const Field &from);
    void focusPrevious(const Field &from);

    bool passesChecks = false; // Enter, to the next text; Tab and the arrows stop at them, too

    // Each may throw Refused and may open dialogs.
    std::function<void(Field &field)> onEnter; // the focus has come, and stays
    std::function<void(Field &field, bool changed)> onLeave; // the focus has gone on already; also before saving
    std::function<void(Field &field)> onDoubleClick;
    std::function<bool(Field &field, QKeyEvent &key)> onKey; // true: the key is done with
    std::function<void(Field &field)> onReveal; // before a field gets the focus that may be out of sight
    std::function<void()> onEnd; // Enter in the last field; by default the focus goes on to what follows

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void write(Field &field);
    void keepRefused(Field &field, const QString &typed);
    void takeBack(Field &field);
    void writeAll();
    void leave(Field &field);
    void reportLeft(Field &field, bool changed);
    void finishLeaving();
    void enter(Field *field);
    void returnTo(Field &field);
    enum Shown { Anew, Again };
    void fill(Field &field, Shown shown);
    void fillAll(Shown shown);
    void fillWaiting();
    void fillNow(Shown shown);
    bool walk(Field &field, int key);
    void focusFrom(qsizetype index, int step, bool isEntered = false);

    QWidget *m_window;
    QList<Field *> m_fields;
    QPointer<Dataset> m_data;
    int m_quiet = 0;
    std::optional<Shown> m_waiting; // until it is over
    struct Left
    {
        Field *field;
        bool changed;
    };
    QList<Left> m_left; // onLeave is still to be called for them
    bool m_isReturning = false; // to a refused field; where the focus was meanwhile doesn't count
};
