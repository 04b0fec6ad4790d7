#pragma once

#include "client/chooser/ChooserKind.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/Page.h"

class Grid;
class QLabel;
class QLineEdit;

// Saved documents in two states side by side, the lines of the current one below, and what brings a document from one
// state into the other.
struct ReviewKind
{
    struct Side
    {
        QString title;
        RowReader heads, lines;
        QList<QPair<QString, QString>> commands; // captions; statements for each chosen document
        QString question = {}; // before the last of them
    };

    QString name, title, layout;
    Side left, right;
    bool several = false; // all that are ticked, else the current one
    QString opinion = {}; // caption of a text that the statements know as :yj
};

ReviewKind reviewKind(Session &session, const QString &scheme); // dj_shgl
ReviewKind deletionKind(Session &session, const QString &scheme); // dj_shanchu_fa

class ReviewWindow : public Page
{
public:
    ReviewWindow(Session &session, const ReviewKind &kind);

    Grid &left() { return *m_sides[0].grid; }
    Grid &right() { return *m_sides[1].grid; }
    void read();

private:
    struct Side
    {
        Dataset rows;
        Grid *grid;
    };
    QWidget *makeSide(int side);
    void change(int side, const QString &statement, const QString &question, const QString &act);
    void showLines(int side);

    Session &m_session;
    const ReviewKind m_kind;
    Side m_sides[2];
    Dataset m_lines;
    Grid *m_lineGrid;
    QLabel *m_shown; // whose lines they are
    QLineEdit *m_opinion = nullptr;
};
