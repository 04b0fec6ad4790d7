#include "client/stock/OldCountSheets.h"
#include "client/stock/Stock.h"
#include "client/worksheet/WorkSheet.h"
#include "tests/client/world/Shop.h"

namespace {

const QString hall = u"HWI00000001"_s;

// Nobody notices it before the next count. More than there should be is as likely.
bool lose(Shop &shop, Dice &dice)
{
    World &world = shop.world;
    QStringList shelves;
    for (const QString &shelf : world.things.keys())
        if (shelf.startsWith(hall) && world.tags.contains(shelf.section(u' ', 1, 1)) && world.there(shelf) > 1000)
            shelves += shelf;
    if (shelves.isEmpty())
        return false;
    world.lost[dice.oneOf(shelves)] += 100 * (dice.upTo(5) - 2);
    return true;
}

bool beginCount(Shop &shop, Dice &dice)
{
    Office &office = *dice.oneOf(shop.offices);
    if (shop.world.counts.size() > 2)
        return false;
    Values sheet = office.session.context();
    if (dice.oneIn(3)) {
        sheet.set({ { u"djlx"_s, u"324"_s }, { u"head"_s, uR"({"huowname": "营业大厅"})"_s },
            { u"quantity"_s, u"所有商品"_s }, { u"class"_s, u"ALL"_s } });
        const Rows made = office.database.callDeclared(u"save_old_count"_s, sheet);
        shop.world.counts += Count{ .number = made.first().text(u"djbh_new"), .isOld = true };
        return true;
    }
    sheet.set({ { u"GuidLock"_s, QString::number(dice.upTo(1000000)) }, { u"InfoSelectWay"_s, u"jwh"_s },
        { u"hw"_s, hall }, { u"all_kucun"_s, u"是"_s }, { u"jwhID"_s, u"ALL"_s }, { u"jwhCode"_s, u"ALL"_s },
        { u"jwhName"_s, u"全部"_s }, { u"huowname"_s, u"营业大厅"_s }, { u"rq"_s, office.session.today() },
        { u"bm"_s, QString() }, { u"bgy"_s, QString() } });
    office.database.callDeclared(u"SBP_PanDian_New_GetRecords"_s, sheet);
    const Rows made = office.database.callDeclared(u"SBP_PanDian_New_SaveRecords"_s, sheet);
    shop.world.counts += Count{ .number = made.first().text(u"djbh_new") };
    return true;
}

// Some lines, as they lie on the shelf at this moment.
bool count(Shop &shop, Dice &dice)
{
    World &world = shop.world;
    if (world.counts.isEmpty())
        return false;
    Count &sheet = dice.oneOf(world.counts);
    Session &session = dice.oneOf(shop.offices)->session;
    const std::unique_ptr<WorkSheet> window(static_cast<WorkSheet *>(sheet.isOld
            ? countOldSheet(session, u"324 "_s + sheet.number)
            : shop.modules.find(u"FrmPanDian_Input"_s)
                  ->make(session, { .function = {}, .caption = {}, .parameter = {} })));
    if (!sheet.isOld)
        window->call(u"SBP_PanDian_Input_GetRecords"_s, { { u"djbh"_s, sheet.number }, { u"pdmx_all"_s, u"是"_s } });
    Dataset &lines = window->lines();
    for (int row = 0; row < lines.count(); ++row) {
        const QString shelf = onShelf(hall, lines.textAt(row, u"spbh"), lines.textAt(row, u"pihao"));
        if (!world.tags.contains(lines.textAt(row, u"spbh")) || world.there(shelf) < 0 || dice.oneIn(2))
            continue;
        lines.moveTo(row);
        lines.enter(u"shpshl", QString::number(amount(world.there(shelf))));
        lines.settle();
        sheet.seen[shelf] = { ++world.clock, world.lost.value(shelf) };
    }
    window->close();
    return true;
}

bool postCount(Shop &shop, Dice &dice)
{
    World &world = shop.world;
    if (world.counts.isEmpty())
        return false;
    const Count sheet = dice.oneOf(world.counts);
    Office &office = *dice.oneOf(shop.offices);
    Values known = office.session.context();
    known.set({ { u"djbh"_s, sheet.number }, { u"rq"_s, QString() }, { u"bm"_s, QString() }, { u"bgy"_s, QString() } });
    if (sheet.isOld) {
        office.database.callDeclared(u"SBP_PanDian_jizhang"_s, known);
    } else {
        office.database.callDeclared(u"SBP_PanDian_Tally_GetRecords"_s, known);
        office.database.callDeclared(u"SBP_PanDian_Tally_pdb"_s, known);
    }
    for (auto each = sheet.seen.cbegin(); each != sheet.seen.cend(); ++each)
        world.learn(each.key(), each.value());
    world.counts.removeIf([&](const Count &other) { return other.number == sheet.number; });
    return true;
}

} // namespace

const QList<Kind> counting{ { "lose or find", 3, lose }, { "begin a count", 1, beginCount }, { "count", 3, count },
    { "post a count", 2, postCount } };
