/*
 * Lays a template and its data out into pages of placed items. Layout sorts the bands into
 * sections, each a data band with its titles, groups, ends and totals, then prints them downwards
 * from m_y and turns the page when room runs out. What a band shows depends on m_scope, so rows,
 * sums and nearest source must be set before it is printed. Page heads and feet are left for the
 * end, when the number of pages is known; beginPage just keeps their room. If the body shows that
 * number as well, layOut runs a second time.
 */
#include "platform/reports/Pages.h"

#include "platform/data/Errors.h"
#include "platform/reports/BandPrinter.h"
#include "platform/reports/TextFit.h"

#include <deque>

using namespace Qt::StringLiterals;

namespace {

using Kind = ReportBand::Kind;

constexpr int leastRoom = 500; // for a line of text

// A data band with the bands that belong to it.
struct Section
{
    // -1 stands for rows that weren't found; such a section prints nothing.
    int source = -1;
    BandPrinter *data = nullptr;
    QList<BandPrinter *> titles, groups, groupEnds, totals;
    QList<Section *> inner; // printed for each row
    QHash<QString, QList<int>> linked; // rows by the value that links them with the outer row
};

// One pass over the whole report, for one call of run; mustRunAgain makes sense after it. `pages`
// is the number of pages that the body shows during this pass.
class Layout
{
public:
    Layout(const ReportTemplate &design, const ReportData &data, const OnStep &onStep, int pages)
        : m_design(design)
        , m_data(data)
        , m_onStep(onStep)
        , m_scope(ReportScope::of(data))
    {
        m_scope.pages = pages;
        // Kept because printing narrows and reorders the places in the scope.
        m_all = m_scope.places;
        m_printed.resize(m_all.size());
        for (const ReportScope::Place &place : m_all)
            m_toDo += place.to;
        sort();
    }

    void run()
    {
        beginPage();
        for (BandPrinter *head : m_heads)
            printBand(*head);
        // A source of -1 yields an empty place here, and print returns at once.
        for (Section *section : m_sections)
            print(*section, m_all.value(section->source).rows);
        // The sections have changed the places; the report's foot needs every row again.
        m_scope.places = m_all;
        for (BandPrinter *foot : m_feet)
            printBand(*foot);
        endPage();
        // After endPage, because it works from the state that was stored for each page.
        printPageBands();
    }

    // The body shows the number of pages, which is known only now(section).
    bool mustRunAgain() const
    {
        return std::ranges::any_of(m_bands, [](const BandPrinter &printer) {
            const Kind kind = printer.band().kind;
            return kind != Kind::PageHead && kind != Kind::PageFoot && printer.showsPageCount();
        });
    }

    QList<PrintedPage> pages;
    QStringList problems;

private:
    // --- reading the template ---

    void sort()
    {
        const QList<int> sources = sourcesOfBands(m_design, m_data);
        // Titles and groups stand before their data band, so they wait here until it comes and
        // takes them; the exchange leaves nothing for the next section.
        Section waiting;
        Section *last = nullptr;
        for (qsizetype i = 0; i < m_design.bands.size(); ++i) {
            const ReportBand &band = m_design.bands[i];
            BandPrinter *printer
                = &m_bands.emplace_back(m_design, band, m_data, scopeOfBand(m_scope, band, sources.at(i)), problems);
            switch (band.kind) {
            case Kind::PageHead:
                m_pageHeads.append(printer);
                break;
            case Kind::Head:
                m_heads.append(printer);
                break;
            case Kind::Titles:
                waiting.titles.append(printer);
                break;
            case Kind::Group:
                waiting.groups.append(printer);
                break;
            case Kind::Data:
                last = &m_made.emplace_back(std::exchange(waiting, {}));
                last->data = printer;
                last->source = sources.at(i);
                if (last->source < 0 && !band.rows.isEmpty())
                    problems.append(u"没有名为“%1”的数据"_s.arg(band.rows));
                addSection(last);
                break;
            case Kind::GroupEnd:
                // Group ends and totals belong to the nearest data band above them.
                last->groupEnds.append(printer);
                break;
            case Kind::Totals:
                last->totals.append(printer);
                break;
            case Kind::Foot:
                m_feet.append(printer);
                break;
            case Kind::PageFoot:
                m_pageFeet.append(printer);
                // Added up before the first page begins, since beginPage subtracts it from the
                // paper.
                m_footHeight += band.height;
                break;
            }
        }
    }

