#include "tests/client/documents/KeyedDocument.h"
#include "tests/client/world/Shop.h"

namespace {

const QStringList suppliers{ u"01010001"_s, u"01010002"_s }, customers{ u"02010001"_s, u"02030001"_s };
const QMap<QString, QString> places{ { u"HWI00000001"_s, u"营业大厅"_s }, { u"HWI00000002"_s, u"常温库"_s } };

const QStringList into{ u"120"_s, u"223"_s }, outOf{ u"220"_s, u"123"_s }; // the shop
const QStringList goingBack{ u"121"_s, u"122"_s, u"123"_s, u"221"_s, u"222"_s, u"223"_s };

// Which type follows one, and by which command it takes the lines.
struct Next
{
    QString type, command;
};
const QMap<QString, Next> next{ { u"110"_s, { u"111"_s, u"dj_tiqu_TQ_JHF"_s } },
    { u"111"_s, { u"112"_s, u"dj_tiqu_TQ_JHH"_s } }, { u"112"_s, { u"120"_s, u"kpdanjuget"_s } },
    { u"120"_s, { u"121"_s, u"getydjth_TH_JHA"_s } }, { u"121"_s, { u"122"_s, u"kpdanjuget"_s } },
    { u"122"_s, { u"123"_s, u"kpdanjuget"_s } }, { u"210"_s, { u"212"_s, u"dj_tiqu_TQ_XSF"_s } },
    { u"212"_s, { u"220"_s, u"kpdanjuget"_s } }, { u"220"_s, { u"221"_s, u"getydjth_TH_XSA"_s } },
    { u"221"_s, { u"222"_s, u"kpdanjuget"_s } }, { u"222"_s, { u"223"_s, u"kpdanjuget"_s } } };

// A document that somebody keys in. What can't be saved is thrown away.
struct Draft : KeyedDocument
{
    Draft(Shop &shop, Dice &dice, const QString &type, const QString &partner = {})
        : KeyedDocument(dice.oneOf(shop.offices)->session, type)
        , paper{ .type = type, .number = {}, .partner = partner, .owner = {}, .lines = {} }
    {
        if (!partner.isEmpty())
            KeyedDocument::type(u"danwbh"_s, partner);
    }
    ~Draft() { document.deletedata(); }

    // What the line says where people look for the goods, or put them.
    void note(Line line)
    {
        const Dataset &shown = document.lines();
        const QString shelf = onShelf(shown.text(u"hw"), shown.text(u"spbh"), shown.text(u"pihao"));
        line.from = outOf.contains(paper.type) ? shelf : QString();
        line.to = into.contains(paper.type) ? shelf : QString();
        paper.lines += line;
    }

    // One to three lines of ordinary goods.
    void fill(World &world, Dice &dice, const std::function<void(Line &line)> &fillLine)
    {
        const QStringList articles = world.tags.keys();
        for (int count = dice.upTo(3); count > 0; --count) {
            Line line;
            line.article = dice.oneOf(articles);
            document.lines().append();
            typeCell(u"spbh"_s, line.article);
            line.pieces = hundredths(dice.upTo(9));
            line.price = world.tags.value(line.article).price - dice.upTo(50);
            fillLine(line);
            typeCell(u"shl"_s, QString::number(amount(line.pieces)));
            if (document.lines().has(u"hshj") && line.price != 0)
                typeCell(u"hshj"_s, QString::number(amount(line.price)));
            note(line);
            document.lines().post();
        }
    }

    void typeBatch(Dice &dice)
    {
        for (const auto &[cell, text] : { std::pair(u"pihao"_s, u"P%1"_s.arg(dice.upTo(3))),
                 { u"baozhiqi"_s, u"260101"_s }, { u"sxrq"_s, u"203012"_s } })
            if (document.lines().has(cell) && document.lines().text(cell).isEmpty())
                typeCell(cell, text);
    }

    void post(World &world)
    {
        if (document.lines().has(u"gsp_check"))
            lines.mark(u"合格"_s, true);
        paper.number = save();
        if (into.contains(paper.type) || outOf.contains(paper.type))
            paper.owner = (paper.type.startsWith(u'1') ? u"owed to "_s : u"owed by "_s) + paper.partner;
        world.keep(paper);
    }

