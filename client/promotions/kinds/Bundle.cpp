#include "client/promotions/kinds/Parts.h"

using namespace Qt::StringLiterals;
using namespace parts;

// Several articles together, each at its own price. The cashier chooses a bundle; BillLines knows which pieces belong
// to whole ones.
PromotionKind bundle()
{
    return { .kind = Bundle,
        .isTogether = true,
        .mayBeFree = true,
        .series = u"CKB"_s,
        .page = u"捆绑"_s,
        .save = u"保存（捆绑）(&S)"_s,
        .note = u"捆绑促销方案制作"_s,
        .needed = { named(u"捆绑促销方案名称不能为空！"_s) },
        .none = u"捆绑促销商品明细项不能为空,请添加商品！"_s,
        .notZero = { { u"cxshl"_s, u"促销数量不能为零,请修改促销数量!"_s } },
        .columns = { typed(u"cxshl"_s, u"促销数量"_s), typed(u"cxjg"_s, u"促销价"_s), listPrice, special },
        .layout = { KeptLayout::OwnColumns, u"cuxfamx_4"_s },
        .typed = { u"cxshl"_s, u"cxjg"_s },
        .done = u"捆绑促销单保存完成"_s };
}
