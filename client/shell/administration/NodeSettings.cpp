#include "client/shell/administration/NodeSettings.h"

#include "client/shell/Session.h"
#include "exchange/nodes/MiddlewareSettings.h"
#include "exchange/parcel/Errors.h"
#include "platform/data/DataFolder.h"
#include "platform/widgets/FieldGroup.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QGridLayout>
#include <QLabel>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

QString yesOrNo(int value) { return value == 0 ? u"否"_s : u"是"_s; }

MiddlewareSettings stored()
{
    try {
        return MiddlewareSettings::read(dataFolder());
    } catch (const ParcelError &) { // saving makes it sound again
        return {};
    }
}

} // namespace

NodeSettings::NodeSettings(Session &session)
    : m_session(session)
    , m_fields(new FieldGroup(this))
    , m_state(look::makeLabel({}, look::Text::Value))
{
    setCommands({ { .caption = u"保存(&S)"_s, .work = [this] { save(); }, .isMain = true },
        { .caption = u"退出(&Q)"_s, .work = [this] { close(); }, .startsGroup = true } });
    addStrip().addWidget(look::makeLabel(u"节点是服务商的中转服务器，连锁各店经它传送文件和追溯资料。"
                                         u"不经节点的药店不用填写：收款、单据、库存和报表都不需要它。"_s,
        look::Text::Note));
    addLines(stored());
    keepTyped(*m_fields);
    QHBoxLayout &below = addStrip();
    below.addWidget(m_state);
    below.addStretch();
    setFocusProxy(m_fields->field(u"connect")->widget());

    auto *const clock = new QTimer(this);
    connect(clock, &QTimer::timeout, this, [this] { showState(); });
    clock->start(500);
    showState();
}

void NodeSettings::addLines(const MiddlewareSettings &now)
{
    auto *const page = new QWidget;
    auto *const lines = new QGridLayout(page);
    lines->setContentsMargins(look::dialogEdge, look::labelGap, look::dialogEdge, look::labelGap);
    lines->setHorizontalSpacing(look::labelGap);
    lines->setVerticalSpacing(look::dialogStep - look::dialogField);
    const auto add = [&](Field *field, const QString &caption, const QVariant &value, const QString &meaning) {
        const int line = lines->rowCount();
        field->setCaption(caption);
        field->setText(value.toString());
        field->widget()->setFixedSize(280, look::dialogField);
        m_fields->add(field);
        if (!dynamic_cast<CheckField *>(field))
            lines->addWidget(look::makeLabel(caption), line, 0, Qt::AlignRight);
        lines->addWidget(field->widget(), line, 1);
        lines->addWidget(look::makeLabel(meaning, look::Text::Note), line, 2);
    };
    const auto text = [](const QString &name) { return new TextField(name); };
    const auto number = [](const QString &name) { return new NumberField(name); };
    const auto tick = [](const QString &name, const QString &caption) { return new CheckField(name, caption); };
    const auto secret = [](const QString &name) {
        auto *const field = new TextField(name);
        field->setEchoMode(QLineEdit::Password);
        return field;
    };
    const QString connects = u"启动时连接节点"_s, passes = u"经用户节点转发"_s;
    add(tick(u"connect"_s, connects), connects, yesOrNo(now.IsNoConnectRemoteCloud == 1),
        u"服务商开通以后再勾上；下面各项都在服务商给的开通资料里"_s);
    add(text(u"rootId"_s), u"根节点编号"_s, now.RootNodeId, u"服务商总服务器的编号"_s);
    add(text(u"rootAddress"_s), u"根节点地址"_s, now.RootNodeAddress, u"总服务器的网址或IP地址"_s);
    add(number(u"rootPort"_s), u"寻址端口"_s, now.NodeAddressingPort, u"向总服务器查询用户节点的地址，一般是5880"_s);
    add(text(u"rootDatabase"_s), u"根节点数据库"_s, now.RootNodeDataBaseID,
        u"总部资料在那里的名称；不查总部资料可以留空"_s);
    add(text(u"userNodeId"_s), u"用户节点编号"_s, now.UserNodeId, u"为本店服务的那台服务器，小连锁就是根节点"_s);
    add(text(u"userNodeAddress"_s), u"用户节点地址"_s, now.UserNodeAddress, u"它的网址或IP地址；留空时向根节点查询"_s);
    add(number(u"messagePort"_s), u"消息端口"_s, now.UserNodeMsgPort, u"接收通知，一般是5882"_s);
    add(number(u"taskPort"_s), u"任务端口"_s, now.UserNodeTaskPort, u"传送文件和资料，一般是5881"_s);
    add(text(u"userDatabase"_s), u"用户节点数据库"_s, now.UserNodeDataBaseID, u"本店资料在那里的名称"_s);
    add(tick(u"proxy"_s, passes), passes, yesOrNo(now.RemotingProxy), u"本店的网络只能连到用户节点时勾上"_s);
    add(text(u"user"_s), u"用户名"_s, now.UserId, u"本店在用户节点上的名称，不是登录本程序的用户名"_s);
    add(secret(u"password"_s), u"密码"_s, {}, u"这个用户名的密码；改了地址或用户名要重新填写"_s);
    add(secret(u"key"_s), u"传输密钥"_s, {}, u"各店和节点用它加密，必须相同；服务商没有另给就不用改"_s);
    showKept(now);
    lines->setColumnStretch(2, 1);
    Page::add(page);
}

