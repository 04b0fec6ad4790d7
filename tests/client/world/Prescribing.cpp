/*
 * Writes prescriptions and fills them at a counter, and keeps the shop's model in step with the
 * database. A prescription is typed into a document, saved, and then put into the world's list
 * under the number that saving gave it. Filling draws one from that list, binds it to the till's
 * bill by number and serial, loads its lines and adds its goods to the basket. So nothing can be
 * filled until something has been prescribed.
 */
#include "client/definitions/Scheme.h"
#include "tests/client/documents/KeyedDocument.h"
#include "tests/client/world/Shop.h"

namespace {

const QMap<QString, int> doctors{ { u"温如玉"_s, 90 }, { u"贺云舟"_s, 100 } };

// A patient has brought it, and somebody types it.
bool prescribe(Shop &shop, Dice &dice)
{
    const QString doctor = dice.oneOf(doctors.keys());
    KeyedDocument document(dice.oneOf(shop.offices)->session, u"812"_s);
    document.type(u"yshname"_s, doctor);
    document.type(u"zhyysh"_s, u"沈佩云"_s);
    document.document.head().set({ { u"gouyr"_s, u"王丽华"_s }, { u"lchzhd"_s, u"咳嗽"_s } });
    Prescription written{ .number = {}, .rate = doctors.value(doctor) };
    QStringList articles;
    // Herbs and articles that need a prescription qualify; other goods are sold without one.
    for (auto each = shop.world.tags.cbegin(); each != shop.world.tags.cend(); ++each)
        if (each->isHerb || each->needsPrescription)
            articles += each.key();
    for (int count = dice.upTo(3); count > 0; --count) {
        const QString article = dice.oneOf(articles);
        const int pieces = shop.world.tags.value(article).isHerb ? 3 * dice.upTo(9) : dice.upTo(3);
        document.document.lines().append();
        document.typeCell(u"spbh"_s, article);
        document.typeCell(u"shl"_s, QString::number(pieces));
        document.document.lines().post();
        // The same article can be drawn twice, so pieces add up. A herb with a draw of 4 is 12
        // pieces, held as 1200.
        written.goods[article] += hundredths(pieces);
    }
    written.number = document.save();
    shop.world.prescriptions += written;
    return true;
}

// As the cashier takes it from the list.
bool fill(Shop &shop, Dice &dice)
{
    Till &till = shop.counter(dice);
    const auto isHerb = [&](const Agreed &each) { return shop.world.tags.value(each.article).isHerb; };
    if (shop.world.prescriptions.isEmpty() || std::ranges::any_of(till.agreed, isHerb)) // of another price, soon
        return false;
    const Prescription prescription = dice.oneOf(shop.world.prescriptions);
    const Values number{ { u"djbh"_s, prescription.number } };
    // The procedure gets no more than two numbers, so what the till holds has to be stored first.
    till.head.store();
    till.database.run(u"select take_prescription(:djbh, :lshh)"_s,
        { { u"djbh"_s, prescription.number }, { u"lshh"_s, till.head.serial() } });
    for (const PutAside &aside : std::as_const(shop.world.aside))
        if (aside.prescription.number == prescription.number)
            throw Difference{ u"%1 is filled twice"_s.arg(prescription.number) };
    Dataset &head = till.head.row();
    head.reopen();
    head.set(
        till.database.run(u"select zhyysh, yshname from GSP_ChuFang_hz where djbh = :djbh"_s, number).first().values());
    const Scheme scheme = schemeOf(till.database, u"ls_chfmx"_s);
    // Basket and prescription are set after this block, so a refusal leaves both as they were.
    try {
        till.lines.add(StatementValues(till.session).with(u"djbh"_s, prescription.number).run(scheme.statement));
    } catch (const Refused &) {
        till.head.dropPrescription();
        throw;
    }
    till.prescription = prescription;
    for (auto each = prescription.goods.cbegin(); each != prescription.goods.cend(); ++each)
        till.basket[each.key()] += *each;
    return true;
}

} // namespace

const QList<Kind> prescribing{ { "prescribe", 2, prescribe }, { "fill a prescription", 3, fill } };
