#pragma once

#include "client/definitions/Definition.h"
#include "client/documents/SourceHeads.h"
#include "platform/data/Dataset.h"

class Session;

// A document that is being keyed in. Until it is saved or discarded it lives in the database under its `gzid`, so that
// the checks there see it and nothing is lost with the window: its head in tmp_dj_mast, its lines in the work table of
// its type.
class OpenDocument
{
public:
    OpenDocument(Session &session, const Definition &definition);
    ~OpenDocument();

    Session &session() const { return m_session; }
    const Definition &definition() const { return m_definition; }
    const QString &id() const { return m_id; }
    const QString &guid() const { return m_guid; }
    // What its files are kept under: its number, as soon as it has one.
    const QString &filedUnder() const { return replaced.isEmpty() ? m_guid : replaced; }

    Dataset &head() { return m_head; } // one row in memory, a column for each box
    QString text(QStringView field) const { return m_head.text(field); }
    Dataset &lines() { return m_lines; }
    int nextLine() const; // dj_sn
    void readLines(); // as they stand in the database, with what follows from them
    void keepLines(); // somebody has worked at them before: no pull replaces them without a question
    Query changeOf(int row, const Values &values) const; // for many lines at once, past what a typed one goes through
    QString drafts() const; // the table that holds those of its kind
    void followDraft(const QString &number); // taken up from it, or put aside as it
    QString newNumber() const { return m_definition.prefix() + QStringLiteral("草稿"); } // until it is saved
    bool isBlank() const; // nothing has been typed or pulled in
    bool lacksLines() const; // but for one that is only begun
    bool comesBack() const; // when its window has been closed without 退出
    void beOfToday(const QString &before); // taken up again; what was to come on its own day before comes today, too
    void followDay(); // after midnight a blank one is of the new day; one that is begun keeps its own

    void beginFirst(); // the first one of a window goes on with what a lost window has left, if it has lines
    void beginNext(); // a further one
    void discard(); // all of it
    void dropLines(); // its lines, and that they take others back
    // All that `steps` do, or nothing. Another document has nothing of the one that stood here: that one is released.
    void refill(bool isAnother, const std::function<void()> &steps);
    void keepHead(); // brings the head into the database, as it is
    void storeHead(); // the same, with its account book; refuses an unknown one

    // What stands below the lines, by name: sums as numbers, amounts in words.
    const Values &totals() const { return m_totals; }
    void sumUp(); // works them out anew, with the line that is being typed
    QString amountToPay() const; // when it is paid at once
    std::function<void()> onTotals; // there are new ones

    QString replaced; // the saved document that this one replaces
    QString reversed; // the posted document whose lines this one takes back
    QString source; // the document that one without lines goes on from; the lines of others name their sources
    SourceHeads sources; // of those
    QSet<QString> typedInto; // lines by RowGuid, boxes by name: what was pulled in can be pulled again, but not this

private:
    void begin(const Values &lost);
    void goOnWith(const Values &lost);
    Query hold() const;
    QStringList lostOnes() const;
    Values lostHead() const;
    Query writeHead() const;
    void payAll();
    void takeTotals(const Rows &answer);
    void giveInitialValues();
    bool isUntouched() const;
    bool isBegun() const;
    QString initialText(const Rows::Row &field) const;
    QString accountBook() const;
    QString lineBeingTyped() const;

    Session &m_session;
    const Definition &m_definition;
    QString m_id, m_guid;
    Dataset m_head, m_lines;
    Values m_initialHead;
    Values m_totals;
};
