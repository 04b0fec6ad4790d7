/*
 * Keys documents into the windows of the program and keeps a paper beside each, a model of what it
 * says and moves, so that a difference between the two comes to light. A step makes a draft at one
 * of the offices, types its lines or fetches them from an earlier document, and leaves the saving
 * to the office, which may do it after other steps. Only when the save has gone through does the
 * model change. Steps that continue, change or reverse a document match its rows with the lines of
 * the paper, and throw a Difference if one has no counterpart. Pieces and prices are counted in
 * hundredths.
 */
#include "tests/client/documents/KeyedDocument.h"
#include "tests/client/world/Shop.h"

namespace {

const QStringList suppliers{ u"01010001"_s, u"01010002"_s }, customers{ u"02010001"_s, u"02030001"_s };
// The map is sorted by its keys, so the hall comes first. A transfer takes its two ends by
// position and needs exactly these two.
const QMap<QString, QString> places{ { u"HWI00000001"_s, u"营业大厅"_s }, { u"HWI00000002"_s, u"常温库"_s } };

// Types of documents; database/starter/documents/types.tsv has their titles.
const QStringList into{ u"120"_s, u"130"_s, u"223"_s, u"317"_s, u"352"_s, u"422"_s, u"433"_s }; // the shop
// A line of these types gets its shelf as the place it leaves, one of the types in into as the
// place it reaches. Orders and requests are in neither list and have only the shelf.
const QStringList outOf{ u"220"_s, u"228"_s, u"123"_s, u"316"_s, u"354"_s, u"420"_s, u"431"_s };
// The first two correct purchases, the last two sales; correctPrice picks its pair by position.
const QStringList corrections{ u"113"_s, u"117"_s, u"213"_s, u"217"_s };
// Built from corrections, which must therefore stand before it.
const QStringList reversible = corrections
    + QStringList{ u"120"_s, u"123"_s, u"130"_s, u"220"_s, u"223"_s, u"228"_s, u"420"_s, u"422"_s, u"431"_s, u"433"_s };
const QStringList placed{ u"112"_s, u"120"_s, u"352"_s, u"421"_s, u"432"_s }; // say where the goods are to lie
const QStringList fromElsewhere{ u"MCB"_s, u"MTB"_s, u"MQH"_s }; // another store has sent goods, or would like some
// goOn gives the lines of these types a negative price.
const QStringList goingBack{ u"121"_s, u"122"_s, u"123"_s, u"221"_s, u"222"_s, u"223"_s };

// Which types may follow one, and by which command they take the lines.
struct Next
{
    QString type, command;
};
// The prefix ftph_ tells goOn that one line of the source may come back as several.
const QString apportioned = u"ftph_PC_XSF"_s; // over the batches by the database
// A type can stand here twice with different commands, as 212 does after 210, and the dice then
// choose between the ways as well. A type without an entry ends its chain: goOn and change pass
// over its papers.
const QMap<QString, QList<Next>> next{
    { u"110"_s, { { u"111"_s, u"dj_tiqu_TQ_JHF"_s }, { u"120"_s, u"dj_tiqu_TQ_JHF"_s } } },
    { u"111"_s, { { u"112"_s, u"dj_tiqu_TQ_JHH"_s } } },
    { u"112"_s, { { u"120"_s, u"kpdanjuget"_s } } },
    { u"120"_s, { { u"121"_s, u"getydjth_TH_JHA"_s } } },
    { u"121"_s, { { u"122"_s, u"kpdanjuget"_s }, { u"123"_s, u"dj_tiqu_TQ_JHK"_s } } },
    { u"122"_s, { { u"123"_s, u"kpdanjuget"_s } } },
    { u"210"_s, { { u"212"_s, u"dj_tiqu_TQ_XSF"_s }, { u"212"_s, apportioned }, { u"220"_s, apportioned } } },
    { u"212"_s, { { u"220"_s, u"kpdanjuget"_s }, { u"228"_s, u"kpdanjuget"_s } } },
    { u"220"_s, { { u"221"_s, u"getydjth_TH_XSA"_s } } },
    { u"228"_s, { { u"221"_s, u"getydjth_TH_XSA"_s } } },
    { u"221"_s, { { u"222"_s, u"kpdanjuget"_s }, { u"223"_s, u"dj_tiqu_TQ_XSK"_s } } },
    { u"222"_s, { { u"223"_s, u"kpdanjuget"_s } } },
    { u"351"_s, { { u"352"_s, u"kpdanjuget"_s } } },
    { u"353"_s, { { u"354"_s, u"kpdanjuget"_s } } },
    { u"430"_s, { { u"431"_s, u"kpdanjuget"_s } } },
    { u"MQH"_s, { { u"420"_s, u"bh_tiqudj"_s }, { u"420"_s, u"ftph_PC_MQH"_s } } },
    { u"MCB"_s, { { u"421"_s, u"dj_tiqu_TQ_MCB"_s } } },
    { u"421"_s, { { u"422"_s, u"kpdanjuget"_s } } },
    { u"MTB"_s, { { u"432"_s, u"dj_tiqu_TQ_MTB"_s } } },
    { u"432"_s, { { u"433"_s, u"kpdanjuget"_s } } },
};

// A document that somebody keys in. What can't be saved is thrown away.
struct Draft : KeyedDocument
{
    // The number stays empty until the document is saved. The call below is qualified because the
    // parameter hides the method of the same name.
    Draft(Office &office, const QString &type, const QString &partner = {})
        : KeyedDocument(office.session, type)
        , paper{ .type = type, .number = {}, .partner = partner, .owner = {}, .lines = {} }
    {
        if (!partner.isEmpty())
            KeyedDocument::type(u"danwbh"_s, partner);
    }
    // Whatever leaves a step early, an exception or a plain return, leaves no open document
    // behind. After lose nothing may be discarded, because the typed lines are to come back in the
    // next window.
    ~Draft()
    {
        if (!isLost)
            document.discard();
    }

