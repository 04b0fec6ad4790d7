// What is typed: the goods, and who buys them.

#include "client/definitions/LookUp.h"
#include "client/retail/bill/Refusals.h"
#include "client/retail/screen/BillScreen.h"
#include "client/retail/screen/LookupDialogs.h"
#include "client/shell/GoodsNote.h"
#include "client/shell/GoodsScan.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "client/shell/Supervisor.h"
#include "platform/data/Format.h"
#include "platform/data/Soon.h"
#include "platform/widgets/CellDelegate.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

bool isCard(const QString &field) { return field.compare(u"cardcode"_s, Qt::CaseInsensitive) == 0; }

constexpr std::chrono::seconds unseen(30); // who scans again by then may not have seen what came by itself

bool isEnter(const QKeyEvent &key) { return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter; }

double numberIn(const QString &field, const QString &typed)
{
    const QString number = typedNumber(typed);
    const bool isQuantity = field == u"shl";
    if (number.isNull() && !typed.isEmpty() && (isQuantity || field == u"dj"))
        throw Refused(isQuantity ? u"数量字符格式填写错误"_s : u"单价字符格式填写错误"_s);
    return number.toDouble();
}

} // namespace

// --- lines ---

// The focus goes to what was refused. A line that was taken back makes place for another one.
bool BillScreen::attempt(const std::function<void()> &work, bool isAsked)
{
    QWidget *back = m_lineFields->field(u"spbh")->widget();
    try {
        work();
        m_told.clear();
        return true;
    } catch (const FieldRefused &refused) {
        for (const FieldGroup *const fields : { m_headFields, m_lineFields })
            if (const Field *const field = fields->field(refused.field); field && !field->isReadOnly())
                back = field->widget();
        showOnce(back, isAsked);
    } catch (...) {
        if (QWidget *const refused = refusedAt(this); Field::of(refused))
            back = refused;
        showOnce(back, isAsked);
    }
    m_refused = m_session.database().isAway() ? nullptr : Field::of(back);
    return false;
}

// A box gives back the focus, which begins a line: if that said the same again there would be no end of boxes.
void BillScreen::showOnce(QWidget *back, bool isAsked)
{
    const QString text = caughtText();
    if (text.isEmpty())
        return;
    if (isAsked || !(m_session.database().isAway() || m_told.endsWith(text))) {
        m_told = text;
        if (m_warnings.isEmpty())
            showCaught(this, back);
        else // one box for what is said about one line
            tellSoon(this, (std::exchange(m_warnings, {}) << text).join(u"\n\n"_s), back);
    } else if (m_waiting.isEmpty()) { // else it says so already
        hint(text);
    }
}

// The cashier sees an article in its line before anything else happens: it is this customer's.
void BillScreen::takeTyped()
{
    m_headFields->collect();
    const Field &code = *m_lineFields->field(u"spbh");
    if (const QString typed = code.text(); !typed.isEmpty() && code.isModified()) {
        enterGoods(typed);
        throw Refused();
    }
    if (!m_waiting.isEmpty()) {
        beginLine();
        throw Refused();
    }
    m_lines.dropUnfinished();
    m_lines.store();
}

void BillScreen::store()
{
    takeTyped();
    m_head.keep();
}

void BillScreen::storeHead()
{
    m_head.checkCard();
    m_head.row().set(u"msfx_TraceCode", m_lines.traceCodes());
    m_head.store();
}

void BillScreen::startLine()
{
    catchUp();
    if (m_lines.totals().count == 0) // who may sell no more ends the open bill, and begins no other
        checkCommand(this);
    m_lineFields->collect();
    const Dataset &rows = m_lines.rows();
    if (rows.state() != Dataset::State::Insert || !rows.text(u"spid").isEmpty())
        m_lines.start(); // else its quantity may have been typed first
}

bool BillScreen::beginLine(bool isAsked)
{
    const bool isBegun = attempt([this] { startLine(); }, isAsked);
    if (isBegun && !m_waiting.isEmpty())
        m_next.start(0);
    else if (!m_waiting.isEmpty())
        tellWhatWaits();
    return isBegun;
}

