/*
 * Builds three windows on one member card: topping up its money, changing its points and changing
 * its password. CardWindow supplies the card's fields, the save button and the receipt; given here
 * are the extra fields and a post function, which save() calls. That function checks what was
 * typed and throws Refused to stop, then hands the session's values and the fields together to
 * declared database calls. Money and points go through postOnce(), so a repeated save carries the
 * same key.
 */
#include "client/cards/CardMoney.h"

#include "client/cards/CardWindow.h"
#include "client/shell/BillBackups.h"
#include "client/shell/CodeNumbers.h"
#include "client/shell/ManyPoints.h"
#include "client/shell/Passwords.h"
#include "client/shell/Session.h"
#include "client/shell/Supervisor.h"
#include "client/shell/text/Pieces.h"
#include "platform/data/Dataset.h"
#include "platform/data/Format.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

FieldSpec number(const QString &name, const QString &caption, bool readOnly = false)
{
    return { .name = name, .caption = caption, .kind = FieldSpec::Number, .readOnly = readOnly };
}

const FieldSpec remark{ .name = u"Remark"_s, .caption = u"备注"_s, .width = 2 };

// Sets the window's fields over the session's context, so a query can name values of both. Later
// changes to the fields need a new call.
Values knownTo(CardWindow &window)
{
    Values known = window.session().context();
    known.set(window.fields().values());
    return known;
}

// Either amount may be negative, given a remark and enough balance. With ye 50, ye_Add 100 and
// GiveMoney -20 the messages name the gift, a remark is demanded, and 50 + 100 - 20 = 130 passes
// the balance check.
void checkMoney(CardWindow &window)
{
    const double cash = window.number(u"ye_Add"), given = window.number(u"GiveMoney");
    const bool takesGift = given < 0 && cash >= 0;
    const QString what = takesGift ? u"赠送金额"_s : u"充值金额"_s;
    if (cash <= 0 || given < 0) {
        if (window.text(u"Remark").isEmpty())
            window.refuse(cash < 0 || given < 0 ? u"Remark" : u"ye_Add", what + u"为负数,备注不能为空,请填写原因！"_s);
        tell(&window, what + u"为负数,请注意！"_s);
    }
    // A positive gift doesn't cover a withdrawal: ye 30, ye_Add -50 and GiveMoney 40 give 30 - 50
    // + 0 = -20 and are refused. A negative gift does count against the balance.
    if (window.number(u"ye") + cash + std::min(given, 0.0) < 0)
        window.refuse(
            takesGift ? u"GiveMoney" : u"ye_Add", what + u"为负数过大,余额不能为负数,请检查并填写充值原因！"_s);
    // The last argument is one amount, not the sum: -50 when 50 is taken out, otherwise the gift,
    // be it 20 or -20.
    mayChangeCard(&window, window.session(),
        u"会员卡 %1 充值 %2 元，赠送 %3 元"_s.arg(window.text(u"CardCode"), asMoney(cash), asMoney(given)),
        cash < 0 ? cash : given);
}

void checkPassword(CardWindow &window)
{
    if (window.text(u"password").isEmpty())
        window.refuse(u"password", u"新密码不能为空,请重新填写！"_s);
    if (window.text(u"again").isEmpty())
        window.refuse(u"again", u"确认密码不能为空,请重新填写！"_s);
    if (window.text(u"password") != window.text(u"again")) {
        window.fields().setText(u"again", {}); // nobody sees where it differs
        window.refuse(u"again", u"新密码和确认密码不一致,请重新填写！"_s);
    }
}

// Whoever has forgotten it gets a new one with a supervisor's leave.
void checkOldPassword(CardWindow &window, const QString &stored)
{
    const QString typed = window.text(u"old"), card = window.text(u"CardCode");
    if (stored.isEmpty()
        || passwordFits(window.session(), { u"储值卡修改密码"_s, u"会员卡 "_s + card.toUpper() }, stored, typed))
        return;
    window.fields().setText(u"old", {});
    // A wrong password ends here. The supervisor is reached only with the field left empty, so
    // saving again without the old password is the way to that question.
    if (!typed.isEmpty())
        window.refuse(u"old", u"原密码错误,请重新填写！"_s);
    if (!supervisorAllows(&window, window.session(), u"Ls_Pos"_s, u"会员卡 %1 更换密码"_s.arg(card)))
        window.refuse(u"old", u"原密码不能为空,忘记密码请主管授权！"_s);
}