    // Without the sign, so that a row can be compared with a paper in whichever direction the
    // goods go.
    qint64 pieces() { return std::abs(hundredths(document.lines().number(m_pieces))); }
    void typePieces(qint64 pieces) { typeCell(m_pieces, QString::number(amount(pieces))); }
    // Between stores nobody agrees on one.
    qint64 price()
    {
        // Types without this column count as price 0, and fill writes the same into the paper.
        return document.lines().has(u"hshj") ? std::abs(hundredths(document.lines().number(u"hshj"))) : 0;
    }

    // What the line says where people look for the goods, or put them.
    void note(Line line)
    {
        // Place, article and batch are read from the window, because the program may have filled
        // them in by itself. The row must be current and complete when this is called.
        const Dataset &shown = document.lines();
        line.shelf = onShelf(shown.text(u"hw"), shown.text(u"spbh"), shown.text(u"pihao"));
        line.from = outOf.contains(paper.type) ? line.shelf : QString();
        line.to = into.contains(paper.type) ? line.shelf : QString();
        paper.lines += line;
    }

    // Which of them the current line is or comes from. Of two that are alike it is the one out of its batch.
    QList<Line>::iterator find(QList<Line> &lines, const std::function<bool(const Line &each)> &isAlike)
    {
        // The first pass wants the same shelf, the second one takes any line that suits. If an
        // article is there with three pieces each from P1 and P2, a row of P2 finds the second
        // line; if the row shows P3, the first one has to do. The result is the end of the list if
        // nothing suits.
        const Dataset &shown = document.lines();
        const QString article = shown.text(u"spbh"), shelf = onShelf(shown.text(u"hw"), article, shown.text(u"pihao"));
        const auto suits = [&](const Line &each) { return each.article == article && isAlike(each); };
        const auto found
            = std::ranges::find_if(lines, [&](const Line &each) { return each.shelf == shelf && suits(each); });
        return found != lines.end() ? found : std::ranges::find_if(lines, suits);
    }
    QList<Line>::iterator find(QList<Line> &lines)
    {
        // The prices of returns are negative in the paper and positive here, hence the absolute
        // value.
        return find(
            lines, [&](const Line &each) { return each.pieces == pieces() && std::abs(each.price) == price(); });
    }

    // One to three lines of ordinary goods.
    void fill(World &world, Dice &dice, const std::function<void(Line &line)> &fillLine)
    {
        fill(world, dice, world.tags.keys(), fillLine);
    }
    void fill(World &world, Dice &dice, const QStringList &articles, const std::function<void(Line &line)> &fillLine)
    {
        for (int count = dice.upTo(3); count > 0; --count) {
            // The paper gets the article that is typed last. One typed before it must leave no
            // trace in the row.
            Line line;
            line.article = dice.oneOf(articles);
            document.lines().append();
            if (dice.oneIn(5)) { // typed over at once, or when the line is there
                typeCell(u"spbh"_s, dice.oneOf(articles));
                if (dice.oneIn(2))
                    typePieces(hundredths(dice.upTo(9)));
            }
            typeCell(u"spbh"_s, line.article);
            // One to nine pieces, 100 to 900. The price lies 1 to 50 hundredths below the tag:
            // 1200 there gives 1150 to 1199.
            line.pieces = hundredths(dice.upTo(9));
            line.price = world.tags.value(line.article).price - dice.upTo(50);
            // Comes after the article and before pieces and price are typed, so the callback can
            // still change both, and can type into the row as well.
            fillLine(line);
            typePieces(line.pieces);
            if (!document.lines().has(u"hshj"))
                line.price = 0;
            else if (line.price != 0)
                typeCell(u"hshj"_s, QString::number(amount(line.price)));
            note(line);
            document.lines().post();
        }
    }

    void typeBatch(Dice &dice)
    {
        // Sales never invent a batch: an empty cell is entered empty, and the program has to find
        // one.
        if (paper.type.startsWith(u'2')) { // one that is there
            if (document.lines().has(u"pihao") && document.lines().text(u"pihao").isEmpty())
                typeCell(u"pihao"_s, {});
            return;
        }
        // Only cells that the type has and that are still empty. What was taken over from an
        // earlier document keeps its batch and dates.
        for (const auto &[cell, text] : { std::pair(u"pihao"_s, u"P%1"_s.arg(dice.upTo(3))),
                 { u"baozhiqi"_s, u"260101"_s }, { u"sxrq"_s, u"209812"_s } })
            if (document.lines().has(cell) && document.lines().text(cell).isEmpty())
                typeCell(cell, text);
    }

    // With its window, and perhaps the program. Typed lines come back in the next window.
    void lose()
    {
        // A program that ends takes its connection along, and PostgreSQL then frees the advisory
        // locks of that session. Here the connection lives on, so the lock on the document is
        // freed by hand; otherwise it would still seem to be in use.
        document.session().database().run(
            u"select pg_advisory_unlock(hashtext('dj_gzrec'), hashtext(cast(:gzid as text)))"_s,
            { { u"gzid"_s, document.id() } });
        isLost = true;
    }

    // At its lines, after the head was changed.
    void lookAgain()
    {
        // Rows of the window and lines of the paper must be in the same order, because they are
        // paired by their index. Pieces stay as they were; price and shelf are read again, since
        // another partner or place can change them.
        const QList<Line> before = std::exchange(paper.lines, {});
        for (int row = 0; row < before.size(); ++row) {
            Line line = before[row];
            document.lines().moveTo(row);
            line.price = price();
            note(line);
        }
    }

