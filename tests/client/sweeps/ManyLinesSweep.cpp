#include "platform/widgets/Grid.h"
#include "tests/client/sweeps/Lines.h"
#include "tests/client/sweeps/Walk.h"

#include <QAbstractItemView>

// With many lines a command asks the database no more often than with a few: it may be far away.
class ManyLinesSweep : public QObject, Walk
{
    Q_OBJECT

    static constexpr int few = 2, many = 24;

    int m_lines = few;
    QHash<QString, int> m_questions; // of each way that was gone with a few lines
    // What is remembered is asked for again now and then: only who asks too often once more does so each time.
    QSet<QString> m_suspected;
    bool m_isSure = false;

    QString original() const override { return m_lines == many ? u"crowded"_s : u"busy"_s; }

    void see(QWidget &) override { }
    bool goesOn(QWidget &window) override
    {
        return !window.windowTitle().contains(
            QRegularExpression(u"打印预览|报表设计|报表选择"_s)); // they work with pages
    }

    void fill(QWidget &window) override
    {
        addLines(window, shop->database(), m_lines);
        for (QWidget *const each : window.findChildren<QWidget *>())
            if (auto *const grid = dynamic_cast<Grid *>(each);
                grid && grid->dataset() && !grid->dataset()->isEmpty()) // other tabs have commands, too
                choose(*grid);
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

    void gave(int questions) override
    {
        if (m_lines == few)
            m_questions.insert(way(), questions);
        else if (const int before = m_questions.value(way(), questions); questions - before < (many - few) / 2)
            return;
        else if (!m_isSure)
            m_suspected += way();
        else if (m_suspected.contains(way()))
            fault(u"%1 questions, with a few lines %2"_s.arg(questions).arg(before));
    }

private slots:
    void window_data() { addWindows(); }
    void window()
    {
        const QSet<QString> before = known;
        m_questions.clear();
        m_suspected.clear();
        const auto walkWith = [&](int lines, bool isSure = false) {
            m_lines = lines;
            m_isSure = isSure;
            known = before;
            walk();
        };
        walkWith(few);
        walkWith(many);
        if (!m_suspected.isEmpty())
            walkWith(many, true);
    }
};

QTEST_MAIN(ManyLinesSweep)
#include "ManyLinesSweep.moc"
