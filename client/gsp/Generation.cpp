/*
 * Asks for what a new maintenance record needs and has a database function make it. generate()
 * fills its form from the stored plan row, the clock and the offered choices, then waits in a
 * modal dialog. Confirming collects the fields, turns lookups into names, checks person and day,
 * and stores the plan texts with the function call handed to the same post. A second button stores
 * the plan texts alone and leaves the dialog open. The builders at the end only describe a kind:
 * which fields are asked, which table holds the plan and which function is called.
 */
#include "client/gsp/Generation.h"

#include "client/shell/CodeNumbers.h"
#include "client/shell/Period.h"
#include "client/shell/Session.h"
#include "client/shell/SignatureDialog.h"
#include "client/shell/text/PinyinInitials.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

// Inserts the plan row with default texts if it isn't there, then opens it, so that keepPlan() has
// a row to edit even the first time. A row that exists keeps its texts, because the insert does
// nothing on a conflict.
void readPlan(Dataset &plan, Session &session, const GenerationKind &kind)
{
    const Values defaults{ { u"plan"_s, kind.plan }, { u"name"_s, u"药品养护计划"_s },
        { u"method"_s, u"药品养护方法："_s }, { u"schedule"_s, u"请在此处填写药品养护计划:"_s } };
    // Table and column names can't be bound as parameters, so arg() puts them in; the values are
    // bound. %1 and %2 are the two text columns, %3 is the table.
    session.database().run(u"insert into %3 (FangAnCode, FangAnName, %1, %2) values (:plan, :name, :method, :schedule) "
                           "on conflict do nothing"_s.arg(kind.method, kind.schedule, kind.plans),
        defaults);
    // The aliases give the two columns the names of the form's fields, whatever the table calls
    // them. fill() and keepPlan() match texts by these names.
    plan.open(u"select FangAnCode, %1 as method, %2 as schedule from %3 where FangAnCode = :plan"_s.arg(
                  kind.method, kind.schedule, kind.plans),
        defaults);
    plan.setTarget(kind.plans, { u"FangAnCode"_s });
}

// Writes the two plan texts if they were changed and passes `also` on to the post. When the post
// or `also` throws, the fields aren't set again and keep what was typed.
void keepPlan(Dataset &plan, const FieldGroup &fields, const std::function<void()> &also = {})
{
    const QList<Field *> texts{ fields.field(u"method"), fields.field(u"schedule") };
    for (const Field *const text : texts)
        if (text->hasChanges())
            plan.set(text->name(), text->text());
    // Done even if neither text has changed, because the record that `also` makes is wanted in
    // that case too.
    plan.edit();
    plan.post(also);
    for (Field *const text : texts)
        text->setText(plan.text(text->name()));
}

// One transaction: nothing is numbered that isn't made.
void callFunction(Session &session, const GenerationKind &kind, const Values &typed)
{
    Database &database = session.database();
    database.transaction([&] {
        // The session's values come first, then those of the kind, then what was typed, so the
        // more specific value is set last.
        Values inputs = session.context();
        inputs.set(kind.inputs);
        inputs.set(typed);
        // Only a kind with a series draws its number here. displayMaintenance() names GYC and gets
        // one; stockMaintenance() has no series and sends no tmpdjbh of its own.
        if (!kind.series.isEmpty())
            inputs.set(u"tmpdjbh"_s, nextNumber(session, kind.series));
        database.callDeclared(kind.function, inputs);
    });
}

// The kind's own fields stand between the name and the person. The names of the two memo fields
// must stay equal to the aliases in readPlan(), or the plan texts find no field.
QList<FieldSpec> fieldsOf(const GenerationKind &kind)
{
    return QList<FieldSpec>{ { .name = u"FangAnCode"_s, .caption = u"方案编号："_s },
        { .name = u"FangAnName"_s, .caption = u"方案名称："_s } }
    + kind.fields
        + QList<FieldSpec>{ kind.person,
              { .name = u"CheckDate"_s,
                  .caption = u"检查日期："_s,
                  .kind = FieldSpec::Date,
                  .readOnly = kind.isOfToday },
              { .name = u"method"_s, .caption = u"方法："_s, .kind = FieldSpec::Memo, .width = 2 },
              { .name = u"schedule"_s, .caption = u"计划："_s, .kind = FieldSpec::Memo, .width = 2 } };
}