// The one that the window has found, whatever its number is now.
const QString thisCard = u"(CardID = :CardID or :CardID = '' and CardCode = upper(:CardCode))"_s;

// The new password is checked before the card is read, then the old one is compared; NewPassword
// and OldPassword are set only after both have passed. The returned number is empty, as no bill is
// drawn.
QString storePassword(CardWindow &window)
{
    checkPassword(window);
    Database &database = window.session().database();
    Values values = knownTo(window);
    const Rows found = database.run(
        u"select mima from Base_Info_Card where %1 order by beactive desc limit 1"_s.arg(thisCard), values);
    if (found.isEmpty())
        window.refuse(u"CardCode", u"总店没有此卡,请重新查找!"_s);
    checkOldPassword(window, found.first().text(u"mima"));
    values.set(u"NewPassword"_s, storedPassword(window.text(u"password")));
    // Taken from the table, not from what was typed, so it is also there when a supervisor stood
    // in for the old password.
    values.set(u"OldPassword"_s, found.first().text(u"mima"));
    database.callDeclared(u"SPC_ZD_CardChangePasswordRecord"_s, values);
    return {};
}

void tellOfPassword(CardWindow &window)
{
    // No columns are selected, since only the presence of a row counts. save() has shown the card
    // again by now; if that emptied CardID, thisCard falls back to the card number.
    const Rows asking = window.session().database().run(
        u"select from Base_Info_Card where %1 and AskPassword = '是'"_s.arg(thisCard), knownTo(window));
    tell(&window,
        u"密码修改成功！"_s
            + (asking.isEmpty() ? u"\n这张卡付款时还不问密码，请在“会员信息管理”里把“消费要密码”改为是。"_s
                                : QString()),
        Sign::Info);
}

} // namespace

QWidget *topUp(Session &session)
{
    const auto post = [](CardWindow &window) {
        checkMoney(window);
        Database &database = window.session().database();
        Values values = knownTo(window);
        // postOnce() calls this only when it holds no key for the card, so saving again after a
        // lost answer doesn't use up another number.
        const auto draw = [&] { return nextNumber(window.session(), u"LCZ"_s); };
        const QString booked = window.postOnce(draw, [&](const QString &number) {
            values.set({ { u"djbh"_s, number }, { u"CashMoney"_s, window.number(u"ye_Add") },
                { u"GiveMoney"_s, window.number(u"GiveMoney") }, { u"IsNo_ZongDian"_s, u"是"_s } });
            database.callDeclared(u"SPC_ZD_Update_Card_ChuZhi"_s, values);
            database.callDeclared(u"SBP_ls_Card_ChongZhi"_s, values);
        });
        window.session().log(window.windowTitle(),
            u"%1 会员卡 %2 充值 %3 元，赠送 %4 元"_s.arg(booked, window.text(u"CardCode"),
                asMoney(window.number(u"ye_Add")), asMoney(window.number(u"GiveMoney"))));
        return booked;
    };
    return new CardWindow(session,
        { .name = u"TFrmCardValueManage"_s,
            .search = { u"CardValueManage"_s, u"储值卡充值管理"_s },
            .draft = u"LCZ草"_s,
            .fields = { number(u"ye"_s, u"余额"_s, true), number(u"ye_Add"_s, u"充值金额"_s),
                number(u"GiveMoney"_s, u"赠送金额"_s), remark },
            .initial = { { u"ye_Add"_s, u"0"_s }, { u"GiveMoney"_s, u"0"_s } },
            .first = u"ye_Add"_s,
            .last = { u"GiveMoney"_s },
            .reportCode = u"CardValueManage"_s,
            .printed
            = { u"djbh#单据编号"_s, u"CardName#会员名称"_s, u"CardCode#会员卡号"_s, u"CardType#卡类型"_s, u"ye#余额"_s,
                u"ye_Add#充值金额"_s, u"PhoneNumber#联系方法"_s, u"GiveMoney#赠送金额"_s, u"Remark#备注"_s },
            .post = post });
}