// One after the other: what is said about the one before is read first.
void BillScreen::enterWaiting()
{
    if (QApplication::activeModalWidget())
        return m_next.start(50);
    if (m_waiting.isEmpty())
        return;
    enterGoods(m_waiting.takeFirst(), true);
}

void BillScreen::keepWaiting(const QString &code)
{
    m_waiting += code;
    tellWhatWaits();
}

void BillScreen::tellWhatWaits()
{
    const QString how = !m_refused                   ? u"连不上服务器，恢复后继续扫描或按 F12"_s
        : m_headFields->fields().contains(m_refused) ? u"请先填好“%1”"_s.arg(m_refused->caption())
                                                     : u"请先更正光标所在的内容，不要这一行请按 Ctrl+Del"_s;
    hint(u"还有 %1 个已扫描的编号等待录入：%2"_s.arg(m_waiting.size()).arg(how));
}

bool BillScreen::handleLineKey(Field &field, const QKeyEvent &key)
{
    const QString name = field.name(), typed = field.text();
    if (name == u"spbh" && key.key() == Qt::Key_Up) {
        focusLastQuantity();
        return true;
    }
    if (key.key() == Qt::Key_Escape && !field.isModified() && m_lines.rows().isEditing()) {
        m_lines.takeBack(name);
        if (!m_waiting.isEmpty())
            focusGoods(); // the line is mended
        return true;
    }
    if (!isEnter(key))
        return false;
    if (name == u"spbh" && !typed.isEmpty())
        enterGoods(typed);
    else if (name == u"spbh" && m_settings.enterPays)
        finish();
    if (name == u"spbh")
        return true;
    numberIn(name, typed);
    const auto find = [&] { return typed.isEmpty() ? m_lines.chooseBatch() : m_lines.lookUp(name, typed); };
    const bool asks = !typed.isEmpty() || name == u"pihao"; // an empty one offers all batches
    if (asks && m_lines.hasLookup(name) && !attempt([&] { find(); }))
        return true;
    if (m_waiting.isEmpty())
        return false; // on to the next field
    focusGoods(); // the line is mended
    return true;
}

// An article that came by itself may be scanned once more by whoever hasn't seen that.
bool BillScreen::isMeant(const QString &article, bool hasWaited)
{
    const Dataset &rows = m_lines.rows();
    bool isHere = false;
    for (int row = 0; row < rows.count(); ++row)
        isHere = isHere || (row != rows.currentRow() && rows.textAt(row, u"spid") == article);
    const bool isDoubtful = isHere && !m_late.value(article).hasExpired();
    if (isDoubtful
        && !ask(this,
            u"%1 %2 刚才扫描过，更正后已自动录入。\n还要再录一件吗？"_s.arg(rows.text(u"spbh"), rows.text(u"spmch"))))
        return false;
    if (isDoubtful) // he wants several
        m_late[article] = {};
    else if (hasWaited && !m_late.contains(article))
        m_late[article] = QDeadlineTimer(unseen);
    return true;
}

