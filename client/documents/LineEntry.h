#pragma once

#include "client/documents/GoodsChoice.h"

#include <QSet>

// What happens while the lines of a document are keyed in: a new line gets its keys, a typed cell is judged and the
// others follow from it, a finished line is checked once more.
class LineEntry
{
public:
    LineEntry(OpenDocument &document, Clerk &clerk); // takes the hooks of the document's lines

    // The list behind a column again, as a double click asks for it. False when it has none.
    bool chooseAgain(const QString &column);
    // Goods that are scanned, as if their code was typed: the line that has this batch, as long as it may get one more,
    // or a new one. Without a batch any will do. False when there is nothing of it.
    bool beginScanned(const QString &goods, const QString &batch);
    // All lines, or the current one.
    void mark(const QString &verdict, bool all);
    void setPlace(const Values &place); // of all lines
    enum class Goods { Current, All };
    bool mayDiscount() const { return m_kind.discounts; }
    void discount(Goods goods); // 单品折扣, 整单折扣
    void copyCurrent(); // 复制信息
    void splitCurrent(); // 按数量拆分记录
    Values partOf(Values line, double quantity) const;

    // The current line, as it may come from another document: one is to be chosen from a list. It can't be saved like
    // this.
    bool lacksBatch() const;
    bool lacksReason() const; // for what it rejects
    // Then nothing is taken: goods and prices depend on who buys or sells. Says so.
    bool lacksPartner() const;

private:
    bool settleCurrent();
    void resize(double quantity);
    std::optional<double> askRate(Goods goods);
    void beginLine();
    void takePlace(const QString &box, const QString &id);
    void takeShelf();
    void takeCard();

    std::optional<QVariant> judgeTyped(const QString &column, const QVariant &typed);
    bool judgeCell(const QString &column, const QVariant &typed);
    void follow(const QString &column, double typed);
    QString tidyDate(const QString &hook, const QString &typed) const;
    enum class List { WhenNeeded, Always, Several };
    double taken(const Values &keys) const;
    Found find(const QString &hook, const QString &typed, const TextOf &line) const;
    bool chooseRow(const QString &hook, const QString &column, const QString &typed, List list);
    void chooseSeveral(const QString &hook, const QString &column, const QString &typed);
    void priceAgain();
    void takeBookStock();
    void showBookStock();

    void checkLine();
    bool isGift();
    void checkCost();
    void checkQuality();
    void followRemoval();

    void refuseReversed() const;
    [[noreturn]] void refuseAt(const QString &column, const QString &text) const;
    bool isZero(QStringView column) const { return m_lines.has(column) && m_lines.number(column) == 0; }
    QString ofLine(const QString &matter) const { return m_lines.text(u"RowGuid") + m_lines.text(u"spid") + matter; }
    bool isSettled(const QString &matter) const { return m_settled.contains(ofLine(matter)); }
    void settle(const QString &matter) { m_settled.insert(ofLine(matter)); }
    LineNumbers numbers() const;
    Database &database() const;

    OpenDocument &m_document;
    Dataset &m_lines;
    Clerk &m_clerk;
    LineKind m_kind;
    GoodsChoice m_goods;
    bool m_isAdding = false; // several at once
    QSet<QString> m_settled; // what needn't be asked again, by line and goods
};
