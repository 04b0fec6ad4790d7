#pragma once

#include "platform/reports/Template.h"

#include <functional>

// A template while it is being designed: what is chosen in it, and every earlier state.
class Design
{
public:
    // An item; without one the band, without a band the paper.
    struct Spot
    {
        int band = -1;
        int item = -1;
        bool operator==(const Spot &) const = default;
    };

    explicit Design(const ReportTemplate &report)
        : m_report(report)
        , m_saved(report)
    {
    }

    const ReportTemplate &report() const { return m_report; }
    const ReportItem *item(const Spot &spot) const; // null when it is none

    // One step to undo. Steps in a row with the same `key` count as one: letters typed into a field, a drag.
    void change(const std::function<void(ReportTemplate &)> &work, const QString &key = {});
    void undo();
    void redo();
    bool canUndo() const { return !m_earlier.isEmpty(); }
    bool canRedo() const { return !m_later.isEmpty(); }

    bool isChanged() const { return m_report != m_saved; }
    void setSaved() { m_saved = m_report; }

    // The last one is the current one.
    const QList<Spot> &chosen() const { return m_chosen; }
    Spot current() const { return m_chosen.isEmpty() ? Spot() : m_chosen.last(); }
    void choose(const QList<Spot> &spots);
    void changeChosen(const std::function<void(ReportItem &)> &work, const QString &key = {});

    void remove(); // chosen items, whole columns of a table, or the chosen band
    void copy() const;
    void paste();

    std::function<void()> onChanged; // the template, or what is chosen in it

private:
    void restore(QList<ReportTemplate> &from, QList<ReportTemplate> &to);
    void tell();

    ReportTemplate m_report;
    ReportTemplate m_saved;
    QList<ReportTemplate> m_earlier, m_later;
    QString m_key;
    QList<Spot> m_chosen;
};
