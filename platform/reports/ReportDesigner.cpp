/*
 * Runs the modal window in which the user edits a report template. Its parts share one Design: the
 * commands work on it, and its onChanged calls refresh(), which brings canvas, properties and
 * usable commands in line with it. The canvas draws with a shortened sample of the rows, while the
 * preview gets all of them. The text of the template leaves through the TemplateStore, and closing
 * asks first when there are unsaved changes.
 */
#include "platform/reports/ReportDesigner.h"

#include "platform/data/Errors.h"
#include "platform/reports/BandPrinter.h"
#include "platform/reports/DesignCanvas.h"
#include "platform/reports/DesignProperties.h"
#include "platform/reports/ListTemplate.h"
#include "platform/reports/ReportPreview.h"
#include "platform/reports/TableColumns.h"
#include "platform/widgets/Commands.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCloseEvent>
#include <QDialog>
#include <QLabel>
#include <QPushButton>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

using Kind = ReportBand::Kind;

// Where a new band belongs; those of rows stand around the data band that is nearest to the current one.
int placeOf(Kind kind, const ReportTemplate &report, int current)
{
    const QList<ReportBand> &bands = report.bands;
    // The check of the range lets the loops below run off either end: -1 and bands.size() simply
    // do not match.
    const auto isOneOf = [&](int at, Kind one, Kind other) {
        return at >= 0 && at < bands.size() && (bands.at(at).kind == one || bands.at(at).kind == other);
    };
    // The first data band counts even if it stands below the current band; a later one replaces it
    // only when it is at or above the current one. With data bands at 2 and 5, current 4 gives 2,
    // current 5 gives 5 and current 0 gives 2. Without a data band this stays -1, which addBand()
    // rules out for titles and totals.
    int data = -1;
    for (int i = 0; i < bands.size(); ++i)
        if (bands.at(i).kind == Kind::Data && (data < 0 || i <= current))
            data = i;

    int at = 0;
    switch (kind) {
    // A group goes right above the data band and its end right below, so a new pair stands inside
    // the pairs already there: group A, group B, data, end of B, end of A.
    case Kind::Group:
        return data;
    case Kind::GroupEnd:
        return data + 1;
    case Kind::Titles:
        // Titles stand above the groups, so this climbs past both kinds and a new titles band
        // becomes the uppermost of them.
        for (at = data; isOneOf(at - 1, Kind::Titles, Kind::Group); --at) { }
        return at;
    case Kind::Totals:
        // Totals stand below the group ends. With data at 3 and ends at 4 and 5 the place is 6,
        // which is also where addSum() looks for a totals band that exists already.
        for (at = data + 1; isOneOf(at, Kind::GroupEnd, Kind::GroupEnd); ++at) { }
        return at;
    case Kind::PageHead:
    case Kind::Head:
        // Relies on the order of the Kind values: the band goes below the leading ones whose kind
        // is not greater, hence after others of its own kind.
        for (at = 0; at < bands.size() && bands.at(at).kind <= kind; ++at) { }
        return at;
    default:
        // The same order read from the bottom, so that the new band follows the last one whose
        // kind is not greater than its own.
        for (at = int(bands.size()); at > 0 && bands.at(at - 1).kind > kind; --at) { }
        return at;
    }
}

// Enough rows to see what a change does, at once.
ReportData sampleOf(ReportData data)
{
    // Only the count is wrapped; value() is untouched, so the sample is the first rows. The old
    // count is asked at each call and follows a source that changes: 5000 rows give 300, 12 stay
    // 12.
    for (ReportData::NamedRows &source : data.sources)
        source.rows.count = [count = source.rows.count] { return std::min(count(), 300); };
    return data;
}