void BillScreen::enterGoods(const QString &typed, bool hasWaited)
{
    Dataset &rows = m_lines.rows();
    m_lineFields->setText(u"spbh", {});
    if (!hasWaited && !m_waiting.isEmpty()) { // they come first, and one of them may be this one
        keepWaiting(typed);
        beginLine();
        return;
    }
    if (m_kind.onFirstGoods && m_lines.totals().count == 0 && !attempt(m_kind.onFirstGoods))
        return;
    hint(u"欢迎光临..."_s); // what it says is about the article before
    if (!beginLine()) { // the head lacks something, or the line before: the article comes when that is mended
        keepWaiting(typed);
        return;
    }
    m_next.stop(); // until this one is done
    const FieldGroup::Quiet quiet(*m_lineFields);
    const auto find = [&](const QString &field, const QString &wanted) {
        try {
            return m_lines.lookUp(field, wanted);
        } catch (ConnectionLost &lost) { // nothing on the screen tells which one is missing
            lost.text += u"\n商品 %1 没有录入，请重新扫描"_s.arg(typed);
            throw;
        } catch (const FieldRefused &) { // it may be the customer's card
            if (field != u"spbh" || !::isCard(m_session, wanted) || !takeCard(wanted))
                throw;
            return false;
        }
    };
    const bool isWell = attempt([&] {
        if (!find(u"spbh"_s, typed))
            return;
        if (!isMeant(rows.text(u"spid"), hasWaited))
            return rows.cancel();
        const Field *const batch = m_lineFields->field(u"pihao");
        const bool choosesBatchLater = !m_settings.submitsAtOnce && batch && !batch->isReadOnly();
        if (!choosesBatchLater && rows.text(u"jingd") != consignment && !find(u"pihao"_s, {}))
            return;
        if (!m_settings.submitsAtOnce)
            return m_lineFields->focusNext(*m_lineFields->field(u"spbh"));
        try {
            m_lines.store();
        } catch (ConnectionLost &lost) { // it is stored before the next one
            m_late[rows.text(u"spid")] = QDeadlineTimer(QDeadlineTimer::Forever);
            lost.text += u"\n商品 %1 会自动录入，不用重新扫描"_s.arg(typed);
            throw;
        }
    });
    if (!isWell && rows.state() == Dataset::State::Insert
        && rows.text(u"spid").isEmpty()) // nothing that could be put right in its fields
        rows.cancel();
    const bool isAtGoods = window()->focusWidget() == m_lineFields->field(u"spbh")->widget(); // else its quantity comes
    if (rows.state() == Dataset::State::Browse && isAtGoods)
        beginLine();
    else if (rows.state() == Dataset::State::Insert && rows.text(u"spid").isEmpty()) // a list was left without a choice
        m_next.start(0);
}

void BillScreen::giveUpGoods()
{
    const QString gone = goodsNote(m_lines.goodsLeaving());
    m_waiting.clear();
    m_lines.removeAll();
    forgetCustomer();
    m_session.log(u"取消整单交易"_s, gone);
}

// Where the focus is nothing can be typed, but the next article is scanned all the same.
bool BillScreen::typeGoods(QKeyEvent &key)
{
    const bool isText = !key.text().isEmpty() && key.text().at(0).isPrint();
    if (!isText || key.modifiers() & ~Qt::KeypadModifier)
        return false;
    Field &code = *m_lineFields->field(u"spbh");
    m_lineFields->focus(code);
    QApplication::sendEvent(code.widget(), &key);
    return true;
}

bool BillScreen::handleGridKey(const QString &column, QKeyEvent &key)
{
    const bool isUntouched = column == u"shl" && m_grid->typedText() == m_lines.rows().text(column);
    if (key.key() == Qt::Key_Space && (column == u"pihao" || isUntouched)) {
        chooseBatch();
        return true;
    }
    return column != u"shl" && column != u"dj" && typeGoods(key);
}

void BillScreen::chooseBatch()
{
    if (!m_lines.rows().text(u"spid").isEmpty())
        attempt([this] {
            if (m_lines.chooseBatch())
                m_lines.store();
        });
}

void BillScreen::focusLastQuantity()
{
    m_lines.dropUnfinished();
    if (m_lines.rows().isEmpty())
        return;
    Dataset &rows = m_lines.rows();
    int last = -1; // as they were entered: the list may be sorted, and a gift follows its goods
    for (int row = 0; row < rows.count(); ++row)
        if (rows.valueAt(row, u"youxj").toInt() != Gift
            && (last < 0 || rows.valueAt(row, u"plh").toInt() > rows.valueAt(last, u"plh").toInt()))
            last = row;
    rows.moveTo(last < 0 ? rows.count() - 1 : last);
    m_grid->setFocus();
    m_grid->setCurrentField(u"shl"_s);
    hint(u"可修改数量；按空格键另选批号"_s);
}

// Goods come back in the refund window. With a supervisor's leave a till takes them too: those that she has seen.
bool BillScreen::mayReturn(const Returned &goods)
{
    if (goods.isWithin(m_mayReturn))
        return true;
    if (!mayTakeBack(this, m_session, m_kind.function, goods.text))
        return false;
    m_mayReturn.insert(goods.goods);
    return true;
}

