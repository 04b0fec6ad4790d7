#include "tests/client/world/Shop.h"

// Another shop of the same chain, with a database of its own. What the two tell each other of their documents waits
// until the line works.

namespace {

const QStringList sent{ u"420"_s, u"431"_s }; // from shop to shop

Paper *find(World &world, const QString &number)
{
    const auto found = std::ranges::find(world.papers, number, &Paper::number);
    return found == world.papers.end() ? nullptr : &*found;
}

// Goods by article and number of pieces, as the rows say.
QList<Line> readLines(const Rows &rows)
{
    QList<Line> lines;
    for (const Rows::Row row : rows) {
        Line line;
        line.article = row.text(u"spbh");
        line.pieces = hundredths(row.number(u"shl"));
        lines += line;
    }
    return lines;
}

// The first paper for goods that are under way, or for some that the other shop would like to have.
void hearOf(Shop &from, Shop &shop, const Rows::Row &letter)
{
    const QString number = letter.text(u"djbh"), type = number.first(3);
    const QString lines = QMap<QString, QString>{
        { u"MCB"_s, u"ywmxk"_s }, { u"MTB"_s, u"ywmxk"_s }, { u"MQH"_s, u"rec_ftphmx"_s }
    }.value(type);
    if (lines.isEmpty() || find(shop.world, number))
        return;
    Paper paper{ .type = type, .number = number, .partner = shop.otherStore(), .owner = {}, .lines = {} };
    paper.lines = readLines(from.own.shop.database().run(uR"(
        select g.spbh, l ->> 'shl' as shl from Chain_Letters, jsonb_array_elements(content -> '%1') l
        join spkfk g on g.spid = l ->> 'spid' where id = :id)"_s.arg(lines),
        { { u"id"_s, letter.value(u"id") } }));
    shop.world.keep(paper);
}

// The other shop wants back what it has sent. It gets the word for what nobody here has received.
void answer(Shop &shop, const Rows::Row &letter, bool isAgreed)
{
    Paper *const asked = find(shop.world, letter.text(u"djbh"));
    if (!asked)
        throw Difference{ u"%1 is wanted back, and was never here"_s.arg(letter.text(u"djbh")) };
    Paper &paper = *asked;
    const QList<Line> wanted
        = readLines(shop.own.shop.database().run(u"select spbh, shl from ywmxk join spkfk using (spid) "
                                                 "where djbh = :djbh and cast(:content as jsonb) ? RowGuid"_s,
            letter.values()));
    QList<Line> left = paper.lines;
    bool isHere = false;
    for (const Line &line : wanted) {
        const auto isWanted = [&](const Line &each) {
            return each.article == line.article && each.pieces == line.pieces && each.isUntouched() == isAgreed;
        };
        const auto found = std::ranges::find_if(left, isWanted);
        isHere |= found != left.end();
        if (found != left.end())
            left.erase(found);
        else if (isAgreed)
            throw Difference{ u"%1 may be taken back, although somebody has received it here"_s.arg(paper.number) };
    }
    if (isAgreed) {
        paper.lines = left;
        shop.other->backFromThere += paper.number;
    } else if (!isHere) {
        throw Difference{ u"nobody has received %1, and it can't be taken back"_s.arg(paper.number) };
    }
}

// So many letters, in their order.
void carry(Shop &from, Shop &to, int most)
{
    const Rows letters = from.own.shop.database().run(uR"(
        select id, serial, sender, receiver, kind, djbh, content, written from Chain_Letters
        where sender = own_branch() and serial > :carried order by serial limit :most)"_s,
        { { u"carried"_s, from.carried }, { u"most"_s, most } });
    for (const Rows::Row letter : letters) {
        from.carried = letter.value(u"serial").toLongLong();
        to.own.shop.database().run(uR"(
            insert into Chain_Letters (id, serial, sender, receiver, kind, djbh, content, written)
            values (:id, :serial, :sender, :receiver, :kind, :djbh, cast(:content as jsonb), cast(:written as timestamptz)))"_s,
            letter.values());
        const QString fault = to.own.shop.database()
                                  .run(u"select fault from Chain_Letters where id = :id"_s, letter.values())
                                  .first()
                                  .text(u"fault");
        if (letter.text(u"kind") == u"recall")
            answer(to, letter, fault.isEmpty());
        else if (!fault.isEmpty())
            throw Difference{ u"%1 can't arrive: %2"_s.arg(letter.text(u"djbh"), fault) };
        else
            hearOf(from, to, letter);
    }
}

bool openBranch(Shop &shop, Dice &)
{
    if (shop.other)
        return false;
    shop.branch = std::make_unique<Shop>(u"W04"_s);
    shop.other = shop.branch.get();
    shop.branch->other = &shop;
    for (Shop *const each : { &shop, shop.other })
        each->own.shop.database().runScript(uR"(
            set client_min_messages = error;
            insert into Chain_Lines values ('%1');
            create publication requests for table Chain_Letters;
            create or replace function answer_to(letter text, seconds numeric) returns text language sql as $$
                select l.fault from Chain_Letters l where l.id = letter and l.answered is not null $$)"_s
                                                .arg(each->otherStore())
                                                .toUtf8()); // nobody waits for a line that is cut
    return true;
}

bool carrySome(Shop &shop, Dice &dice)
{
    if (shop.other)
        carry(*shop.other, shop, dice.upTo(9));
    return shop.other;
}

// The line works until nobody has anything to tell. Then both shops say the same of what is under way.
bool carryAll(Shop &shop, Dice &)
{
    if (!shop.other)
        return false;
    for (int turn = 0; turn < 4; ++turn)
        for (Shop *const each : { &shop, shop.other })
            carry(*each, *each->other, 1000000);
    for (Shop *const each : { &shop, shop.other })
        for (const Rows::Row delivery : each->own.shop.database().run(
                 u"select djbh, sum(yiwchsl) as taken from ywmxk where to_fdbs = :other group by 1"_s,
                 { { u"other"_s, each->otherStore() } })) {
            const Paper *const there = find(each->other->world, delivery.text(u"djbh"));
            if (!there)
                throw Difference{ u"%1 never arrives"_s.arg(delivery.text(u"djbh")) };
            qint64 taken = 0;
            for (const Line &line : there->lines)
                taken += sumOf(line.taken);
            check(u"received of "_s + there->number, taken, hundredths(delivery.number(u"taken")));
        }
    return true;
}

} // namespace

// Goods that one shop has sent are in one of them, or on their way.
QString Shop::doubled()
{
    QString text;
    for (const Paper &paper : std::as_const(world.papers)) {
        const Paper *const there = other && ::sent.contains(paper.type) ? find(other->world, paper.number) : nullptr;
        if (!there)
            continue;
        Things rest;
        for (const Line &line : paper.lines)
            rest[line.article] += line.pieces;
        for (const Line &line : there->lines)
            if ((rest[line.article] -= line.pieces) < 0)
                text += u"\n    %1: %2 is in both shops"_s.arg(paper.number, line.article);
    }
    return text;
}

const QList<Kind> chain{ { "open a branch", 0, openBranch }, { "carry letters", 4, carrySome },
    { "carry all letters", 1, carryAll } };