    // Somebody else goes on with what was put aside.
    std::shared_ptr<Draft> passTo(Office &office)
    {
        // The draft is put aside in one window and fetched in another of the same type. Its
        // partner isn't typed again: the paper copied below already has it.
        command(u"savecaogao"_s);
        const auto draft = std::make_shared<Draft>(office, paper.type);
        draft->command(u"restcaogao"_s);
        draft->document.lines().settle();
        draft->paper = paper;
        return draft;
    }

    // At once: all of it, or a part of a single line.
    void pay(Dice &dice)
    {
        paper.book = dice.oneOf(QStringList{ way::cash, way::bank, way::prepaid });
        // First everything is paid; the part is worked out from that.
        for (Line &line : paper.lines)
            line.paid = line.money();
        // About a third, in whole hundreds, because the division drops the rest: 1000 / 300 is 3,
        // which gives 300. Less than 300 becomes 0.
        if (paper.lines.size() == 1 && dice.oneIn(2))
            paper.lines[0].paid = paper.lines[0].paid / 300 * 100;
        qint64 money = 0;
        for (const Line &line : std::as_const(paper.lines))
            money += line.paid;
        // The sum of what the lines say is paid, so that head and paper agree to the hundredth.
        document.head().set({ { u"isjs"_s, u"是"_s }, { u"sjsz"_s, QString::number(amount(money)) } });
        type(u"jsfsmch"_s, paper.book);
    }

    // Called by the office, perhaps several steps after the typing. If the save is refused, the
    // model hasn't changed.
    void post(World &world)
    {
        if (document.lines().has(u"gsp_check"))
            lines.mark(u"合格"_s, true);
        paper.number = save();
        // Only papers that move goods or correct prices, and only with these partners, make a
        // debt. A 120 from 01010001 is owed to 01010001; an order with the same supplier has no
        // owner.
        if ((suppliers + customers).contains(paper.partner) && (into + outOf + corrections).contains(paper.type))
            paper.owner = (paper.type.startsWith(u'1') ? u"owed to "_s : u"owed by "_s) + paper.partner;
        // Needs the number that the save has just returned.
        world.keep(paper);
        for (const Line &line : std::as_const(paper.lines)) {
            const Prices agreed = world.delivered(line).agreed;
            // False only if the goods were delivered at a single price and go back at the same
            // one. Delivered at 500 and returned at -500 is the same; if some of them were
            // corrected to 480, the keys are 480 and 500, and the article is marked below.
            const bool costsOther = paper.type == u"123" && agreed.keys() != QList{ std::abs(line.price) };
            if (paper.type == u"223" || paper.type == u"317" || costsOther)
                world.joined += line.article;
            // The save should have been refused. As it has gone through, the expired batch is
            // reported.
            if (QStringList{ u"220"_s, u"228"_s, u"420"_s }.contains(paper.type) && world.isExpired(line.from))
                throw Difference{ u"delivered although it has expired: %1"_s.arg(line.from) };
        }
    }

