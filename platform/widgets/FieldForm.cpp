#include "platform/widgets/FieldForm.h"

#include "platform/widgets/Commands.h"
#include "platform/widgets/LookPaint.h"

#include <QHelpEvent>
#include <QLineEdit>
#include <QPainter>
#include <QScrollArea>
#include <QShortcut>
#include <QTabWidget>
#include <QToolTip>
#include <QVBoxLayout>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

struct PlaceLook
{
    int columns;
    int edge;
    int fieldHeight;
    int step;
    look::Text label;
};

PlaceLook lookOf(FieldForm::Place place)
{
    switch (place) {
    case FieldForm::Dialog:
        return { 2, look::dialogEdge, look::dialogField, look::dialogStep, look::Text::Label };
    case FieldForm::Head:
    case FieldForm::Filters:
        return { 12, look::windowEdge, look::field, look::documentStep, look::Text::Label };
    case FieldForm::Till:
        return { 12, look::windowEdge, look::dialogField, look::tillField, look::Text::TillLabel };
    }
    Q_UNREACHABLE();
}

Field *makeField(const FieldSpec &spec, QWidget *page)
{
    switch (spec.kind) {
    case FieldSpec::Text:
        return new TextField(spec.name, page);
    case FieldSpec::Number:
        return new NumberField(spec.name, page);
    case FieldSpec::Date:
        return new DateField(spec.name, DateField::Date, page);
    case FieldSpec::DateTime:
        return new DateField(spec.name, DateField::DateTime, page);
    case FieldSpec::Time:
        return new DateField(spec.name, DateField::Time, page);
    case FieldSpec::Memo:
        return new MemoField(spec.name, page);
    case FieldSpec::Check:
        return new CheckField(spec.name, spec.caption, page);
    case FieldSpec::List:
        return new ListField(spec.name, page);
    case FieldSpec::Lookup:
        return new LookupField(spec.name, page);
    case FieldSpec::Picked:
        return new PickField(spec.name, page);
    case FieldSpec::Asked:
        return new DialogField(spec.name, page);
    case FieldSpec::Choice:
        break;
    }
    auto *choice = new ChoiceField(spec.name, page);
    choice->setValues(spec.values);
    choice->setListedOnly(spec.listedOnly);
    return choice;
}

// Of a filter.
int usualWidth(FieldSpec::Kind kind)
{
    switch (kind) {
    case FieldSpec::Number:
    case FieldSpec::Time:
        return 96;
    case FieldSpec::Date:
        return 116;
    case FieldSpec::DateTime:
        return 176;
    default:
        return 128; // six filters stand in a row
    }
}

// Right-aligned before its field, with its key, and with a star when the field must be filled. Too long for its place,
// it shows whole in a tooltip.
class FieldLabel : public QWidget
{
public:
    FieldLabel(const QString &caption, bool isRequired, look::Text text, QWidget *page)
        : QWidget(page)
        , m_caption(caption)
        , m_isRequired(isRequired)
    {
        look::setText(this, text);
    }

    const QString &caption() const { return m_caption; }
    // Widths are fractions; a text that fits to the pixel would be cut.
    int wantedWidth() const { return captionSize(m_caption, font()).width() + 1 + starWidth(); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        const QColor ink = palette().color(foregroundRole());
        const QRect room = rect().adjusted(0, 0, -starWidth(), 0);
        if (width() >= wantedWidth()) {
            paintCaption(&painter, room, m_caption, font(), ink, ink, Qt::AlignRight);
        } else {
            painter.setPen(ink);
            const QString words = captionOf(m_caption).text;
            painter.drawText(
                room, Qt::AlignRight | Qt::AlignVCenter, fontMetrics().elidedText(words, Qt::ElideRight, room.width()));
        }
        if (!m_isRequired)
            return;
        painter.setFont(font());
        painter.setPen(look::wrong);
        painter.drawText(rect(), Qt::AlignRight | Qt::AlignVCenter, u"*"_s);
    }

    bool event(QEvent *event) override
    {
        if (event->type() == QEvent::ToolTip && width() < wantedWidth())
            QToolTip::showText(static_cast<QHelpEvent *>(event)->globalPos(), captionOf(m_caption).text, this);
        return QWidget::event(event);
    }

private:
    int starWidth() const { return m_isRequired ? fontMetrics().horizontalAdvance(u" *"_s) : 0; }

    QString m_caption;
    bool m_isRequired;
};