class Designer : public QDialog
{
public:
    Designer(QWidget *at, const ReportTemplate &report, const ReportData &data, const TemplateStore &store)
        : QDialog(at ? at->window() : nullptr, Qt::Window)
        , m_data(data)
        , m_sample(sampleOf(data))
        , m_store(store)
        , m_design(report)
    {
        setObjectName("designer");
        setProperty("paperOnly", isForPaperOnly(at)); // so is its preview
        setWindowTitle(report.title.isEmpty() ? u"报表设计"_s : u"报表设计 - "_s + report.title);
        auto *rows = new QVBoxLayout(this);
        rows->setContentsMargins({});
        rows->setSpacing(0);
        // The commands must be there before makeToolBar() is called.
        addCommands();
        rows->addWidget(m_commands.makeToolBar());
        auto *columns = new QHBoxLayout;
        columns->setSpacing(0);
        rows->addLayout(columns, 1);
        columns->addWidget(fieldPanel());
        columns->addWidget(m_scroll = new QScrollArea, 1);
        columns->addWidget(m_properties = new DesignProperties(m_design, m_data));
        m_scroll->setFrameShape(QFrame::NoFrame);
        m_scroll->setWidget(m_canvas = new DesignCanvas(m_design, m_sample));
        m_scroll->setBackgroundRole(QPalette::Window);
        m_scroll->setFocusPolicy(Qt::NoFocus);
        m_properties->setFixedWidth(272);
        m_canvas->dragged = [this] { return m_fields->current(); };
        m_canvas->onEdit = [this] { m_properties->editText(); };
        // Set only now, because refresh() uses the canvas, the scroll area and the properties, and
        // makeAnew() below already causes a change.
        m_design.onChanged = [this] { refresh(); };

        // An empty template starts as a generated list. setSaved() has to follow makeAnew(), or
        // closing an untouched window would ask about unsaved changes.
        if (report.bands.isEmpty() && !data.sources.isEmpty()) {
            makeAnew();
            m_design.setSaved(); // nothing that the user has made
        }
        resize(1366, 697);
        setWindowState(Qt::WindowMaximized);
        refresh();
        m_canvas->setFocus();
    }

protected:
    void resizeEvent(QResizeEvent *event) override
    {
        QDialog::resizeEvent(event);
        fitCanvas();
    }

    void showEvent(QShowEvent *event) override
    {
        QDialog::showEvent(event);
        fitCanvas();
    }

    // QDialog's own handler would call reject(). Answering here keeps it to one question when the
    // window is closed; reject() serves the Escape key.
    void closeEvent(QCloseEvent *event) override { event->setAccepted(mayClose()); }

    void reject() override
    {
        if (mayClose())
            QDialog::reject();
    }

private:
    void fitCanvas()
    {
        // The width is remembered with each fit, so that refresh() can tell a change of paper or
        // margins from other changes and refit only then.
        m_canvas->fitWidth(m_scroll->viewport()->width());
        m_paperWidth = m_design.report().printableWidth();
    }

    void addCommands()
    {
        const auto add = [this](const QString &caption, void (Designer::*work)(), const QKeySequence &key = {},
                             const QString &parent = {}, bool startsGroup = false) {
            // The caption doubles as the name. refresh() finds commands by it and submenu entries
            // name their parent by it, so a caption must be changed in all those places together.
            return m_commands.add({ .caption = caption,
                .name = caption,
                .work = [this, work] { (this->*work)(); },
                .shortcut = key,
                .parent = parent,
                .isMain = work == &Designer::save,
                .startsGroup = startsGroup });
        };
        add(u"保存(Ctrl+S)"_s, &Designer::save);
        if (m_store.saveAs)
            add(u"另存为"_s, &Designer::saveAs);
        add(u"撤消"_s, &Designer::undo, QKeySequence::Undo, {}, true);
        add(u"恢复"_s, &Designer::redo, u"Ctrl+Y"_s);
        m_commands.add({ .caption = u"编辑"_s, .startsGroup = true });
        add(u"复制"_s, &Designer::copy, QKeySequence::Copy, u"编辑"_s);
        add(u"粘贴"_s, &Designer::paste, QKeySequence::Paste, u"编辑"_s);
        add(u"删除"_s, &Designer::remove, QKeySequence::Delete, u"编辑"_s);
        m_commands.add({ .caption = u"插入"_s });
        for (const auto &[caption, kind] : QList<std::pair<QString, ReportItem::Kind>>{
                 { u"文字"_s, ReportItem::Kind::Text }, { u"线条"_s, ReportItem::Kind::Line },
                 { u"图片"_s, ReportItem::Kind::Picture }, { u"条码"_s, ReportItem::Kind::Barcode } })
            m_commands.add({ .caption = caption, .work = [this, kind = kind] { insert(kind); }, .parent = u"插入"_s });
        m_commands.add({ .caption = u"版面"_s });
        add(u"纸张和边距"_s, &Designer::choosePaper, {}, u"版面"_s);
        add(u"给所选列加合计"_s, &Designer::addSum, {}, u"版面"_s);
        add(u"按左边所选字段分组"_s, &Designer::addGroup, {}, u"版面"_s);
        // Only the first band command gets the separator: exchange() returns true once and false
        // from then on. Groups and their ends are not in the list, since they need a field to
        // group by; addGroup() makes them.
        bool isFirst = true;
        for (const Kind kind :
            { Kind::PageHead, Kind::Head, Kind::Titles, Kind::Data, Kind::Totals, Kind::Foot, Kind::PageFoot })
            m_commands.add({ .caption = u"增加"_s + bandName(kind),
                .work = [this, kind] { addBand({ .kind = kind }); },
                .parent = u"版面"_s,
                .startsGroup = std::exchange(isFirst, false) });
        add(u"重新自动生成"_s, &Designer::makeAnew, {}, u"版面"_s, true);
        add(u"预览(F9)"_s, &Designer::preview, {}, {}, true);
        m_commands.add({ .caption = u"退出(&Q)"_s, .work = [this] { close(); } });
    }

