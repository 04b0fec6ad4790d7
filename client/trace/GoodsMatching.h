#pragma once

#include "client/nodes/NodeDatabase.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/Page.h"

class Grid;
class MemoField;
class QLabel;

// Scan a pack, then find its goods: they get the identity that the drug trace platform knows, and the till recognises
// their codes from then on.
//
//     showOver(this, new GoodsMatching(session, GoodsMatching::B)); // from another window
class GoodsMatching : public Page
{
public:
    enum Member {
        Full, // 获取追溯码资源码
        A, // asks about a match that stands only when another one would take its place
        B, // stands over another window
    };

    GoodsMatching(Session &session, Member member);

private:
    bool keyInBox(const Field &field, const QKeyEvent &key);
    void lookUp(bool asks);
    void find();
    void match();
    void checkApproval();
    void checkOtherCode(const QString &product);
    QStringList matched(const Values &drug) const;
    bool takesFrom(const QStringList &goods);
    bool isShared(const QString &product) const;
    void storeMatch(const Values &values, bool isNew) const;
    QString scannedCode();
    void forget();
    void hint(const QString &text, bool isWrong);

    Session &m_session;
    const Member m_member;
    const NodeDatabase m_shop, m_shared; // goods; what all shops of the chain have matched
    Dataset m_goods;
    Values m_drug; // behind the code in the box; empty until the platform has told
    bool m_isChosen = false; // of several goods that were found
    QStringList m_given; // goods that she wants to lose it
    FieldGroup *m_fields;
    Grid *m_grid;
    QLabel *m_hint;
    MemoField *m_done;
};