// Fields flow into rows of so many columns. Labels of fields that start in the same column have the same width. Filters
// flow by their own widths.
class FieldPage : public QWidget
{
public:
    explicit FieldPage(FieldForm::Place place)
        : m_place(place)
        , m_look(lookOf(place))
    {
    }

    Field *add(const FieldSpec &spec)
    {
        Field *field = makeField(spec, this);
        field->setReadOnly(spec.readOnly);
        field->setCaption(captionOf(spec.caption).text);
        if (spec.width <= 0) {
            field->widget()->hide();
            return field;
        }
        const bool isMemo = spec.kind == FieldSpec::Memo, isTall = isMemo || spec.kind == FieldSpec::List;
        const bool isWhole = isTall && m_place == FieldForm::Dialog;
        const int width = isWhole ? m_look.columns : std::min(spec.width, m_look.columns);
        if (m_column + width > m_look.columns) {
            ++m_row;
            m_column = 0;
        }
        const int lines = !isTall ? 1 : m_place == FieldForm::Head ? 2 : isMemo ? 5 : 3;
        auto *label
            = spec.kind == FieldSpec::Check ? nullptr : new FieldLabel(spec.caption, spec.required, m_look.label, this);
        m_cells.append({ field, label, spec.kind, m_row, m_column, width, isTall });
        m_column += width;
        m_lines.resize(m_row + 1, 1);
        m_lines[m_row] = std::max(m_lines.at(m_row), lines);
        if (m_place == FieldForm::Till)
            look::setText(field->widget(), isLarge(m_cells.last()) ? look::Text::TillValue : look::Text::TillLabel);
        setMinimumHeight(m_place == FieldForm::Till ? leastHeight() : sizeHint().height());
        if (auto *const line = qobject_cast<QLineEdit *>(field->widget()))
            QObject::connect(line, &QLineEdit::textChanged, this, [this, line](const QString &text) {
                if (line->isReadOnly() && line->fontMetrics().horizontalAdvance(text) + 10 > line->width())
                    arrange(); // others may have room
            });
        return field;
    }

    bool hasTall() const { return std::ranges::any_of(m_cells, &Cell::isTall); }

    QSize sizeHint() const override
    {
        const qsizetype lines = m_place == FieldForm::Filters ? 1 : std::accumulate(m_lines.begin(), m_lines.end(), 0);
        return { m_look.columns * 80, int(lines) * m_look.step + topEdge() + bottomEdge() };
    }

protected:
    void resizeEvent(QResizeEvent *) override { arrange(); }

private:
    void arrange()
    {
        if (m_place == FieldForm::Filters || (!divide() && m_place == FieldForm::Head && !hasTall()))
            return flow();
        if (minimumHeight() == maximumHeight()) { // it has flowed before
            setMinimumHeight(sizeHint().height());
            setMaximumHeight(QWIDGETSIZE_MAX);
        }
        const qsizetype tall = std::count_if(m_lines.begin(), m_lines.end(), [](int lines) { return lines > 1; });
        const int spare = tall > 0 ? std::max(0, height() - sizeHint().height()) / int(tall) : 0;
        int top = scaled(tillEdge, topEdge());
        for (int row = 0; row < m_lines.size(); ++row) {
            const int lines = m_lines.at(row), step = scaled(tillStep, lines * m_look.step + (lines > 1 ? spare : 0));
            for (const Cell &cell : std::as_const(m_cells))
                if (cell.row == row)
                    place(cell, top, step);
            top += step;
        }
    }

    struct Cell
    {
        Field *field;
        FieldLabel *label;
        FieldSpec::Kind kind;
        int row;
        int column;
        int width;
        bool isTall;
    };

    bool isStrip() const { return m_place == FieldForm::Head || m_place == FieldForm::Filters; }
    int topEdge() const { return isStrip() ? 8 : look::dialogEdge; }
    int bottomEdge() const { return isStrip() ? 2 : look::dialogEdge; }
    bool isLarge(const Cell &cell) const { return m_place == FieldForm::Till && cell.row == 0; }

    // On a low screen the lines of a till have the room, and its boxes are closer.
    static constexpr int tillEdge = 4, tillStep = look::documentStep;
    int leastHeight() const { return int(m_lines.size()) * tillStep + 2 * tillEdge; }
    int scaled(int least, int usual) const
    {
        const int range = sizeHint().height() - leastHeight(), more = std::clamp(height() - leastHeight(), 0, range);
        return m_place == FieldForm::Till ? least + (usual - least) * more / range : usual;
    }