    QWidget *fieldPanel()
    {
        auto *panel = new QWidget;
        panel->setFixedWidth(204);
        auto *rows = new QVBoxLayout(panel);
        rows->setContentsMargins(0, 6, 0, 8);
        rows->setSpacing(6);
        auto *title = new QLabel(u"可用字段（拖到右边）"_s);
        look::setText(title, look::Text::Label);
        title->setContentsMargins(look::windowEdge, 0, 0, 0);
        rows->addWidget(title);
        rows->addWidget(m_fields = new DesignFields(m_data), 1);
        auto *buttons = new QHBoxLayout;
        buttons->setContentsMargins(8, 0, 8, 0);
        auto *add = new QPushButton(u"加到报表(&A)"_s);
        // Push buttons in a QDialog are automatic defaults, so without this the Enter key could
        // press this one.
        add->setAutoDefault(false);
        buttons->addWidget(add);
        rows->addLayout(buttons);
        m_fields->onTaken = [this] { addField(); };
        // addField() throws Refused when no field is chosen, and an exception must not pass
        // through Qt's signal delivery. Hence guarded().
        connect(add, &QPushButton::clicked, this, [this] { guarded(this, [this] { addField(); }); });
        return panel;
    }

    void refresh()
    {
        if (m_paperWidth != m_design.report().printableWidth())
            fitCanvas();
        else
            m_canvas->refresh();
        m_properties->refresh();
        // Scrolls to the chosen spot only while no mouse button is down, so that the canvas does
        // not move away under a drag. It comes after the canvas was refreshed, because rectOf()
        // has to answer for the changed template.
        if (const Design::Spot spot = m_design.current(); spot.band >= 0 && !QApplication::mouseButtons()) {
            const QPoint chosen = m_canvas->rectOf(spot).center();
            m_scroll->ensureVisible(chosen.x(), chosen.y());
        }
        m_commands.setUsable(u"撤消", m_design.canUndo());
        m_commands.setUsable(u"恢复", m_design.canRedo());
        // With an empty m_store.first, isList() also ensures that makeAnew() has a source to take
        // the rows from.
        m_commands.setUsable(u"重新自动生成", !m_store.first.isEmpty() || isList());
    }

    // Nobody wants one in place of a label or an approval form.
    bool isList() const
    {
        // A titles band marks a list. A template without bands counts too, as there is nothing in
        // it to lose.
        const QList<ReportBand> &bands = m_design.report().bands;
        return !m_data.sources.isEmpty() && (bands.isEmpty() || std::ranges::any_of(bands, [](const ReportBand &band) {
            return band.kind == Kind::Titles;
        }));
    }

    // --- commands ---

    void save()
    {
        // If the store throws, setSaved() is not reached, so the changes still count as unsaved
        // and mayClose() goes on asking.
        m_store.save(m_design.report().text());
        m_design.setSaved();
        tell(this, u"报表已保存。"_s, Sign::Info);
    }

    // Does not call setSaved(): the design still counts as changed after it was saved under
    // another name.
    void saveAs() { m_store.saveAs(m_design.report().text()); }
    void undo() { m_design.undo(); }
    void redo() { m_design.redo(); }
    void copy() { m_design.copy(); }
    void paste() { m_design.paste(); }
    void remove() { m_design.remove(); }
    // Merely clears the choice of band and item.
    void choosePaper() { m_design.choose({}); }
    // Takes the template as it is now, saved or not, and m_data instead of the sample. With this
    // window as parent, the preview finds its paperOnly property.
    void preview() { previewReport(this, m_design.report(), m_data); }