    // The link reads "inner=outer": the left side is a column of this band's rows, the right one
    // of the rows around it. Without "=" both sides are the same name.
    void addSection(Section *section)
    {
        const ReportBand &band = section->data->band();
        const int outer = m_data.source(band.within);
        // Sections are looked up among those made so far, so the outer data band has to stand
        // above the inner one.
        const auto found = std::ranges::find_if(m_made, [&](const Section &each) { return each.source == outer; });
        // A section whose outer rows aren't found, or are its own, is still printed, but by itself
        // with all its rows.
        if (band.within.isEmpty() || found == m_made.end() || &*found == section || section->source < 0) {
            if (!band.within.isEmpty())
                problems.append(u"没有名为“%1”的上级数据行"_s.arg(band.within));
            m_sections.append(section);
            return;
        }
        found->inner.append(section);
        const RowSource &rows = m_data.sources[section->source].rows;
        const int column = rows.column(band.link.section(u'=', 0, 0).trimmed());
        // Rows are sorted by their link value once, so printInner can look them up for each outer
        // row instead of searching through all. Values are trimmed on both sides of the
        // comparison.
        if (column < 0)
            problems.append(u"“%1”里没有关联字段“%2”"_s.arg(band.rows, band.link));
        else
            for (int row = 0; row < rows.count(); ++row)
                section->linked[rows.value(row, column).toString().trimmed()].append(row);
    }

    // --- rows ---

    void print(Section &section, const QList<int> &rows)
    {
        // The main rows print titles and totals even when there are none; other sections vanish
        // without rows.
        const bool isMain = section.source == 0;
        if (section.source < 0 || (rows.isEmpty() && !isMain))
            return;
        now(section) = { .row = rows.value(0), .number = 0, .rows = rows, .from = 0, .to = int(rows.size()) };
        m_scope.nearest = section.source;

        // Titles ask for room for the group headings and one data row below them, so they don't
        // stay alone at the foot of a page.
        int keep = section.data->band().height;
        for (BandPrinter *group : section.groups)
            keep += group->band().height;
        for (BandPrinter *title : section.titles)
            printBand(*title, keep);
        // Opened after its titles are printed; a page turn caused by them would otherwise print
        // them twice. It stays open for the totals, which may also need a new page.
        m_open.append(&section);
        printGroups(section, 0, 0, int(rows.size()));
        // The groups have narrowed the range, and totals run over the whole section again.
        setSums(section, 0, int(rows.size()));
        for (BandPrinter *total : section.totals)
            printBand(*total);
        m_open.removeLast();
    }

    // Never kept: rows inside others replace all places.
    ReportScope::Place &now(const Section &section) { return m_scope.places[section.source]; }

    // Sums run over positions from `from` up to but not including `to`. The nearest source is set
    // again as well, since inner sections change it.
    void setSums(const Section &section, int from, int to)
    {
        now(section).from = from;
        now(section).to = to;
        m_scope.nearest = section.source;
    }

    // Goes one level down for each group band and prints rows below the last. A level works on the
    // range its outer group has, so groups never mix rows of different outer groups.
    void printGroups(Section &section, int level, int from, int to)
    {
        if (level == section.groups.size())
            return printRows(section, from, to);
        BandPrinter &group = *section.groups[level];
        // A heading keeps together with the headings below it and one data row.
        int keep = section.data->band().height;
        for (qsizetype i = level + 1; i < section.groups.size(); ++i)
            keep += section.groups[i]->band().height;

        int begin = from;
        for (const QList<int> &rows : gathered(section, group, from, to)) {
            const int end = begin + int(rows.size());
            // The gathered order is written back, so that each group is one range. Rows 0, 1, 2
            // with values A, B, A become 0, 2, 1: A has the range 0 to 2, B 2 to 3.
            std::ranges::copy(rows, now(section).rows.begin() + begin);
            // The heading shows the values of its group's first row.
            now(section).row = rows.first();
            setSums(section, begin, end);
            // The first group stays below the titles, or the report would begin with an almost
            // empty page.
            if (group.band().newPage && begin > 0)
                nextPage();
            printBand(group, keep);
            printGroups(section, level + 1, begin, end);
            // Rows and deeper groups have changed the range; the group's end needs its own again.
            setSums(section, begin, end);
            // An end belongs to the level with the same expression, so it isn't printed for the
            // other levels.
            for (BandPrinter *groupEnd : section.groupEnds)
                if (groupEnd->band().by == group.band().by)
                    printBand(*groupEnd);
            begin = end;
        }
    }