    int left(int column) const { return m_look.edge + m_edges.at(column); }

    // Columns are equally wide, but for those that need more of it: a date that is cut is a wrong one. False: there
    // isn't enough for all.
    bool divide()
    {
        const int room = width() - 2 * m_look.edge + look::fieldGap, columns = m_look.columns;
        QList<int> latest(columns + 1, room);
        for (int column = columns - 1; column >= 0; --column) {
            latest[column] = latest.at(column + 1);
            for (const Cell &cell : std::as_const(m_cells))
                if (cell.column == column)
                    latest[column] = std::min(latest.at(column), latest.at(column + cell.width) - neededWidth(cell));
        }
        m_edges.fill(0, columns + 1);
        for (int column = 1; column <= columns; ++column) {
            m_edges[column] = std::max(m_edges.at(column - 1), std::min(room * column / columns, latest.at(column)));
            for (const Cell &cell : std::as_const(m_cells))
                if (cell.column + cell.width == column)
                    m_edges[column] = std::max(m_edges.at(column), m_edges.at(cell.column) + neededWidth(cell));
        }
        const int needed = m_edges.last();
        for (int &edge : m_edges)
            edge = needed > room ? edge * room / needed : edge;
        return needed <= room;
    }

    int neededWidth(const Cell &cell) const
    {
        const bool isTime = usualWidth(cell.kind) != usualWidth(FieldSpec::Text) && cell.kind != FieldSpec::Number;
        if (!cell.label)
            return cell.field->widget()->sizeHint().width() + look::fieldGap;
        const QString shown = cell.field->text();
        const bool isPlain = cell.kind == FieldSpec::Text && cell.field->isReadOnly(); // no arrow
        int text = cell.field->widget()->fontMetrics().horizontalAdvance(shown) + (isPlain ? 22 : 40);
        if (m_place == FieldForm::Till && std::ranges::any_of(shown, [](QChar sign) { return sign > u'9'; }))
            text = std::min(text, 76); // long names are read in the list
        return widestLabel(cell) + look::labelGap + (isTime ? usualWidth(cell.kind) - 12 : std::clamp(text, 56, 120))
            + look::fieldGap;
    }

    int widestLabel(const Cell &cell) const
    {
        int widest = 0;
        for (const Cell &other : m_cells)
            if (other.column == cell.column && other.label)
                widest = std::max(widest, other.label->wantedWidth());
        return widest;
    }

    int labelWidth(const Cell &cell) const
    {
        const int whole = left(cell.column + cell.width) - left(cell.column);
        return std::min(widestLabel(cell), std::max(whole / 2, whole - neededWidth(cell) + widestLabel(cell)));
    }

    void place(const Cell &cell, int rowTop, int rowHeight)
    {
        const int from = left(cell.column), to = left(cell.column + cell.width) - look::fieldGap;
        const int usual = scaled(look::field, m_look.fieldHeight);
        const int height = isLarge(cell) ? scaled(tillStep, look::tillField)
            : cell.isTall                ? rowHeight - m_look.step + usual
                                         : usual;
        const int top = rowTop + (m_place == FieldForm::Till && !isLarge(cell) ? scaled(5, 12) : 0);
        const int start = cell.label ? from + labelWidth(cell) + look::labelGap : from;
        if (cell.label)
            cell.label->setGeometry(from, top, labelWidth(cell), isLarge(cell) ? height : usual);
        cell.field->widget()->setGeometry(start, top, to - start, height);
    }

    // --- filters ---

    static bool goesOn(const Cell &cell) { return cell.label && cell.label->caption().isEmpty(); }

    int wantedWidth(const Cell &cell) const
    {
        if (!cell.label)
            return cell.field->widget()->sizeHint().width();
        return cell.label->wantedWidth() + look::labelGap + usualWidth(cell.kind);
    }

