/*
 * Holds a template in the making and the history of its states. Every edit goes through change(),
 * which works on a copy, stores the old state for undo and then tells the listener; undo and redo
 * swap whole templates between two lists. The choice is a list of band and item numbers, so it is
 * checked again in tell() whenever the template may have changed.
 */
#include "platform/reports/Design.h"

#include "platform/reports/TableColumns.h"

namespace {

using Kind = ReportBand::Kind;

// Shared by all designs of the program: what is copied in one can be pasted into another.
QList<ReportItem> copied;

// A cell with its title or below it.
bool isInTable(const ReportTemplate &report, int band)
{
    const Kind kind = report.bands.at(band).kind;
    return (kind == Kind::Titles || kind == Kind::Data) && !tableBands(report, band).isEmpty();
}

// With what can't be without it: the titles and totals of rows, the end of a group.
void removeBand(ReportTemplate &report, int band)
{
    // A copy, since the comparisons below and the removal work on the list it comes from.
    const ReportBand removed = report.bands.at(band);
    QList<int> bands = sectionBands(report, band);
    // A data band takes its whole section along. A group takes only the group ends with the same
    // `by`, and any other band goes alone.
    if (removed.kind == Kind::Group)
        bands.removeIf([&](int at) {
            return at != band && (report.bands.at(at).kind != Kind::GroupEnd || report.bands.at(at).by != removed.by);
        });
    else if (removed.kind != Kind::Data)
        bands = { band };
    // From the last to the first, so that the numbers still to come stay right. This needs them in
    // rising order.
    for (qsizetype i = bands.size() - 1; i >= 0; --i)
        report.bands.removeAt(bands.at(i));
}

} // namespace

const ReportItem *Design::item(const Spot &spot) const
{
    const bool isThere = spot.band >= 0 && spot.band < m_report.bands.size() && spot.item >= 0
        && spot.item < m_report.bands.at(spot.band).items.size();
    return isThere ? &m_report.bands.at(spot.band).items.at(spot.item) : nullptr;
}

// The work gets a copy, and m_report stays as it was until the work has returned. Callers rely on
// this when they read item() or report() inside it. Work that changes nothing leaves no step.
void Design::change(const std::function<void(ReportTemplate &)> &work, const QString &key)
{
    ReportTemplate changed = m_report;
    work(changed);
    if (changed == m_report)
        return;
    // With the key of the change before, the state before the first of them is already stored, and
    // one undo takes back the whole run.
    if (key.isEmpty() || key != m_key || m_earlier.isEmpty())
        m_earlier.append(m_report);
    m_key = key;
    // What was undone no longer follows from the new state.
    m_later.clear();
    m_report = changed;
    tell();
}

void Design::undo() { restore(m_earlier, m_later); }

void Design::redo() { restore(m_later, m_earlier); }

void Design::restore(QList<ReportTemplate> &from, QList<ReportTemplate> &to)
{
    if (from.isEmpty())
        return;
    to.append(m_report);
    m_report = from.takeLast();
    // Typing after an undo must begin a step of its own, even in the same field.
    m_key.clear();
    tell();
}

void Design::choose(const QList<Spot> &spots)
{
    if (spots == m_chosen)
        return;
    m_chosen = spots;
    m_key.clear();
    tell();
}

void Design::tell()
{
    // Undoing or removing can leave numbers that point behind the end. A chosen band stays as long
    // as there is a band with its number.
    m_chosen.removeIf(
        [this](const Spot &spot) { return spot.band >= m_report.bands.size() || (spot.item >= 0 && !item(spot)); });
    if (onChanged)
        onChanged();
}

void Design::changeChosen(const std::function<void(ReportItem &)> &work, const QString &key)
{
    change(
        [&](ReportTemplate &report) {
            for (const Spot &spot : m_chosen)
                if (item(spot))
                    work(report.bands[spot.band].items[spot.item]);
        },
        key);
}

void Design::remove()
{
    const QList<Spot> spots = m_chosen;
    change([&](ReportTemplate &report) {
        if (spots.size() == 1 && spots.first().band >= 0 && spots.first().item < 0)
            return removeBand(report, spots.first().band);
        // From behind, so that the numbers of the others stay right.
        QList<Spot> items = spots;
        std::ranges::sort(
            items, [](const Spot &a, const Spot &b) { return std::tie(a.band, a.item) > std::tie(b.band, b.item); });
        QList<std::pair<int, int>> columns;
        for (const Spot &spot : items) {
            // Asks the unchanged m_report, so the numbers fit although the copy has already lost
            // items.
            if (!item(spot))
                continue;
            if (isInTable(report, spot.band))
                columns.append({ item(spot)->box.x(), spot.band });
            else
                report.bands[spot.band].items.removeAt(spot.item);
        }
        // From right to left, so that the places of columns further left still hold. A title and
        // its cell share one x, and their column is removed once.
        std::ranges::sort(columns, std::greater());
        for (qsizetype i = 0; i < columns.size(); ++i)
            if (i == 0 || columns.at(i).first != columns.at(i - 1).first)
                removeColumn(report, columns.at(i).second, columns.at(i).first);
    });
    choose({});
}

void Design::copy() const
{
    copied.clear();
    for (const Spot &spot : m_chosen)
        if (const ReportItem *each = item(spot))
            copied.append(*each);
}

void Design::paste()
{
    // With nothing chosen, the first band takes the items.
    const int band = std::max(current().band, 0);
    if (copied.isEmpty() || band >= m_report.bands.size())
        return;
    QList<Spot> pasted;
    change([&](ReportTemplate &report) {
        QList<ReportItem> &items = report.bands[band].items;
        for (ReportItem each : copied) {
            // Beside the original, else it would hide it.
            while (std::ranges::any_of(items, [&](const ReportItem &other) { return other.box == each.box; }))
                each.box.translate(200, 200);
            pasted.append({ band, int(items.size()) });
            items.append(each);
        }
    });
    // Only now, since the new numbers don't exist in m_report before change() is done.
    choose(pasted);
}
