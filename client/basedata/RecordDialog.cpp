#include "client/basedata/RecordDialog.h"

#include "client/shell/GoodsScan.h"
#include "client/shell/RecordForm.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/shell/text/PinyinInitials.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QShortcut>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

// A barcode belongs to one article only; an approval number may, after a question, stand on several.
void checkGoodsNumber(TPublicInfoGridAdd &dialog, const QString &field)
{
    const QString number = dialog.row().text(field), column = field.toLower();
    if (number.isEmpty() || (column != u"sptm" && column != u"pizhwh"))
        return;
    if (column == u"sptm" && number.size() != 13)
        tell(&dialog, u"请注意条码位数不是13位,请检查,只提示不拦截！"_s);
    if (dialog.session()
            .database()
            .run(u"select from spkfk where beactive = '是' and %1 = :number and spid <> :own limit 1"_s.arg(column),
                { { u"number"_s, number }, { u"own"_s, dialog.row().text(u"spid") } })
            .isEmpty())
        return;
    if (column == u"sptm")
        throw Refused(u"商品条码重复，请检查后重新填写！"_s);
    if (ask(&dialog, u"此批准文号已经存在，有可能此商品重复录入，请检查\n点\"是\" 重新填写，点\"否\"允许重复"_s,
            { .yesIsDefault = true, .sign = Sign::Warning, .title = u"警告"_s }))
        throw Refused();
}

} // namespace

QString enterRecord(QWidget *at, Session &session, MasterTable &table, const RecordEntry &entry)
{
    Dataset row(session.database());
    table.openOne(row, entry.id);
    table.prepare(row, [to = entry.to] { return to; });
    if (entry.alsoStore)
        row.beforePost = [&row, &table, &entry, check = row.beforePost] {
            check();
            entry.alsoStore(row.text(table.keyColumn()));
        };
    if (entry.id.isEmpty())
        row.append();
    else if (row.isEmpty())
        throw Refused(u"这条资料已被别人删除，请刷新。"_s);
    if (entry.fill)
        entry.fill(row);
    TPublicInfoGridAdd dialog(at, session, table, row, entry);
    dialog.exec();
    return dialog.lastStored();
}

TPublicInfoGridAdd::TPublicInfoGridAdd(
    QWidget *at, Session &session, MasterTable &table, Dataset &row, const RecordEntry &entry)
    : Dialog(at, table.kind().dialogTitle)
    , m_session(session)
    , m_table(table)
    , m_row(row)
    , m_entry(entry)
    , m_form(makeRecordForm(session, table.name(), table.kind().needed.keys()))
    , m_commands(this)
{
    addCommands();
    auto *const page = new QVBoxLayout;
    page->setContentsMargins(look::dialogEdge, look::windowEdge, look::dialogEdge, look::dialogEdge);
    page->addWidget(look::makeLabel(u"当前分类位置: "_s + (entry.place.isEmpty() ? entry.to.caption : entry.place)));
    page->addWidget(m_form, 1);
    setEdges(0);
    content()->addWidget(m_commands.makeToolBar());
    content()->addLayout(page, 1);
    QPushButton *const confirm = addConfirm(u"保  存 (Ctrl+S)"_s, [this] { save(); }); // from any field of a long form
    connect(new QShortcut(QKeySequence::Save, this), &QShortcut::activated, confirm, &QPushButton::click);
    addCancel(u"取  消"_s);

    const QSize room = screen()->availableSize();
    resize(qMax(860, room.width() * 65 / 100), room.height() * 82 / 100);
    fillForm();
    if (table.kind().onEntry)
        table.kind().onEntry(*this);
    keepTyped(m_form->fields());
    focusName();
}

void TPublicInfoGridAdd::addCommands()
{
    const bool isNew = m_entry.id.isEmpty();
    QList<Command> commands;
    if (isNew && !m_entry.fill && m_table.kind().entersSeveral)
        commands += { .caption = u"增加(&A)"_s, .work = [this] { addAnother(); } };
    if (isNew && m_table.kind().newRowCommands)
        commands += m_table.kind().newRowCommands(*this);
    else
        commands += { .caption = u"保存(&S)"_s, .work = [this] {
                         save();
                         tell(this, u"保存成功!"_s, Sign::Info);
                     } };
    commands += { .caption = u"退出(&Q)"_s, .work = [this] { reject(); }, .startsGroup = !commands.isEmpty() };
    m_commands.add(commands);
}

void TPublicInfoGridAdd::fillForm()
{
    FieldGroup &fields = m_form->fields();
    fields.bind(m_row);
    for (const QString &name :
        { m_table.keyColumn(), u"CreateDateTime"_s, u"CreateUser"_s, u"LastModifyDateTime"_s, u"LastModifyUser"_s })
        if (Field *const field = fields.field(name))
            field->setReadOnly(true);
    for (const QString &rate : withheldRates(m_session, m_table.name()))
        if (Field *const field = fields.field(rate))
            field->setReadOnly(true);
    acceptBarcodes(fields);
    if (Field *const card = fields.field(u"CardCode"))
        acceptScans(card->widget());
    fields.onLeave = [this](Field &field, bool changed) {
        if (changed)
            m_table.kind().onChanged ? m_table.kind().onChanged(*this, field.name())
                                     : checkGoodsNumber(*this, field.name());
    };
    if (Field *const name = fields.field(m_table.nameColumn()); name && m_row.has(u"zjm"))
        name->onEdited = [this, name] { m_row.set(u"zjm", GetPinyinInitials(name->text())); };
}

void TPublicInfoGridAdd::focusName()
{
    Field *const name = m_form->field(m_table.nameColumn());
    if (name && !name->isReadOnly())
        m_form->fields().focus(*name);
    else
        m_form->fields().focusFirst(); // of what may be changed
}

void TPublicInfoGridAdd::save()
{
    m_form->fields().collect();
    if (!m_row.isEditing())
        return;
    refuseMissing();
    const QString notice = m_table.store(m_row);
    keepTyped(m_form->fields());
    m_lastStored = m_row.text(m_table.keyColumn());
    if (m_entry.onStored)
        m_entry.onStored(m_lastStored);
    if (!notice.isEmpty())
        tell(this, notice);
}

void TPublicInfoGridAdd::refuseMissing()
{
    for (Field *const field : m_form->missing()) {
        if (!m_row.has(field->name()))
            continue;
        const Rows caption = m_session.database().run(uR"(
            select FieldChineseName from S_TableFieldDisplayStyle where TableName = :table and lower(FieldName) = lower(:field))"_s,
            { { u"table"_s, m_table.name() }, { u"field"_s, field->name() } });
        m_form->fields().focus(*field);
        field->setRefused(true);
        throw Refused(
            m_table.kind().needed.value(field->name(), caption.first().text(u"FieldChineseName") + u":不允许为空！"_s));
    }
}

void TPublicInfoGridAdd::addAnother()
{
    m_form->fields().collect();
    if (m_row.isTouched())
        save();
    m_row.append();
    keepTyped(m_form->fields());
    focusName();
}