    // Rows with one value come together, in the order in which the first of them stand.
    QList<QList<int>> gathered(const Section &section, const BandPrinter &group, int from, int to)
    {
        QList<QList<int>> groups;
        QHash<QString, qsizetype> places;
        const QList<int> rows = now(section).rows.mid(from, to - from);
        for (const int row : rows) {
            // The group's value is worked out from the current row, so this has to be set first.
            now(section).row = row;
            const QString value = group.group(m_scope);
            // A value not seen before gets the next free place, which is how a new group is
            // recognised.
            const qsizetype at = places.value(value, groups.size());
            if (at == groups.size()) {
                places.insert(value, at);
                groups.append(QList<int>());
            }
            groups[at].append(row);
        }
        return groups;
    }

    void printRows(Section &section, int from, int to)
    {
        const int across = section.data->band().across;
        for (int at = from; at < to; ++at) {
            now(section).row = now(section).rows.at(at);
            // Counts through the section from 1 and doesn't begin again with each group.
            now(section).number = at + 1;
            // Within a data row, sums run over the whole section, even inside a group.
            setSums(section, 0, int(now(section).rows.size()));
            if (section.data->band().newPage && at > 0)
                nextPage();
            if (across > 1)
                placeAcross(*section.data, (at - from) % across, at + 1 == to);
            else
                printBand(*section.data);
            // Noted after the band is placed: if it turned the page, the row counts for the new
            // page, where the band ended.
            m_printed[section.source].append(now(section).row);
            tellStep();
            if (!section.inner.isEmpty())
                printInner(section);
        }
    }

    void printInner(Section &section)
    {
        // An inner section overwrites its place and moves the nearest source. Restoring both after
        // each one lets the next inner section and the next outer row start from the same state.
        const QList<ReportScope::Place> before = m_scope.places;
        const RowSource &outer = m_data.sources[section.source].rows;
        for (Section *inner : section.inner) {
            const int column = outer.column(inner->data->band().link.section(u'=', -1).trimmed());
            const QString value
                = column < 0 ? QString() : outer.value(before[section.source].row, column).toString().trimmed();
            print(*inner, inner->linked.value(value));
            m_scope.places = before;
            m_scope.nearest = section.source;
        }
    }

    void tellStep()
    {
        // Told once in 256 rows, so that reporting costs little.
        if (++m_done % 256 == 0 && m_onStep)
            m_onStep(m_done, m_toDo);
    }

    // --- places on the paper ---

    int left() const { return m_design.margins.left(); }
    // Turning such a page would win no room, so printBand relies on this to avoid turning pages
    // for ever.
    bool isFresh() const { return m_y == m_top || m_isNew; }

    // `keep` is the height of what must follow on the same page.
    void printBand(BandPrinter &band, int keep = 0)
    {
        if (!band.isWanted(m_scope))
            return;
        // Printed before the decision, since the height may depend on the content.
        BandPrinter::Printed printed = band.print(m_scope);
        const bool fits = m_y + printed.height + keep <= m_bottom;
        // A band moves to the next page as a whole if it would fit on an empty one; a higher one
        // starts here and is parted below.
        if (!fits && !isFresh() && printed.height <= m_bottom - m_top) {
            nextPage();
            // Printed again because it may show the page number, which has just changed.
            printed = band.print(m_scope);
        }
        // What is higher than a page goes over several.
        while (m_y + printed.height > m_bottom && !(isFresh() && m_bottom - m_y < leastRoom)) {
            // With 5000 free here and 24000 on the pages after it, a band of 30000 is put down as
            // 5000, 24000 and 1000. Less room than a line needs is skipped.
            if (m_bottom - m_y >= leastRoom)
                put(cut(printed, m_bottom - m_y), left());
            nextPage();
        }
        put(printed.items, left());
        m_y += printed.height;
        m_isNew = false;
    }

