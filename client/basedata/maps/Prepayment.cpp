/*
 * Books an advance payment for a business partner, or its return. A typed name leads to
 * pickPartner(), which keeps the partner's id in m_partner and has showBalances() fill in the
 * rest; store() then checks the entries, calls the booking procedure and reads the balances again.
 * An empty m_partner means that nobody is chosen, and editing the name brings that state back.
 * m_sent and m_callId survive a failed booking, so that a repeated press can be recognised.
 */
#include "client/basedata/maps/Prepayment.h"

#include "client/shell/BookingNote.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "platform/data/Dataset.h"
#include "platform/data/Statement.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QRadioButton>
#include <QUuid>

using namespace Qt::StringLiterals;

TFrmDanWei_yfk::TFrmDanWei_yfk(Session &session)
    : m_session(session)
{
    setCommands({ { .caption = u"保  存(&S)"_s, .work = [this] { store(); }, .isMain = true },
        { .caption = u"退出(&Q)"_s, .work = [this] { close(); }, .startsGroup = true } });

    QHBoxLayout &kinds = addStrip();
    kinds.setSpacing(look::fieldGap);
    kinds.addWidget(look::makeLabel(u"请选择单位预付款类型"_s));
    m_isPurchase = new QRadioButton(u"采购预付款"_s);
    m_isPurchase->setChecked(true);
    kinds.addWidget(m_isPurchase);
    // Not kept in a member: Qt makes radio buttons of one parent exclusive, so this one is on
    // whenever m_isPurchase is off.
    kinds.addWidget(new QRadioButton(u"销售预付款"_s));
    kinds.addStretch();

    // The names given to these fields are columns of mchk, because showBalances() fills them by
    // name.
    const auto balance = [](const QString &name, const QString &caption) {
        return FieldSpec{ .name = name, .caption = caption, .kind = FieldSpec::Number, .width = 3, .readOnly = true };
    };
    m_fields = &addFields({ { .name = u"dwmch"_s, .caption = u"单位名称"_s, .width = 6, .required = true },
        { .name = u"danwbh"_s, .caption = u"单位编号"_s, .width = 3, .readOnly = true },
        { .name = u"yfkczje"_s, .caption = u"预付金额"_s, .kind = FieldSpec::Number, .width = 3, .required = true },
        { .name = u"jsfsbh"_s, .caption = u"选择账簿名称"_s, .kind = FieldSpec::Lookup, .width = 6, .required = true },
        { .name = u"beizhu"_s, .caption = u"备注"_s, .width = 6 }, balance(u"cgyfkye"_s, u"采购预付款余额"_s),
        balance(u"xsyfkye"_s, u"销售预付款余额"_s), balance(u"yfye"_s, u"采购应付余额"_s),
        balance(u"yshye"_s, u"销售应收余额"_s) });
    // jsfsbh has to stay a Lookup field, since the cast gives null for another type; store()
    // relies on the same.
    auto *const books = dynamic_cast<LookupField *>(m_fields->field(u"jsfsbh"));
    books->rowsWanted = [this] {
        QList<QStringList> rows;
        // The order of the three values matters: store() takes the account number from position 1.
        // The third, zjm, gets no heading below.
        for (const Rows::Row row :
            m_session.database().run(
                u"select jsfsmch, jsfsbh, zjm from zhbuzl where isno_yfk = '是' and beactive = '是' order by jsfsbh"_s))
            rows += { row.text(u"jsfsmch"), row.text(u"jsfsbh"), row.text(u"zjm") };
        return rows;
    };
    books->setRows({ u"账簿名称"_s, u"账簿编号"_s }, books->rowsWanted());
    // Enter searches at once, but only in a name that was modified. If pickPartner() refuses,
    // focusNext() isn't reached and the cursor stays on the name. False leaves the key to its
    // usual handling.
    m_fields->onKey = [this](Field &field, QKeyEvent &key) {
        if (field.name() != u"dwmch"_s || (key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter)
            || !field.isModified())
            return false;
        pickPartner(field.text());
        m_fields->focusNext(field);
        return true;
    };
    // Leaving the name by Tab or mouse searches too. Once Enter has found the partner, m_partner
    // is filled and the same name isn't looked up a second time.
    m_fields->onLeave = [this, books](Field &field, bool changed) {
        if (field.name() == u"dwmch"_s && changed && m_partner.isEmpty() && !field.text().isEmpty())
            pickPartner(field.text());
        // Text without a matching row is refused here; an empty field may be left and is caught by
        // store().
        if (field.name() == u"jsfsbh"_s && changed && !field.text().isEmpty() && books->row().isEmpty())
            throw Refused(u"没有这个账簿："_s + field.text());
    };

    // Another name is no longer the partner that was chosen.
    m_fields->field(u"dwmch")->onEdited = [this] { m_partner.clear(); };
    setFocusProxy(m_fields->field(u"dwmch")->widget());
    // A chosen partner or account alone doesn't count as unsaved input, just the amount and the
    // remark.
    keepTyped([this] { return m_fields->field(u"yfkczje")->hasChanges() || m_fields->field(u"beizhu")->hasChanges(); });
}

