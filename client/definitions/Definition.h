#pragma once

#include "platform/data/Rows.h"
#include "platform/widgets/Commands.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/GridColumn.h"

class Session;

// What the window of a document type shows and asks, read once from the definition tables. Documents, the till, slips,
// approvals and re-displays build themselves from it.
class Definition
{
public:
    // Refuses a type that isn't defined.
    Definition(Session &session, const QString &type);

    const QString &type() const { return m_type; } // djlx
    const QString &prefix() const { return m_prefix; } // djbs, the beginning of its numbers
    QString key() const { return m_prefix + m_type; } // djlxbs
    QString workTable() const { return QStringLiteral("tmp_dj_") + key(); }
    const QString &title() const { return m_title; }
    const QString &description() const { return m_description; }
    bool hasLines() const { return m_hasLines; }
    bool hasCommand(const QString &name) const; // in its menu
    bool mayAppend() const { return m_mayAppend; } // lines by hand, not only from a source
    Rows::Row rule() const { return m_rules.first(); } // what it books and what may be done with it: S_BillPosting

    // The definition rows themselves: kbxtable but for its captions, mxtable, dj_gsetup.
    const Rows &heads() const { return m_heads; }
    const Rows &lines() const { return m_lines; }
    const Rows &switches() const { return m_switches; }
    void readSwitches(); // again: a changed one counts from the next document on
    QString switchValue(QStringView name, const QString &fallback = {}) const;
    // Null rows read as empty, so that a name without a row needs no question.
    Rows::Row head(QStringView field) const { return rowOf(m_heads, field); }
    Rows::Row line(QStringView field) const { return rowOf(m_lines, field); }

    // `kinds`: letters of kbxtable.lx. What a letter makes of a field depends on the window: see kindOf there.
    using KindOf = std::function<FieldSpec::Kind(const Rows::Row &)>;
    QList<FieldSpec> fields(QStringView kinds, const KindOf &kindOf = usualKind) const;
    static FieldSpec::Kind usualKind(const Rows::Row &head); // B text, L choice, C check, dates by their names

    // The grid: a column of line numbers, then those of mxtable, with the colours that purchases and sales have.
    QList<GridColumn> columns() const;
    void keepWidths(const QList<GridColumn> &columns) const; // for every workstation
    // The toolbar; each command is asked for by its name.
    QList<Command> commands() const;

    // What a field starts with: a word such as username or today is looked up, anything else stands for itself.
    QString initialValue(const Rows::Row &head) const;

private:
    static Rows::Row rowOf(const Rows &rows, QStringView field);

    Session &m_session;
    QString m_type, m_prefix, m_title, m_description;
    bool m_hasLines, m_mayAppend;
    Rows m_rules, m_heads, m_captions, m_lines, m_menu, m_switches;
};

// Gives the drop-downs among the fields their values: those of the field's statement, else the kept list.
void fillChoices(FieldForm &form, const Definition &definition, Session &session);