void NodeSettings::showKept(const MiddlewareSettings &now)
{
    const auto show = [this](const QString &secret, bool isKept) {
        static_cast<TextField *>(m_fields->field(secret))
            ->setPlaceholderText(isKept ? u"已保存，不改请留空"_s : QString());
    };
    show(u"password"_s, !now.UserPassword.isEmpty());
    show(u"key"_s, now.TransferKey != MiddlewareSettings().TransferKey); // nobody has typed the usual one
}

void NodeSettings::save()
{
    m_fields->collect();
    const auto text = [this](const QString &name) { return m_fields->text(name); };
    const auto refuse = [this](const QString &name, const QString &why) {
        Field &field = *m_fields->field(name);
        m_fields->focus(field);
        throw Refused(why.arg(field.caption()));
    };
    const auto port = [&](const QString &name) {
        const int value = text(name).toInt();
        if (value < 1 || value > 65535)
            refuse(name, u"%1要在1到65535之间"_s);
        return value;
    };
    const MiddlewareSettings before = stored();
    MiddlewareSettings settings = before;
    settings.IsNoConnectRemoteCloud = text(u"connect"_s) == u"是";
    settings.RootNodeId = text(u"rootId"_s);
    settings.RootNodeAddress = text(u"rootAddress"_s);
    settings.NodeAddressingPort = port(u"rootPort"_s);
    settings.RootNodeDataBaseID = text(u"rootDatabase"_s);
    settings.UserNodeId = text(u"userNodeId"_s);
    settings.UserNodeAddress = text(u"userNodeAddress"_s);
    settings.UserNodeMsgPort = port(u"messagePort"_s);
    settings.UserNodeTaskPort = port(u"taskPort"_s);
    settings.UserNodeDataBaseID = text(u"userDatabase"_s);
    settings.RemotingProxy = text(u"proxy"_s) == u"是";
    settings.UserId = text(u"user"_s);
    // The kept password is for that node and that user only.
    if (!text(u"password"_s).isEmpty() || settings.UserId != before.UserId
        || settings.RootNodeAddress != before.RootNodeAddress || settings.UserNodeAddress != before.UserNodeAddress)
        settings.UserPassword = text(u"password"_s);
    if (!text(u"key"_s).isEmpty())
        settings.TransferKey = text(u"key"_s);
    if (settings.IsNoConnectRemoteCloud) {
        for (const QString &name : { u"rootId"_s, u"userNodeId"_s, u"user"_s })
            if (text(name).isEmpty())
                refuse(name, u"连接节点要填写%1"_s);
        if (settings.RootNodeAddress.isEmpty() && settings.UserNodeAddress.isEmpty())
            refuse(u"rootAddress"_s, u"连接节点要填写%1"_s);
        if (settings.UserPassword.isEmpty())
            refuse(u"password"_s, u"连接节点要填写%1"_s);
    }
    if (!settings.write(dataFolder()))
        throw Refused(u"不能写入设置文件 MEDOVAQ8.sys"_s);
    for (const QString &secret : { u"password"_s, u"key"_s })
        m_fields->setText(secret, {});
    showKept(settings);
    m_fields->setStored();
    m_session.log(windowTitle(), u"保存"_s);
    if (m_session.middleware())
        m_session.middleware()->start(settings);
    showState();
    tell(this, u"保存成功!"_s, Sign::Info);
}

void NodeSettings::showState()
{
    const ClientMiddleware *const middleware = m_session.middleware();
    m_state->setText(!middleware || !middleware->isRunning() ? u"没有连接节点"_s
            : middleware->UserConn.Connected                 ? u"已连接节点"_s
            : middleware->isRefused() ? u"节点不接受这个用户名、密码或传输密钥，请更正后保存"_s
            : middleware->hasFailed() ? u"连接不上节点，正在重试... 请检查地址和端口，或询问服务商节点是否开着"_s
                                      : u"正在连接节点..."_s);
}
