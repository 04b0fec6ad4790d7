#include "platform/widgets/Field.h"

#include "platform/data/Errors.h"
#include "platform/widgets/Calendar.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/KeptKeys.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/TypedDate.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCompleter>
#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>
#include <QStandardItemModel>
#include <QStyle>
#include <QStyleOption>
#include <QTreeView>
#include <QValidator>

#include <memory>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

constexpr int arrowWidth = 20;
constexpr int mostShown = 12;

class DropArrow : public QWidget
{
public:
    DropArrow(QWidget *field, std::function<void()> pressed)
        : QWidget(field)
        , m_pressed(std::move(pressed))
    {
        setCursor(Qt::ArrowCursor);
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        QStyleOption option;
        option.initFrom(this);
        style()->drawPrimitive(QStyle::PE_IndicatorArrowDown, &option, &painter, this);
    }

    void mousePressEvent(QMouseEvent *) override { m_pressed(); }

private:
    std::function<void()> m_pressed;
};

bool beginsWith(const QStringList &row, const QString &beginning)
{
    return std::any_of(
        row.cbegin(), row.cend(), [&](const QString &text) { return text.startsWith(beginning, Qt::CaseInsensitive); });
}

} // namespace

void mustOffer(qsizetype count)
{
    if (count == 0)
        throw Refused(u"列表里还没有内容，请直接填写或先录入资料"_s);
}

DropField::DropField(const QString &name, QWidget *parent)
    : TextField(name, parent)
{
    m_arrow = new DropArrow(this, [this] {
        setFocus();
        guarded(this, [this] { drop(); });
    });
    setDrops(true);
}

void DropField::setDrops(bool drops)
{
    m_drops = drops;
    const bool hasArrow = drops && !isReadOnly();
    m_arrow->setVisible(hasArrow);
    setTextMargins(0, 0, hasArrow ? arrowWidth - 4 : 0, 0);
}

void DropField::setReadOnly(bool readOnly)
{
    TextField::setReadOnly(readOnly);
    setDrops(m_drops);
}

bool DropField::opensBy(const QKeyEvent &key) const
{
    return m_drops && !isReadOnly()
        && (key.key() == Qt::Key_F4 || (key.key() == Qt::Key_Down && key.modifiers().testFlag(Qt::AltModifier)));
}

// The window may have a command of its own at this key.
bool DropField::event(QEvent *event)
{
    if (event->type() != QEvent::ShortcutOverride || !opensBy(*static_cast<QKeyEvent *>(event)))
        return TextField::event(event);
    event->accept();
    return true;
}

void DropField::keyPressEvent(QKeyEvent *event)
{
    if (opensBy(*event))
        guarded(this, [this] { drop(); });
    else
        TextField::keyPressEvent(event);
}

void DropField::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (m_drops && !isReadOnly())
        guarded(this, [this] { drop(); });
    else
        TextField::mouseDoubleClickEvent(event);
}

void DropField::resizeEvent(QResizeEvent *event)
{
    TextField::resizeEvent(event);
    m_arrow->setGeometry(width() - arrowWidth - 2, 2, arrowWidth, height() - 4);
}

void DropField::take(const QString &text)
{
    QLineEdit::setText(text);
    edited();
    selectAll();
}

// --- dates and times ---

DateField::DateField(const QString &name, Kind kind, QWidget *parent)
    : DropField(name, parent)
    , m_kind(kind)
{
    setAttribute(Qt::WA_InputMethodEnabled, false);
    setDrops(kind != Time);
}

void DateField::tidy()
{
    const QString typed = text();
    const std::optional<QString> tidied = m_kind == Time ? timeText(typed)
        : m_kind == DateTime                             ? dateTimeText(typed)
                                                         : dateText(typed);
    if (!tidied)
        throw Refused(
            m_kind == Time ? u"时间填写有误，请重新填写HH:MM:SS"_s : u"日期填写有误，请重新填写yyyy-mm-dd 共10位"_s);
    if (*tidied != typed)
        QLineEdit::setText(*tidied);
}

void DateField::drop()
{
    const QDate shown = QDate::fromString(dateText(text().left(10)).value_or(QString()), Qt::ISODate);
    dropCalendar(this, shown, [this](const QDate &chosen) {
        if (chosen.isNull())
            return take({});
        const QString clock = text().size() > 11 ? text().mid(10) : u" 00:00:00"_s;
        take(chosen.toString(Qt::ISODate) + (m_kind == DateTime ? clock : QString()));
    });
}

// --- a row found by what it begins with ---

// Nothing gets in from an input method or the clipboard either.
class NothingTyped : public QValidator
{
public:
    using QValidator::QValidator;
    State validate(QString &, int &) const override { return Invalid; }
};

void PickField::drop()
{
    if (onOpen)
        onOpen();
    selectAll(); // what is typed next replaces what has been picked
}

