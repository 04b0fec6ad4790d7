#include "client/definitions/Definition.h"

#include "client/definitions/Scheme.h"
#include "client/definitions/WithheldColumns.h"
#include "client/shell/GridLayouts.h"
#include "client/shell/RecordForm.h"
#include "client/shell/Session.h"
#include "client/shell/text/PinyinInitials.h"

using namespace Qt::StringLiterals;

namespace {

struct Tint
{
    QStringView field;
    QColor sales, purchases;
};
constexpr QColor yellow(255, 255, 0), red(255, 0, 0), green(122, 255, 147);
const Tint tints[] = {
    { u"shl", yellow, yellow },
    { u"jshshl", red, red },
    { u"jshyy", red, red },
    { u"hshj", QColor(128, 221, 225), QColor(255, 255, 172) },
    { u"hsje", green, green },
};

const QString switchesOfType = u"select * from dj_gsetup where djlx = :type order by shezhibs"_s;

} // namespace

Definition::Definition(Session &session, const QString &type)
    : m_session(session)
    , m_type(type)
{
    const auto about = [&](const QString &sql) { return Query{ sql, { { u"type"_s, type } } }; };
    const QList<Rows> said = session.database().recallTogether({
        about(u"select * from djlxfa where djlx = :type"_s),
        about(u"select * from S_BillPosting where djlx = :type"_s),
        about(u"select * from kbxtable where djlx = :type and isactive = 'Y' and lx <> 'A' "
              "order by fieldtaborder, lx, fieldname"_s),
        about(u"select fieldname, labtitle from kbxtable where djlx = :type and isactive = 'Y' and lx = 'A'"_s),
        about(u"select * from mxtable where djlx = :type order by displayorder"_s),
        about(
            u"select * from menutab where djlx = :type and lx = 'M' and isactive = 'Y' order by menubh collate \"C\""_s),
        about(switchesOfType),
    });
    if (said.first().isEmpty())
        throw Refused(u"没有定义单据类型:"_s + type);
    const Rows::Row row = said.first().first();
    m_prefix = row.text(u"djbs");
    m_title = row.text(u"runtitle");
    m_description = row.text(u"lxsm");
    m_hasLines = row.text(u"mxactive") == u"Y"_s;
    m_mayAppend = row.text(u"cannewmx") != u"N"_s;
    m_rules = said[1];
    m_heads = said[2];
    m_captions = said[3];
    m_lines = said[4];
    m_menu = said[5];
    m_switches = said[6];

    QStringList lists; // that its fields will look up
    for (const Rows &fields : { m_heads, m_lines })
        for (const Rows::Row field : fields)
            for (const QString &hook : { field.text(u"onexitfunc"), field.text(u"ondblfunc") })
                if (!hook.isEmpty() && !lists.contains(hook))
                    lists += hook;
    readSchemes(session.database(), lists);
}

void Definition::readSwitches() { m_switches = m_session.database().recall(switchesOfType, { { u"type"_s, m_type } }); }

Rows::Row Definition::rowOf(const Rows &rows, QStringView field)
{
    const int name = rows.column(u"fieldname");
    for (const Rows::Row row : rows)
        if (QString::fromUtf8(rows.raw(row.row, name).trimmed()).compare(field, Qt::CaseInsensitive) == 0)
            return row;
    return { &rows, -1 };
}

QString Definition::switchValue(QStringView name, const QString &fallback) const
{
    for (const Rows::Row row : m_switches)
        if (row.text(u"shezhibs") == name && !row.text(u"shurz").isEmpty())
            return row.text(u"shurz");
    return fallback;
}

FieldSpec::Kind Definition::usualKind(const Rows::Row &head)
{
    static const QStringList dates{ u"rq"_s, u"dhrq"_s, u"fprq"_s };
    if (head.text(u"lx") == u"L"_s)
        return FieldSpec::Choice;
    if (head.text(u"lx") == u"C"_s)
        return FieldSpec::Check;
    return dates.contains(head.text(u"fieldname")) ? FieldSpec::Date : FieldSpec::Text;
}

QList<FieldSpec> Definition::fields(QStringView kinds, const KindOf &kindOf) const
{
    QList<FieldSpec> specs;
    for (const Rows::Row row : m_heads) {
        if (!kinds.contains(row.text(u"lx")))
            continue;
        const QString name = row.text(u"fieldname"), caption = rowOf(m_captions, name).text(u"labtitle");
        specs += { .name = name,
            .caption = caption.isEmpty() ? row.text(u"fieldtitle") : caption,
            .kind = kindOf(row),
            .width = row.integer(u"fieldwidth"),
            .required = row.text(u"isnull") == u"Y"_s,
            .readOnly = row.text(u"canedit") != u"Y"_s };
    }
    return specs;
}

