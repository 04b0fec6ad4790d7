#pragma once

#include "client/definitions/Definition.h"

// The documents of a type once they are saved, read as its definition says: to show them again, to change them, and for
// others that go on from them.
class SavedDocuments
{
public:
    SavedDocuments(Session &session, const QString &type);

    // Of the document with this number; empty when there is none.
    static QString typeOf(Session &session, const QString &number);

    const Definition &definition() const { return m_definition; }
    Values head(const QString &number) const;
    Rows lines(const QString &number) const;
    Values totals(const QString &number) const;
    // What later documents can still take: the quantity stands in the column in which the taking type has it, and goods
    // without a place of their own go to the one named, else to their usual one.
    Rows openLines(const QString &number, const QString &quantity, const QString &place) const;

    // Those that agree with a condition on h, the table that keeps their heads, newest first, with what their form
    // shows of a head.
    Rows list(const QString &condition, const Values &known) const;

private:
    Session &m_session;
    Definition m_definition;
    QString m_table, m_head, m_lines;
};

// Two boxes of the form stand for one word in the table: what kind of firm an approval is about.
Values inBoxes(Values head);