DialogField::DialogField(const QString &name, QWidget *parent)
    : PickField(name, parent)
{
    setValidator(new NothingTyped(this));
}

void DialogField::keyPressEvent(QKeyEvent *event)
{
    const bool types
        = !event->text().isEmpty() && event->text().at(0).isPrint() && event->modifiers() <= Qt::ShiftModifier;
    if (!types || isReadOnly())
        return PickField::keyPressEvent(event);
    // Whoever types into the box means what the dialog asks for: the first letter comes along.
    const std::unique_ptr<QKeyEvent> letter(event->clone());
    bool isPassedOn = false;
    const QObject whileOpen;
    connect(qApp, &QApplication::focusChanged, &whileOpen, [&, here = window()](QWidget *, QWidget *now) {
        const bool takesText = qobject_cast<QLineEdit *>(now) || qobject_cast<QAbstractItemView *>(now);
        if (takesText && now->window() != here && !std::exchange(isPassedOn, true))
            QApplication::sendEvent(now, letter.get());
    });
    guarded(this, [this] { drop(); });
}

LookupField::LookupField(const QString &name, QWidget *parent)
    : DropField(name, parent)
    , m_offered(new QStandardItemModel(this))
    , m_list(new QCompleter(m_offered, this))
{
    auto *view = new QTreeView;
    view->setRootIsDecorated(false);
    view->setUniformRowHeights(true);
    view->setEditTriggers(QAbstractItemView::NoEditTriggers);
    m_list->setPopup(view);
    view->installEventFilter(this);
    m_list->setWidget(this);
    m_list->setCompletionMode(QCompleter::UnfilteredPopupCompletion);
    m_list->setMaxVisibleItems(mostShown);
    m_list->setWrapAround(false); // Down in the last row would leave none
    connect(m_list, qOverload<const QModelIndex &>(&QCompleter::activated), this, [this](const QModelIndex &index) {
        m_chosen = index.siblingAtColumn(0).data(Qt::UserRole).toStringList();
        take(m_chosen.value(0));
    });
    connect(this, &QLineEdit::textEdited, this, [this](const QString &typed) { guarded(this, [&] { offer(typed); }); });
}

void LookupField::setRows(const QStringList &titles, const QList<QStringList> &rows)
{
    m_offered->setHorizontalHeaderLabels(titles);
    m_titles = titles.size();
    m_rows = rows;
}

QStringList LookupField::row() const
{
    if (!m_chosen.isEmpty() && m_chosen.first() == text())
        return m_chosen; // several may have this name
    for (const QStringList &row : m_rows)
        if (row.value(0).compare(text(), Qt::CaseInsensitive) == 0)
            return row;
    QStringList meant;
    for (const QStringList &row : m_rows) {
        if (text().isEmpty() || !row.contains(text(), Qt::CaseInsensitive))
            continue;
        if (!meant.isEmpty())
            return {}; // she has to choose
        meant = row; // by its code or mnemonic
    }
    return meant;
}

void LookupField::drop()
{
    offer({});
    mustOffer(m_rows.size());
}

// The list only offers itself while somebody types: her next click is for the window.
bool LookupField::eventFilter(QObject *list, QEvent *event)
{
    if (event->type() != QEvent::MouseButtonPress || list != m_list->popup())
        return false;
    const auto *const press = static_cast<QMouseEvent *>(event);
    const QPoint at = press->globalPosition().toPoint();
    if (m_list->popup()->geometry().contains(at) || rect().contains(mapFromGlobal(at)))
        return false;
    m_list->popup()->hide();
    KeptKeys::press(*press);
    return true;
}

void LookupField::offer(const QString &beginning)
{
    if (rowsWanted && !m_list->popup()->isVisible())
        m_rows = rowsWanted();
    m_offered->removeRows(0, m_offered->rowCount());
    for (const QStringList &row : std::as_const(m_rows)) {
        if (!beginsWith(row, beginning.trimmed()))
            continue;
        QList<QStandardItem *> cells;
        for (const QString &text : row.first(m_titles > 0 ? std::min(row.size(), m_titles) : row.size()))
            cells += new QStandardItem(text);
        cells.first()->setData(row, Qt::UserRole);
        m_offered->appendRow(cells);
    }
    auto *view = static_cast<QTreeView *>(m_list->popup());
    if (m_offered->rowCount() == 0)
        return view->hide();
    int columnsWidth = 0;
    for (int i = 0; i < m_offered->columnCount(); ++i) {
        view->resizeColumnToContents(i);
        columnsWidth += view->columnWidth(i);
    }
    m_list->complete(QRect(0, 0, std::max(width(), columnsWidth + look::scrollBar + 4), height()));
    view->resize(view->width(), view->height() + view->header()->height());
    view->setCurrentIndex(view->model()->index(0, 0));
}
