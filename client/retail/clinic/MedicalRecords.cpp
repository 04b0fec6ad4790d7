#include "client/retail/clinic/MedicalRecords.h"

#include "client/shell/CodeNumbers.h"
#include "client/shell/Period.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QKeyEvent>

using namespace Qt::StringLiterals;

static const QString draft = u"BLH草"_s;

// Whoever has a card, of the older kind or of today's.
static const QString patients = uR"(
    (select kkhcode, kkhname, jifen, dzdh, callnum, zjm, cardid, nl, sexid, isdj, '会员卡管理(旧卡)' as kept_in
     from lscard where beactive = '是'
     union all
     select CardCode, CardName, jifen, HomeAddress, PhoneNumber, zjm, CardID, age, SexID, IsNo_blocked, '会员信息管理'
     from Base_Info_Card where beactive = '是') patients)"_s;

static QList<FieldSpec> fieldsOf(Session &session)
{
    QStringList doctors;
    for (const Rows rows
         = session.database().run(u"select YshName from Base_Info_YiShi where beactive = '是' order by YshName"_s);
         const Rows::Row row : rows)
        doctors += row.text(u"YshName");
    return { { .name = u"djbh"_s, .caption = u"单据编号"_s, .readOnly = true },
        { .name = u"rq"_s, .caption = u"开单日期"_s, .kind = FieldSpec::Date },
        { .name = u"kkhcode"_s, .caption = u"请输入病人卡号"_s },
        { .name = u"doctor"_s, .caption = u"主治医生"_s, .kind = FieldSpec::Choice, .values = doctors },
        { .name = u"kkhname"_s, .caption = u"姓名"_s }, { .name = u"sexid"_s, .caption = u"性别"_s },
        { .name = u"nl"_s, .caption = u"年龄"_s }, { .name = u"callnum"_s, .caption = u"手机"_s },
        { .name = u"dzdh"_s, .caption = u"地址"_s, .width = 2 },
        { .name = u"maixiang"_s, .caption = u"脉象"_s, .width = 2 },
        { .name = u"shexiang"_s, .caption = u"舌象"_s, .width = 2 },
        { .name = u"erxiang"_s, .caption = u"耳象"_s, .width = 2 },
        { .name = u"bianzheng"_s, .caption = u"辩症"_s, .width = 2 },
        { .name = u"lunzhi"_s, .caption = u"论治"_s, .width = 2 },
        { .name = u"beizhu"_s, .caption = u"备注"_s, .width = 2 } };
}

TBingLi_gl_Frm::TBingLi_gl_Frm(Session &session)
    : m_session(session)
    , m_form(new FieldForm(fieldsOf(session), FieldForm::Dialog))
{
    setWindowTitle(u"病历管理"_s);
    setCommands({ { .caption = u"添加(&A)"_s, .work = [this] { store(); }, .isMain = true },
        { .caption = u"退出(&X)"_s, .work = [this] { leave(); }, .startsGroup = true } });
    setContent(m_form);
    m_form->fields().onKey = [this](Field &field, const QKeyEvent &key) {
        return field.name() == u"kkhcode" && (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter)
            && (guarded(this, [this] { findMember(); }), true);
    };
    m_form->field(u"kkhcode")->onEdited = [this] { // it stands for somebody else now
        m_number.clear();
        if (m_form->fields().text(u"rq") == std::exchange(m_day, m_session.today())) // it has been open overnight
            m_form->fields().setText(u"rq", m_day);
        for (const QStringView about : { u"kkhname", u"sexid", u"nl", u"callnum", u"dzdh" })
            if (Field *const field = m_form->field(about); !field->isModified())
                field->setText({});
    };
    keepTyped(m_form->fields());
    acceptScans(m_form->field(u"kkhcode")->widget());
    setFocusProxy(m_form->field(u"kkhcode")->widget());
    begin();
}

void TBingLi_gl_Frm::begin()
{
    m_number.clear();
    m_day = m_session.today();
    for (Field *const field : m_form->fields().fields())
        field->setText({});
    m_form->fields().setValues({ { u"djbh"_s, draft }, { u"rq"_s, m_day } });
}

void TBingLi_gl_Frm::findMember()
{
    const QString typed = m_form->fields().text(u"kkhcode");
    Dataset members(m_session.database());
    members.open(u"select kkhcode, kkhname, jifen, dzdh, callnum, zjm, cardid, nl, sexid from "_s + patients + uR"(
        where isdj = '否'
          and (kkhcode ilike :typed || '%' or zjm ilike '%' || :typed || '%' or dzdh like '%' || :typed || '%'
               or callnum like '%' || :typed || '%' or kkhname like '%' || :typed || '%')
        order by kkhcode)"_s,
        { { u"typed"_s, typed } });
    if (pickRecord(this, m_session, members, u"lscard"_s, u"会员选择框"_s, typed))
        m_form->fields().setValues(members.values());
    m_form->fields().focus(*m_form->field(u"doctor"));
}

void TBingLi_gl_Frm::store()
{
    FieldGroup &fields = m_form->fields();
    fields.collect();
    const Rows card = m_session.database().run(
        u"select cardid, isdj, kept_in from "_s + patients + u" where kkhcode = :kkhcode order by isdj"_s,
        fields.values());
    if (card.isEmpty() || card.first().isYes(u"isdj")) {
        fields.focus(*fields.field(u"kkhcode"));
        throw Refused(card.isEmpty() ? u"检测到会员卡号无效!"_s
                                     : u"此卡已冻结，请在“%1”里解冻!"_s.arg(card.first().text(u"kept_in")));
    }
    checkDay(this, m_session, fields, u"rq"_s);
    if (m_number.isEmpty())
        m_number = nextNumber(m_session, u"BLH"_s);
    Values record = fields.values();
    record.set({ { u"djbh"_s, m_number }, { u"cardid"_s, card.first().text(u"cardid") } });
    m_session.database().runTogether({ { u"delete from binglimxls where djbh = :djbh"_s, record },
        { uR"(
        insert into binglimxls (djbh, dj_sn, rq, cardid, doctor, maixiang, shexiang, erxiang, bianzheng, lunzhi, beizhu)
        values (:djbh, 1, :rq, :cardid, :doctor, :maixiang, :shexiang, :erxiang, :bianzheng, :lunzhi, :beizhu))"_s,
            record } });
    tell(this, u"保存成功"_s, Sign::Info);
    begin();
    fields.focus(*fields.field(u"kkhcode"));
}
