#pragma once

#include "platform/data/Errors.h"

// The cashier can mend it in this field.
class FieldRefused : public Refused
{
public:
    FieldRefused(const QString &field, const QString &text)
        : Refused(text)
        , field(field)
    {
    }

    QString field;
};

// The line can't be sold so, and goes back to what it was before.
class Withdrawn : public Refused
{
public:
    using Refused::Refused;
};

// And its name.
const inline QString prescribedOnly = QStringLiteral("此处方药必须凭医师处方购买,并请执业药师审核通过方能销售!\n"),
                     onPrescription = prescribedOnly + QStringLiteral("请先按 Ctrl+L 录入处方单。\n");

const inline QString lockedGoods = QStringLiteral(
    "此商品已经被锁定,不能销售,请联系质管部处理!\n顾客退货请到“零售POS退货”，没有小票可按日期和商品查找。");

// A bill has waited, and its member's card is blocked by now.
inline QString cardLost(const QString &code)
{
    return QStringLiteral("会员卡 %1 已停用或挂失，本单按非会员价格计算").arg(code);
}