    Paper paper;

private:
    bool isLost = false;
    // The rule of each type names its own column for the pieces.
    const QString m_pieces = definition.rule().text(u"shlfld");
};

// Ends the message of a Difference with every line of the paper and what is still open of it at
// which price, so that one can see what the row was compared with.
QString known(const Paper &paper)
{
    QString text = u", but"_s;
    for (const Line &each : paper.lines) {
        text += u"\n        %1 of %2 at %3, open:"_s.arg(amount(each.pieces)).arg(each.article).arg(amount(each.price));
        const Prices open = each.open();
        for (auto part = open.cbegin(); part != open.cend(); ++part)
            text += u" %1 at %2"_s.arg(amount(part.value())).arg(amount(part.key()));
    }
    return text;
}

// Somebody else goes on, or the same one in a new window, whose head is empty.
void interrupt(std::shared_ptr<Draft> &draft, Office *&office, Shop &shop, Dice &dice)
{
    // The two chances are independent, so a draft can be passed on and then lost as well. office
    // is changed with it, because the caller must finish where the draft now lies; the dice may
    // choose the same office again.
    if (dice.oneIn(6)) {
        office = dice.oneOf(shop.offices).get();
        draft = draft->passTo(*office);
    }
    if (!dice.oneIn(6))
        return;
    // Copied before the window goes, since the lines that come back are compared with it.
    const Paper paper = draft->paper;
    // The order counts: the lock is freed, the old window goes, and only then a new one of the
    // same type is opened, which finds the typed lines again.
    draft->lose();
    draft.reset();
    draft = std::make_shared<Draft>(*office, paper.type, paper.partner);
    draft->type(u"huowname"_s, dice.oneOf(places.values()));
    draft->paper.lines = paper.lines;
    draft->lookAgain();
}

bool buy(Shop &shop, Dice &dice)
{
    Office *office = dice.oneOf(shop.offices).get();
    // Such goods come as type 130 from 040001, which isn't among the suppliers. post therefore
    // gives the paper no owner, and nothing is paid below.
    const bool wasThere = dice.oneIn(6); // before the shop had this program
    auto draft = std::make_shared<Draft>(
        *office, wasThere ? u"130"_s : u"120"_s, wasThere ? u"040001"_s : dice.oneOf(suppliers));
    draft->type(u"huowname"_s, dice.oneOf(places.values()));
    draft->fill(shop.world, dice, [&](Line &line) {
        // Half of the selling price, set before fill types it.
        line.price /= 2;
        draft->typeBatch(dice);
    });
    // Another place in the head applies to the lines already typed, so their shelves are read
    // again.
    if (dice.oneIn(4)) {
        draft->type(u"huowname"_s, dice.oneOf(places.values()));
        draft->lookAgain();
    }
    interrupt(draft, office, shop, dice);
    // Comes after interrupt, because a new window would have lost the payment with its head.
    if (!wasThere && dice.oneIn(3))
        draft->pay(dice);
    office->finish(dice, [draft, &shop] { draft->post(shop.world); });
    return true;
}

bool deliver(Shop &shop, Dice &dice)
{
    Office *office = dice.oneOf(shop.offices).get();
    auto draft = std::make_shared<Draft>(*office, dice.oneIn(3) ? u"228"_s : u"220"_s, dice.oneOf(customers));
    draft->fill(shop.world, dice, [](Line &) {});
    if (dice.oneIn(4)) {
        // The paper has to follow the head, or post would book the debt for the first customer.
        // The new one may have other prices, which lookAgain reads.
        draft->paper.partner = dice.oneOf(customers);
        draft->type(u"danwbh"_s, draft->paper.partner);
        draft->lookAgain();
    }
    interrupt(draft, office, shop, dice);
    if (dice.oneIn(3))
        draft->pay(dice);
    office->finish(dice, [draft, &shop] { draft->post(shop.world); });
    return true;
}

bool order(Shop &shop, Dice &dice)
{
    Office &office = *dice.oneOf(shop.offices);
    const bool isPurchase = dice.oneIn(2);
    const auto draft = std::make_shared<Draft>(
        office, isPurchase ? u"110"_s : u"210"_s, dice.oneOf(isPurchase ? suppliers : customers));
    // A purchase is ordered at half of the selling price, as in buy; a sale keeps the price that
    // fill has worked out.
    draft->fill(shop.world, dice, [&](Line &line) { line.price /= isPurchase ? 2 : 1; });
    office.finish(dice, [draft, &shop] { draft->post(shop.world); });
    return true;
}

void carry(Shop &shop, Dice &dice, const QStringList &articles)
{
    Office &office = *dice.oneOf(shop.offices);
    const auto draft = std::make_shared<Draft>(office, u"314"_s);
    const QStringList ends = places.keys();
    const bool isBack = dice.oneIn(2);
    // The bool serves as index: false goes from the hall to the storehouse, true the other way.
    const QString from = ends.at(isBack), to = ends.at(!isBack);
    draft->type(u"dchwname"_s, places.value(from));
    draft->type(u"drhwname"_s, places.value(to));
    draft->fill(shop.world, dice, articles, [](Line &line) { line.price = 0; });
    // Type 314 is in neither into nor outOf, so note has left both ends empty. They are filled in
    // here with the batch that the row shows by now. The iterator walks beside the rows and needs
    // as many lines in the paper, in the same order.
    draft->document.lines().eachRow([&, line = draft->paper.lines.begin()]() mutable {
        const QString batch = draft->document.lines().text(u"pihao");
        line->shelf = line->from = onShelf(from, line->article, batch);
        line->to = onShelf(to, line->article, batch);
        ++line;
    });
    office.finish(dice, [draft, &shop] { draft->post(shop.world); });
}

bool carry(Shop &shop, Dice &dice)
{
    carry(shop, dice, shop.world.tags.keys());
    return true;
}

// To another store of the chain, or to a counterpart inside the firm; or it begins with the paper that asks for that.
bool send(Shop &shop, Dice &dice)
{
    static const QStringList types{ u"420"_s, u"430"_s, u"353"_s, u"354"_s };
    Office &office = *dice.oneOf(shop.offices);
    const auto draft = std::make_shared<Draft>(office, dice.oneOf(types), shop.otherStore());
    draft->type(u"duifbh"_s, u"W04"_s);
    // Cut before fill types the pieces, so that window and paper agree: 700 becomes 300.
    draft->fill(shop.world, dice, [](Line &line) { line.pieces = std::min<qint64>(line.pieces, 300); });
    office.finish(dice, [draft, &shop] { draft->post(shop.world); });
    return true;
}

// From a counterpart inside the firm.
bool take(Shop &shop, Dice &dice)
{
    Office &office = *dice.oneOf(shop.offices);
    const auto draft = std::make_shared<Draft>(office, dice.oneIn(2) ? u"351"_s : u"352"_s);
    draft->type(u"duifbh"_s, u"W04"_s);
    draft->type(u"huowname"_s, dice.oneOf(places.values()));
    // The goods are new here, so the batch and its dates are typed where the program leaves them
    // empty.
    draft->fill(shop.world, dice, [&](Line &) { draft->typeBatch(dice); });
    office.finish(dice, [draft, &shop] { draft->post(shop.world); });
    return true;
}

// Goods that another store has.
bool request(Shop &shop, Dice &dice)
{
    Office &office = *dice.oneOf(shop.offices);
    const auto draft = std::make_shared<Draft>(office, u"410"_s);
    draft->type(u"to_fdmch"_s, shop.otherStore());
    draft->fill(shop.world, dice, [](Line &) {});
    office.finish(dice, [draft, &shop] { draft->post(shop.world); });
    return true;
}

// Another store has sent goods. Its database sends the paper, which is here before them.
bool hear(Shop &shop, Dice &dice)
{
    if (shop.other) // it does so itself
        return false;
    World &world = shop.world;
    const QStringList articles = world.tags.keys();
    // Only the first two announce goods. The third is a request, and isn't made here.
    Paper paper{
        .type = dice.oneOf(fromElsewhere.first(2)), .number = {}, .partner = u"W04"_s, .owner = {}, .lines = {}
    };
    // With the clock at 42 this gives MCBW0400042. The clock goes on each time, so no number comes
    // twice.
    paper.number = u"%1W04%2"_s.arg(paper.type).arg(++world.clock, 5, 10, QChar(u'0'));
    Database &database = dice.oneOf(shop.offices)->database;
    database.run(
        u"insert into cwk (djbh, djbs, djlx, rq, from_fdbs, from_fdmch, to_fdbs, dj_chonghong) "
        "values (:number, left(:number, 3), case left(:number, 3) when 'MCB' then '420' else '431' end, :rq, 'W04', '城北店', own_branch(), '否')"_s,
        { { u"number"_s, paper.number }, { u"rq"_s, shop.offices[0]->session.today() } });
    // The paper is written straight into the tables, without a window. A line is appended to the
    // model first, so its size gives the numbers from 1 on, and the batches P1, P2 and P3.
    for (int count = dice.upTo(3); count > 0; --count) {
        Line line;
        line.article = dice.oneOf(articles);
        line.pieces = hundredths(dice.upTo(9));
        paper.lines += line;
        database.run(
            u"insert into ywmxk (djbh, dj_sn, dj_sort, spid, shl, dj, je, pihao, sxrq, GuidPiCi, RowGuid) "
            "select :number, :sn, :sn, spid, :pieces, 3, :pieces * 3, 'P' || :sn, '2098-12', new_guid(), new_guid() from spkfk where spbh = :article"_s,
            { { u"number"_s, paper.number }, { u"sn"_s, paper.lines.size() }, { u"pieces"_s, amount(line.pieces) },
                { u"article"_s, line.article } });
    }
    world.keep(paper);
    return true;
}

// What somebody has noticed without a count: broken, or found behind the shelf. He reports it as he sees it.
bool report(Shop &shop, Dice &dice)
{
    Office &office = *dice.oneOf(shop.offices);
    const bool isLoss = dice.oneIn(2);
    const auto draft = std::make_shared<Draft>(office, isLoss ? u"316"_s : u"317"_s);
    const QStringList articles = shop.world.tags.keys();
    Line line;
    line.article = dice.oneOf(articles);
    line.pieces = hundredths(dice.upTo(3));
    draft->type(u"huowname"_s, dice.oneOf(places.values()));
    draft->document.lines().append();
    draft->typeCell(u"spbh"_s, line.article);
    draft->typeCell(isLoss ? u"baosshl"_s : u"baoyshl"_s, QString::number(amount(line.pieces)));
    // The type decides which end note fills: a loss leaves the shelf, a find reaches it. The row
    // must have its batch by then.
    draft->note(line);
    draft->document.lines().post();
    office.finish(dice, [draft, &shop] { draft->post(shop.world); });
    return true;
}

// Somebody has typed a wrong number; the box on the shelf has the right one.
bool renameBatch(Shop &shop, Dice &dice)
{
    // Collects the articles in all baskets, whether at a till, put aside or on a slip. Their
    // batches keep their names.
    QSet<QString> held; // papers and bills go on showing what they once said
    for (const Till *const till : { shop.tills[0].get(), shop.tills[1].get(), shop.station.get() })
        held += QSet<QString>(till->basket.keyBegin(), till->basket.keyEnd());
    for (const PutAside &goods : shop.world.aside + shop.world.slips)
        held += QSet<QString>(goods.basket.keyBegin(), goods.basket.keyEnd());
    QStringList shelves;
    // Compares the batch alone, so the same number on another article rules the shelf out, too.
    const auto isElsewhere = [&](const QString &shelf) { // carried or opened, perhaps: it would be renamed with these
        return std::ranges::any_of(shop.world.things.keys() + shop.world.lost.keys(),
            [&](const QString &other) { return other != shelf && other.section(u' ', 2) == shelf.section(u' ', 2); });
    };
    // Here article and batch both have to agree; the place in the other shop doesn't matter.
    const auto isThere = [&](const QString &boxes) { // what comes from there would bring its old number along
        return shop.other && std::ranges::any_of(shop.other->world.things.keys(), [&](const QString &shelf) {
            return shelf.section(u' ', 1) == boxes;
        });
    };
    for (const QString &shelf : shop.world.things.keys()) {
        const QString article = shelf.section(u' ', 1, 1), boxes = shelf.section(u' ', 1);
        if (shop.world.tags.contains(article) && !shop.world.isExpired(shelf) && !held.contains(article)
            && !shop.world.isOnPaper(boxes) && shelf.count(u' ') == 2 && !isThere(boxes) && !isElsewhere(shelf)
            && !(shop.other && shop.other->world.isOnPaper(boxes)))
            shelves += shelf;
    }
    // A document that waits to be saved may already show the old number, so both offices must be
    // idle.
    if (shelves.isEmpty() || shop.offices[0]->save || shop.offices[1]->save)
        return false;
    const QString shelf = dice.oneOf(shelves), batch = u"P%1"_s.arg(dice.upTo(5));
    const QStringList parts = shelf.split(u' ');
    const QString renamed = onShelf(parts[0], parts[1], batch);
    if (shop.world.things.contains(renamed) || shop.world.lost.contains(renamed)) // boxes of two receipts
        return false;
    // Changed in the table itself, at one place and for one article. The model gets the same
    // change afterwards.
    dice.oneOf(shop.offices)
        ->database.run(u"update sphwph set pihao = :batch where (hw, pihao) = (:place, :old) "
                       "and spid = (select spid from spkfk where spbh = :article)"_s,
            { { u"batch"_s, batch }, { u"place"_s, parts[0] }, { u"article"_s, parts[1] }, { u"old"_s, parts[2] } });
    shop.world.rename(shelf, renamed);
    return true;
}

// What is printed on its boxes has passed, or somebody has read it wrongly before.
bool correctDate(Shop &shop, Dice &dice)
{
    World &world = shop.world;
    QStringList shelves;
    for (const QString &shelf : world.things.keys())
        if (places.contains(shelf.section(u' ', 0, 0)) // units have the date of the pack that is opened
            && world.tags.contains(shelf.section(u' ', 1, 1)) && shelf.section(u' ', 2).startsWith(u'2')) // as it came
            shelves += shelf;
    if (shelves.isEmpty() || shop.isPayingByPhone())
        return false;
    // Without the place: the key of a shelf is cut down to article and batch, the form in which
    // expired holds them. If some have expired already, every second time one of those is chosen.
    const QString batch
        = dice.oneOf(world.expired.isEmpty() || dice.oneIn(2) ? shelves : world.expired.values()).section(u' ', -2);
    // Each call turns the state around. remove tells whether the batch was on the list; if so it
    // gets a date far ahead, and otherwise one that has passed.
    const bool wasExpired = world.expired.remove(batch);
    if (!wasExpired)
        world.expired += batch;
    // No place in the condition, so the date changes wherever the batch lies, just as the model
    // sees it.
    dice.oneOf(shop.offices)
        ->database.run(u"update sphwph set sxrq = :date where pihao = :batch "
                       "and spid = (select spid from spkfk where spbh = :article)"_s,
            { { u"date"_s, wasExpired ? u"2099-05"_s : u"2026-05"_s }, { u"article"_s, batch.section(u' ', 0, 0) },
                { u"batch"_s, batch.section(u' ', 1) } });
    return true;
}

// Some pieces of a delivery get another price afterwards, whatever has gone back before.
bool correctPrice(Shop &shop, Dice &dice)
{
    Office &office = *dice.oneOf(shop.offices);
    QList<const Paper *> posted;
    for (const Paper &paper : std::as_const(shop.world.papers))
        if (QStringList{ u"120"_s, u"220"_s, u"228"_s }.contains(paper.type) && !paper.lines.isEmpty())
            posted += &paper;
    if (posted.isEmpty())
        return false;
    // A copy, because find needs a list of its own and the papers can change before the draft is
    // saved.
    Paper source = *dice.oneOf(posted);
    const bool isPurchase = source.type == u"120";
    const auto draft = std::make_shared<Draft>(office, dice.oneOf(corrections.mid(isPurchase ? 0 : 2, 2)));
    draft->paper.partner = source.partner;
    // Answers the choice that the command offers: only rows of this document are taken.
    draft->clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == source.number; };
    draft->command(isPurchase ? u"dj_select_TJ_JHA"_s : u"dj_select_TJ_XSA"_s);
    Dataset &lines = draft->document.lines();
    // Rows go at random until one is left. upTo counts from 1 and rows from 0, hence the 1 taken
    // off.
    while (lines.count() > 1) {
        lines.moveTo(dice.upTo(lines.count()) - 1);
        lines.remove();
    }
    Line line;
    line.article = lines.text(u"spbh");
    line.pieces = draft->pieces();
    // The new price lies between half and one and a half of the old one: with 1000 before, 501 to
    // 1500. The line holds only the difference, here -499 to 500. If there is none, or the old
    // price was 0, nothing is left to correct.
    const qint64 before = hundredths(lines.number(u"yhshj")), now = before + dice.upTo(int(before)) - before / 2;
    line.price = now - before;
    if (line.price == 0)
        return false;
    // What the window offers must be exactly what is still open at the old price.
    const auto corrected
        = draft->find(source.lines, [&](const Line &each) { return each.open().value(before) == line.pieces; });
    if (corrected == source.lines.end())
        throw Difference{ u"%1 has no line with %2 of %3 at %4"_s.arg(source.number)
                              .arg(amount(line.pieces))
                              .arg(line.article)
                              .arg(amount(before))
            + known(source) };
    if (line.pieces > 100 && dice.oneIn(3)) { // for the others the old price stands
        line.pieces -= 100;
        draft->typePieces(line.pieces);
    }
    draft->typeCell(u"nhshj"_s, QString::number(amount(now)));
    lines.settle();
    // Ties the correction to the delivered line and its old price. note isn't called, since no
    // goods move.
    line.corrects = corrected->id;
    line.before = before;
    draft->paper.lines += line;
    office.finish(dice, [draft, &shop] { draft->post(shop.world); });
    return true;
}

