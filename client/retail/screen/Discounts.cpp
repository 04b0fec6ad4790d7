#include "client/retail/screen/BillCommands.h"
#include "client/retail/screen/BillScreen.h"
#include "client/shell/LowestRate.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

QString amount(double number, int decimals = 2) { return formatted(number, u"0."_s + QString(decimals, u'0')); }

// Enter in any field goes to 确定, and the others follow what was typed.
class DiscountDialog : public Dialog
{
public:
    DiscountDialog(QWidget *at, const QString &title, const QList<FieldSpec> &specs)
        : Dialog(at, title)
        , form(new FieldForm(specs, FieldForm::Dialog))
        , fields(form->fields())
    {
        content()->addWidget(form, 1);
        content()->addWidget(look::makeLabel(u"打八折填写 80，打八五折填写 85"_s, look::Text::Note));
    }

    bool ask(const std::function<void()> &check)
    {
        QPushButton *const confirm = addConfirm(u"确  定(&Z)"_s, [this, check] {
            fields.collect();
            check();
        });
        addCancel(u"取 消(&X)"_s);
        fields.onKey = [confirm](Field &, const QKeyEvent &key) {
            if (key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter)
                return false;
            confirm->setFocus();
            return true;
        };
        resize(520, sizeHint().height());
        fields.focusFirst();
        return exec() == QDialog::Accepted;
    }
    double number(QStringView field) const { return fields.text(field).toDouble(); }

    FieldForm *form;
    FieldGroup &fields;
};

// A rate is one of what the goods cost now.
void settleGoods(BillScreen &screen)
{
    screen.store();
    if (screen.lines().rows().isEmpty())
        throw Refused(u"没有商品可以打折!"_s);
    screen.lines().followShop();
}

} // namespace

void discountLine(BillScreen &screen)
{
    screen.log(u"单品打折"_s);
    settleGoods(screen);
    const Dataset &line = screen.lines().rows();
    const double quantity = line.number(u"shl"), listed = line.number(u"ysje");
    if (quantity == 0 || listed == 0)
        throw Refused(u"此商品没有零售价，不能打折!"_s);

    const auto shown = [](const QString &name, const QString &caption, int width = 1) {
        return FieldSpec{ .name = name, .caption = caption, .width = width, .readOnly = true };
    };
    const auto number = [](const QString &name, const QString &caption, bool readOnly = false) {
        return FieldSpec{ .name = name, .caption = caption, .kind = FieldSpec::Number, .readOnly = readOnly };
    };
    DiscountDialog dialog(&screen, u"单品折扣-单品修改金额"_s,
        { shown(u"spmch"_s, u"商品名称"_s, 2), shown(u"shpgg"_s, u"规格"_s), shown(u"dw"_s, u"单位"_s),
            shown(u"shengccj"_s, u"生产厂家"_s, 2), number(u"shl"_s, u"数量"_s, true),
            number(u"lshj"_s, u"零售价"_s, true), number(u"ysje"_s, u"应收金额"_s, true),
            number(u"koul"_s, u"折       扣"_s), number(u"sshje"_s, u"实收金额"_s), number(u"dj"_s, u"单   价"_s) });
    FieldGroup &fields = dialog.fields;
    fields.setValues(line.values());
    const auto show = [&](double paid, double rate, double price) {
        fields.setValues({ { u"koul"_s, amount(rate) }, { u"sshje"_s, amount(paid) }, { u"dj"_s, amount(price, 4) } });
    };
    show(line.number(u"sshje"), line.number(u"koul"), line.number(u"dj"));
    fields.onLeave = [&](Field &field, bool changed) {
        if (!changed || field.text().isEmpty())
            return;
        const double typed = field.text().toDouble();
        if (field.name() == u"koul")
            show(listed * typed / 100, typed, listed * typed / 100 / quantity);
        else if (field.name() == u"sshje")
            show(typed, typed / listed * 100, typed / quantity);
        else
            show(typed * quantity, rounded(typed * quantity) / listed * 100, typed);
    };
    const bool isGiven = dialog.ask([&] {
        if (fields.text(u"dj").isEmpty())
            throw Refused(u"单价不允许为空!"_s);
        if (fields.text(u"sshje").isEmpty())
            throw Refused(u"金额不允许为空!"_s);
        confirmRate(dialog.form, dialog.number(u"koul"));
        screen.lines().discount(dialog.number(u"dj"));
    });
    if (isGiven)
        screen.focusGoods();
}

void discountBill(BillScreen &screen)
{
    screen.log(u"整单折扣"_s);
    settleGoods(screen);
    DiscountDialog dialog(&screen, u"零售整单折扣"_s,
        { { .name = u"ysje"_s, .caption = u"应收金额"_s, .kind = FieldSpec::Number, .width = 2, .readOnly = true },
            { .name = u"koul"_s, .caption = u"折       扣"_s, .kind = FieldSpec::Number },
            { .name = u"sshje"_s, .caption = u"实收金额"_s, .kind = FieldSpec::Number } });
    FieldGroup &fields = dialog.fields;
    fields.setValues({ { u"ysje"_s, amount(screen.lines().totals().listed) }, { u"koul"_s, 100 },
        { u"sshje"_s, amount(screen.lines().discounted(100)) } });
    fields.onLeave = [&](Field &field, bool changed) {
        if (!changed || field.text().isEmpty())
            return;
        const bool isRate = field.name() == u"koul";
        const double typed = field.text().toDouble();
        fields.setText(isRate ? u"sshje" : u"koul",
            isRate ? amount(screen.lines().discounted(typed)) : formatted(screen.lines().rateFor(typed)));
    };
    const double before = screen.lines().totals().paid;
    const bool isGiven = dialog.ask([&] {
        if (fields.text(u"koul").isEmpty()) {
            fields.focusFirst();
            throw Refused(u"折扣不能为空,请重新填写!"_s);
        }
        const double rate = dialog.number(u"koul");
        confirmRate(dialog.form, rate);
        const double now = rate <= 100 ? screen.lines().discounted(rate) : 0;
        const QString question = rate == 100
            ? u"已打的折扣会全部取消，实收从 %1 元变为 %2 元。\n确定要取消折扣吗？"_s
            : u"单品已经打过更低的折扣，整单折扣会代替它，实收从 %1 元变为 %2 元。\n仍要整单打折吗？"_s;
        if (now > before && !ask(&screen, question.arg(asMoney(before), asMoney(now))))
            throw Refused();
        screen.lines().discountAll(rate);
    });
    if (!isGiven)
        return;
    screen.focusGoods();
    const bool hasChanged = screen.lines().totals().paid != before;
    tell(&screen, hasChanged ? u"整单打折完成!"_s : u"商品的价格本来就不高于这个折扣，没有变化"_s, Sign::Info);
}
