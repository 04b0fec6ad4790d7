/*
 * Describes four screens that link the records of two tables, and registers them beside the
 * prepayment page. Each builder function returns a LinkMapKind: an owners side and a things side,
 * each with its query, sort order, key, search columns and grid columns, then the link table and
 * the texts of the screen. registerMaps() hands over the builders as function pointers, so a
 * description is put together when its module is opened. The sides used by two screens stand as
 * constants and are copied into each description.
 */
#include "client/basedata/maps/LinkMap.h"
#include "client/basedata/maps/Prepayment.h"

using namespace Qt::StringLiterals;

namespace {

// Things for the staff screen and owners for the teams screen, so a change here reaches both. The
// fields named in order, key, searched and columns all come from the select list; a further one
// has to be added there as well.
const LinkMapKind::Side branches{
    .name = u"分店"_s,
    .rows = u"select fdmch, fdbs, zjm from Chain_Info_FenDian where beactive = '是'"_s,
    .order = u"fdmch"_s,
    .key = u"fdbs"_s,
    .searched = { u"fdbs"_s, u"fdmch"_s, u"zjm"_s },
    .columns = { { .field = u"fdmch"_s, .title = u"分店名称"_s, .width = 160 },
        { .field = u"fdbs"_s, .title = u"分店标识"_s, .width = 80 },
        { .field = u"zjm"_s, .title = u"助记码"_s, .width = 80 } },
    .search = u"查找分店(&J)"_s,
};

// Used by locations and by goods. The key jwhID is selected but isn't among the columns, so the
// user sees name and code while the links go by the id.
const LinkMapKind::Side shelves{
    .name = u"架位号"_s,
    .rows = u"select jwhCode, jwhName, zjm, jwhID from Base_Info_jwh where beactive = '是'"_s,
    .order = u"jwhCode"_s,
    .key = u"jwhID"_s,
    .searched = { u"jwhCode"_s, u"jwhName"_s, u"zjm"_s },
    .columns = { { .field = u"jwhName"_s, .title = u"架位号名称"_s, .width = 140 },
        { .field = u"jwhCode"_s, .title = u"架位号编号"_s, .width = 100 } },
    .search = u"助记码/条码查找架位号(&J)"_s,
};

// The employee is the owner here and branches are added to him, although the title names the
// branch first.
LinkMapKind staffOfBranches()
{
    // A copy, because the shared constant must keep its order by name for the teams screen.
    LinkMapKind::Side things = branches;
    things.order = u"fdbs"_s;
    // Designated initializers have to follow the order in which LinkMapKind declares its members.
    // What is left out, here save, onlyOnce and note, keeps its default.
    return { .owners = { .name = u"员工"_s,
                 .rows = u"select ZhyName, ZhyCode, SexID, ZhyID, zjm from S_Info_ZhiYuan where beactive = '是'"_s,
                 .order = u"ZhyName"_s,
                 .key = u"ZhyID"_s,
                 .searched = { u"ZhyCode"_s, u"ZhyName"_s, u"zjm"_s },
                 .columns = { { .field = u"ZhyName"_s, .title = u"职员姓名"_s, .width = 120 },
                     { .field = u"ZhyCode"_s, .title = u"职员编号"_s },
                     { .field = u"SexID"_s, .title = u"性别"_s, .width = 50 } },
                 .search = u"查找员工(&Z)"_s },
        .things = things,
        .table = u"Chain_FenDianVSZhiYuan"_s,
        .layout = u"Chain_FenDianVSZhiYuan"_s,
        .title = u"连锁分店对应员工"_s,
        .all = u"显示全部员工(&R)"_s,
        .free = u"显示无分店员工"_s,
        .add = u"添  加分店"_s,
        .remove = u"删  除分店"_s,
        .added = u"添加分店成功!"_s,
        .removed = u"删除分店成功!"_s };
}

// The reverse of the staff screen: the branch is the owner and teams are added to it. It is the
// one description here that sets save, the caption for storing a workload.
LinkMapKind teamsOfBranches()
{
    LinkMapKind::Side owners = branches;
    // On these screens the owners' search answers to Alt+Z and the things' search to Alt+J.
    // Branches carry J as things, so as owners they need the other letter, or both searches would
    // claim the same key.
    owners.search = u"查找分店(&Z)"_s;
    return { .owners = owners,
        .things = { .name = u"班组"_s,
            .rows = u"select bzname, bzcode, zjm, bzid from Info_banzu where beactive = '是'"_s,
            .order = u"bzcode"_s,
            .key = u"bzid"_s,
            .searched = { u"bzcode"_s, u"bzname"_s, u"zjm"_s },
            .columns = { { .field = u"bzname"_s, .title = u"班组名称"_s, .width = 140 },
                { .field = u"bzcode"_s, .title = u"班组编号"_s } },
            .search = u"查找班组(&J)"_s },
        .table = u"Chain_FenDianVSBanZu"_s,
        .layout = u"Chain_FenDianVSBanZu"_s,
        .title = u"连锁分店对应班组"_s,
        .all = u"显示全部分店(&R)"_s,
        .free = u"显示无班组分店"_s,
        .add = u"添  加班组"_s,
        .remove = u"删  除班组"_s,
        .added = u"添加班组成功!"_s,
        .removed = u"删除班组成功!"_s,
        .save = u"保存任务量(&S)"_s };
}

// The join leaves out locations whose branch isn't marked '是' in IsNo_BenDian. A shelf may belong
// to one location, which is why this screen sets onlyOnce and tells the user so in its note.
LinkMapKind shelvesOfLocations()
{
    return { .owners
        = { .name = u"货位"_s,
            .rows = u"select h.huowname, h.hwbh, h.hw, h.zjm from huoweizl h join Chain_Info_FenDian f using (fdbs) "
                    "where h.beactive = '是' and f.IsNo_BenDian = '是'"_s,
            .order = u"huowname"_s,
            .key = u"hw"_s,
            .searched = { u"huowname"_s, u"hwbh"_s, u"zjm"_s },
            .columns = { { .field = u"huowname"_s, .title = u"货位名称"_s, .width = 140 },
                { .field = u"hwbh"_s, .title = u"货位编号"_s } },
            .search = u"查找货位(&Z)"_s },
        .things = shelves,
        .table = u"jwh_vs_hw"_s,
        .layout = u"jwh_vs_hw"_s,
        .title = u"架位号对应货位设定"_s,
        .all = u"显示全部货位(&R)"_s,
        .free = u"显示无架位号货位"_s,
        .add = u"增加(&A)"_s,
        .remove = u"删除(&D)"_s,
        .added = u"增加架位号成功!"_s,
        .removed = u"删除成功!"_s,
        .onlyOnce = true,
        .note = u"注意：一个架位号只能对应一个货位，架位号都是唯一的，一个架位号不允许用到2个货位上"_s };
}

// The exists keeps goods with at least one row in hwsp and still lists each once: with three such
// rows a join would give the article three times. PostgreSQL allows the empty select list, since
// just the presence of a row counts.
LinkMapKind shelvesOfGoods()
{
    return { .owners = { .name = u"商品"_s,
                 .rows = u"select g.spmch, g.shpgg, g.shengccj, g.spid, g.spbh, g.zjm, g.sptm from spkfk g "
                         "where g.beactive = '是' and exists (select from hwsp h where h.spid = g.spid)"_s,
                 .order = u"spmch"_s,
                 .key = u"spid"_s,
                 .searched = { u"spbh"_s, u"spmch"_s, u"zjm"_s, u"sptm"_s },
                 .columns = { { .field = u"spmch"_s, .title = u"商品名称"_s, .width = 140 },
                     { .field = u"shpgg"_s, .title = u"规格"_s, .width = 90 },
                     { .field = u"shengccj"_s, .title = u"生产厂商"_s } },
                 .search = u"助记码/条码查找商品(&Z)"_s },
        .things = shelves,
        .table = u"jwh_vs_spid"_s,
        .layout = u"jwh_vs_hw"_s,
        .title = u"架位号对应商品设定"_s,
        .all = u"显示全部商品(&R)"_s,
        .free = u"显示无架位号商品"_s,
        .add = u"添  加架位号"_s,
        .remove = u"删  除架位号"_s,
        .added = u"添加架位号成功!"_s,
        .removed = u"删除商品架位号成功!"_s };
}

} // namespace

void registerMaps(Modules &modules)
{
    // The inner lambda is kept after this function has returned, so it holds the pointer by value;
    // the reference to modules serves the outer one during registration alone.
    const auto add = [&modules](const QString &name, LinkMapKind (*kind)()) {
        modules.add(name, [kind](Session &session, const ModuleCall &) { return new LinkMap(session, kind()); });
    };
    add(u"FrmFenDianVSZhiYuan"_s, staffOfBranches);
    add(u"FrmFenDianVSBanZu"_s, teamsOfBranches);
    add(u"FrmJwh_vs_hw"_s, shelvesOfLocations);
    add(u"Frmjwh_vs_spid"_s, shelvesOfGoods);
    // Not a LinkMap and without a description to build, so it goes past the helper.
    modules.add(u"FrmDanWei_yfk"_s, [](Session &session, const ModuleCall &) { return new TFrmDanWei_yfk(session); });
}
