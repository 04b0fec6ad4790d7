/*
 * Lets chance lose goods in the hall, has them counted and corrects their batch numbers, while a
 * model of the shop follows what the program ought to book. A count lives over several steps: it
 * is begun, its lines are keyed in at a desk, and posting hands what was seen to the model and
 * takes the count off the list. Its window can stay open in between, so the step that types must
 * expect a sheet that was posted meanwhile. A step returns false when it finds nothing to do.
 */
#include "client/stock/OldCountSheets.h"
#include "client/stock/Stock.h"
#include "client/worksheet/SideList.h"
#include "client/worksheet/WorkSheet.h"
#include "tests/client/documents/KeyedDocument.h"
#include "tests/client/world/Shop.h"
#include "tests/support/TestUser.h"

#include <QScopeGuard>

namespace {

// Keys of shelves begin with the place; the article and the batch follow, divided by spaces. That
// is why section 1 is the article and section 2 the batch.
const QString hall = u"HWI00000001"_s;

// Nobody notices it before the next count. More than there should be is as likely.
bool lose(Shop &shop, Dice &dice)
{
    World &world = shop.world;
    // Quantities are hundredths of a piece: a shelf qualifies with more than ten pieces of an
    // article that has a tag.
    QStringList shelves;
    for (const QString &shelf : world.things.keys())
        if (shelf.startsWith(hall) && world.tags.contains(shelf.section(u' ', 1, 1)) && world.there(shelf) > 1000)
            shelves += shelf;
    if (shelves.isEmpty())
        return false;
    // The factor runs from -1 to 3, so lost changes by -100 to 300, and not at all when the dice
    // show 2.
    world.lost[dice.oneOf(shelves)] += 100 * (dice.upTo(5) - 2);
    return true;
}

bool beginCount(Shop &shop, Dice &dice)
{
    Office &office = *dice.oneOf(shop.offices);
    // No new one is begun while three are under way.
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
    // Both calls get the same values with the same GuidLock, in this order. The number of the new
    // count is in the answer to the second.
    office.database.callDeclared(u"SBP_PanDian_New_GetRecords"_s, sheet);
    const Rows made = office.database.callDeclared(u"SBP_PanDian_New_SaveRecords"_s, sheet);
    shop.world.counts += Count{ .number = made.first().text(u"djbh_new") };
    return true;
}

// Takes a sheet to a desk.
std::unique_ptr<QWidget> takeSheet(Shop &shop, Session &session, const Count &sheet)
{
    if (sheet.isOld)
        return std::unique_ptr<QWidget>(countOldSheet(session, u"324 "_s + sheet.number));
    // The window comes empty from its module. The number has to be in the head before the lines
    // can be fetched for it.
    std::unique_ptr<QWidget> taken(
        shop.modules.find(u"FrmPanDian_Input"_s)->make(session, { .function = {}, .caption = {}, .parameter = {} }));
    // Holds as long as the module makes a WorkSheet. The step that counts casts the window of an
    // old sheet in the same way.
    auto &window = static_cast<WorkSheet &>(*taken);
    window.head().setText(u"djbh", sheet.number);
    window.call(u"SBP_PanDian_Input_GetRecords"_s, { { u"pdmx_all"_s, u"是"_s } });
    return taken;
}

// Some lines, as they lie on the shelf at this moment. The sheet can stay open while others go on, also with the same
// one.
bool count(Shop &shop, Dice &dice)
{
    World &world = shop.world;
    Office &office = *dice.oneOf(shop.offices);
    if (!office.count && world.counts.isEmpty())
        return false;
    if (!office.count)
        office.count = takeSheet(shop, office.session, dice.oneOf(world.counts));
    auto &window = static_cast<WorkSheet &>(*office.count);
    // Looked up by its number each time, because other steps add and remove counts while the
    // window is open. If it is gone, nothing may be typed and sheet must not be dereferenced.
    const auto sheet = std::ranges::find(world.counts, window.known().value(u"djbh").toString(), &Count::number);
    const bool isPosted = sheet == world.counts.end();
    Dataset &lines = window.lines();
    for (int row = 0; row < lines.count() && !isPosted; ++row) {
        if (!world.tags.contains(lines.textAt(row, u"spbh")) || dice.oneIn(2))
            continue;
        lines.moveTo(row);
        // Asked anew at each use, since the batch of the line can change while something is
        // entered.
        const auto shelf = [&] { return onShelf(hall, lines.text(u"spbh"), lines.text(u"pihao")); };
        const auto type = [&] {
            if (world.there(shelf()) < 0)
                return;
            // The other desk may have entered this line already, or not. The question is answered
            // with yes if it comes.
            Answer sure(u"已由别人录入"_s, u"Y"_s);
            sure.mustBeAsked = false;
            if (!sheet->isOld && dice.oneIn(9)) { // it has to be looked at again
                lines.enter(u"shpshl", {});
                // What was withdrawn must not be learned when the count is posted.
                sheet->seen.remove(shelf());
                return;
            }
            lines.enter(u"shpshl", QString::number(amount(world.there(shelf()))));
            // Keeps what was missing at this moment. More can be lost before the sheet is posted,
            // and that wasn't counted.
            sheet->seen[shelf()] = { ++world.clock, world.lost.value(shelf()) };
        };
        try {
            type();
        } catch (const Refused &) { // the batch has got another number, or the other desk was faster
            // One more attempt, with the shelf read again. A second refusal goes on to the caller.
            type();
        }
    }
    Answer lost(u"盘点表已经记账或删除，不能再录入\n没有保存，仍要退出吗？"_s, u"Y"_s);
    lost.mustBeAsked = false;
    // A sheet that was posted is given up at once, any other one every second time. The desk is
    // free only if the window agrees to close.
    if ((isPosted || dice.oneIn(2)) && window.close())
        office.count.reset();
    return true;
}

// Of one article, on a document.
bool countAlone(Shop &shop, Dice &dice)
{
    World &world = shop.world;
    KeyedDocument document(dice.oneOf(shop.offices)->session, u"323"_s);
    // Also covers the early return below and whatever throws before the end.
    const auto dropped = qScopeGuard([&] { document.document.discard(); });
    Dataset &lines = document.document.lines();
    document.type(u"huowname"_s, u"营业大厅"_s);
    const QString article = dice.oneOf(world.tags.keys());
    const bool wasWrong = dice.oneIn(3); // a first look goes again when there is a better one
    if (wasWrong) {
        lines.append();
        document.typeCell(u"spbh"_s, article);
        document.typeCell(u"shpshl"_s, QString::number(dice.upTo(9)));
        lines.post();
    }
    lines.append();
    document.typeCell(u"spbh"_s, article);
    const QString shelf = onShelf(hall, lines.text(u"spbh"), lines.text(u"pihao"));
    // The shelf is known only now, because the line shows its batch after the article was typed.
    if (world.there(shelf) < 0)
        return false;
    document.typeCell(u"shpshl"_s, QString::number(amount(world.there(shelf))));
    lines.post();
    // Taken before the other steps run: what they sell or lose afterwards isn't in the number just
    // typed.
    const Seen seen{ ++world.clock, world.lost.value(shelf) };
    if (wasWrong) {
        // The wrong look was appended first, so it is the first line.
        lines.first();
        lines.remove();
    }
    // This very step is among them, so a second document can be opened while the first is unsaved.
    // A refusal there is no fault of this one.
    for (const Kind &kind : selling + counting) // goes on while the document lies open
        if (dice.oneIn(4)) {
            try {
                kind.happens(shop, dice);
            } catch (const Refused &) {
            }
        }
    document.save();
    world.learn(shelf, seen);
    return true;
}

bool postCount(Shop &shop, Dice &dice)
{
    World &world = shop.world;
    QList<Count> counted = world.counts;
    // A count without a single line seen would teach the model nothing, and is left for later.
    counted.removeIf([](const Count &each) { return each.seen.isEmpty(); });
    if (counted.isEmpty())
        return false;
    const Count sheet = dice.oneOf(counted);
    Office &office = *dice.oneOf(shop.offices);
    Values known = office.session.context();
    known.set({ { u"djbh"_s, sheet.number }, { u"rq"_s, QString() }, { u"bm"_s, QString() }, { u"bgy"_s, QString() } });
    if (sheet.isOld) {
        office.database.callDeclared(u"SBP_PanDian_jizhang"_s, known);
    } else {
        office.database.callDeclared(u"SBP_PanDian_Tally_GetRecords"_s, known);
        office.database.callDeclared(u"SBP_PanDian_Tally_pdb"_s, known);
    }
    // Reached only when the database has accepted the count. After a refusal it stays on the list,
    // with all that was seen.
    for (auto each = sheet.seen.cbegin(); each != sheet.seen.cend(); ++each)
        world.learn(each.key(), each.value());
    world.counts.removeIf([&](const Count &other) { return other.number == sheet.number; });
    return true;
}

// Some boxes of one number have been taken for those of another one.
bool correctBatches(Shop &shop, Dice &dice)
{
    World &world = shop.world;
    Office &office = *dice.oneOf(shop.offices);
    // Two spaces mean place, article and a batch without a space in it. At least one whole piece
    // must be there, and it must not have expired.
    QStringList shelves;
    for (const QString &shelf : world.things.keys())
        if (shelf.startsWith(hall) && shelf.count(u' ') == 2 && world.tags.contains(shelf.section(u' ', 1, 1))
            && !world.isExpired(shelf) && world.things.value(shelf) >= 100)
            shelves += shelf;
    if (shelves.isEmpty())
        return false;
    const QString from = dice.oneOf(shelves), article = from.section(u' ', 1, 1), batch = from.section(u' ', 2);
    // Either a batch that the same article already has in the hall, or one from P1 to P5. The
    // spaces around the article keep the filter from finding it inside a longer one.
    const QString right = dice.oneIn(2) ? dice.oneOf(shelves.filter(u' ' + article + u' ')).section(u' ', 2)
                                        : u"P%1"_s.arg(dice.upTo(5));
    if (right == batch)
        return false;
    // Whole pieces, from one to all of them: of 730 there can be 100 to 700.
    const qint64 pieces = 100 * dice.upTo(int(world.things.value(from) / 100));

    const bool isByNumber = dice.oneIn(2);
    // Shared, because the function given to finish keeps the window alive until it is saved.
    const std::shared_ptr<QWidget> made(
        shop.modules.find(isByNumber ? u"KuCun_PiCi_Xiugai"_s : u"Frmupdate_pihao_pici"_s)
            ->make(office.session, { .function = {}, .caption = {}, .parameter = {} }));
    auto &window = static_cast<WorkSheet &>(*made);
    window.head().setText(u"huowname", u"营业大厅"_s);
    SideList &goods = SideList::of(window);
    // The list must be read and the article located first; the window is opened with the spid of
    // that row.
    goods.read();
    goods.rows().locate({ { u"spbh"_s, article } });
    window.open({ { u"hw"_s, hall }, { u"spid"_s, goods.rows().value(u"spid") } });
    Dataset &lines = window.lines();
    // One batch can lie in several rows. To take 500 from rows of 300 and 400, the first gives 300
    // and the second the remaining 200; rows with nothing or less are passed over.
    qint64 rest = pieces;
    for (int row = 0; row < lines.count() && rest > 0; ++row)
        if (const qint64 part = std::min(rest, hundredths(lines.valueAt(row, u"shl").toDouble()));
            lines.textAt(row, u"pihao") == batch && part > 0) {
            lines.moveTo(row);
            lines.enter(u"shl"_s, QString::number(lines.number(u"shl") - amount(part)));
            rest -= part;
        }
    if (rest > 0) // a customer has brought them back, and nobody has booked it yet
        return false;
    if (!lines.locate({ { u"pihao"_s, right } })) {
        lines.append();
        lines.enter(u"pihao"_s, right);
    }
    // Adds exactly what the rows above have given, so the sum of the window stays the same.
    lines.enter(u"shl"_s, QString::number(lines.number(u"shl") + amount(pieces)));
    office.finish(dice, [made, &window, &world, from, to = onShelf(hall, article, right), pieces] {
        Answer twice(u"仍要修改吗"_s, u"Y"_s); // it was counted, too: these are others
        twice.mustBeAsked = false;
        window.letGo(); // stores it, unless somebody has sold some meanwhile
        // The model follows only after letGo has returned. If that throws, the goods stay under
        // their old number here.
        world.move(from, -pieces);
        world.move(to, pieces);
        world.joined += to.section(u' ', 1, 1);
    });
    return true;
}

// What comes back of them is known all the same.
bool clearEmptyBatches(Shop &shop, Dice &dice)
{
    const std::unique_ptr<QWidget> window(
        shop.modules.find(u"KuCun_PiCi_Xiugai"_s)
            ->make(dice.oneOf(shop.offices)->session, { .function = {}, .caption = {}, .parameter = {} }));
    // The command works on the place in the head, so this comes before the action is triggered.
    static_cast<WorkSheet &>(*window).head().setText(u"huowname", u"营业大厅"_s);
    const Answer done(u"清除完成"_s);
    for (QAction *const action : window->actions())
        if (action->text() == u"清除批次数量为零的批号")
            action->trigger();
    return true;
}

} // namespace

// countAlone draws from this list while its document is open, so whatever is added here must bear
// being run in the middle of another step.
const QList<Kind> counting{ { "lose or find", 3, lose }, { "begin a count", 2, beginCount }, { "count", 6, count },
    { "post a count", 2, postCount }, { "count one article", 1, countAlone }, { "correct batches", 2, correctBatches },
    { "clear empty batches", 1, clearEmptyBatches } };
