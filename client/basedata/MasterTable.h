#pragma once

#include "client/basedata/MasterListKind.h"
#include "platform/data/Rows.h"

// A class of master data, as its tree shows it.
struct MasterClass
{
    QString id, code, name;
    QString caption = {};

    bool isUnclassified() const { return name == QStringLiteral("未分类"); }
};

// A table of master data by its rows in the registry: what a new row gets, what is checked and numbered when a row is
// stored, how rows are found, deleted and moved to another class.
class MasterTable
{
public:
    MasterTable(Session &session, const MasterListKind &kind); // refuses when the registry lacks something

    const MasterListKind &kind() const { return m_kind; }
    const QString &name() const { return m_kind.table; }
    const QString &caption() const { return m_caption; }
    const QString &keyColumn() const { return m_key; }
    const QString &codeColumn() const { return m_code; }
    const QString &nameColumn() const { return m_name; }

    bool hasClasses() const { return !m_scheme.isEmpty(); }
    QString classesCaption() const;
    Rows classes() const; // with the column caption
    MasterClass classOf(const QString &code) const;

    // --- lists; each opens the rows ---
    void openFirst(Dataset &rows) const;
    int atFirst() const; // at most; 0 = all
    void openAll(Dataset &rows) const;
    void openClass(Dataset &rows, const MasterClass &of) const;
    void openFound(Dataset &rows, const QString &text, int atMost = 0) const;
    void openOne(Dataset &rows, const QString &id) const;
    void openThese(Dataset &rows, const QStringList &ids) const;
    void openWhere(Dataset &rows, const QString &condition, const Values &values) const; // by name

    // --- one row ---
    // Makes `row` the place where rows are entered. Its new ones belong to the class that `current` answers.
    void prepare(Dataset &row, const std::function<MasterClass()> &current);
    void mayAdd(const MasterClass &to) const; // refuses
    // Stores what is pending. A refused row stays open as it was typed, and nothing is used up. What comes back is to
    // be told to the user.
    QString store(Dataset &row);
    void remove(const Dataset &rows, const QString &also = {}) const; // the current one; what goes with it, for the log
    void move(const QStringList &ids, const QString &classId) const;

private:
    QString statement(const QString &which, const QString &order = {}) const;
    QString hasCode() const;
    void giveDefaults(Dataset &row, const MasterClass &to) const;
    void check(Dataset &row, const MasterClass &to);
    void askAboutSame(const Dataset &row) const;
    void refuseUsedCode(const Dataset &row) const;
    bool changesRate(const Dataset &row, const QString &rate) const;
    void refuseRates(const Dataset &row) const;
    bool goesBelow(const Dataset &row, double least) const;
    void askForLeave(const Dataset &row) const;
    QString codeFor(const MasterClass &to) const;
    QString codeOfDeleted() const;

    Session &m_session;
    MasterListKind m_kind;
    QString m_caption, m_key, m_code, m_name, m_series;
    QStringList m_columns;
    QString m_scheme; // of the classes; empty when there are none
    QString m_search; // the find box's own statement
    bool m_codesByClass = false, m_showsClassCodes = false;
    bool m_isRuleSound = true;
    bool m_hasStates = false; // rows are marked as deleted, and not shown any more
    Values m_placeholders; // which the row being stored had until it got its numbers
    QString m_notice; // about the row being stored
};
