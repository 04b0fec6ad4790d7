/*
 * Runs one booking on one member's card, with the extra fields, the checks and the posting
 * supplied by a CardWork. A card number that is typed, scanned or searched fills the card's
 * fields; save() then calls the work's post function, reads the card again and keeps a receipt. A
 * post function that uses postOnce() can be repeated under the same key. The receipt is built
 * before empty() resets the amounts, and preview() shows that one.
 */
#include "client/cards/CardWindow.h"

#include "client/shell/BookingNote.h"
#include "client/shell/Session.h"
#include "client/shell/WhatNext.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QHBoxLayout>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

constexpr int widthOfForm = 760;

} // namespace

CardWindow::CardWindow(Session &session, const CardWork &work)
    : m_session(session)
    , m_work(work)
{
    setObjectName(work.name);
    QList<Command> all{ { .caption = u"退出(&Q)"_s, .work = [this] { leave(); } } };
    if (!work.reportCode.isEmpty())
        all += QList<Command>{
            { .caption = u"打印设计(&P)"_s, .work = [this] { report().design(this); }, .startsGroup = true },
            { .caption = u"打印预览(&V)"_s, .work = [this] { preview(); } }
        };
    setCommands(all);

    QList<FieldSpec> specs{ { .name = u"CardCode"_s, .caption = u"会员卡号"_s, .required = true },
        { .name = u"CardName"_s, .caption = u"会员卡姓名"_s, .readOnly = true } };
    if (!work.draft.isEmpty())
        specs += { .name = u"djbh"_s, .caption = u"单据编号"_s, .readOnly = true };
    specs += QList<FieldSpec>{ { .name = u"PhoneNumber"_s, .caption = u"联系方式"_s, .readOnly = true },
        { .name = u"CardType"_s, .caption = u"卡类型"_s, .readOnly = true } };
    // Queries name the card by CardID, so a hidden field holds it unless the work already shows
    // one.
    if (std::ranges::none_of(work.fields, [](const FieldSpec &each) { return each.name == u"CardID"; }))
        specs += { .name = u"CardID"_s, .width = 0 };
    m_form = new FieldForm(specs + work.fields, FieldForm::Dialog);
    fields().setValues(work.initial);
    fields().setText(u"djbh", work.draft);
    fields().onLeave = [this](Field &field, bool changed) {
        if (changed && field.name() == u"CardCode")
            showCard(m_session, fields());
    };
    auto *const save = new QPushButton(u"保存(&S)"_s);
    save->setProperty("mainCommand", true);
    save->setFixedSize(120, look::confirmButton);
    connect(save, &QPushButton::clicked, commands().add({ .caption = u"保存"_s, .work = [this] { this->save(); } }),
        &QAction::trigger);
    fields().onEnd = [save] { save->setFocus(); };
    // The handlers keep this after the constructor is done, so it reads m_work and not the work
    // parameter.
    const auto find = [this] {
        if (findCard(this, m_session, fields(), m_work.search))
            fields().focus(*fields().field(m_work.first));
    };
    takeCards(this, m_session, fields(), find);
    fields().onKey = [this, save, find](Field &field, const QKeyEvent &key) {
        const bool isCard = field.name() == u"CardCode";
        if ((key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter)
            || (!isCard && !m_work.last.contains(field.name())))
            return false;
        // Enter in one of the last fields only moves to the button; saving takes another key
        // press.
        isCard ? find() : save->setFocus();
        return true;
    };
    m_form->setMaximumWidth(widthOfForm);
    add(m_form);
    QHBoxLayout &buttons = addStrip();
    buttons.setContentsMargins(look::windowEdge, look::dialogEdge, 0, 0);
    // Centres the button under the form at its full width: (760 - 120) / 2 = 320 before it.
    buttons.addSpacing((widthOfForm - save->width()) / 2);
    buttons.addWidget(save);
    buttons.addStretch();
    setFocusProxy(fields().field(u"CardCode")->widget());
    keepTyped([this] { return hasTyped(); });
}

// Asks only the fields of the work; a card number alone doesn't count as typed.
bool CardWindow::hasTyped()
{
    return std::any_of(m_work.fields.cbegin(), m_work.fields.cend(),
        [this](const FieldSpec &spec) { return fields().field(spec.name)->hasChanges(); });
}

void CardWindow::refuse(QStringView field, const QString &text)
{
    fields().focus(*fields().field(field));
    throw Refused(text);
}

// Say card A draws key 7 and the answer gets lost: that exception isn't Refused, so 7 stays and
// the next save on A sends 7 again. Switching to card B draws a new key.
QString CardWindow::postOnce(const std::function<QString()> &draw, const std::function<void(const QString &key)> &post)
{
    if (m_key.isEmpty() || text(u"CardCode") != m_keyCard)
        m_key = draw();
    // Set after draw() has returned, so when drawing fails the old key still stands beside its own
    // card.
    m_keyCard = text(u"CardCode");
    try {
        bookNoted(m_session, windowTitle() + u' ' + m_keyCard, [&] { post(m_key); });
    } catch (const Refused &) {
        // After a refusal the next try gets a key of its own.
        m_key.clear();
        throw;
    }
    return m_key;
}

void CardWindow::empty()
{
    // Without this, the next booking on the same card would go out under the key just used.
    m_key.clear();
    for (const FieldSpec &spec : m_work.fields)
        if (!spec.readOnly)
            fields().setText(spec.name, m_work.initial.value(spec.name).toString());
}

void CardWindow::save()
{
    if (!m_work.question.isEmpty()
        && !ask(this, m_work.question, { .buttons = Question::OkCancel, .sign = Sign::Warning, .title = u"警告"_s }))
        return;
    fields().collect();
    if (text(u"CardCode").isEmpty())
        refuse(u"CardCode", u"会员卡编号不能为空,请重新填写！"_s);
    try {
        fields().setText(u"djbh", m_work.post(*this));
    } catch (const Refused &) { // perhaps because the card has changed meanwhile
        showCard(m_session, fields());
        throw;
    }
    fields().setStored();
    showCard(m_session, fields());
    // Made after the card was read again and before empty(), so it has the new balance together
    // with the amounts just posted.
    m_receipt.emplace(report());
    if (m_work.onPosted)
        m_work.onPosted(*this);
    else if (askWhatNext(this, *m_receipt, m_work.search.title) == WhatNext::Leave)
        return leave();
    empty();
    fields().focus(*fields().field(u"CardCode"));
}

// Of what was posted last: nobody gets a receipt for what is only typed.
void CardWindow::preview()
{
    fields().collect();
    if (!m_receipt || hasTyped())
        throw Refused(u"这张单据还没有保存，请保存后再打印！"_s);
    m_receipt->preview(this);
}

Report CardWindow::report()
{
    Report report(m_session, ReportCode{ m_work.reportCode, u"基础信息"_s });
    const auto set
        = [&](const QString &name, const QString &value) { report.data.setVariable(u"单据变量"_s, name, value); };
    set(u"rq#日期"_s, m_session.today());
    set(u"ontime#时间"_s, m_session.now().toString(u"hh:mm"_s));
    set(u"username#经办人"_s, m_session.user().name);
    for (const QString &each : m_work.printed) {
        // The part before # is the field, the whole text the variable's name: for ye#余额 the value
        // comes from ye. A number that is still the draft, such as LCZ草, prints as nothing.
        const QString value = text(each.section(u'#', 0, 0));
        set(each, value == m_work.draft ? QString() : value);
    }
    set(u"FangAnCode"_s, m_work.reportCode);
    set(u"FangAnName"_s, m_work.search.title);
    return report;
}
