#include "client/shell/BillRedisplay.h"

#include "client/shell/Modules.h"

using namespace Qt::StringLiterals;

void OpenBillRedisplay(QWidget *at, const QString &number)
{
    Workplace *const workplace = Workplace::of(at);
    if (!workplace || number.isEmpty() || number.startsWith(u"XL"_s) || number.startsWith(u"XSE"_s))
        return;
    const bool isRetail
        = QStringList{ u"XSL"_s, u"XSQ"_s, u"LHJ"_s }.contains(number.left(3)); // sold, given back, priced
    workplace->openModule(isRetail ? u"caxun_recur_ls"_s : u"CaXun_recur_Frm"_s, u"单据再现 "_s + number, number);
}
