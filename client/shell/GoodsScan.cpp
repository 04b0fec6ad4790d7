#include "client/shell/GoodsScan.h"

#include "client/shell/Session.h"
#include "platform/widgets/Scans.h"

using namespace Qt::StringLiterals;

void takeGoodsScans(QWidget *window, Session &session, const std::function<void(const QString &barcode)> &add,
    const std::function<bool()> &mayAdd)
{
    takeKnownScans(window, add, [&session, mayAdd](const QString &code) {
        return mayAdd() && code.size() >= 8 // shorter ones are numbers that people type
            && !session.database()
                    .run(u"select from spkfk where sptm = :code limit 1"_s, { { u"code"_s, code } })
                    .isEmpty();
    });
}
