/*
 * Shows the current row of a Dataset as a form, one field for each column of its SimpleTable, with
 * commands to add, move, save and close. The form is bound to the caller's Dataset and has no copy
 * of the rows. Checks and defaults come from the hooks that SimpleTable has set on that Dataset,
 * so they must be in place before the dialog opens. Rows that were posted stay when it closes; an
 * unposted change is cancelled.
 */
#include "client/basedata/tables/QuickEntry.h"

#include "client/basedata/tables/SimpleTable.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/FieldForm.h"

#include <QPushButton>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

FieldForm *makeForm(const SimpleTable &table, const Dataset &rows)
{
    QList<FieldSpec> fields;
    for (const SimpleTable::Column &column : table.columns()) {
        // Negative when the query didn't deliver the column. The test of at then keeps the lookup
        // from running, and the field is taken for text or a choice.
        const int at = rows.column(column.name);
        const bool isNumber = at >= 0
            && (rows.columns().at(at).kind == Rows::Kind::Integer || rows.columns().at(at).kind == Rows::Kind::Number);
        // A number column stays a number field even if it has a list of values. The key can be
        // seen but not typed, like the columns that aren't isTyped.
        fields += { .name = column.name,
            .caption = column.caption,
            .kind = isNumber              ? FieldSpec::Number
                : column.values.isEmpty() ? FieldSpec::Text
                                          : FieldSpec::Choice,
            .required = column.isRequired,
            .readOnly = !column.isTyped || column.name.compare(table.keyColumn(), Qt::CaseInsensitive) == 0,
            .values = column.values,
            .listedOnly = true };
    }
    return new FieldForm(fields, FieldForm::Dialog);
}

} // namespace

// Table and rows are held by reference and have to outlive the dialog.
TInfo_BaseData_kslr::TInfo_BaseData_kslr(QWidget *at, const SimpleTable &table, Dataset &rows)
    : Dialog(at, u"资料快速录入"_s)
    , m_table(table)
    , m_rows(rows)
    , m_form(makeForm(table, rows))
    , m_commands(this)
{
    addCommands();
    setEdges(0);
    content()->addWidget(m_commands.makeToolBar());
    content()->addWidget(m_form, 1);
    QPushButton *const back = addButton(u"返回(&T)"_s, [this] { reject(); });
    // In a QDialog, Enter presses an auto-default button, which here would close the window in the
    // middle of typing.
    back->setAutoDefault(false);
    back->setProperty("leavesAll", true);
    m_form->fields().bind(rows);
    keepTyped([this] { return m_rows.isTouched() || m_form->fields().isTyping(); });
    // finished comes with accept and reject alike, so no way of ending the dialog leaves a
    // half-typed row in the caller's grid.
    connect(this, &QDialog::finished, this, [this] { m_rows.cancel(); });
    m_form->fields().onEnd = [this] { m_form->fields().focusFirst(); };
    m_form->fields().focusFirst();
    resize(680, qMin(600, sizeHint().height()));
}

void TInfo_BaseData_kslr::addCommands()
{
    m_commands.add({ { .caption = u"增加(&A)"_s, .work = [this] { add(); }, .isMain = true },
        { .caption = u"最前"_s,
            .work = [this] { m_rows.first(); },
            .shortcut = { u"Ctrl+Home"_s },
            .startsGroup = true },
        { .caption = u"向上一行"_s, .work = [this] { moveBy(-1); }, .shortcut = { Qt::Key_PageUp } },
        { .caption = u"向下一行"_s, .work = [this] { moveBy(1); }, .shortcut = { Qt::Key_PageDown } },
        { .caption = u"最后"_s, .work = [this] { m_rows.last(); }, .shortcut = { u"Ctrl+End"_s } },
        { .caption = u"保存(&S)"_s,
            .work =
                [this] {
                    // Moves the cursor first, because post() throws when something is lacking and
                    // nothing after it would run.
                    goToMissing();
                    m_rows.post();
                },
            .startsGroup = true },
        { .caption = u"关闭(&C)"_s, .work = [this] { reject(); }, .startsGroup = true } });
}

// Where the cursor waits when the row can't be stored without it.
void TInfo_BaseData_kslr::goToMissing()
{
    // The last field may still hold text that the row doesn't have; without this it would be
    // reported as missing.
    m_form->fields().collect();
    if (Field *const missing = m_form->field(m_table.missing(m_rows)); missing && m_rows.isEditing())
        m_form->fields().focus(*missing);
}

// If append() can't leave an incomplete row, the cursor already waits at the gap, and focusFirst()
// isn't reached.
void TInfo_BaseData_kslr::add()
{
    goToMissing();
    m_rows.append();
    m_form->fields().focusFirst();
}

void TInfo_BaseData_kslr::moveBy(int rows)
{
    // Stops at both ends: with 3 rows, going down from row 2 gives 3 and does nothing, as does -1
    // from row 0.
    if (const int to = m_rows.currentRow() + rows; to >= 0 && to < m_rows.count())
        m_rows.moveTo(to);
}