// The next document after one of which something is open: an arrival after an order, a return after a delivery. It must
// offer what is open, and takes all of a line or one piece less.
bool goOn(Shop &shop, Dice &dice)
{
    Office &office = *dice.oneOf(shop.offices);
    QList<Paper *> open;
    for (Paper &paper : shop.world.papers)
        if (next.contains(paper.type)
            && std::ranges::any_of(paper.lines, [](const Line &each) { return !each.open().isEmpty(); }))
            open += &paper;
    if (open.isEmpty())
        return false;
    // A copy, since saving comes later and the list of papers can change until then. The new lines
    // refer to their source by id.
    const Paper source = *dice.oneOf(open);
    const auto [type, command] = dice.oneOf(next.value(source.type));
    // Then a row may be smaller than what is open. If 500 are open and the rows offer 200 and 300,
    // the first fits because 500 is more, and the second because exactly 300 are left.
    const bool isSpread = command.startsWith(u"ftph_"_s) // over batches, or the places where boxes lie by now
        || (outOf + QStringList{ u"121"_s, u"122"_s }).contains(type);
    const auto draft = std::make_shared<Draft>(office, type);
    draft->paper.partner = source.partner;
    // Before the command, so that the lines come with a place to lie.
    if (placed.contains(type))
        draft->type(u"huowname"_s, dice.oneOf(places.values()));
    // Some choices have no column for the number, and there every row will do.
    draft->clerk.suits
        = [&](const Rows::Row &row) { return !row.rows->has(u"djbh") || row.text(u"djbh") == source.number; };
    draft->command(command);
    if (type == u"120")
        draft->type(u"huowname"_s, dice.oneOf(places.values())); // an order doesn't say where to
    Dataset &lines = draft->document.lines();
    // The rows are ticked off in this copy. The papers of the model stay untouched, because the
    // draft may still be refused.
    QList<Line> sources = source.lines;
    for (int row = 0; row < lines.count(); ++row) {
        lines.moveTo(row);
        const qint64 offered = draft->pieces(), price = draft->price();
        const auto found = draft->find(sources, [&](const Line &each) {
            const qint64 open = each.open().value(price);
            return open == offered || (isSpread && open > offered);
        });
        if (found == sources.end()) {
            throw Difference{ u"%1 has no such line open: %2 of %3 at %4"_s.arg(source.number)
                                  .arg(amount(offered))
                                  .arg(lines.text(u"spbh"))
                                  .arg(amount(price))
                + known(source) };
        }
        // Starts from the line it follows, then gets its own pieces and nothing paid; source keeps
        // the tie to the earlier line.
        Line line = *found;
        line.source = found->id;
        line.paid = 0;
        line.pieces = offered;
        // All that was offered counts as used, even if a piece less is typed below. Otherwise the
        // next row could be matched with the same goods.
        Line::change(found->taken, price, offered);
        draft->typeBatch(dice);
        line.price = price * (goingBack.contains(type) ? -1 : 1);
        // More than one piece must be there, so that the line never becomes empty: 300 turns into
        // 200, and 100 stays as it is.
        if (offered > 100 && dice.oneIn(3)) {
            line.pieces -= 100;
            draft->typePieces(line.pieces);
        }
        // note reads shelf and batch from the row, so it has to be settled first.
        lines.settle();
        draft->note(line);
    }
    office.finish(dice, [draft, &shop] { draft->post(shop.world); });
    return true;
}