    void addField()
    {
        if (const auto field = m_fields->current())
            m_canvas->add(*field);
        else
            throw Refused(u"请先在左边选择一个字段。"_s);
    }

    void insert(ReportItem::Kind kind)
    {
        // With nothing chosen the item goes into the first band. A template without bands gives 0
        // >= 0 and is refused.
        const int band = std::max(m_design.current().band, 0);
        if (band >= m_design.report().bands.size())
            throw Refused(u"请先增加一个版面段。"_s);
        m_design.change([&](ReportTemplate &report) {
            const bool isLine = kind == ReportItem::Kind::Line, isText = kind == ReportItem::Kind::Text;
            const int height = isLine ? 0 : isText ? 500 : 1200;
            // The band grows to hold the new item but never shrinks: a picture makes a band of 500
            // into one of 1200, while a text leaves a band of 1200 alone.
            report.bands[band].height = std::max(report.bands[band].height, height);
            report.bands[band].items.append({ .kind = kind,
                .box = { 0, 0, isText ? 3000 : 4000, height },
                .text = isText                          ? u"文字"_s
                    : kind == ReportItem::Kind::Barcode ? u"1234567890"_s
                                                        : QString() });
        });
        // The new item was appended, so it is the last of its band. It is chosen after the change,
        // when that index exists.
        m_design.choose({ { band, int(m_design.report().bands.at(band).items.size()) - 1 } });
    }

    void addBand(const ReportBand &band)
    {
        const bool isOfRows = band.kind == Kind::Titles || band.kind == Kind::Totals;
        // placeOf() puts these two next to a data band and would have no place for them without
        // one.
        if (isOfRows
            && std::ranges::none_of(m_design.report().bands, [](auto &each) { return each.kind == Kind::Data; }))
            throw Refused(u"这张报表还没有数据行，请先增加数据行。"_s);
        int at = 0;
        m_design.change([&](ReportTemplate &report) {
            // Worked out inside the change, on the very list that is inserted into, and kept for
            // choosing the new band afterwards.
            at = placeOf(band.kind, report, m_design.current().band);
            report.bands.insert(at, band);
        });
        m_design.choose({ { at } });
    }

    void addSum()
    {
        Design::Spot spot = m_design.current();
        const ReportItem *cell = m_design.item(spot);
        // Below the title that was chosen.
        if (cell && m_design.report().bands.at(spot.band).kind == Kind::Titles) {
            // Walks down from the titles to their data band and takes the cell with exactly the
            // same left edge: a title at 4000 finds the cell at 4000, but not one at 4010. Without
            // such a cell the command is refused below.
            const int left = cell->box.x();
            while (m_design.report().bands.at(spot.band).kind != Kind::Data)
                ++spot.band;
            const QList<ReportItem> &cells = m_design.report().bands.at(spot.band).items;
            const auto below = std::ranges::find_if(cells, [left](const auto &each) { return each.box.x() == left; });
            cell = below == cells.end() ? nullptr : &*below;
        }
        if (!cell || m_design.report().bands.at(spot.band).kind != Kind::Data)
            throw Refused(u"请先点中要合计的那一列。"_s);
        // A copy, since `cell` points into the template that is about to change. It keeps the look
        // of the column's cell.
        ReportItem sum = *cell;
        // Takes what stands between the first [ and the next ]. "[数量] [单位]" gives "数量", and so the
        // text "[合计(数量)]".
        sum.text = u"[合计(%1)]"_s.arg(cell->text.section(u'[', 1).section(u']', 0, 0));
        sum.across = Qt::AlignRight;
        sum.grows = false;
        // Copied before the change too, because emptyTotals() needs the cells while a band is
        // being inserted.
        const QList<ReportItem> cells = m_design.report().bands.at(spot.band).items;
        m_design.change([&](ReportTemplate &report) {
            // spot.band is the data band by now, so this is the place below its own rows. A totals
            // band found there is used again; otherwise one is made to match the cells.
            const int at = placeOf(Kind::Totals, report, spot.band);
            if (at == report.bands.size() || report.bands.at(at).kind != Kind::Totals)
                report.bands.insert(at, emptyTotals(cells));
            ReportBand &totals = report.bands[at];
            sum.box = QRect(sum.box.x(), 0, sum.box.width(), totals.height);
            // Whatever stood in this column goes first, so asking twice for the same sum leaves
            // one, and summing the first column replaces the label 合计.
            totals.items.removeIf([&](const ReportItem &item) { return item.box.x() == sum.box.x(); });
            totals.items.append(sum);
        });
    }