// Finds the text anywhere in number, zjm or name. No match is refused, a single one is taken
// without asking, and several open the picker. m_partner changes after that, so a failed search
// doesn't put another partner in place.
void TFrmDanWei_yfk::pickPartner(const QString &text)
{
    Dataset partners(m_session.database());
    partners.open(u"select dwbh, danwbh, dwmch, cgyfkye, xsyfkye, yfye, yshye, zjm, dzhdh, lxr, lxrdh from mchk "
                  "where beactive = '是' and (danwbh ilike '%' || :text || '%' or zjm ilike '%' || :text || '%' "
                  "or dwmch ilike '%' || :text || '%') order by danwbh"_s,
        { { u"text"_s, likePart(text) } });
    if (partners.isEmpty())
        throw Refused(u"没有找到单位："_s + text);
    // Closing the picker without a choice ends the whole step; Refused carries no text, as the
    // user knows what he did.
    if (partners.count() > 1 && !pickRecord(this, m_session, partners, u"DanWei_yfk"_s, u"单位预付款管理"_s))
        throw Refused();
    m_partner = partners.text(u"dwbh");
    showBalances();
}

// Reads the partner afresh by id, so it serves after a choice as well as after a booking. It also
// replaces the typed fragment by the full name and number. m_partner must hold an existing id,
// because the first row is taken without a test.
void TFrmDanWei_yfk::showBalances()
{
    const Rows found
        = m_session.database().run(u"select danwbh, dwmch, cgyfkye, xsyfkye, yfye, yshye from mchk where dwbh = :id"_s,
            { { u"id"_s, m_partner } });
    m_fields->setValues(found.first().values());
}

void TFrmDanWei_yfk::store()
{
    FieldGroup &fields = *m_fields;
    // Has to come first: the checks and the values below read what the fields have collected.
    fields.collect();
    const QString kind = m_isPurchase->isChecked() ? u"采购预付款"_s : u"销售预付款"_s;
    const QStringList book = dynamic_cast<LookupField *>(m_fields->field(u"jsfsbh"))->row();
    // Puts the cursor into the field at fault before it throws, so the first failed check decides
    // where the user lands.
    const auto require = [&fields](bool isThere, QStringView field, const QString &complaint) {
        if (isThere)
            return;
        fields.focus(*fields.field(field));
        throw Refused(complaint);
    };
    require(!m_partner.isEmpty(), u"dwmch", u"单位内码不能为空!请先填写单位名称。"_s);
    require(fields.text(u"yfkczje").toDouble() != 0, u"yfkczje", u"预付金额不能为零!"_s);
    require(!book.isEmpty(), u"jsfsbh", u"账薄名称不能为空!"_s);

    // After a lost answer the same again is booked only once.
    const QStringList asked{ m_partner, kind, book.value(1), fields.text(u"yfkczje"), fields.text(u"beizhu") };
    // If booking 500 fails and 500 is sent again, the lists are equal and the old id goes out
    // again. With 600, or another remark, they differ and a new id is made.
    if (m_sent != asked)
        m_callId = QUuid::createUuid().toString();
    m_sent = asked;
    const Values values{ { u"dwbh"_s, m_partner }, { u"dwmch"_s, fields.text(u"dwmch") }, { u"yfklx"_s, kind },
        { u"jsfsbh"_s, book.value(1) }, { u"yfkczje"_s, fields.text(u"yfkczje") },
        { u"username"_s, m_session.user().name }, { u"beizhu"_s, fields.text(u"beizhu") }, { u"call_id"_s, m_callId } };
    bookNoted(m_session, u"%1 %2 %3 元"_s.arg(kind, fields.text(u"dwmch"), fields.text(u"yfkczje")),
        [&] { m_session.database().call(u"SBP_dwyfkls"_s, values); });
    // Reached when the booking went through. Without it, a second payment of the same amount to
    // the same partner would carry the id of the first.
    m_sent.clear();
    // Taken before the amount is emptied: -200 reports a return, 200 a payment.
    const bool comesBack = fields.text(u"yfkczje").toDouble() < 0;
    fields.setText(u"yfkczje", {});
    fields.setStored();
    showBalances();
    tell(this, kind + (comesBack ? u"退回成功!"_s : u"充值成功!"_s), Sign::Info);
}