void fill(FieldGroup &fields, Dataset &plan, Session &session, const GenerationKind &kind)
{
    readPlan(plan, session, kind);
    // Has to come before the next setValues(): the plan row brings its own FangAnCode, the key of
    // the plan, which the code of the new record then replaces.
    fields.setValues(plan.values());
    const QDateTime now = session.now();
    // Code and name come from one reading of the clock. On 3 May 2024 at 09:05:07 the code is
    // 20240503090507 and the name is 2024-05 followed by kind.record.
    fields.setValues({ { u"FangAnCode"_s, now.toString(u"yyyyMMddHHmmss"_s) },
        { u"FangAnName"_s, now.toString(u"yyyy-MM"_s) + kind.record }, { u"CheckDate"_s, session.today() } });
    for (auto each = kind.choices.cbegin(); each != kind.choices.cend(); ++each) {
        // The empty entry lets a choice field stay unset. For the location of a stock sheet that
        // means all locations, as the note of stockMaintenance() tells the user.
        QStringList offered{ QString() };
        QList<QStringList> found;
        for (const Rows rows = session.database().run(each.value()); const Rows::Row row : rows) {
            offered += row.value(0).toString();
            // The name has to be first, because nameFound() takes the first cell of the chosen
            // row. The initials are a third cell without a heading.
            found += QStringList{ offered.last(), row.value(1).toString(), GetPinyinInitials(offered.last()) };
        }
        // A key in kind.choices must name a lookup or a choice field. With another type of field
        // the reference cast below throws std::bad_cast.
        if (auto *const lookup = dynamic_cast<LookupField *>(fields.field(each.key())))
            lookup->setRows({ u"名称"_s, u"编号"_s }, found);
        else
            dynamic_cast<ChoiceField &>(*fields.field(each.key())).setValues(offered);
    }
}

// Found by its code or mnemonic, it goes by its name.
void nameFound(FieldGroup &fields)
{
    // A lookup without a chosen row keeps its text as typed. This must run before fields.values()
    // is read, or the function would get a code or mnemonic where it expects the name.
    for (Field *const field : fields.fields())
        if (const auto *const lookup = dynamic_cast<LookupField *>(field); lookup && !lookup->row().isEmpty())
            field->setText(lookup->row().first());
}

} // namespace

// True only if the dialog was confirmed. The handlers capture local variables by reference, which
// holds because exec() doesn't return before the dialog is closed.
bool generate(QWidget *at, Session &session, const GenerationKind &kind)
{
    Dialog dialog(at, kind.title);
    dialog.setObjectName(kind.name);
    auto *const form = new FieldForm(fieldsOf(kind), FieldForm::Dialog);
    FieldGroup &fields = form->fields();
    Dataset plan(session.database());
    fill(fields, plan, session, kind);
    // The person's field must be of a kind that creates a PickField, or this cast throws. Asked
    // and Picked are the kinds used below.
    auto &person = dynamic_cast<PickField &>(*fields.field(kind.person.name));
    // An empty result of signature() leaves the name that is already in the field.
    person.onOpen = [&] {
        if (const QString name = signature(&dialog, session); !name.isEmpty())
            person.setText(name);
    };
    // The handler gets the double clicks of the whole form; only those on the person ask for a
    // signature.
    fields.onDoubleClick = [&person](Field &field) {
        if (&field == &person)
            person.onOpen();
    };
    dialog.content()->addWidget(form);
    if (!kind.notes.isEmpty())
        dialog.content()->addWidget(look::makeLabel(kind.notes, look::Text::Note));

    // The order counts. collect() comes before the texts are read, nameFound() before the values
    // go to the function, and both checks before anything is written.
    dialog.addConfirm(kind.confirm, [&] {
        fields.collect();
        nameFound(fields);
        if (kind.person.required && person.text().isEmpty()) {
            fields.focus(person);
            // chopped(1) drops the colon of the caption, so 养护员： becomes 养护员不能为空!
            throw Refused(kind.person.caption.chopped(1) + u"不能为空!"_s);
        }
        checkDay(&dialog, session, fields, u"CheckDate"_s);
        // The function is called from within the post of the plan. If it throws, the lines below
        // aren't reached and nobody is told of success.
        keepPlan(plan, fields, [&] { callFunction(session, kind, fields.values()); });
        if (!kind.done.isEmpty())
            tell(&dialog, kind.done, Sign::Info);
    });
    dialog.addCancel(u"取 消(&X)"_s);
    auto *const keep = new QPushButton(kind.keepsPlan);
    // Push buttons in a QDialog are auto-default, so without this Enter could press this one
    // instead of the confirm button.
    keep->setAutoDefault(false);
    QObject::connect(keep, &QPushButton::clicked, &dialog, [&] {
        // keepPlan() can throw, and Qt doesn't support exceptions that leave a slot, so the work
        // runs inside guarded().
        guarded(&dialog, [&] {
            fields.collect();
            keepPlan(plan, fields);
            tell(&dialog, kind.hasKeptPlan, Sign::Info);
        });
    });
    dialog.addAtRight(keep);
    dialog.keepTyped(fields);
    dialog.resize(820, 650);
    fields.focus(person);
    return dialog.exec() == QDialog::Accepted;
}

// --- the kinds ---