    void placeAcross(BandPrinter &band, int column, bool isLast)
    {
        // Checked at the first column alone, so a line of labels is never divided between pages.
        if (column == 0 && m_y + band.band().height > m_bottom && !isFresh())
            nextPage();
        if (band.isWanted(m_scope))
            put(band.print(m_scope).items, left() + column * (m_design.printableWidth() / band.band().across));
        // Labels side by side share one y. With 3 across, 5 rows move down after the third and the
        // fifth.
        if (column + 1 == band.band().across || isLast)
            m_y += band.band().height;
        m_isNew = false;
    }

    void put(const QList<PrintedItem> &items, int x)
    {
        for (const PrintedItem &item : items) {
            pages.last().items.append(item);
            pages.last().items.last().box.translate(x, m_y);
        }
    }

    // Takes away what has room above `height`; texts are parted between two lines.
    static QList<PrintedItem> cut(BandPrinter::Printed &printed, int height)
    {
        QList<PrintedItem> above, below;
        for (PrintedItem &item : printed.items) {
            const int top = item.box.y(), bottom = top + item.box.height();
            if (bottom <= height) {
                above.append(item);
                continue;
            }
            PrintedItem rest = item;
            if (top < height) {
                item.box.setHeight(height - top);
                // Picture and barcode stay in the upper part; fill and frame come with both.
                rest.text.clear();
                rest.picture = {};
                rest.barcode = {};
                // At least one line stays above, and the size is kept from being 0 for the
                // division.
                const int lines = std::max(1, (height - top) / lineHeight(std::max(item.size, 1)));
                qsizetype end = -1;
                // Looks for the break after the last line that has room. With room for 3 of 5
                // lines it finds the third break, and 2 lines go on below. With fewer breaks the
                // whole text stays above.
                for (int i = 0; i < lines && (i == 0 || end >= 0); ++i)
                    end = item.text.indexOf(u'\n', end + 1);
                if (end >= 0) {
                    rest.text = item.text.mid(end + 1);
                    item.text.truncate(end);
                }
                above.append(item);
            }
            // Counted from the cut: an item from 1000 to 4000 cut at 2500 goes on at 0 with 1500,
            // one from 3000 to 4000 at 500 with 1000.
            rest.box = QRect(rest.box.x(), std::max(0, top - height), rest.box.width(), bottom - std::max(top, height));
            below.append(rest);
        }
        printed.items = below;
        printed.height -= height;
        return above;
    }

    // --- pages ---

    struct PageEnd
    {
        ReportScope scope;
        int y;
    };

    void beginPage()
    {
        pages.append({ .size = m_design.paper });
        // Taken after the page is added, so pages count from 1. It has to be set before isReserved
        // asks what is wanted.
        m_scope.page = int(pages.size());
        m_y = m_design.margins.top();
        for (const BandPrinter *head : m_pageHeads)
            if (isReserved(*head))
                m_y += head->band().height;
        // A roll has no lower edge; half of the greatest number leaves room to add heights without
        // overflow.
        m_bottom = m_design.isRoll() ? INT_MAX / 2 : m_design.paper.height() - m_design.margins.bottom() - m_footHeight;
        // However high the heads and feet are, one line of text has room.
        m_bottom = std::max(m_bottom, m_y + leastRoom);
        m_top = m_y;
    }

    // A band that asks for the number of pages keeps its place whether it comes or not.
    bool isReserved(const BandPrinter &band) const { return band.wantsPageCount() || band.isWanted(m_scope); }

    void endPage()
    {
        // Sums in page heads and feet run over the rows of the page.
        ReportScope scope = m_scope;
        for (int i = 0; i < m_all.size(); ++i) {
            if (std::ranges::none_of(m_made, [&](const Section &section) { return section.source == i; }))
                continue;
            // The exchange also empties the list for the next page. Sources without a section keep
            // their rows.
            scope.places[i].rows = std::exchange(m_printed[i], {});
            scope.places[i].from = 0;
            scope.places[i].to = int(scope.places[i].rows.size());
        }
        scope.nearest = 0;
        // The height reached is kept because on a roll the feet follow right below it.
        m_ends.append({ scope, m_y });
    }

