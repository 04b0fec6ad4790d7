#include "client/basedata/GoodsPicker.h"

#include "client/shell/GridLayouts.h"

using namespace Qt::StringLiterals;

Ttongy_sp::Ttongy_sp(QWidget *at, Session &session, Dataset &goods, const QString &scheme)
    : RowPicker(at, goods,
        { .title = u"通用商品资料选择"_s,
            .columns = layoutColumns(session, { KeptLayout::OwnColumns, scheme }, &goods),
            .storeLayout = [this, &session, scheme](const QList<GridColumn> &) {
                storeLayout(grid(), session, { KeptLayout::OwnColumns, scheme });
            } })
{
}