std::optional<QVariant> BillScreen::takeCell(const QString &column, const QVariant &typed)
{
    if (column == u"spbh") { // left without Enter; only what is found goes into the line
        if (const QString code = typed.toString(); !code.isEmpty())
            soon(this, [this, code] { enterGoods(code); });
        return {};
    }
    const double number = numberIn(column, typed.toString());
    if (column == u"shl" && number < 0 && m_grid->typedText() == typed.toString()) { // not in the field below
        warnSoon(refundsElsewhere());
        return {}; // it stays as it was, also when the next article is scanned over it
    }
    if (column != u"dj" || number == m_lines.rows().number(u"dj"))
        return typed;
    try {
        if (!mayDo(u"20001"_s))
            throw Refused(u"对不起，您没有“改价”的权限!"_s);
        m_lines.takePrice(number);
        return typed;
    } catch (const Refused &refused) { // no other price may do either: it stays as it was
        warnSoon(refused.text);
        return {};
    }
}

void BillScreen::showTotals(const BillTotals &totals)
{
    const auto show = [](QLabel *label, const QString &text) {
        if (label->text() == text)
            return;
        label->setText(text);
        const QFontMetricsF letters(label->fontMetrics());
        label->setFixedWidth(qCeil(letters.horizontalAdvance(text))); // only another width lays out the window anew
    };
    show(m_listed, asMoney(totals.listed));
    show(m_paid, asMoney(totals.paid));
    show(m_quantity, formatted(totals.quantity));
}

void BillScreen::showTotals()
{
    const BillTotals totals = m_lines.totals();
    showTotals(totals);
    if (property("mustEnd").toBool() != (totals.count > 0)) {
        m_mayEnd.clear();
        for (const QString &ending : { u"20005"_s, u"20009"_s }) // to put it aside, to be paid
            if (totals.count > 0 && mayDo(ending))
                m_mayEnd += ending;
        setProperty("mustEnd", totals.count > 0);
    }
    if (totals.count > 0)
        m_note.keep(m_head.serial());
    if (totals.count > 0 && totals.paid == 0)
        m_head.row().set(u"copys", 1);
    const QString doses = u"购买份数:"_s;
    if (m_head.copies() > 1 || m_hint->text().startsWith(doses)) // it may say how many there were
        hint(doses + formatted(m_head.copies()) + u'份');
}

void BillScreen::chooseFromList(const QString &column)
{
    if (column == u"pihao")
        return chooseBatch();
    if (Field *const quantity = m_lineFields->field(u"shl"))
        m_lineFields->focus(*quantity);
    if (column != u"ywyfyl" && column != u"shfxmlx")
        return;
    Dataset values(m_session.database());
    values.open(
        u"select * from S_Info_FieldDictList where FieldName = :column order by RowID"_s, { { u"column"_s, column } });
    const QString title = column == u"ywyfyl" ? u"选择用法用量"_s : u"选择收费项目类型"_s;
    if (values.isEmpty() || !pickRecord(this, m_session, values, column, title))
        return;
    m_lines.rows().set(column, values.text(u"FieldDictValue"));
    m_lines.store();
}

void BillScreen::focusGoods() { m_lineFields->focusFirst(); }

// --- head ---

void BillScreen::focusHead(QStringView field)
{
    if (Field *const box = m_headFields->field(field))
        m_headFields->focus(*box);
}

void BillScreen::chooseHead(const QString &field)
{
    focusHead(field);
    if (lookUpHead(field, {}, false))
        focusGoods();
}

