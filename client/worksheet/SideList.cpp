#include "client/worksheet/SideList.h"

#include "client/shell/Session.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"

#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

constexpr int restOfKeys = 120; // milliseconds

} // namespace

SideList::SideList(WorkSheet &sheet, const SideListKind &kind)
    : m_sheet(sheet)
    , m_kind(kind)
    , m_rows(sheet.session().database())
    , m_grid(new Grid)
{
    setObjectName(kind.name);
    auto *const all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    makeSearches(*all);
    all->addWidget(m_grid, 1);

    m_rows.open(kind.rows(sheet.known()));
    m_grid->setReadOnly(true);
    m_grid->setAlwaysMarked(true);
    m_grid->setFooter(true);
    m_grid->setEmptyText(u"没有记录"_s);
    if (!kind.columns.isEmpty())
        m_grid->setColumns(kind.columns);
    m_grid->setDataset(&m_rows);
    applyLayout(*m_grid, sheet.session(), kind.layout);
    m_grid->onTaken = [this] {
        if (m_kind.onTaken && !m_rows.isEmpty()) {
            m_kind.onTaken(m_sheet, m_rows.values());
        } else if (m_kind.opens) {
            follow(); // keys may be faster than the list
            m_sheet.grid().setFocus();
        }
    };
    m_rest.setSingleShot(true);
    m_rest.setInterval(restOfKeys);
    connect(&m_rest, &QTimer::timeout, this, [this] { catchUp(); });
    connect(&m_rows, &Dataset::currentRowChanged, this, [this] { m_rest.start(); });
    m_rest.start();
    qApp->installEventFilter(this);
}

SideList &SideList::of(WorkSheet &sheet)
{
    for (QWidget *const each : sheet.findChildren<QWidget *>())
        if (auto *const list = dynamic_cast<SideList *>(each))
            return *list;
    throw std::logic_error("the sheet has no list at its side");
}

void SideList::makeSearches(QVBoxLayout &all)
{
    const auto addStrip = [&all] {
        auto *const strip = new QWidget;
        auto *const row = new QHBoxLayout(strip);
        row->setContentsMargins(look::windowEdge, 6, look::windowEdge, 6);
        row->setSpacing(look::labelGap);
        all.addWidget(strip);
        return row;
    };
    QHBoxLayout *const finders = m_kind.finders.isEmpty() ? nullptr : addStrip();
    for (const SideListKind::Search &finder : m_kind.finders) {
        QLabel *const label = look::makeLabel(finder.caption);
        auto *const box = new QLineEdit;
        label->setBuddy(box);
        finders->addWidget(label);
        finders->addWidget(box, 1);
        if (!m_sheet.focusProxy())
            m_sheet.setFocusProxy(box); // what she types first is what she looks for
        connect(box, &QLineEdit::returnPressed, this, [this, finder, box] {
            guarded(
                &m_sheet,
                [&] {
                    show(finder.rows, box->text().trimmed());
                    if (m_grid->dataset()->isEmpty())
                        return box->selectAll(); // to be corrected
                    box->clear();
                    m_grid->setFocus();
                },
                box);
        });
    }
    if (!m_kind.choices.isEmpty()) {
        auto *const some = new QComboBox;
        some->addItem(m_kind.all);
        for (const SideListKind::Search &choice : m_kind.choices)
            some->addItem(choice.caption);
        addStrip()->addWidget(some, 1);
        connect(some, &QComboBox::activated, this, [this, some, shown = 0](int chosen) mutable {
            if (guarded(&m_sheet, [&] { show(chosen == 0 ? m_kind.rows : m_kind.choices.at(chosen - 1).rows); }))
                shown = chosen;
            else
                some->setCurrentIndex(shown);
        });
    }
    if (!m_kind.finders.isEmpty() || !m_kind.choices.isEmpty())
        all.addWidget(look::makeLine(Qt::Horizontal));
}

void SideList::read()
{
    const Values current = m_rows.isEmpty() ? Values() : m_rows.values();
    const Dataset::Quiet quiet(m_rows);
    m_rows.open(m_kind.rows(m_sheet.known()));
    if (!m_rows.locate(current) && m_kind.opens) // its figures have changed
        m_rows.locate(m_sheet.key());
}

// A sheet that can't be left keeps the list where its row is.
void SideList::show(const RowReader &reader, const QString &typed)
{
    if (m_kind.opens)
        m_sheet.letGo();
    Values known = m_sheet.known();
    known.set(u"typed"_s, typed);
    m_rows.open(reader(known));
}

// Whoever does something else than walk through the list means the row that is marked there, however fast it comes.
bool SideList::eventFilter(QObject *object, QEvent *event)
{
    static const QList<int> steps{ Qt::Key_Up, Qt::Key_Down, Qt::Key_PageUp, Qt::Key_PageDown };
    const bool isKey = event->type() == QEvent::ShortcutOverride;
    if (!m_rest.isActive() || (!isKey && event->type() != QEvent::MouseButtonPress)
        || (isKey && steps.contains(static_cast<QKeyEvent *>(event)->key()))
        || !m_sheet.isAncestorOf(qobject_cast<QWidget *>(object)) || catchUp())
        return false;
    event->accept(); // no command begins: the list has gone back
    return true;
}

bool SideList::catchUp()
{
    m_rest.stop();
    if (!m_sheet.head().isTyping())
        return guarded(&m_sheet, [this] { follow(); });
    m_rest.start(); // half a word isn't taken
    return true;
}

// When the sheet can't be left, the list goes back to its row.
void SideList::follow()
{
    if (m_kind.onCurrent && !m_rows.isEmpty())
        m_kind.onCurrent(m_sheet, m_rows.values());
    if (m_kind.onCurrent || !m_kind.opens)
        return;
    Values wanted;
    for (const Values::Value &each : m_sheet.key())
        wanted.set(each.name, m_rows.value(each.name));
    const auto isSame = [&](const Values::Value &each) { return wanted.value(each.name) == each.value; };
    if (std::all_of(m_sheet.key().begin(), m_sheet.key().end(), isSame))
        return;
    try {
        m_sheet.open(wanted);
    } catch (...) {
        m_rows.locate(m_sheet.key());
        throw;
    }
}
