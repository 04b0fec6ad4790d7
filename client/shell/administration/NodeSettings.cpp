#include "client/shell/administration/NodeSettings.h"

#include "client/shell/Session.h"
#include "platform/data/DataFolder.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "shared/middleware/MiddlewareSettings.h"
#include "shared/parcel/Errors.h"

#include <QHBoxLayout>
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
    , m_form(new FieldForm(
          { { .name = u"connect"_s, .caption = u"启动时连接节点"_s, .kind = FieldSpec::Check, .width = 2 },
              { .name = u"rootId"_s, .caption = u"根节点编号"_s },
              { .name = u"rootAddress"_s, .caption = u"根节点地址"_s },
              { .name = u"rootPort"_s, .caption = u"寻址端口"_s, .kind = FieldSpec::Number },
              { .name = u"rootDatabase"_s, .caption = u"根节点数据库"_s },
              { .name = u"userNodeId"_s, .caption = u"用户节点编号"_s },
              { .name = u"userNodeAddress"_s, .caption = u"用户节点地址"_s },
              { .name = u"messagePort"_s, .caption = u"消息端口"_s, .kind = FieldSpec::Number },
              { .name = u"taskPort"_s, .caption = u"任务端口"_s, .kind = FieldSpec::Number },
              { .name = u"userDatabase"_s, .caption = u"用户节点数据库"_s },
              { .name = u"proxy"_s, .caption = u"经用户节点转发"_s, .kind = FieldSpec::Check },
              { .name = u"user"_s, .caption = u"用户名"_s }, { .name = u"password"_s, .caption = u"密码"_s },
              { .name = u"key"_s, .caption = u"传输密钥"_s, .width = 2 } },
          FieldForm::Dialog))
    , m_state(look::makeLabel({}, look::Text::Value))
{
    setCommands({ { .caption = u"保存(&S)"_s, .work = [this] { save(); }, .isMain = true },
        { .caption = u"退出(&Q)"_s, .work = [this] { close(); }, .startsGroup = true } });
    for (const QString &secret : { u"password"_s, u"key"_s })
        static_cast<TextField *>(m_form->field(secret))->setEchoMode(QLineEdit::Password);
    const MiddlewareSettings now = stored();
    m_form->fields().setValues({ { u"connect"_s, yesOrNo(now.IsNoConnectRemoteCloud == 1) },
        { u"rootId"_s, now.RootNodeId }, { u"rootAddress"_s, now.RootNodeAddress },
        { u"rootPort"_s, now.NodeAddressingPort }, { u"rootDatabase"_s, now.RootNodeDataBaseID },
        { u"userNodeId"_s, now.UserNodeId }, { u"userNodeAddress"_s, now.UserNodeAddress },
        { u"messagePort"_s, now.UserNodeMsgPort }, { u"taskPort"_s, now.UserNodeTaskPort },
        { u"userDatabase"_s, now.UserNodeDataBaseID }, { u"proxy"_s, yesOrNo(now.RemotingProxy) },
        { u"user"_s, now.UserId }, { u"password"_s, now.UserPassword }, { u"key"_s, now.TransferKey } });
    keepTyped(m_form->fields());
    m_form->setMaximumWidth(900);
    addStrip().addWidget(look::makeLabel(u"节点是服务商的中转服务器，连锁各店经它传送文件和追溯资料。编号、地址、端口、"
                                         u"用户名、密码和密钥都由服务商提供。\n"
                                         "不经节点的药店不用填写：收款、单据、库存和报表都不需要它。"_s,
        look::Text::Note));
    add(m_form);
    QHBoxLayout &below = addStrip();
    below.addWidget(m_state);
    below.addStretch();
    setFocusProxy(m_form->field(u"connect")->widget());

    auto *const clock = new QTimer(this);
    connect(clock, &QTimer::timeout, this, [this] { showState(); });
    clock->start(500);
    showState();
}

void NodeSettings::save()
{
    FieldGroup &fields = m_form->fields();
    fields.collect();
    if (fields.text(u"connect") == u"是")
        for (const QString &name : { u"rootId"_s, u"userNodeId"_s, u"user"_s })
            if (Field &field = *fields.field(name); field.text().trimmed().isEmpty()) {
                fields.focus(field);
                throw Refused(u"连接节点要填写"_s + field.caption());
            }
    const auto port = [&](const QString &name) {
        Field &field = *fields.field(name);
        const int value = field.text().toInt();
        if (value < 1 || value > 65535) {
            fields.focus(field);
            throw Refused(field.caption() + u"要在1到65535之间"_s);
        }
        return value;
    };
    MiddlewareSettings settings = stored();
    settings.IsNoConnectRemoteCloud = fields.text(u"connect") == u"是";
    settings.RootNodeId = fields.text(u"rootId");
    settings.RootNodeAddress = fields.text(u"rootAddress");
    settings.NodeAddressingPort = port(u"rootPort"_s);
    settings.RootNodeDataBaseID = fields.text(u"rootDatabase");
    settings.UserNodeId = fields.text(u"userNodeId");
    settings.UserNodeAddress = fields.text(u"userNodeAddress");
    settings.UserNodeMsgPort = port(u"messagePort"_s);
    settings.UserNodeTaskPort = port(u"taskPort"_s);
    settings.UserNodeDataBaseID = fields.text(u"userDatabase");
    settings.RemotingProxy = fields.text(u"proxy") == u"是";
    settings.UserId = fields.text(u"user");
    settings.UserPassword = fields.text(u"password");
    settings.TransferKey = fields.text(u"key");
    if (!settings.write(dataFolder()))
        throw Refused(u"不能写入设置文件 MEDOVAQ8.sys"_s);
    fields.setStored();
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
            : middleware->isRefused() ? u"节点不接受这个用户名或密码，请更正后保存"_s
            : middleware->hasFailed() ? u"连接不上节点，正在重试..."_s
                                      : u"正在连接节点..."_s);
}