bool BillScreen::handleHeadKey(Field &field, const QKeyEvent &key)
{
    const QChar letter = key.text().isEmpty() ? QChar() : key.text().at(0);
    if (field.name() == u"koul" && letter.isPrint() && !letter.isDigit() && letter != u'.')
        throw Refused(u"请输入数字"_s);
    if (!isEnter(key))
        return false;
    const QString typed = field.text();
    const bool isBlank = typed.isEmpty() && !static_cast<QLineEdit *>(field.widget())->text().isEmpty();
    if (isBlank) { // the whole list
        if (lookUpHead(field.name(), {}, true))
            focusGoods();
    } else if (isCard(field.name()) || !typed.isEmpty()) {
        takeHead(field);
    } else {
        chooseHead(field.name());
    }
    return true;
}

bool BillScreen::isArticle(const QString &code) const
try {
    return ::isArticle(m_session, code);
} catch (const ConnectionLost &) { // it will be asked for when it is entered
    return isBarcode(code);
}

// What still stands in a field is this customer's, and comes first. Why others wait already is said once; a box of the
// head may be right by now.
void BillScreen::takeScan(const QString &code)
{
    const bool isTold = !m_waiting.isEmpty() && m_refused;
    const auto begin = [this] {
        m_headFields->collect();
        startLine();
    };
    if ((isTold && !m_headFields->fields().contains(m_refused)) || !attempt(begin, !isTold))
        return keepWaiting(code);
    focusGoods();
    if (m_waiting.isEmpty())
        return enterGoods(code);
    m_waiting += code; // after those that come now
    m_next.start(0);
}

// What was typed into a box of the head stands for somebody. Nothing of whoever stood there before stays.
void BillScreen::takeHead(Field &field)
{
    const QString name = field.name(), typed = field.text();
    static_cast<QLineEdit *>(field.widget())->selectAll(); // when it is refused, what comes next replaces it
    bool isTaken = typed.isEmpty();
    if (isTaken && isCard(name))
        dropCard();
    try {
        isTaken = isTaken || lookUpHead(name, typed, true);
    } catch (...) {
        if (!isCard(name) && m_head.row().text(name) == typed) { // Esc takes back who stood there
            field.setModified(true);
            m_head.row().set(name, m_typedOver.value(name));
        }
        keepRefused(field, typed);
        throw;
    }
    if (!isTaken)
        keepRefused(field, typed);
    else if (!typed.isEmpty())
        field.setModified(false);
    if (isTaken && window()->focusWidget() == field.widget()) // a message just closed may still have the keys
        focusGoods();
}

bool BillScreen::takesCards() const
{
    const Field *const card = m_headFields->field(u"cardcode");
    return card && !card->widget()->isHidden();
}

bool BillScreen::takeCard(const QString &code)
{
    if (!takesCards())
        return false;
    Field *const card = m_headFields->field(u"cardcode");
    card->restate(code);
    card->setModified(true);
    takeHead(*card);
    return true;
}

// A card of nobody stays in its box, and on no bill.
void BillScreen::keepRefused(Field &field, const QString &typed)
{
    if (!isCard(field.name()))
        return;
    field.restate(typed);
    field.setModified(true);
    static_cast<QLineEdit *>(field.widget())->selectAll();
    m_head.row().set(field.name(), QString());
    dropCard();
}

// Fills the head with what the text of one of its fields stands for. False when there is nothing to find, or the
// cashier has chosen nobody.
bool BillScreen::lookUpHead(const QString &field, const QString &typed, bool takesOnly)
{
    const QString hook = m_definition.head(field).text(takesOnly ? u"onexitfunc" : u"ondblfunc");
    if (hook.isEmpty())
        return false;
    const auto [scheme, found] = lookUp(m_session,
        { .hook = hook,
            .typed = typed + u'%',
            .head = textOf(m_head.row()),
            .line = textOf(m_lines.rows()),
            .faulty = u"选择货位方案号时sql语句出错"_s });
    if (found.isEmpty())
        throw FieldRefused(
            field, typed.isEmpty() ? u"记录数为零"_s : u"记录数为零：没有找到“%1”，请重新填写"_s.arg(typed));
    const std::optional<Values> chosen
        = takesOnly && found.count() == 1 ? found.first().values() : chooseForHead(this, m_session, scheme, found);
    if (!chosen)
        return false;
    const Values before = isCard(field) ? m_head.card() : Values();
    if (isCard(field)) {
        m_lines.dropUnfinished();
        m_lines.store();
        m_head.row().set({ { u"CardName"_s, QString() }, { u"cardid"_s, QString() }, { u"jifen"_s, 0 } });
    }
    for (const Values::Value &each : *chosen)
        if (Field *const target = m_headFields->field(each.name)) {
            m_head.row().set(each.name, each.value);
            target->restate(m_head.row().text(each.name)); // it may be who stood there already
        }
    if (isCard(field))
        takeCard(before);
    return true;
}