    void nextPage()
    {
        // Stops a template whose sizes would make pages without end.
        if (pages.size() >= 20'000)
            throw Refused(u"报表超过两万页，请检查报表模板的纸张大小和各段高度。"_s);
        endPage();
        beginPage();
        // Outer sections were opened first, so their titles stand on top. They are put down
        // directly rather than through printBand, which could turn the page again.
        for (Section *section : m_open)
            for (BandPrinter *title : section->titles) {
                if (!title->isWanted(m_scope))
                    continue;
                const BandPrinter::Printed printed = title->print(m_scope);
                put(printed.items, left());
                m_y += printed.height;
            }
        // Set last, so that the titles just printed don't count as content.
        m_isNew = true;
    }

    void printPageBands()
    {
        const int count = int(pages.size());
        for (int i = 0; i < count; ++i) {
            // Replaces the assumed number by the real one, so heads and feet are right after any
            // pass.
            m_ends[i].scope.pages = count;
            const ReportScope &scope = m_ends[i].scope;
            m_y = m_design.margins.top();
            const auto print = [&](BandPrinter *band) {
                const bool isWanted = band->isWanted(scope);
                if (isWanted)
                    for (PrintedItem item : band->print(scope).items) {
                        item.box.translate(left(), m_y);
                        pages[i].items.append(item);
                    }
                // Moves on by the rule of isReserved, so the heads fill just the room that
                // beginPage left for them.
                if (isWanted || band->wantsPageCount())
                    m_y += band->band().height;
            };
            std::ranges::for_each(m_pageHeads, print);
            // On sheets the feet stand at the same height on each page, however little is above
            // them.
            m_y = m_design.isRoll() ? m_ends[i].y : m_design.paper.height() - m_design.margins.bottom() - m_footHeight;
            std::ranges::for_each(m_pageFeet, print);
            // The roll is cut off below the last foot.
            if (m_design.isRoll())
                pages[i].size.setHeight(m_y + m_design.margins.bottom());
        }
    }

    const ReportTemplate &m_design;
    const ReportData &m_data;
    const OnStep &m_onStep;

    std::deque<BandPrinter> m_bands; // stay where they are
    std::deque<Section> m_made;
    QList<BandPrinter *> m_pageHeads, m_heads, m_feet, m_pageFeet;
    QList<Section *> m_sections;

    ReportScope m_scope;
    QList<ReportScope::Place> m_all; // every row of every source
    QList<QList<int>> m_printed; // on this page
    QList<Section *> m_open; // their titles come again on the next page
    QList<PageEnd> m_ends;
    // Where the body begins on this page, where the next band goes, and what it may not pass.
    int m_top = 0, m_y = 0, m_bottom = 0;
    int m_footHeight = 0;
    bool m_isNew = false; // nothing but heads and titles so far
    int m_done = 0, m_toDo = 0;
};

} // namespace

PrintedReport layOut(const ReportTemplate &design, const ReportData &data, const OnStep &onStep)
{
    // The report owns the template that the pages were made from, so they don't depend on the
    // caller's copy.
    PrintedReport report{ .design = std::make_shared<const ReportTemplate>(design) };
    for (int pages = 1;;) {
        Layout layout(*report.design, data, onStep, pages);
        layout.run();
        if (layout.mustRunAgain() && pages != layout.pages.size()) {
            // The second pass is taken as it is, even if it has a different number of pages again;
            // otherwise two lengths could alternate for ever. A first pass with 12 pages leads to
            // one that assumes 12.
            const bool isSecond = pages > 1;
            pages = int(layout.pages.size());
            if (!isSecond)
                continue;
        }
        layout.problems.removeDuplicates();
        report.pages = std::move(layout.pages);
        // One problem can come back with every row, so they are reported once each and 20 at most.
        report.problems = layout.problems.first(std::min<qsizetype>(layout.problems.size(), 20));
        return report;
    }
}