QList<GridColumn> Definition::columns() const
{
    QList<GridColumn> columns{ { .field = u"dj_sort"_s, .title = u"行号"_s, .width = 40 } };
    const QString partner = rule().text(u"partner");
    const bool sells = partner == u"customer"_s, buys = partner == u"supplier"_s;
    const QStringList withheld = withheldColumns(m_session, *this);
    for (const Rows::Row row : m_lines) {
        if (row.text(u"isactive") != u"Y"_s || withheld.contains(row.text(u"fieldname")))
            continue;
        const int width = row.text(u"gridwidth").toInt();
        GridColumn column{ .field = row.text(u"fieldname"),
            .title = row.text(u"fieldtitle"),
            .width = width > 0 ? width : 100,
            .format = row.text(u"dispformat"),
            .editable = row.text(u"canedit") == u"Y"_s };
        for (const Tint &tint : tints)
            if ((sells || buys) && column.field.compare(tint.field, Qt::CaseInsensitive) == 0)
                column.colour = sells ? tint.sales : tint.purchases;
        column.fullWidth = wholeWidth(column.field);
        column.takesSpare = column.field == u"spmch"_s;
        if (m_type == u"323"_s && column.field == u"shpshl"_s)
            column.colour = yellow;
        columns += column;
    }
    return columns;
}

void Definition::keepWidths(const QList<GridColumn> &columns) const
{
    QList<Query> widths;
    for (const GridColumn &column : columns)
        widths += { u"update mxtable set gridwidth = :width where djlx = :type and fieldname = :field"_s,
            { { u"width"_s, QString::number(column.width) }, { u"type"_s, m_type }, { u"field"_s, column.field } } };
    m_session.database().runTogether(widths);
}

QList<Command> Definition::commands() const
{
    QList<Command> commands;
    QString menu;
    bool afterLine = false;
    for (const Rows::Row row : m_menu) {
        const QString place = row.text(u"menubh"), caption = row.text(u"lctitle");
        const QString name = row.text(row.text(u"fixed") == u"Y"_s ? u"menuname" : u"functionname");
        if (place.size() == 2 && caption == u"-"_s) {
            afterLine = true;
            continue;
        }
        if (place.size() == 1 && name.isEmpty())
            menu = caption.section(u'(', 0, 0);
        if (place.size() == 1 || place.size() == 2)
            commands += { .caption = caption,
                .name = name,
                .parent = place.size() == 2 ? menu : QString(),
                .isMain = commands.isEmpty(),
                .startsGroup = afterLine };
        afterLine = false;
    }
    return commands;
}

bool Definition::hasCommand(const QString &name) const
{
    return std::ranges::any_of(commands(), [&](const Command &command) { return command.name == name; });
}

QString Definition::initialValue(const Rows::Row &head) const
{
    const QString word = head.text(u"v_default");
    const User &user = m_session.user();
    const QHash<QString, QString> known{
        { u"username"_s, user.name },
        { u"userid"_s, user.id },
        { u"zydengji"_s, user.level },
        { u"fdbs"_s, m_session.branch().id },
        { u"chbjs"_s, m_session.setting(u"成本管理"_s, u"缺省成本核算方法"_s) },
        { u"ghid"_s, {} },
        { u"suoshubumen"_s, user.department },
        { u"bm"_s, user.department },
        { u"today"_s, m_session.today() },
    };
    return known.value(word, word);
}

void fillChoices(FieldForm &form, const Definition &definition, Session &session)
{
    for (const Rows::Row row : definition.heads()) {
        const QString name = row.text(u"fieldname"), scheme = row.text(u"oncreatefunc");
        auto *const field = dynamic_cast<ChoiceField *>(form.field(name));
        if (!field)
            continue;
        field->setListedOnly(true);
        field->mnemonicOf = GetPinyinInitials;
        field->valuesWanted = [&session, name, scheme] {
            if (scheme.isEmpty())
                return fieldValues(session, name);
            QStringList values;
            const Rows statement = session.database().run(
                u"select zdysqls from zl_sel_fa where fangabh = :scheme"_s, { { u"scheme"_s, scheme } });
            if (!statement.isEmpty())
                for (const Rows::Row value :
                    session.database().run(statement.first().text(u"zdysqls"), session.context()))
                    values += value.text(name);
            return values;
        };
    }
}
