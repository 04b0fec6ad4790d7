#include "platform/data/Rounding.h"
#include "tests/client/documents/KeyedDocument.h"
#include "tests/client/world/Shop.h"

namespace {

const QStringList suppliers{ u"01010001"_s, u"01010002"_s }, customers{ u"02010001"_s, u"02030001"_s };
const QMap<QString, QString> places{ { u"HWI00000001"_s, u"营业大厅"_s }, { u"HWI00000002"_s, u"常温库"_s } };

// What can't be saved is thrown away.
struct Draft : KeyedDocument
{
    using KeyedDocument::KeyedDocument;
    ~Draft() { document.deletedata(); }
};

QString shownShelf(const Dataset &line) { return onShelf(line.text(u"hw"), line.text(u"spbh"), line.text(u"pihao")); }

void keep(World &world, const Paper &paper)
{
    for (const Moved &goods : paper.goods)
        world.move(goods, paper.owner);
    world.papers += paper;
}

// One to three lines of ordinary goods.
void fillLines(KeyedDocument &keyed, World &world, Dice &dice, const std::function<void(const QString &article)> &fill)
{
    const QStringList articles = world.tags.keys();
    for (int count = dice.upTo(3); count > 0; --count) {
        const QString article = dice.oneOf(articles);
        keyed.document.lines().append();
        keyed.typeCell(u"spbh"_s, article);
        fill(article);
        keyed.document.lines().post();
    }
}

bool buy(Shop &shop, Dice &dice)
{
    Draft keyed(dice.oneOf(shop.offices)->session, u"120"_s);
    Paper paper{ .type = u"120"_s, .number = {}, .partner = dice.oneOf(suppliers), .owner = {}, .goods = {} };
    const QString place = dice.oneOf(places.keys());
    keyed.type(u"danwbh"_s, paper.partner);
    keyed.type(u"huowname"_s, places.value(place));
    fillLines(keyed, shop.world, dice, [&](const QString &article) {
        const QString batch = u"P%1"_s.arg(dice.upTo(3));
        const int pieces = dice.upTo(20);
        const qint64 price = 300 + dice.upTo(500);
        keyed.typeCell(u"pihao"_s, batch);
        keyed.typeCell(u"baozhiqi"_s, u"260101"_s);
        keyed.typeCell(u"sxrq"_s, u"203012"_s);
        keyed.typeCell(u"shl"_s, QString::number(pieces));
        keyed.typeCell(u"hshj"_s, QString::number(amount(price)));
        paper.goods += { article, {}, onShelf(place, article, batch), hundredths(pieces), pieces * price };
    });
    paper.number = keyed.save();
    paper.owner = u"owed to "_s + paper.partner;
    keep(shop.world, paper);
    return true;
}

bool deliver(Shop &shop, Dice &dice)
{
    Draft keyed(dice.oneOf(shop.offices)->session, u"220"_s);
    Paper paper{ .type = u"220"_s, .number = {}, .partner = dice.oneOf(customers), .owner = {}, .goods = {} };
    keyed.type(u"danwbh"_s, paper.partner);
    fillLines(keyed, shop.world, dice, [&](const QString &article) {
        const int pieces = dice.upTo(5);
        const qint64 price = shop.world.tags.value(article).price - dice.upTo(50);
        keyed.typeCell(u"shl"_s, QString::number(pieces));
        keyed.typeCell(u"hshj"_s, QString::number(amount(price)));
        paper.goods += { article, shownShelf(keyed.document.lines()), {}, hundredths(pieces), pieces * price };
    });
    keyed.lines.mark(u"合格"_s, true);
    paper.number = keyed.save();
    paper.owner = u"owed by "_s + paper.partner;
    keep(shop.world, paper);
    return true;
}

bool carry(Shop &shop, Dice &dice)
{
    Draft keyed(dice.oneOf(shop.offices)->session, u"314"_s);
    Paper paper{ .type = u"314"_s, .number = {}, .partner = {}, .owner = {}, .goods = {} };
    const QStringList ends = places.keys();
    const bool isBack = dice.oneIn(2);
    const QString from = ends.at(isBack), to = ends.at(!isBack);
    keyed.type(u"dchwname"_s, places.value(from));
    keyed.type(u"drhwname"_s, places.value(to));
    fillLines(keyed, shop.world, dice, [&](const QString &article) {
        const int pieces = dice.upTo(5);
        keyed.typeCell(u"shl"_s, QString::number(pieces));
        const QString batch = keyed.document.lines().text(u"pihao");
        paper.goods += { article, onShelf(from, article, batch), onShelf(to, article, batch), hundredths(pieces), 0 };
    });
    paper.number = keyed.save();
    keep(shop.world, paper);
    return true;
}

// All lines of a document, or some.
bool reverse(Shop &shop, Dice &dice)
{
    if (shop.world.papers.isEmpty())
        return false;
    Paper &paper = dice.oneOf(shop.world.papers);
    Draft keyed(dice.oneOf(shop.offices)->session, paper.type);
    keyed.clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == paper.number; };
    keyed.command(u"jxdjchongh"_s);
    Dataset &lines = keyed.document.lines();
    if (lines.isEmpty())
        return false;
    if (lines.count() > 1 && dice.oneIn(2)) {
        lines.moveTo(dice.upTo(lines.count()) - 1);
        lines.remove();
    }
    QList<Moved> gone;
    lines.eachRow([&] {
        const auto found = std::ranges::find_if(paper.goods, [&](const Moved &each) {
            return each.article == lines.text(u"spbh") && each.pieces == std::abs(hundredths(lines.number(u"shl")))
                && each.money == std::abs(hundredths(lines.number(u"hsje")))
                && (each.from + each.to).endsWith(lines.text(u"pihao")) && !gone.contains(each);
        });
        if (found == paper.goods.end())
            throw Difference{ u"%1 has no such line any more: %2"_s.arg(paper.number, lines.text(u"spbh")) };
        gone += *found;
    });
    keyed.save();
    for (const Moved &each : gone) {
        shop.world.move(each, paper.owner, -1);
        paper.goods.removeOne(each);
    }
    return true;
}

} // namespace

const QList<Kind> documents{ { "buy", 2, buy }, { "deliver", 2, deliver }, { "carry", 1, carry },
    { "reverse", 2, reverse } };