// The customer shows a card when goods are on the bill already.
void BillScreen::takeCard(const Values &before)
{
    m_lines.dropUnfinished();
    m_lines.store();
    m_head.checkCard();
    if (m_lines.rows().isEmpty())
        return;
    const QString old = before.value(u"CardCode").toString(), code = m_head.row().text(u"CardCode");
    const bool isSame = old == code;
    if (isSame && !m_lines.hasLines(true))
        return;
    const bool hasPrices = !old.isEmpty() && !isSame && m_lines.hasLines(false); // of the old card: they need it
    const QString change = hasPrices ? u"会员卡 %1 换成 %2，取消则不换。\n"_s.arg(old, code) : QString();
    const double rate = m_head.buyer().rate;
    const QString shown = formatted(rate / 100);
    const bool isRate = rate != 100;
    if (!ask(this, change + (isRate ? u"请问是否刷新折扣卡<->%1价格？"_s.arg(shown) : u"请问是否刷新会员价？"_s),
            { .buttons = Question::OkCancel, .yesIsDefault = true })) {
        if (hasPrices) {
            m_head.row().set(before);
            m_head.checkCard();
        } else if (!isSame) {
            m_lines.heedCard(false, false, false);
        }
        return;
    }
    if (isRate)
        hint(u"此时正在进行会员折扣卡打折,请注意..."_s);
    const double paid = m_lines.totals().paid;
    m_lines.heedCard(true, !isRate);
    hint(u"欢迎光临..."_s);
    QString done = isRate ? u"折扣卡打%1完成,请核对价格!"_s.arg(shown) : u"价格刷新完成,请核对价格!"_s;
    if (isRate && m_lines.totals().paid == paid)
        done = u"单据上的商品用这张卡价格不变"_s;
    if (const QStringList typed = m_lines.typedPrices(); !typed.isEmpty())
        done += u"\n手工改过的价格没有变: "_s + typed.join(u'、');
    tell(this, (std::exchange(m_warnings, {}) << done).join(u"\n\n"_s), Sign::Info); // one box for all
}

Values BillScreen::shownCard()
{
    if (!takesCards())
        return {};
    m_head.checkCard(); // it may only have been typed
    return m_head.card();
}

Values BillScreen::withCard(const Values &shown, Values head)
{
    const QString here = shown.value(u"CardCode").toString(), there = head.value(u"CardCode").toString();
    const auto isUsed = [&] {
        return ask(this, u"刚才扫描的会员卡是 %1，单据上的是 %2。\n要用刚才扫描的这张吗？"_s.arg(here, there),
            { .yesIsDefault = true });
    };
    if (!here.isEmpty() && here != there && (there.isEmpty() || isUsed()))
        head.set(shown);
    return head;
}

void BillScreen::dropCard(Next next)
{
    const bool hadCard = m_head.buyer().isMember();
    m_head.forgetCard();
    if (!hadCard)
        return;
    m_lines.dropUnfinished();
    m_lines.store();
    m_lines.heedCard(true, false, next == Next::NoCard);
}

void BillScreen::changeCard()
{
    m_headFields->setText(u"cardcode", {}); // the row has nothing of what nobody knows
    m_head.row().set(u"CardCode", QString());
    const double before = m_lines.totals().paid;
    dropCard(Next::Card); // no box: it is about to be scanned
    if (const double now = m_lines.totals().paid; now != before)
        hint(u"请扫描另一张会员卡。不用卡，本单原为 %1 元，现为 %2 元"_s.arg(asMoney(before), asMoney(now)));
    focusHead(u"cardcode");
}
