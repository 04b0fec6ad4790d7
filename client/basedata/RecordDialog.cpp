#include "client/basedata/RecordDialog.h"

#include "client/basedata/MasterTable.h"
#include "client/shell/RecordForm.h"
#include "client/shell/Session.h"
#include "client/shell/text/PinyinInitials.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QLabel>
#include <QScreen>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

// Barcodes belong to one article only; an approval number may, after a question, stand on several.
void checkGoodsNumber(TPublicInfoGridAdd &dialog, Database &database, const QString &field)
{
    const QString number = dialog.row().text(field), column = field.toLower();
    if (number.isEmpty() || (column != u"sptm" && column != u"pizhwh"))
        return;
    if (column == u"sptm" && number.size() != 13)
        tell(&dialog, u"请注意条码位数不是13位,请检查,只提示不拦截！"_s);
    if (database.run(u"select from spkfk where beactive = '是' and %1 = :number and spid <> :own limit 1"_s.arg(column),
            { { u"number"_s, number }, { u"own"_s, dialog.row().text(u"spid") } }).isEmpty())
        return;
    if (column == u"sptm")
        throw Refused(u"商品条码重复，请检查后重新填写！"_s);
    if (ask(&dialog, u"此批准文号已经存在，有可能此商品重复录入，请检查\n点\"是\" 重新填写，点\"否\"允许重复"_s,
            { .yesIsDefault = true, .sign = Sign::Warning, .title = u"警告"_s }))
        throw Refused();
}

} // namespace

TPublicInfoGridAdd::TPublicInfoGridAdd(
    Session &session, MasterTable &table, Dataset &row, const QString &classCaption, QWidget *at)
    : Dialog(at, u"信息快速录入维护"_s)
    , m_database(session.database())
    , m_table(table)
    , m_row(row)
    , m_form(makeRecordForm(session, table.name()))
    , m_commands(this)
{
    if (row.state() == Dataset::State::Insert)
        m_commands.add({ .caption = u"增加(&A)"_s, .work = [this] { addAnother(); } });
    if (table.kind().dialogCommands)
        m_commands.add(table.kind().dialogCommands(*this));
    m_commands.add({ { .caption = u"保存(&S)"_s, .work = [this] { save(); } },
        { .caption = u"退出(&Q)"_s, .work = [this] { reject(); }, .startsGroup = true } });

    auto *const place = new QLabel(u"当前分类位置: <<"_s + classCaption + u">>"_s);
    look::setText(place, look::Text::Label);
    auto *const page = new QVBoxLayout;
    page->setContentsMargins(look::dialogEdge, look::windowEdge, look::dialogEdge, look::dialogEdge);
    page->addWidget(place);
    page->addWidget(m_form, 1);
    setEdges(0);
    content()->addWidget(m_commands.makeToolBar());
    content()->addLayout(page, 1);
    addConfirm(u"保  存"_s, [this] { save(); });
    addCancel(u"取  消"_s);

    fillForm();
    const QSize room = screen()->availableSize();
    resize(qMax(860, room.width() * 65 / 100), room.height() * 82 / 100);
}

void TPublicInfoGridAdd::fillForm()
{
    FieldGroup &fields = m_form->fields();
    fields.bind(m_row);
    for (const QString &name : { m_table.keyColumn(), u"CreateDateTime"_s, u"CreateUser"_s, u"LastModifyDateTime"_s, u"LastModifyUser"_s })
        if (Field *const field = fields.field(name))
            field->setReadOnly(true);
    fields.onLeave = [this](Field &field, bool changed) {
        if (!changed)
            return;
        if (m_table.kind().onChanged)
            m_table.kind().onChanged(*this, field.name());
        else
            checkGoodsNumber(*this, m_database, field.name());
    };
    if (Field *const name = fields.field(m_table.nameColumn())) {
        if (m_row.has(u"zjm"))
            name->onEdited = [this, name] { m_row.set(u"zjm", GetPinyinInitials(name->text())); };
        fields.focus(*name);
    }
}

void TPublicInfoGridAdd::save()
{
    m_form->fields().collect();
    if (m_table.kind().needsRequired)
        refuseMissing();
    if (!m_row.isEditing())
        return;
    m_table.store(m_row);
    m_lastStored = m_row.text(m_table.keyColumn());
}

void TPublicInfoGridAdd::refuseMissing()
{
    const QList<Field *> missing = m_form->missing();
    if (missing.isEmpty())
        return;
    m_form->fields().focus(*missing.first());
    missing.first()->setRefused(true);
    throw Refused(u"带*号的项目必须填写!"_s);
}

void TPublicInfoGridAdd::addAnother()
{
    m_form->fields().collect();
    if (m_row.isTouched())
        save();
    m_row.append();
    if (Field *const name = m_form->field(m_table.nameColumn()))
        m_form->fields().focus(*name);
}
