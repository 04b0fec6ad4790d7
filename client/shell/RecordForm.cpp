#include "client/shell/RecordForm.h"

#include "client/shell/FieldValueList.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/shell/text/PinyinInitials.h"
#include "platform/widgets/FieldForm.h"

using namespace Qt::StringLiterals;

namespace {

FieldSpec::Kind kindOf(const Rows::Row &row)
{
    static const QHash<QString, FieldSpec::Kind> kinds{ { u"ComboBox"_s, FieldSpec::Choice },
        { u"Date"_s, FieldSpec::Date }, { u"DateTime"_s, FieldSpec::DateTime }, { u"Time"_s, FieldSpec::Time },
        { u"ListView"_s, FieldSpec::List }, { u"Memo"_s, FieldSpec::Memo } };
    return kinds.value(row.text(u"DisplayStyle"), row.isYes(u"isnumber") ? FieldSpec::Number : FieldSpec::Text);
}

QList<FieldSpec> fieldsOf(Session &session, const QString &table, const QStringList &alsoRequired)
{
    const QStringList withheld = withheldPrices(session);
    const Rows rows = session.database().run(uR"(
        select s.*, coalesce(p.TabSheetName, '') as page,
               case when exists (select from pg_attribute a join pg_type t on t.oid = a.atttypid
                                 where a.attrelid = to_regclass(lower(s.TableName)) and a.attname = lower(s.FieldName)
                                   and t.typcategory = 'N') then '是' end as isnumber
        from S_TableFieldDisplayStyle s left join S_TableFieldDisplayTabSheet p using (TableName, TabSheetCode)
        where lower(s.TableName) = lower(:table)
        order by length(s.TabSheetCode), s.TabSheetCode, s.RowID)"_s,
        { { u"table"_s, table } });
    QList<FieldSpec> fields;
    for (const Rows::Row row : rows) {
        const bool isKey = row.isYes(u"ColumnReadOnly") && row.text(u"FieldChineseName").endsWith(u"内码");
        const bool isShown = !isKey && !withheld.contains(row.text(u"FieldName"), Qt::CaseInsensitive);
        fields += { .name = row.text(u"FieldName"),
            .caption = row.text(u"FieldChineseName"),
            .kind = kindOf(row),
            .width = isShown ? 1 : 0,
            .required = isShown && (row.isYes(u"ColumnRequired") || alsoRequired.contains(row.text(u"FieldName"))),
            .readOnly = row.isYes(u"ColumnReadOnly"),
            .page = row.text(u"page") };
    }
    return fields;
}

} // namespace

// Their lists help to type, and people add to them. What any other list leads to, rules go by.
static bool takesOtherWords(const QString &field)
{
    static const QStringList described
        = u"dw jixing shlv yp_zhucang gsp_zhdyhqdly gsp_zhdyhyhzhd quyufl education jobtitle "
          "post kebie marriage profession checkitem zhiliangzhuangkuang yanghucuoshi shbname "
          "cuoshi yuanyin chulicuoshi cuixiaocuoshi cuixiaojieguo doctype jwh"_s.split(u' ');
    return described.contains(field, Qt::CaseInsensitive) || field.startsWith(u"certificatename", Qt::CaseInsensitive);
}

FieldForm *makeRecordForm(Session &session, const QString &table, const QStringList &alsoRequired)
{
    auto *const form = new FieldForm(fieldsOf(session, table, alsoRequired), FieldForm::Dialog);
    for (Field *field : form->fields().fields()) {
        if (auto *const choice = dynamic_cast<ChoiceField *>(field)) {
            choice->valuesWanted = [&session, name = field->name()] { return fieldValues(session, name); };
            choice->setListedOnly(!takesOtherWords(field->name()));
            choice->mnemonicOf = GetPinyinInitials;
        }
        if (auto *const list = dynamic_cast<ListField *>(field))
            list->valuesWanted = [&session, list] {
                std::optional<QStringList> chosen = chosenFieldValues(list, session, list->name(), list->values());
                const QStringList offered = fieldValues(session, list->name());
                for (const QString &value : list->values())
                    if (chosen && !offered.contains(value)) // it couldn't be ticked
                        chosen->append(value);
                return chosen;
            };
        if (field->name().compare(u"cpbs", Qt::CaseInsensitive) == 0)
            field->widget()->setAttribute(Qt::WA_InputMethodEnabled, false); // a scanner types it
    }
    return form;
}

QStringList fieldValues(Session &session, const QString &field)
{
    const QList<Rows> known = session.database().recallTogether( // the next field will ask, too
        { { u"select FieldName, zdysqls from S_Info_FieldValueCustomSQL where zdysqls <> ''"_s },
            { u"select FieldName, FieldDictValue from S_Info_FieldDictList order by RowID"_s } });
    const auto isMeant
        = [&](const Rows::Row row) { return row.text(u"FieldName").compare(field, Qt::CaseInsensitive) == 0; };
    QStringList values;
    for (const Rows::Row row : known.first())
        if (isMeant(row)) {
            for (const Rows found = session.database().run(row.text(u"zdysqls"), session.context());
                 const Rows::Row each : found)
                values += each.text(u"FieldDictValue");
            return values;
        }
    for (const Rows::Row row : known.last())
        if (isMeant(row))
            values += row.text(u"FieldDictValue");
    return values;
}

QStringList onlyValues(Session &session, const QString &field)
{
    return takesOtherWords(field) ? QStringList() : fieldValues(session, field);
}