QWidget *changePoints(Session &session)
{
    const auto post = [](CardWindow &window) {
        // CardID is read-only and filled by showCard(), so it is empty when no usable card was
        // found. Nothing can be typed there, hence a plain Refused that leaves the focus alone.
        if (window.text(u"CardID").isEmpty())
            throw Refused(u"会员卡内码不能为空,请重新填写！"_s);
        // Text that isn't a number also reads as zero in number() and is refused here.
        if (window.number(u"jifen_add") == 0)
            window.refuse(u"jifen_add", u"积分加减数不能填写零,请重新填写！"_s);
        Session &session = window.session();
        const QString doubt = doubtOfPoints(session, u"积分加减"_s, window.number(u"jifen_add"));
        if (!doubt.isEmpty() && !ask(&window, doubt + u"\n确定要保存吗？"_s, { .sign = Sign::Warning }))
            window.refuse(u"jifen_add", {});
        const QString change
            = u"会员卡 %1 积分加减 %2"_s.arg(window.text(u"CardCode"), formatted(window.number(u"jifen_add")));
        mayChangeCard(&window, session, change, window.number(u"jifen_add"));
        // Filled from the answer inside the callback. The key of postOnce() is a Guid that goes
        // along as call_id; the user gets djbh_new, so the result of postOnce() itself is left
        // aside.
        QString number;
        window.postOnce(NewGuid, [&](const QString &key) {
            Values values = knownTo(window);
            values.set({ { u"djbs"_s, u"LJF"_s }, { u"call_id"_s, key } });
            number = session.database().callDeclared(u"SBP_ls_jifen_Update"_s, values).first().text(u"djbh_new");
        });
        session.log(window.windowTitle(), number + u' ' + change);
        // Read again after the posting, so the backup holds the points as they are now, not those
        // on the form.
        Dataset card(session.database());
        card.open(u"select CardID, CardCode, CardName, CardType, PhoneNumber, ye, jifen, BenDianJiFen "
                  "from Base_Info_Card where CardID = :CardID and beactive = '是'"_s,
            knownTo(window));
        backUpBill(session.today(), number, u"mast"_s, card);
        return number;
    };
    // CardID is listed as a visible field, so CardWindow doesn't add its hidden one.
    return new CardWindow(session,
        { .name = u"TFrmCard_jifen_Manage"_s,
            .search = { u"Card_jifen_Manage"_s, u"会员卡积分管理"_s },
            .draft = u"LJF草"_s,
            .fields = { { .name = u"CardID"_s, .caption = u"会员卡内码"_s, .readOnly = true },
                number(u"jifen"_s, u"积分"_s, true), number(u"BenDianJiFen"_s, u"本店积分"_s, true),
                number(u"jifen_add"_s, u"积分加减"_s), remark },
            .initial = { { u"jifen_add"_s, u"0"_s } },
            .first = u"jifen_add"_s,
            .last = { u"jifen_add"_s },
            .reportCode = u"Card_jifen_Manage"_s,
            .printed = { u"CardID#会员内码"_s, u"djbh#单据编号"_s, u"CardName#会员名称"_s, u"CardCode#会员卡号"_s,
                u"CardType#卡类型"_s, u"jifen#积分"_s, u"BenDianJiFen#本店积分"_s, u"PhoneNumber#联系方法"_s,
                u"jifen_Add#积分增减"_s, u"Remark#备注"_s },
            .post = post });
}

QWidget *changeCardPassword(Session &session)
{
    auto *const window = new CardWindow(session,
        { .name = u"TFrmCardChangePassword"_s,
            .search = { u"CardValueManage"_s, u"储值卡充值管理"_s },
            .fields = { number(u"ye"_s, u"余额"_s, true), { .name = u"old"_s, .caption = u"原密码"_s },
                { .name = u"password"_s, .caption = u"新密码"_s, .required = true },
                { .name = u"again"_s, .caption = u"确认密码"_s, .required = true }, remark },
            .first = u"old"_s,
            .last = { u"again"_s },
            .question = u"确定要修改储值卡密码吗？"_s,
            .post = storePassword,
            .onPosted = tellOfPassword });
    // The fields exist once the window is built, so their echo mode is set afterwards. The cast
    // isn't checked at run time: these three must stay fields whose widget is a QLineEdit.
    for (const QString &secret : { u"old"_s, u"password"_s, u"again"_s })
        static_cast<QLineEdit *>(window->fields().field(secret)->widget())->setEchoMode(QLineEdit::Password);
    return window;
}