// Sometimes. Of two lines with the same goods nobody here could tell which one has stayed.
void leaveOneOut(Dataset &lines, Dice &dice)
{
    if (lines.count() < 2 || !dice.oneIn(2))
        return;
    lines.moveTo(dice.upTo(lines.count()) - 1);
    // The line counts itself, so 1 means that no other line has the same goods.
    int alike = 0;
    for (int row = 0; row < lines.count(); ++row)
        alike += lines.textAt(row, u"spid") == lines.text(u"spid");
    if (alike == 1)
        lines.remove();
}

// All lines of a document, or one less. Not what others have taken from.
void reverse(Shop &shop, Dice &dice, const Paper &paper)
{
    Office &office = *dice.oneOf(shop.offices);
    const auto draft = std::make_shared<Draft>(office, paper.type);
    draft->clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == paper.number; };
    draft->command(u"jxdjchongh"_s);
    Dataset &lines = draft->document.lines();
    leaveOneOut(lines, dice);
    // Lines found are taken out of standing, so two equal rows can't both stand for one line. What
    // remains there is the line left out.
    QList<Line> gone, standing = paper.lines;
    lines.eachRow([&] {
        const auto found = draft->find(standing);
        if (found == standing.end())
            throw Difference{ u"%1 has no such line any more: %2"_s.arg(paper.number, lines.text(u"spbh")) };
        gone += *found;
        standing.erase(found);
    });
    // The reversal was never saved, so the paper keeps all its lines.
    if (dice.oneIn(6)) {
        draft->lose();
        return;
    }
    // Takes the number along instead of the reference, which needn't hold any more when the office
    // saves.
    office.finish(dice, [draft, gone, number = paper.number, &shop] {
        World &world = shop.world;
        draft->save();
        Paper &paper = *std::ranges::find(world.papers, number, &Paper::number);
        for (const Line &line : gone) {
            const auto now = std::ranges::find(paper.lines, line.id, &Line::id);
            // Between the typing and the save others can have used the line. The database must
            // then refuse; if it has saved all the same, that is a Difference.
            if (now == paper.lines.end() || !now->isUntouched())
                throw Difference{ u"%1: reversed, although others had taken from it"_s.arg(number) + known(paper) };
            // Undoes the movement and the payment while the line is still part of its paper.
            world.move(paper, line, -1);
            world.pay(paper, -line.paid);
            paper.lines.erase(now);
        }
        for (const Line &line : gone) { // what has been carried on since goes back from there
            // The same article and batch on another shelf than the one the line had reached.
            const auto isThere = [&](const QString &shelf) {
                return shelf != line.to && shelf.section(u' ', 1) == line.to.section(u' ', 1);
            };
            if (!line.to.isEmpty() && std::ranges::any_of(world.things.keys(), isThere))
                shop.takeAnywhere(line.article, 0);
        }
    });
}