    // As wide as the rows above, cell for cell.
    static ReportBand emptyTotals(const QList<ReportItem> &cells)
    {
        ReportBand totals{ .kind = Kind::Totals };
        for (ReportItem cell : cells) {
            // Only the first cell gets the label. addGroup() looks for exactly this text to turn
            // it into 小计.
            cell.text = totals.items.isEmpty() ? u"合计"_s : QString();
            cell.box = QRect(cell.box.x(), 0, cell.box.width(), totals.height);
            cell.grows = false;
            totals.items.append(cell);
        }
        return totals;
    }

    void addGroup()
    {
        const auto field = m_fields->current();
        // A negative source means that the field is no column of rows, so there is nothing to
        // group by.
        if (!field || field->source < 0)
            throw Refused(u"请先在左边选择要按它分组的字段，例如商品分类。"_s);
        const QString by = columnText(field->column);
        m_design.change([&](ReportTemplate &report) {
            ReportBand group{ .kind = Kind::Group, .height = 650, .by = by };
            // The caption goes through literal() because it is shown as it stands, while `by` is
            // left to be evaluated. The item fills the band: both are 650 high.
            group.items.append({ .box = { 0, 0, report.printableWidth(), 650 },
                .text = literal(field->column.shownName()) + u"："_s + by,
                .frame = allSides });
            report.bands.insert(placeOf(Kind::Group, report, m_design.current().band), group);
            // The sums of all rows serve each group too.
            const auto totals = std::ranges::find(report.bands, Kind::Totals, &ReportBand::kind);
            // Without totals there is nothing to copy, and the group gets its heading only.
            if (totals == report.bands.end())
                return;
            // Copied before the insertion below, which would make the iterator invalid.
            ReportBand end = *totals;
            end.kind = Kind::GroupEnd;
            end.by = by;
            for (ReportItem &item : end.items)
                if (item.text == u"合计")
                    item.text = u"小计"_s;
            report.bands.insert(placeOf(Kind::GroupEnd, report, m_design.current().band), end);
        });
    }

    void makeAnew()
    {
        m_design.change([&](ReportTemplate &report) {
            ReportTemplate made = ReportTemplate::parse(m_store.first);
            // An empty or bandless template in the store leads to a list of the first source,
            // without its hidden columns. The title falls back to that of the rows, and the
            // company is named only if the data has that variable.
            if (made.bands.isEmpty()) {
                const ReportData::NamedRows &rows = m_data.sources.first();
                made = listTemplate(report.title.isEmpty() ? rows.title : report.title, rows.rows.listed(), {}, {},
                    m_data.variable(u"CompanyName"_s) ? u"[CompanyName]"_s : QString());
            }
            // The printer is carried over, since the assignment below replaces the whole template.
            made.printer = report.printer;
            report = made;
        });
        // The spot chosen before may not exist in the new template.
        m_design.choose({});
    }

    bool mayClose()
    {
        // The question is asked only when something has changed; otherwise the window closes at
        // once.
        return !m_design.isChanged()
            || ask(this, u"报表有改动还没有保存，确定不保存就退出吗?"_s, { .sign = Sign::Warning });
    }

    const ReportData m_data;
    // Only the canvas reads this one; fields, properties, preview and generated lists use m_data.
    const ReportData m_sample;
    const TemplateStore m_store;
    Design m_design;
    Commands m_commands{ this };
    DesignFields *m_fields;
    DesignCanvas *m_canvas;
    DesignProperties *m_properties;
    QScrollArea *m_scroll;
    // The printable width that the canvas was last fitted to; see fitCanvas().
    int m_paperWidth = 0;
};

} // namespace

void designReport(QWidget *at, const ReportTemplate &design, const ReportData &data, const TemplateStore &store)
{
    // The window lives for this one statement: exec() returns when it is closed, and everything in
    // it goes at the semicolon.
    Designer(at, design, data, store).exec();
}
