#pragma once

#include "client/documents/Signatures.h"
#include "client/documents/commands/Commands.h"
#include "tests/client/documents/KeyedDocument.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

// Documents of every type, keyed in as their definitions say or taken from the one before, by somebody who knows no
// more of the trade.
class AnyDocument
{
public:
    struct Road
    {
        QString type, source; // the command of its toolbar that takes the one before; none: it is keyed in
    };

    // In an order in which each finds what it takes.
    static QList<Road> roads()
    {
        const QString all
            = u"100 110<dj_tiqu_TQ_JHE 111<dj_tiqu_TQ_JHF 112<dj_tiqu_TQ_JHH 120<kpdanjuget 113<dj_select_TJ_JHA "
              "117<dj_select_TJ_JHA 121<getydjth_TH_JHA 122<kpdanjuget 123<kpdanjuget 130 "
              "210 212<dj_tiqu_TQ_XSF 220<kpdanjuget 210 220<ftph_PC_XSF 212 228<kpdanjuget 213<dj_select_TJ_XSA "
              "217<dj_select_TJ_XSA 221<getydjth_TH_XSA 222<kpdanjuget 223<kpdanjuget "
              "314 351 352<kpdanjuget 353 354<kpdanjuget 315 316<kpdanjuget 317 323 330 "
              "410 420<bh_tiqudj 421<dj_tiqu_TQ_MCB 422<kpdanjuget 410 420<ftph_PC_MQH "
              "421 422<kpdanjuget 430 431<kpdanjuget 432<dj_tiqu_TQ_MTB 433<kpdanjuget 432 433<kpdanjuget "
              "600 602<dj_select_QY_GPK 610<dj_select_QY_GPP 611<dj_select_QY_GPQ "
              "603 616<dj_select_YP_GAA 617<dj_select_YP_GAB 618<dj_select_YP_GAC "
              "620 621<dj_select_YP_GBF 622<dj_select_YP_GBC 316<dj_tiqu_TQ_GBC 812 888 889"_s;
        QList<Road> roads;
        for (const QString &road : all.split(u' '))
            roads += { road.section(u'<', 0, 0), road.section(u'<', 1) };
        return roads;
    }

    explicit AnyDocument(Session &session)
        : m_session(session)
        , m_home(session.branch().id)
    {
        registerDocumentCommands();
    }

    // Another shop of the chain, with goods, and somebody to exchange goods with.
    void addPartners()
    {
        m_session.database().runScript(R"(
            insert into Chain_Info_FenDian (fdID, fdbs, fdmch, zjm) values ('FD2', 'W02', '城东店', 'cdd');
            set session_replication_role = replica; -- nobody may give a place that is in use to another shop
            update huoweizl set fdbs = 'W02' where huowname = '器械专柜';
            reset session_replication_role;
            insert into lsdtxb (duifbsh, duifbh, duifname) values ('L1', '1', '院内药房');)");
    }

    // One database plays both shops. The client is that of the one that makes such documents, and hasn't heard that the
    // ledger stays that of the home store.
    void goWhereItIsMade(const QString &type)
    {
        const QString own = u"410 421 422 432 433"_s.contains(type) ? u"W02"_s : m_home;
        ownStore(own);
        m_session.look();
        run(u"alter table Chain_Info_FenDian disable trigger tell_clients"_s);
        ownStore(type == u"410" ? own : m_home);
        run(u"alter table Chain_Info_FenDian enable trigger tell_clients"_s);
    }
    void goHome()
    {
        ownStore(m_home);
        m_session.look();
    }

    void fill(KeyedDocument &keyed, const QString &source)
    {
        keyed.clerk.suits = [&](const Rows::Row &row) { // not from a place to itself
            return row.text(u"drhwname").isEmpty() || row.text(u"drhwname") != keyed.document.text(u"dchwname");
        };
        if (!source.isEmpty())
            return takeSource(keyed, source);
        fillHead(keyed);
        if (keyed.definition.hasLines()) {
            keyed.document.lines().append();
            fillLine(keyed);
        }
    }

    static void fillHead(KeyedDocument &keyed)
    {
        for (const Rows::Row box : keyed.definition.heads()) {
            const QString name = box.text(u"fieldname"), hook = box.text(u"onexitfunc");
            if (box.text(u"isnull") != u"Y" || !u"BL"_s.contains(box.text(u"lx"))
                || !keyed.document.text(name).isEmpty())
                continue;
            isSignature(box)                                ? keyed.head.wanted(name)
                : hook.isEmpty() || hook.startsWith(u"get") ? keyed.type(name, sample(box))
                                                            : keyed.head.wanted(name);
        }
    }

private:
    Rows run(const QString &sql, const Values &values = {}) { return m_session.database().run(sql, values); }

    void ownStore(const QString &fdbs)
    {
        run(u"alter table Chain_Info_FenDian disable trigger keep_used_branch_marks"_s);
        run(u"update Chain_Info_FenDian set IsNo_BenDian = case fdbs when :fdbs then '是' else '否' end"_s,
            { { u"fdbs"_s, fdbs } });
        run(u"alter table Chain_Info_FenDian enable trigger keep_used_branch_marks"_s);
    }

    // What people would type where there is no list.
    static QString sample(const Rows::Row &field)
    {
        static const QHash<QString, QString> texts{ { u"pihao"_s, u"P2612"_s }, { u"baozhiqi"_s, u"260101"_s },
            { u"sxrq"_s, u"209812"_s }, { u"nchbdj"_s, u"7"_s } };
        const bool isDate = field.text(u"ondblfunc") == u"getdate";
        return texts.value(field.text(u"fieldname"),
            isDate                                  ? u"2098-12-31"_s
                : field.text(u"fldtype") == u"字符" ? u"样品"_s
                                                    : u"2"_s);
    }

    // What is still empty in the current line, and another price.
    static void fillLine(KeyedDocument &keyed)
    {
        Dataset &lines = keyed.document.lines();
        for (const Rows::Row column : keyed.definition.lines()) {
            const QString name = column.text(u"fieldname"), hook = column.text(u"onexitfunc");
            const bool isEmpty = lines.text(name).isEmpty() || lines.text(name) == u"0";
            const bool isNeither = name == u"jshshl" || (name == u"baoyshl" && lines.number(u"baosshl") != 0);
            if (column.text(u"canedit") == u"Y" && isEmpty && !isNeither)
                keyed.typeCell(name, hook.isEmpty() || hook.startsWith(u"get") ? sample(column) : QString());
        }
        for (const auto &[now, before] : { std::pair(u"nhshj"_s, u"yhshj"_s), std::pair(u"nchbdj"_s, u"ychbdj"_s) })
            if (lines.has(now))
                keyed.typeCell(now, QString::number(lines.number(before) + 1));
        lines.post();
    }

    // With what the source doesn't know.
    static void takeSource(KeyedDocument &keyed, const QString &command)
    {
        if (std::ranges::none_of(
                keyed.definition.commands(), [&](const Command &each) { return each.name == command; }))
            throw Refused(u"no command "_s + command);
        keyed.command(command);
        fillHead(keyed);
        if (!keyed.definition.hasLines())
            return;
        Dataset &lines = keyed.document.lines();
        if (lines.isEmpty())
            throw Refused(command + u" has nothing to take: "_s + keyed.clerk.said.join(u' '));
        for (int line = 0; line < lines.count(); ++line) {
            lines.moveTo(line);
            fillLine(keyed);
        }
        if (lines.has(u"gsp_check"))
            keyed.lines.mark(u"合格"_s, true);
    }

    Session &m_session;
    const QString m_home;
};