    Paper paper;
};

bool buy(Shop &shop, Dice &dice)
{
    Draft draft(shop, dice, u"120"_s, dice.oneOf(suppliers));
    draft.type(u"huowname"_s, dice.oneOf(places.values()));
    draft.fill(shop.world, dice, [&](Line &line) {
        line.price /= 2;
        draft.typeBatch(dice);
    });
    draft.post(shop.world);
    return true;
}

bool deliver(Shop &shop, Dice &dice)
{
    Draft draft(shop, dice, u"220"_s, dice.oneOf(customers));
    draft.fill(shop.world, dice, [](Line &) {});
    draft.post(shop.world);
    return true;
}

bool order(Shop &shop, Dice &dice)
{
    const bool isPurchase = dice.oneIn(2);
    Draft draft(shop, dice, isPurchase ? u"110"_s : u"210"_s, dice.oneOf(isPurchase ? suppliers : customers));
    draft.fill(shop.world, dice, [&](Line &line) { line.price /= isPurchase ? 2 : 1; });
    draft.post(shop.world);
    return true;
}

bool carry(Shop &shop, Dice &dice)
{
    Draft draft(shop, dice, u"314"_s);
    const QStringList ends = places.keys();
    const bool isBack = dice.oneIn(2);
    const QString from = ends.at(isBack), to = ends.at(!isBack);
    draft.type(u"dchwname"_s, places.value(from));
    draft.type(u"drhwname"_s, places.value(to));
    draft.fill(shop.world, dice, [](Line &line) { line.price = 0; });
    draft.document.lines().eachRow([&, line = draft.paper.lines.begin()]() mutable {
        const QString batch = draft.document.lines().text(u"pihao");
        line->from = onShelf(from, line->article, batch);
        line->to = onShelf(to, line->article, batch);
        ++line;
    });
    draft.post(shop.world);
    return true;
}

// The next document after one of which something is open: an arrival after an order, a return after a delivery. It must
// offer what is open, and takes all of a line or one piece less.
bool goOn(Shop &shop, Dice &dice)
{
    QList<Paper *> open;
    for (Paper &paper : shop.world.papers)
        if (next.contains(paper.type)
            && std::ranges::any_of(paper.lines, [](const Line &each) { return each.open > 0; }))
            open += &paper;
    if (open.isEmpty())
        return false;
    const Paper source = *dice.oneOf(open);
    const auto [type, command] = next.value(source.type);
    Draft draft(shop, dice, type);
    draft.paper.partner = source.partner;
    if (type == u"112")
        draft.type(u"huowname"_s, dice.oneOf(places.values()));
    draft.clerk.suits
        = [&](const Rows::Row &row) { return !row.rows->has(u"djbh") || row.text(u"djbh") == source.number; };
    draft.command(command);
    Dataset &lines = draft.document.lines();
    QList<Line> sources = source.lines;
    for (int row = 0; row < lines.count(); ++row) {
        lines.moveTo(row);
        const qint64 offered = std::abs(hundredths(lines.number(u"shl"))), price = hundredths(lines.number(u"hshj"));
        const auto found = std::ranges::find_if(sources, [&](const Line &each) {
            return each.article == lines.text(u"spbh") && each.open == offered && std::abs(each.price) == price;
        });
        if (found == sources.end())
            throw Difference{ u"%1 has no such line open: %2 of %3 at %4"_s.arg(source.number)
                                  .arg(amount(offered))
                                  .arg(lines.text(u"spbh"))
                                  .arg(amount(price)) };
        Line line = *found;
        line.source = found->id;
        line.pieces = offered;
        line.price = goingBack.contains(type) ? -price : price;
        found->open = 0;
        draft.typeBatch(dice);
        if (offered > 100 && dice.oneIn(3)) {
            line.pieces -= 100;
            draft.typeCell(u"shl"_s, QString::number(amount(line.pieces)));
        }
        lines.settle();
        draft.note(line);
    }
    draft.post(shop.world);
    return true;
}

// All lines of a document, or one less. Not what others have taken from.
bool reverse(Shop &shop, Dice &dice)
{
    QList<Paper *> posted;
    for (Paper &paper : shop.world.papers)
        if (!paper.owner.isEmpty() && !paper.lines.isEmpty())
            posted += &paper;
    if (posted.isEmpty())
        return false;
    Paper &paper = *dice.oneOf(posted);
    Draft draft(shop, dice, paper.type);
    draft.clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == paper.number; };
    draft.command(u"jxdjchongh"_s);
    Dataset &lines = draft.document.lines();
    if (lines.count() > 1 && dice.oneIn(2)) {
        lines.moveTo(dice.upTo(lines.count()) - 1);
        lines.remove();
    }
    QList<Line> gone, standing = paper.lines;
    lines.eachRow([&] {
        const auto found = std::ranges::find_if(standing, [&](const Line &each) {
            return each.article == lines.text(u"spbh") && each.pieces == std::abs(hundredths(lines.number(u"shl")))
                && std::abs(each.price) == hundredths(lines.number(u"hshj"))
                && (each.from + each.to).endsWith(lines.text(u"pihao"));
        });
        if (found == standing.end())
            throw Difference{ u"%1 has no such line any more: %2"_s.arg(paper.number, lines.text(u"spbh")) };
        gone += *found;
        standing.erase(found);
    });
    draft.save();
    for (const Line &line : gone) {
        check(u"pieces that others have taken from "_s + paper.number, 0, line.pieces - line.open);
        shop.world.move(paper, line, -1);
    }
    paper.lines = standing;
    return true;
}

} // namespace

const QList<Kind> documents{ { "buy", 2, buy }, { "deliver", 2, deliver }, { "order", 2, order }, { "carry", 1, carry },
    { "go on", 6, goOn }, { "reverse", 2, reverse } };