    // Texts get what a row has left, so that names can be read.
    void flow()
    {
        const int end = width() - m_look.edge;
        int top = topEdge();
        for (qsizetype first = 0, next = 0; first < m_cells.size(); first = next) {
            int used = m_look.edge, texts = 0;
            for (; next < m_cells.size(); ++next) {
                const int wanted = wantedWidth(m_cells.at(next));
                int whole = wanted; // with those that go on from it
                for (qsizetype i = next + 1; i < m_cells.size() && goesOn(m_cells.at(i)); ++i)
                    whole += look::fieldGap + wantedWidth(m_cells.at(i));
                if (next > first && !goesOn(m_cells.at(next)) && used + whole > end)
                    break;
                used += wanted + look::fieldGap;
                texts += usualWidth(m_cells.at(next).kind) == usualWidth(FieldSpec::Text) && m_cells.at(next).label;
            }
            const int spare = texts > 0 ? std::clamp((end + look::fieldGap - used) / texts, 0, 60) : 0;
            int at = m_look.edge;
            for (qsizetype i = first; i < next; ++i) {
                const Cell &cell = m_cells.at(i);
                int room = wantedWidth(cell);
                if (cell.label) {
                    if (usualWidth(cell.kind) == usualWidth(FieldSpec::Text))
                        room += spare;
                    const int label = cell.label->wantedWidth();
                    cell.label->setGeometry(at, top, label, m_look.fieldHeight);
                    cell.field->widget()->setGeometry(
                        at + label + look::labelGap, top, room - label - look::labelGap, m_look.fieldHeight);
                } else {
                    cell.field->widget()->setGeometry(at, top, room, m_look.fieldHeight);
                }
                at += room + look::fieldGap;
            }
            top += m_look.step;
        }
        setFixedHeight(top + bottomEdge());
    }

    FieldForm::Place m_place;
    PlaceLook m_look;
    QList<Cell> m_cells;
    QList<int> m_lines; // of each row, at least
    QList<int> m_edges; // of the columns, the last one too
    int m_row = 0;
    int m_column = 0;
};

} // namespace

FieldForm::FieldForm(const QList<FieldSpec> &specs, Place place, QWidget *parent)
    : QWidget(parent)
    , m_fields(new FieldGroup(this))
{
    QList<FieldSpec> ordered = specs;
    std::stable_sort(
        ordered.begin(), ordered.end(), [](const FieldSpec &a, const FieldSpec &b) { return a.order < b.order; });

    QStringList names;
    QList<FieldPage *> pages;
    for (const FieldSpec &spec : std::as_const(ordered)) {
        if (!names.contains(spec.page)) {
            names += spec.page;
            pages += new FieldPage(place);
        }
    }
    for (qsizetype i = 0; i < pages.size(); ++i) {
        for (const FieldSpec &spec : std::as_const(ordered)) {
            if (spec.page != names.at(i))
                continue;
            Field *field = pages.at(i)->add(spec);
            m_fields->add(field);
            const bool hasOwnKey = spec.kind == FieldSpec::Check; // which ticks it, too
            if (const QKeySequence key = keyOf(spec.caption); !key.isEmpty() && spec.width > 0 && !hasOwnKey)
                connect(
                    new QShortcut(key, this), &QShortcut::activated, this, [this, field] { m_fields->focus(*field); });
            field->widget()->setProperty("required", spec.required);
        }
    }

    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    if (place != Dialog) {
        for (FieldPage *const page : std::as_const(pages))
            rows->addWidget(page);
        return;
    }
    for (FieldPage *const page : std::as_const(pages)) {
        auto *area = new QScrollArea;
        area->setFrameShape(QFrame::NoFrame);
        area->setWidgetResizable(true);
        area->setWidget(page);
        area->viewport()->setAutoFillBackground(false);
        page->setAutoFillBackground(false);
        if (pages.size() == 1) {
            if (!page->hasTall())
                area->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
            rows->addWidget(area);
            break;
        }
        if (!m_tabs) {
            rows->addWidget(m_tabs = new QTabWidget);
            m_tabs->tabBar()->setFocusPolicy(Qt::NoFocus);
        }
        m_tabs->addTab(area, names.at(m_tabs->count()));
    }
    m_fields->onReveal = [this](Field &field) { reveal(field); };
}

void FieldForm::reveal(Field &field)
{
    for (QScrollArea *const area : findChildren<QScrollArea *>()) {
        if (!area->isAncestorOf(field.widget()))
            continue;
        if (m_tabs)
            m_tabs->setCurrentWidget(area);
        area->ensureWidgetVisible(field.widget());
    }
}

QList<Field *> FieldForm::required() const
{
    QList<Field *> required = m_fields->fields();
    required.removeIf([](const Field *field) { return !field->widget()->property("required").toBool(); });
    return required;
}

QList<Field *> FieldForm::missing() const
{
    QList<Field *> missing = required();
    missing.removeIf([](const Field *field) { return !field->text().isEmpty(); });
    return missing;
}
