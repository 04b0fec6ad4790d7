#pragma once

#include <QHash>
#include <QList>
#include <QPointer>
#include <QString>
#include <QWidget>
#include <functional>

class Field;
class QLineEdit;
class Grid;

// What stands in the boxes and in the current rows of a window, by name. A cell that is typed into counts as it shows.
// Numbers stand there without the zeros that a column adds.
using Content = QHash<QString, QString>;
enum class Of { Typed, Cells, All }; // Cells: the typed ones
QString keyOf(const Field &field);
Content contentOf(const QWidget &window, Of which = Of::Typed);
const QWidget &frontOf(const QWidget &window); // the page in front, where each is a window of its own
void eachField(const QWidget &window, const std::function<void(Field &)> &work); // but those that find something
QList<Grid *> gridsOf(const QWidget &window);
QString plain(const QString &text); // 5.00 is 5
bool isSame(const QString &one, const QString &other); // nothing is 0

// Somebody who types into everything that can be typed into, ticks and chooses what she can, and takes the first row of
// each list that opens. What is refused she types otherwise, until nobody objects.
class Typist
{
public:
    struct Place
    {
        QString field, column; // one of them
    };

    void fill(QWidget &window);
    // Once more into a box that takes any text, where it stays; empty when there is none. SEED chooses which.
    QString typeOn(QWidget &window);
    // Leaves it in its box. False when that isn't there.
    bool type(QWidget &window, const Place &place, const QString &text);
    QString answerWith(QLineEdit &box); // with a mark
    // What a refused save has complained about, or what lacks. False when nothing is left to try.
    bool mend(QWidget &window);

    void meanwhile(const std::function<void()> &work); // a save, say, that may ask for more

    bool isAtWork() const { return m_isAtWork; }
    void answer(QWidget &dialog); // or message that has opened meanwhile

    QList<Place> places; // that have taken any text
    QStringList marks; // texts that are nowhere else
    QStringList following; // what may change with the text that is still in its cell, such as an amount
    QStringList heard;
    bool stays = false; // says no

private:
    void openListed(QWidget &window);
    void fillAll(QWidget &window);
    QString complaint() const;
    qsizetype fit(const QString &complaint, const QString &caption, QString text) const;
    bool goTo(QWidget &window, const Place &place);
    QStringList textsFor(Field &field);
    QStringList textsFor(const Grid &grid, const QString &column);
    QStringList untried(QStringList texts, const QString &name, const QString &now);
    bool type(Field &field, const QString &text);
    void fill(Field &field);
    void fill(Grid &grid);
    bool fill(Grid &grid, const QString &column);
    static void chooseFromList(Grid &grid, const QString &column);
    void findGoods(const Grid &grid);
    bool takeMore(QWidget &window);
    bool chooseAsBefore(QWidget &window);
    QString mark(int length = 4);
    QString comingDay();

    bool m_isAtWork = false, m_hasTaken = false; // lines of another document
    int m_number = 0, m_chosenRows = 0;
    QHash<QString, QString> m_chosen; // before
    QStringList m_given; // commands
    QStringList m_refused; // names of boxes and columns, each time
    QHash<QString, QStringList> m_tried; // by their names
    QHash<QString, QString> m_before;
};
