#include "client/documents/DocumentForm.h"
#include "client/retail/screen/BillScreen.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "tests/client/retail/CashierSteps.h"
#include "tests/client/sweeps/Walk.h"

#include <QAbstractItemView>

// With many lines a command asks the database no more often than with a few: it may be far away.
class ManyLinesSweep : public QObject, Walk
{
    Q_OBJECT

    static constexpr int few = 2, many = 24;

    int m_lines = few;
    Rows m_goods; // with a batch, as lines of documents name it
    QStringList m_codes; // that the till sells without a word
    QHash<QString, int> m_questions; // of each way that was gone with a few lines

    QString original() const override { return m_lines == many ? u"crowded"_s : u"busy"_s; }

    void prepare() override
    {
        m_goods = shop->database().run(uR"(
            select p.*, g.*, 1 as shl, 1 as kpshl, 13 as shlv, 11.3 as dbje, 10 as dj, 10 as je, 1.3 as she, 11.3 as hshj, 11.3 as hsje,
                   '合格' as gsp_check, new_guid() as rowguid, g.spid as djbh, g.spid as lshh
            from (select distinct on (spid) * from Store_pihao_pici where shl > 9 order by spid, guidpici) p
            join spkfk g using (spid) order by g.spid limit :lines)"_s,
            { { u"lines"_s, m_lines } });
        if (m_codes.isEmpty())
            m_codes = articlesToSell(shop->database());
    }

    void see(QWidget &) override { }
    bool goesOn(QWidget &window) override
    {
        return !window.windowTitle().contains(
            QRegularExpression(u"打印预览|报表设计|报表选择"_s)); // they work with pages
    }

    void fill(QWidget &window) override
    {
        if (auto *const form = dynamic_cast<Tdj_design_frm *>(&window))
            fillDocument(form->document());
        auto *bill = dynamic_cast<BillScreen *>(&window);
        QList<Grid *> grids;
        for (QWidget *const each : window.findChildren<QWidget *>()) {
            if (auto *const screen = dynamic_cast<BillScreen *>(each))
                bill = screen;
            if (auto *const grid = dynamic_cast<Grid *>(each); grid && grid->isVisible() && grid->dataset())
                grids += grid;
        }
        if (bill)
            return fillBill(*bill);
        for (Grid *const grid : grids) {
            if (Dataset &lines = *grid->dataset(); lines.has(u"spid") && !grid->isReadOnly() && !lines.isReadOnly())
                fillLines(lines);
            if (!grid->dataset()->isEmpty())
                choose(*grid);
        }
    }

    // As many rows as there are lines elsewhere.
    void choose(Grid &grid) const
    {
        grid.selectAll();
        using Flag = QItemSelectionModel::SelectionFlag;
        QItemSelectionModel &selection = *grid.view()->selectionModel();
        if (const int rows = int(grid.selectedRows().size()); rows > m_lines)
            selection.select({ selection.model()->index(0, 0), selection.model()->index(m_lines - 1, 0) },
                Flag::ClearAndSelect | Flag::Rows);
        grid.tickAll();
        QStringList ticks = grid.ticks().values();
        ticks.sort();
        ticks = ticks.first(qMin(ticks.size(), m_lines));
        grid.setTicks(QSet(ticks.cbegin(), ticks.cend()));
    }

    void fillDocument(OpenDocument &document)
    {
        if (!document.lacksLines())
            return;
        Database &database = shop->database();
        document.head().set(
            database
                .run(u"select d.*, h.*, h.hw as dchw, h.huowname as dchwname, e.hw as drhw, e.huowname as drhwname "
                     "from mchk d, huoweizl h, huoweizl e "
                     "where d.danwbh = '01010001' and h.hw = 'HWI00000001' and e.hw = 'HWI00000002'"_s)
                .first()
                .values());
    }

    void fillBill(BillScreen &screen)
    {
        const int count = int(screen.lines().totals().count);
        for (const QString &code : m_codes.mid(count, qMax(0, m_lines - count)))
            guarded(&screen, [&] { screen.takeScan(code); });
    }

    // Past what follows from a typed one.
    void fillLines(Dataset &lines)
    {
        if (qEnvironmentVariableIsSet("WAYS"))
            qInfo().noquote() << way() << lines.count();
        try {
            for (int n = lines.count(); n < m_lines; ++n) {
                lines.append();
                for (const Values::Value &each : m_goods[n].values())
                    if (lines.has(each.name) && (lines.text(each.name).isEmpty() || lines.text(each.name) == u"0"))
                        lines.set(each.name, each.value);
                lines.post();
            }
        } catch (const std::exception &fault) {
            qInfo().noquote() << u"no lines for"_s << way() << fault.what();
            lines.cancel();
        }
    }

    void gave(int questions) override
    {
        if (m_lines == few)
            m_questions.insert(way(), questions);
        else if (const int before = m_questions.value(way(), questions); questions - before >= many - few)
            fault(u"%1 questions, with a few lines %2"_s.arg(questions).arg(before));
    }

private slots:
    void window_data() { addWindows(); }
    void window()
    {
        const QSet<QString> before = known;
        m_questions.clear();
        for (const int lines : { few, many }) {
            m_lines = lines;
            known = before;
            walk();
        }
    }
};

QTEST_MAIN(ManyLinesSweep)
#include "ManyLinesSweep.moc"