bool reverse(Shop &shop, Dice &dice)
{
    QList<Paper *> posted;
    for (Paper &paper : shop.world.papers)
        if (reversible.contains(paper.type) && !paper.lines.isEmpty())
            posted += &paper;
    if (posted.isEmpty())
        return false;
    // The other shop has agreed to take these back; answer in Chain.cpp fills the list. Every
    // second time one of them is preferred.
    const bool isAgreed = !shop.backFromThere.isEmpty() && dice.oneIn(2);
    const auto agreed
        = std::ranges::find(shop.world.papers, isAgreed ? dice.oneOf(shop.backFromThere) : QString(), &Paper::number);
    // An agreed paper can have been reversed already and have no lines left. Then any other posted
    // one will do.
    Paper &paper = agreed != shop.world.papers.end() && !agreed->lines.isEmpty() ? *agreed : *dice.oneOf(posted);
    reverse(shop, dice, paper);
    return true;
}

// Bought, carried about and given back: what all the others are worth is as it was before.
bool thinkBetter(Shop &shop, Dice &dice)
{
    // Empties save before calling it, so a save that is refused isn't tried again by the next
    // finish.
    const auto finish = [&] {
        for (const std::unique_ptr<Office> &office : shop.offices)
            if (const auto save = std::exchange(office->save, {}))
                save();
    };
    const auto worth = [&](const QString &which) {
        Things worth;
        for (const Rows::Row row :
            shop.own.shop.database().run(u"select spbh, kcje from spkfjc join spkfk using (spid)"_s + which))
            worth[row.text(u"spbh")] = hundredths(row.number(u"kcje"));
        return worth;
    };
    // Whatever is still open would change the values between the two readings, so it is saved
    // first.
    finish();
    // What comes says what those have cost that were sold too early.
    const Things before = worth(u" where spid not in (select spid from hwsp where hwshl < 0)"_s);
    // The next paper kept gets this index, because nothing else is waiting to be saved.
    const qsizetype papers = shop.world.papers.size();
    buy(shop, dice);
    finish();
    const Paper bought = shop.world.papers.at(papers);
    QStringList articles;
    for (const Line &line : bought.lines)
        articles += line.article;
    // Up to five transfers, each saved at once. A refused one is simply left out, and the others
    // go on.
    for (int times = dice.upTo(5); times > 0; --times)
        try {
            carry(shop, dice, articles);
            finish();
        } catch (const Refused &) { // they aren't there
        }
    reverse(shop, dice, shop.world.papers.at(papers));
    finish();
    const Things now = worth({});
    // A reversal can leave a line out or be lost halfway. Only if the whole purchase has gone back
    // must the values be the old ones.
    if (shop.world.papers.at(papers).lines.isEmpty())
        for (const QString &article : std::as_const(articles))
            if (before.contains(article))
                check(u"%1 has gone back. What the others of %2 are worth"_s.arg(bought.number, article),
                    before.value(article), now.value(article));
    return true;
}