namespace {

// Common start of the three stock kinds. Their plans share one table and are told apart by `plan`,
// the name of the lines' table, which is stored as FangAnCode.
GenerationKind maintenance(const QString &plan)
{
    return { .person = { .name = u"yhy"_s, .caption = u"养护员："_s, .kind = FieldSpec::Asked, .required = true },
        .plans = u"GSP_chlyh_jihua"_s,
        .plan = plan,
        .method = u"chlyh_shuoming"_s,
        .schedule = u"chlyh_jihua"_s,
        .keepsPlan = u"保存养护计划内容(&S)"_s,
        .hasKeptPlan = u"养护计划内容保存成功!"_s };
}

// The location is chosen among those that hold something.
GenerationKind ofLocation(const QString &plan)
{
    GenerationKind kind = maintenance(plan);
    kind.record = u"库存药品质量养护记录"_s;
    kind.fields
        = { { .name = u"huowname"_s, .caption = u"请选择本次养护仓库："_s, .kind = FieldSpec::Choice, .width = 2 } };
    kind.choices = { { u"huowname"_s,
        u"select huowname from huoweizl h where beactive = '是' and exists (select from hwsp s where s.hw = h.hw) "
        "order by huowname"_s } };
    return kind;
}

} // namespace

// Differs from the two stock kinds below in that the person may stay empty, the day is fixed to
// today, and the dialog draws the number and reports success itself.
GenerationKind displayMaintenance(const QString &plan)
{
    GenerationKind kind = maintenance(plan);
    kind.name = u"TGSP_chenlieyanghu_add"_s;
    kind.title = u"添加陈列养护药品"_s;
    kind.record = u"陈列药品质量检查养护记录"_s;
    kind.fields = { { .name = u"shpfl"_s, .caption = u"商品分类："_s, .kind = FieldSpec::Lookup, .width = 2 } };
    kind.choices = { { u"shpfl"_s,
        u"select FlName, FlCode from S_Info_Flfamx where FlfaCode = 'spkfk' order by NodeAbsoluteIndex"_s } };
    kind.person.required = false;
    kind.isOfToday = true;
    kind.confirm = u"生成药品陈列检查养护记录(&Z)"_s;
    kind.function = u"GSP_chenlieyanghu_mxls"_s;
    kind.series = u"GYC"_s;
    kind.done = u"保存成功!"_s;
    return kind;
}

// Leaves `series` and `done` empty: the function fills a sheet, which the caller reloads and shows
// instead of a message.
GenerationKind keyGoodsMaintenance(const QString &plan)
{
    GenerationKind kind = ofLocation(plan);
    kind.name = u"TGSP_zhongdianyanghu_add"_s;
    kind.title = u"添加重点养护商品"_s;
    kind.notes = u"此处只养护商品资料里商品养护方式为 重点养护 的商品和近效期商品,养护1个月没有养护的商品"_s;
    kind.confirm = u"生成库存商品重点养护记录(&Z)"_s;
    kind.function = u"GSP_zhongdianyanghu_mxls"_s;
    return kind;
}

GenerationKind stockMaintenance(const QString &plan)
{
    GenerationKind kind = ofLocation(plan);
    kind.name = u"TGSP_KuCunYangHu_add"_s;
    kind.title = u"添加库存质量养护商品"_s;
    kind.notes = u"注意:如果不填写货位养护将所有货位，商品养护方式分三种:常规养护\\  重点养护  \\不需要养护  \n"
                 "此处只养护商品资料里商品养护方式为 常规养护 的商品,养护三个月没有养护的商品"_s;
    kind.confirm = u"生成库存商品质量养护记录(&Z)"_s;
    kind.function = u"GSP_kucunyanghu_mxls"_s;
    return kind;
}

// Takes everything from one row of the scheme table. That row is also the plan row, so readPlan()
// finds it there and inserts nothing. djbs serves twice, as an input of the function and as the
// series of the number. Texts are trimmed because they are used as keys.
GenerationKind ownRecord(const Values &scheme)
{
    const auto text = [&scheme](QStringView column) { return scheme.value(column).toString().trimmed(); };
    return { .name = u"TGSP_Info_add"_s,
        .title = u"GSP信息添加 - "_s + text(u"FangAnName"),
        .record = text(u"FangAnName"),
        .person = { .name = u"jingren"_s, .caption = u"经办人："_s, .kind = FieldSpec::Picked, .required = true },
        .fields = { { .name = u"beizhu"_s, .caption = u"备注："_s, .width = 2 } },
        .isOfToday = true,
        .plans = u"GSP_Info_FangAn"_s,
        .plan = text(u"FangAnCode"),
        .method = u"FangAn_shuoming"_s,
        .schedule = u"FangAn_jihua"_s,
        .keepsPlan = u"保存计划内容(&S)"_s,
        .hasKeptPlan = u"计划内容保存成功!"_s,
        .confirm = u"开始生成单据明细记录(&Z)"_s,
        .function = u"GSP_Info_mxls"_s,
        .inputs = { { u"djbs"_s, text(u"djbs") } },
        .series = text(u"djbs"),
        .done = u"保存成功!"_s };
}
