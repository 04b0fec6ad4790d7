/*
 * Points a connection at a TestNode and turns a task's parcel into one line of text, so that tests
 * can compare what was sent.
 */
#pragma once

#include "exchange/nodes/UserConnection.h"
#include "tests/exchange/nodes/TestNode.h"

// How anna reaches the node.
inline void aim(TUserConnection &connection, const TestNode::Ports &ports)
{
    // One node plays both parts, so Connect() needn't ask a root node for another's address.
    connection.RootNodeId = connection.UserNodeId = QStringLiteral("Node1");
    connection.RootNodeAddress = QStringLiteral("127.0.0.1");
    connection.RootNodeAddressingPort = ports.addresses;
    connection.UserNodeMsgPort = ports.messages;
    connection.UserNodeTaskPort = ports.tasks;
    connection.UserId = QStringLiteral("anna");
    connection.UserPassword = QStringLiteral("secret");
    connection.ConnectTimeout = 2;
}

// The goods as "name:type=value ...", those of the login left out. Texts that are enciphered are shown plain, with a *.
inline QString goodsOf(const TParcel &task)
{
    static const QStringList login{ QStringLiteral("SystemFlag"), QStringLiteral("RequestUserId"),
        QStringLiteral("_Admin_Id"), QStringLiteral("_Admin_Password"), QStringLiteral("PublicSessionId") };
    QStringList all;
    for (const Goods &goods : task) {
        if (login.contains(goods.name))
            continue;
        QString value = goods.value().toString();
        // Deciphering is tried on each goods, but counts only for an AnsiString with a result that
        // isn't empty: an enciphered user id shows as "UserId:32=*anna", a plain text of the same
        // type without the star.
        const QByteArray plain = task.GetEncryptStringGoods(goods.name);
        if (goods.type == GoodsType::AnsiString && !plain.isEmpty())
            value = u'*' + fromCodePage(plain);
        all.append(QStringLiteral("%1:%2=%3").arg(goods.name).arg(int(goods.type)).arg(value));
    }
    return all.join(u' ');
}
