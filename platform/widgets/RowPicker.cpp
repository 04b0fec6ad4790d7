#include "platform/widgets/RowPicker.h"

#include "platform/widgets/Closing.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Scans.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

RowPicker::RowPicker(QWidget *at, Dataset &data, const Options &options)
    : Dialog(at, options.title)
    , m_data(data)
    , m_grid(new Grid)
    , m_wanted(new QLineEdit)
    , m_typed(options.typed.trimmed())
    , m_check(options.check)
{
    resize(800, 500);
    setEdges(0);
    content()->addWidget(m_grid);
    m_grid->setReadOnly(true);
    m_grid->setSize(Grid::Size::Picker);
    m_grid->setAlwaysMarked(true);
    m_grid->setMultiSelect(options.multiSelect);
    m_grid->setEmptyText(u"没有符合条件的记录"_s);
    m_grid->setDataset(&data);
    m_grid->setColumns(options.columns);
    if (!options.tickKey.isEmpty())
        m_grid->setTickKey(options.tickKey);
    for (const GridColumn &column : m_grid->columns()) {
        const int place = data.column(column.field);
        const bool isFigure = place >= 0 && data.columns().at(place).kind != Rows::Kind::Text;
        if (column.visible || !isFigure) // who types prices would find out those that are kept from her
            m_searched += column.field;
    }

    m_wanted->setPlaceholderText(u"自带有查找功能,点标题名称"_s);
    m_wanted->setFixedWidth(220);
    m_wanted->installEventFilter(this);
    connect(m_wanted, &QLineEdit::textChanged, this, &RowPicker::find);
    addAtLeft(m_wanted);

    QPushButton *confirm = addConfirm(u"确 定"_s, [this] {
        if (m_data.isEmpty())
            throw Refused(u"没有可以选择的记录!"_s);
        if (m_check)
            m_check();
    });
    addCancel(u"取 消"_s);
    if (options.storeLayout) {
        auto *store = new QPushButton(u"设置网格宽度"_s);
        store->setAutoDefault(false);
        connect(store, &QPushButton::clicked, this,
            [this, keep = options.storeLayout] { guarded(this, [&] { keep(m_grid->columns()); }); });
        addAtRight(store);
    }
    m_grid->onTaken = [confirm] { confirm->click(); };
    m_grid->onKey = [this](const QString &, QKeyEvent *event) { return typeIntoFinder(event); };
    const bool choosesMany = options.multiSelect || !options.tickKey.isEmpty();
    (choosesMany ? static_cast<QWidget *>(m_grid) : m_wanted)->setFocus();
    acceptScans(this, [this](const QString &code) { return has(code); });
}

bool RowPicker::has(const QString &text) const
{
    for (int row = 0; row < m_data.count(); ++row)
        for (const QString &column : m_searched)
            if (m_data.textAt(row, column).contains(text, Qt::CaseInsensitive))
                return true;
    return false;
}

// The only row, or the only one of which a column says exactly what was typed; -1: there is a choice.
int RowPicker::meantRow() const
{
    if (m_typed.isEmpty() || m_data.count() == 1)
        return m_typed.isEmpty() ? -1 : 0;
    int meant = -1;
    for (int row = 0; row < m_data.count(); ++row) {
        const bool isExact = std::any_of(m_searched.cbegin(), m_searched.cend(), [&](const QString &column) {
            return m_data.textAt(row, column).compare(m_typed, Qt::CaseInsensitive) == 0;
        });
        if (isExact && meant >= 0)
            return -1;
        if (isExact)
            meant = row;
    }
    return meant;
}

// All columns are seen, as far as the window below has room.
void RowPicker::widen()
{
    int wanted = look::scrollBar + 2;
    for (const GridColumn &column : m_grid->columns())
        wanted += column.visible ? column.width : 0;
    const int room = parentWidget() ? parentWidget()->width() - 2 * look::dialogEdge : width();
    resize(std::max(width(), std::min(wanted, room)), height());
}

bool RowPicker::pick()
{
    if (const int row = meantRow(); row >= 0) {
        m_data.moveTo(row);
        if (m_check)
            m_check();
        return true;
    }
    if (isClosing())
        throw Refused((m_typed.isEmpty() ? windowTitle() : u'“' + m_typed + u'”') + u"还没有选定"_s);
    if (parentWidget() && !parentWidget()->isVisible()) // it has closed since something was typed there
        throw Refused();
    widen();
    const QList<SortKey> order = m_data.sortKeys();
    const bool isChosen = exec() == Accepted;
    m_data.setFilterText({}, m_searched);
    m_data.sortBy(order);
    return isChosen;
}

void RowPicker::find(const QString &text)
{
    guarded(this, [&] { m_data.setFilterText(text, m_searched); });
}

bool RowPicker::typeIntoFinder(QKeyEvent *event)
{
    const QString text = event->text();
    if (text.isEmpty() || !text.at(0).isPrint() || text == u" "
        || event->modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier))
        return false;
    m_wanted->setFocus();
    m_wanted->setText(m_wanted->text() + text);
    return true;
}

// The arrows go through the rows while the cursor stays in the text.
bool RowPicker::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::KeyPress) {
        switch (static_cast<QKeyEvent *>(event)->key()) {
        case Qt::Key_Up:
        case Qt::Key_Down:
        case Qt::Key_PageUp:
        case Qt::Key_PageDown:
            return QApplication::sendEvent(m_grid->view(), event);
        default:
            break;
        }
    }
    return Dialog::eventFilter(object, event);
}