// Somebody has thought again about what isn't posted: a line less, or fewer pieces.
bool change(Shop &shop, Dice &dice)
{
    Office &office = *dice.oneOf(shop.offices);
    QList<const Paper *> open;
    // Only types that others can follow, and that are changed rather than reversed. Papers of
    // another store aren't ours to change.
    for (const Paper &paper : std::as_const(shop.world.papers))
        if (next.contains(paper.type) && !(reversible + fromElsewhere).contains(paper.type) && !paper.lines.isEmpty())
            open += &paper;
    if (open.isEmpty())
        return false;
    const Paper before = *dice.oneOf(open);
    const auto draft = std::make_shared<Draft>(office, before.type);
    draft->clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == before.number; };
    draft->command(u"kpdanjuxg"_s);
    if (draft->document.replaced.isEmpty()) // somebody else's, or done with
        return false;
    Dataset &lines = draft->document.lines();
    QList<Line> standing = before.lines, changed;
    leaveOneOut(lines, dice);
    for (int row = 0; row < lines.count(); ++row) {
        lines.moveTo(row);
        const auto found = draft->find(standing);
        if (found == standing.end())
            throw Difference{ u"%1 has no line of %2"_s.arg(before.number, lines.text(u"spbh")) + known(before) };
        // The copy keeps id and source, so the changed line is still tied to the one it came from.
        Line line = *found;
        standing.erase(found);
        if (line.pieces > 100 && dice.oneIn(2)) {
            line.pieces -= 100;
            draft->typePieces(line.pieces);
            lines.settle();
        }
        changed += line;
    }
    // Lost before it was saved, so the old version stands, in the model as well.
    if (dice.oneIn(6)) {
        draft->lose();
        return true;
    }
    office.finish(dice, [draft, changed, number = before.number, &world = shop.world] {
        if (draft->document.lines().has(u"gsp_check"))
            draft->lines.mark(u"合格"_s, true);
        draft->save();
        Paper &paper = *std::ranges::find(world.papers, number, &Paper::number);
        // First every old line gives its pieces back to its source, then the new ones take theirs.
        // If 500 were taken and the line now has 400, taken goes down by 500 and up by 400; a line
        // left out gives back all of it.
        for (const Line &line : std::exchange(paper.lines, {})) {
            if (!line.isUntouched())
                throw Difference{ u"%1: changed, although others had taken from it"_s.arg(number) };
            Line::change(world.line(line.source).taken, std::abs(line.price), -line.pieces);
        }
        for (Line line : changed) {
            line.write();
            Line::change(world.line(line.source).taken, std::abs(line.price), line.pieces);
            paper.lines += line;
        }
    });
    return true;
}

bool saveOpen(Shop &shop, Dice &dice)
{
    // Taken out before it runs, so a refused save doesn't stay with the office. The function also
    // holds the draft, whose window goes when this step returns.
    const auto save = std::exchange(dice.oneOf(shop.offices)->save, {});
    if (!save)
        return false;
    save();
    return true;
}

} // namespace

// carry and reverse have several versions; the one that takes just a shop and dice fits here.
const QList<Kind> documents{ { "buy", 2, buy }, { "deliver", 2, deliver }, { "order", 2, order }, { "carry", 1, carry },
    { "send", 2, send }, { "request", 1, request }, { "take", 1, take }, { "hear", 1, hear }, { "go on", 6, goOn },
    { "save an open document", 4, saveOpen }, { "reverse", 2, reverse }, { "change", 3, change },
    { "report", 1, report }, { "correct a price", 2, correctPrice }, { "rename a batch", 1, renameBatch },
    { "correct a date", 2, correctDate }, { "think better of it", 2, thinkBetter } };
