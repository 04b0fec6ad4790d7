#pragma once

#include "client/retail/bill/BillPrice.h"
#include "platform/data/Dataset.h"

class Definition;
class Session;
struct TillSettings;

// The head of an open bill: who sells, who buys. Fields of the screen write into its row; what they say is checked each
// time a line begins and before the bill is paid.
class BillHead
{
public:
    BillHead(Session &session, const TillSettings &settings, const Definition &definition);

    Rows begin(); // the first bill of a screen; answers its lines
    // The next customer, when this bill is done with: salesperson, team and cashier stay. Answers what is asked of the
    // old one before it goes, and last the lines of the new one.
    QList<Rows> next(const QList<Query> &questions = {});
    bool isOver() const; // paid, handed over, or gone: asks the server
    Rows take(const QString &slip); // the bill that pays a priced slip, with its customer; answers its lines

    Dataset &row() { return m_row; }
    QString serial() const { return m_row.text(u"lshh"); }
    QString number() const { return m_row.text(u"djbh"); }
    Values inputs() const; // by their names: what the database's functions ask of a bill and of this run
    const QStringList &fields() const { return m_fields; } // of the screen, in their order
    const Buyer &buyer() const { return m_buyer; }
    const QString &sellerId() const { return m_sellerId; }
    const QString &sellerName() const { return m_sellerName; }
    QString oldSlip() const { return m_row.text(u"xiaoph_old"); } // the priced slip that this bill replaces
    double copies() const { return std::max(1.0, m_row.number(u"copys")); }

    void check(); // throws FieldRefused
    void checkCard();
    bool keepCard(); // of a bill that has waited; false when it isn't valid any more: the bill goes on without it
    Values card() const; // whose prices count, whatever is being typed; empty without one
    void forgetCard(); // the code stays as it is typed
    void forgetCustomer(); // another one comes; who sells stays
    // What another head says of its customer: that of a suspended bill, a priced slip, an older sale. Its seller and
    // team go with it; who calls a function that writes them into the bill says so before. False when the card isn't
    // valid any more: the bill goes on without it. What is asked `first` may refuse; then the head stays as it was.
    bool welcomeBack(const Values &head, QList<Query> first = {});
    void keepWhoSells();
    void catchUp(); // with what the server has written, and nobody has heard of
    void keep(); // what the fields say
    void store(); // and what is only known at the end

    // A prescription allows what it names. In a clinic its number is that of the case, whose doctor decides;
    // elsewhere it allows what has come from there.
    bool isPrescribed(const QString &article, double quantity);
    bool blocksOthers() const; // or only warns of them
    void freePrescription(); // when nothing of it is on the bill any more
    void dropPrescription(); // and with it what its doctor's patients pay for herbs

    int shift = 0; // guard_sn
    static Query cashier(const Session &session); // no row when she doesn't work here any more

private:
    static Query sellersNamed(const QString &name);
    static Query teamNamed(const QString &name);
    QList<Rows> open(const QString &call, QList<Query> questions = {}, const Values &more = {});
    void greet(); // fills in who sells here
    Values whoSells() const; // without what a head that came from elsewhere has said
    void checkSeller();
    void checkNewCard();
    static Query cardOf(const QString &id, const QString &code);
    Rows findCard(const QString &id) const;
    void takeCard(const Rows &cards);
    bool keepCard(const Rows &cards);
    void checkTeam();
    void checkDoctor();
    Query prescribedIn(const QString &number) const;
    void hearPrescribed(const QString &number, const Rows &goods);

    Session &m_session;
    const TillSettings &m_settings;
    const Definition &m_definition;
    QStringList m_fields;
    Dataset m_row;
    Buyer m_buyer;
    QString m_card; // whose code was found to be his
    QString m_usualSeller; // a cashier who may sell sells for herself
    QString m_sellerId, m_sellerName;
    QString m_prescription; // number
    QMap<QString, double> m_prescribed; // pieces of each article that it names; of "" when it allows all
    bool m_isCase = false; // the same: nobody can read them anew
    QString m_team; // both: as last found; asked for again with the next bill
    Values m_before, m_brought; // who sold before another head came, and who with it
};
