#include "platform/widgets/FieldForm.h"

#include "platform/widgets/Look.h"

#include <QHelpEvent>
#include <QPainter>
#include <QScrollArea>
#include <QTabWidget>
#include <QToolTip>
#include <QVBoxLayout>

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
    return choice;
}

// Right-aligned before its field, with a star when the field must be filled. Too long for its place, it shows whole in
// a tooltip.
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

    // Widths are fractions; a text that fits to the pixel would be cut.
    int wantedWidth() const { return fontMetrics().horizontalAdvance(m_caption) + 1 + starWidth(); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setPen(palette().color(foregroundRole()));
        const QRect room = rect().adjusted(0, 0, -starWidth(), 0);
        painter.drawText(
            room, Qt::AlignRight | Qt::AlignVCenter, fontMetrics().elidedText(m_caption, Qt::ElideRight, room.width()));
        if (!m_isRequired)
            return;
        painter.setPen(look::wrong);
        painter.drawText(rect(), Qt::AlignRight | Qt::AlignVCenter, u"*"_s);
    }

    bool event(QEvent *event) override
    {
        if (event->type() == QEvent::ToolTip && width() < wantedWidth())
            QToolTip::showText(static_cast<QHelpEvent *>(event)->globalPos(), m_caption, this);
        return QWidget::event(event);
    }

private:
    int starWidth() const { return m_isRequired ? fontMetrics().horizontalAdvance(u" *"_s) : 0; }

    QString m_caption;
    bool m_isRequired;
};

// Fields flow into rows of so many columns. Labels of fields that start in the same column have the same width.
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
        field->setCaption(spec.caption);
        if (spec.width <= 0) {
            field->widget()->hide();
            return field;
        }
        const bool isTall = spec.kind == FieldSpec::Memo || spec.kind == FieldSpec::List;
        const int width = isTall ? m_look.columns : std::min(spec.width, m_look.columns);
        if (m_column + width > m_look.columns)
            startRow();
        const int rows = spec.kind == FieldSpec::Memo ? 5 : isTall ? 3 : 1;
        auto *label
            = spec.kind == FieldSpec::Check ? nullptr : new FieldLabel(spec.caption, spec.required, m_look.label, this);
        m_cells.append({ field, label, m_row, m_column, width, rows });
        m_column += width;
        m_rows = m_row + rows;
        if (isTall) {
            m_row += rows - 1;
            startRow();
        }
        if (m_place == FieldForm::Till)
            look::setText(field->widget(), isLarge(m_cells.last()) ? look::Text::TillValue : look::Text::TillLabel);
        setMinimumHeight(sizeHint().height());
        return field;
    }

    QSize sizeHint() const override { return { m_look.columns * 80, m_rows * m_look.step + topEdge() + bottomEdge() }; }

protected:
    void resizeEvent(QResizeEvent *) override
    {
        for (const Cell &cell : std::as_const(m_cells))
            place(cell);
    }

private:
    struct Cell
    {
        Field *field;
        FieldLabel *label;
        int row;
        int column;
        int width;
        int rows;
    };

    int topEdge() const { return m_place == FieldForm::Head ? 8 : look::dialogEdge; }
    int bottomEdge() const { return m_place == FieldForm::Head ? 2 : look::dialogEdge; }
    bool isLarge(const Cell &cell) const { return m_place == FieldForm::Till && cell.row == 0; }

    void startRow()
    {
        ++m_row;
        m_column = 0;
    }

    int left(int column) const
    {
        const int room = width() - 2 * m_look.edge + look::fieldGap;
        return m_look.edge + room * column / m_look.columns;
    }

    int labelWidth(const Cell &cell) const
    {
        int widest = 0;
        for (const Cell &other : m_cells)
            if (other.column == cell.column && other.label)
                widest = std::max(widest, other.label->wantedWidth());
        return std::min(widest, (left(cell.column + cell.width) - left(cell.column)) / 2);
    }

    void place(const Cell &cell)
    {
        const int step = m_look.step, from = left(cell.column), to = left(cell.column + cell.width) - look::fieldGap;
        const int height = isLarge(cell) ? look::tillField : m_look.fieldHeight + (cell.rows - 1) * step;
        const int top = topEdge() + cell.row * step + (m_place == FieldForm::Till && !isLarge(cell) ? 12 : 0);
        const int start = cell.label ? from + labelWidth(cell) + look::labelGap : from;
        if (cell.label)
            cell.label->setGeometry(from, top, labelWidth(cell), isLarge(cell) ? height : m_look.fieldHeight);
        cell.field->widget()->setGeometry(start, top, to - start, height);
    }

    FieldForm::Place m_place;
    PlaceLook m_look;
    QList<Cell> m_cells;
    int m_row = 0;
    int m_column = 0;
    int m_rows = 0;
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
            if (spec.required)
                m_required += field;
        }
    }

    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    if (pages.size() == 1 && place != Dialog) {
        rows->addWidget(pages.first());
        return;
    }
    m_tabs = new QTabWidget;
    for (qsizetype i = 0; i < pages.size(); ++i) {
        auto *area = new QScrollArea;
        area->setFrameShape(QFrame::NoFrame);
        area->setWidgetResizable(true);
        area->setWidget(pages.at(i));
        area->viewport()->setAutoFillBackground(false);
        pages.at(i)->setAutoFillBackground(false);
        m_tabs->addTab(area, names.at(i));
    }
    m_tabs->tabBar()->setVisible(pages.size() > 1);
    m_tabs->tabBar()->setFocusPolicy(Qt::NoFocus);
    rows->addWidget(m_tabs);
    m_fields->onReveal = [this](Field &field) { reveal(field); };
}

void FieldForm::reveal(Field &field)
{
    for (int i = 0; i < m_tabs->count(); ++i) {
        auto *area = static_cast<QScrollArea *>(m_tabs->widget(i));
        if (!area->isAncestorOf(field.widget()))
            continue;
        m_tabs->setCurrentIndex(i);
        area->ensureWidgetVisible(field.widget());
    }
}

QList<Field *> FieldForm::missing() const
{
    QList<Field *> missing;
    for (Field *field : m_required)
        if (field->text().isEmpty())
            missing += field;
    return missing;
}
