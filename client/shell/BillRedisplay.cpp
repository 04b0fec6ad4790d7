#include "client/shell/BillRedisplay.h"

#include "client/shell/Modules.h"

using namespace Qt::StringLiterals;

void OpenBillRedisplay(QWidget *at, const QString &djbh)
{
    const bool isRetail = djbh.startsWith(u"XL"_s) || djbh.startsWith(u"XSE"_s);
    if (Workplace *const workplace = Workplace::of(at); workplace && !djbh.isEmpty() && !isRetail)
        workplace->openModule(u"CaXun_recur_Frm"_s, u"单据再现 "_s + djbh, djbh);
}
