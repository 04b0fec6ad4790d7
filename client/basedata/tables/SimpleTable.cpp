/*
 * Builds queries, defaults and checks for a table from its entry in the registry. The constructor
 * reads that entry, openAll() or openFound() fills a Dataset, and prepare() hangs the hooks on it:
 * onNewRow gives key and code, onTyped checks each entry, beforePost checks the whole row,
 * afterPost writes the log. The hooks keep references to this object and to the Dataset, so both
 * must live as long as rows are edited. Deleted rows remain in the table under another mark, and
 * the queries for rows leave them out.
 */
#include "client/basedata/tables/SimpleTable.h"

#include "client/basedata/tables/Deleted.h"
#include "client/shell/ChangeNote.h"
#include "client/shell/CodeNumbers.h"
#include "client/shell/RecordForm.h"
#include "client/shell/Session.h"
#include "client/shell/text/PinyinInitials.h"
#include "platform/data/Dataset.h"
#include "platform/data/Statement.h"
#include "platform/widgets/TypedDate.h"

using namespace Qt::StringLiterals;

SimpleTable::SimpleTable(Session &session, const QString &name)
    : m_session(session)
{
    const Values table{ { u"table"_s, name } };
    const Rows rows = session.database().run(
        u"select *, listed_columns(tbname) as columns from tblist where lower(tbname) = lower(:table)"_s, table);
    if (rows.isEmpty())
        throw Refused(u"表tblist里没有%1,请检查"_s.arg(name));
    const Rows::Row row = rows.first();
    // Taken from the registry instead of the argument: the search above ignores case, while quoted
    // names in the later queries don't.
    m_name = row.text(u"tbname");
    m_caption = row.text(u"chnname");
    m_key = row.text(u"idkey");
    m_code = row.text(u"codefld");
    m_nameColumn = row.text(u"namefld");
    m_series = row.text(u"codeflag");
    m_listed = row.text(u"columns");

    // A column that means something else in this table has a caption of its own.
    const Rows columns = session.database().run(uR"(
        select z.fdname, gridwidth, coalesce(own.chnname, shared.chnname) as caption,
               (select s.ColumnRequired from S_TableFieldDisplayStyle s
                where lower(s.TableName) = lower(:table) and lower(s.FieldName) = lower(z.fdname)) as required
        from zilfld z join fldlist shared on shared.fdname = z.fdname
        left join fldlist own on own.fdname = z.tbname || '.' || z.fdname
        where lower(tbname) = lower(:table) order by disporder)"_s,
        table);
    for (const Rows::Row column : columns) {
        // A width of 0 or less, or none at all, becomes 100, so the column can't vanish from the
        // grid.
        const int width = column.integer(u"gridwidth");
        const QString name = column.text(u"fdname");
        m_columns += { name, column.text(u"caption"), width > 0 ? width : 100, column.isYes(u"required"),
            onlyValues(session, name), !QStringList{ u"ye"_s, u"jifen"_s }.contains(name) };
    }
}

void SimpleTable::storeWidth(const QString &column, int width) const
{
    m_session.database().run(u"update zilfld set gridwidth = :width where tbname = :table and fdname = :column"_s,
        { { u"width"_s, width }, { u"table"_s, m_name }, { u"column"_s, column } });
}

// --- rows ---

void SimpleTable::openAll(Dataset &rows) const { openFound(rows, { m_code }, {}); }

// At least one column is needed, or the brackets in the query would stay empty. An empty part
// gives '%%', which matches everything; coalesce lets rows with null match as well, and openAll()
// depends on that.
void SimpleTable::openFound(Dataset &rows, const QStringList &columns, const QString &part) const
{
    QStringList found;
    for (const QString &column : columns)
        found += u"coalesce(%1, '') ilike :part"_s.arg(quotedName(column));
    // For the columns zjm and dzdh and the part 12, a row is found if either contains 12. The
    // column list from the registry is inserted as it stands.
    rows.open(u"select %1 from %2 where beactive = '是' and (%3) order by %4"_s.arg(
                  m_listed, quotedName(m_name), found.join(u" or "_s), quotedName(m_code)),
        { { u"part"_s, u'%' + likePart(part) + u'%' } });
}

void SimpleTable::prepare(Dataset &rows) const
{
    rows.setTarget(m_name, { m_key });
    // The code may come back empty if none could be counted up; the row is created all the same,
    // and beforePost refuses it until the user has typed one.
    rows.onNewRow = [this, &rows] {
        rows.set({ { m_key, nextNumber(m_session, m_series) }, { m_code, nextCode() }, { u"beactive"_s, u"是"_s },
            { u"fkrq"_s, m_session.today() } });
    };
    checkTyped(rows);
}

// Code and name come first, whether marked as required or not, but are skipped if the rows don't
// contain them. The other required columns follow in display order. An empty result means that the
// row is complete.
QString SimpleTable::missing(const Dataset &rows) const
{
    for (const QString &column : { m_code, m_nameColumn })
        if (rows.has(column) && rows.text(column).isEmpty())
            return column;
    for (const Column &column : m_columns)
        if (column.isRequired && rows.text(column.name).isEmpty())
            return column.name;
    return {};
}

void SimpleTable::checkTyped(Dataset &rows) const
{
    const Refused empty = Refused::titled(u"提示！"_s, u"资料编码不允许为空，请重新确定资料编码"_s);
    // The returned value is what goes into the row, so a check can also correct it; an exception
    // refuses the entry.
    rows.onTyped = [this, &rows, empty](const QString &column, const QVariant &typed) -> std::optional<QVariant> {
        const QString text = typed.toString().trimmed();
        // A changed name rewrites zjm, even one that was typed by hand.
        if (column.compare(m_nameColumn, Qt::CaseInsensitive) == 0)
            rows.set(u"zjm", GetPinyinInitials(text));
        // Empty text passes, since whether a column may stay empty is decided when the row is
        // stored.
        if (const QStringList values = onlyValues(m_session, column);
            !text.isEmpty() && !values.isEmpty() && !values.contains(text))
            throw Refused(u"不能填写“%1”，只能填写：%2"_s.arg(text, values.join(u'、')));
        // Columns are known as dates by the ending of their name, as with fkrq.
        if (column.endsWith(u"rq"))
            return checkedDate(text);
        if (column.compare(m_code, Qt::CaseInsensitive) != 0)
            return typed;
        if (text.isEmpty())
            throw empty;
        // An unchanged code isn't reserved again. If bh001 is typed over BH001, the texts differ,
        // but the query in isFree() skips the row's own key, so it doesn't collide with itself.
        if (text != rows.text(m_code) && !isFree(text.toUpper(), rows.text(m_key)))
            throw Refused::titled(u"编码重复提示！"_s, u"资料编码重复，请重新确定资料编码"_s);
        return text.toUpper();
    };
    // Shared by two hooks that outlive this function: beforePost writes the text while the changes
    // are still known, afterPost logs it once the row is stored.
    const auto change = std::make_shared<QString>(); // for the log
    rows.beforePost = [this, &rows, empty, change] {
        // Comes before the other checks, as filling in a missing field wouldn't help a row that is
        // already deleted.
        refuseDeleted(m_session, rows, m_name, m_key);
        if (const QString lacks = missing(rows); !lacks.isEmpty()) {
            if (lacks == m_code)
                throw empty;
            if (lacks == m_nameColumn) // lists elsewhere would offer an empty line
                throw Refused(u"名称不能为空"_s);
            // The search can't fail: missing() returns the code, the name or an entry of
            // m_columns, and the first two have been dealt with.
            throw Refused(std::ranges::find(m_columns, lacks, &Column::name)->caption + u":不允许为空！"_s);
        }
        // Also covers codes that didn't pass through onTyped, and stands before the log text so
        // that this shows the stored form.
        rows.set(m_code, rows.text(m_code).toUpper());
        *change = (rows.state() == Dataset::State::Insert ? u"增加: "_s : u"修改: "_s) + rows.text(m_code) + u' '
            + rows.text(m_nameColumn) + u' ' + changeNote(m_session, m_name, rows.changes());
    };
    rows.afterPost = [this, change] { m_session.log(m_caption, change->trimmed()); };
}

// The row is kept and marked, and its code is replaced by a number from the DEL series, so it no
// longer occupies the old one.
void SimpleTable::remove(const Dataset &rows) const
{
    Database &database = m_session.database();
    database.transaction([&] {
        database.run(u"update %1 set %2 = :code, beactive = '清' where %3 = :id"_s.arg(
                         quotedName(m_name), quotedName(m_code), quotedName(m_key)),
            { { u"code"_s, nextNumber(m_session, u"DEL"_s) }, { u"id"_s, rows.text(m_key) } });
    });
    // The Dataset hasn't been read again, so the log still gets the old code. It is written after
    // the transaction, hence not for a deletion that failed.
    m_session.log(m_caption, u"删除: %1 %2"_s.arg(rows.text(m_code), rows.text(m_nameColumn)));
}

// --- numbers ---

// Nothing when the greatest code can't be counted up; then the user types one.
QString SimpleTable::nextCode() const
{
    // max() compares text, so the result needn't be the highest number: BH99 sorts above BH100.
    // The loop below counts on past codes that are taken.
    QString code = m_session.database()
                       .run(u"select max(%1) as code from %2 where beactive = '是'"_s.arg(
                           quotedName(m_code), quotedName(m_name)))
                       .first()
                       .text(u"code");
    // A starting point for an empty table; it isn't given out itself, because the loop counts
    // before it tests.
    if (code.isEmpty())
        code = u"BH000"_s;
    do
        code = NextCodeNumber(code);
    while (!code.isEmpty() && !isFree(code));
    return code;
}

// Then no other workstation gets it either, until this one asks for another.
bool SimpleTable::isFree(const QString &code, const QString &ownId) const
{
    // A code must pass two tests: the reservation keeps two workstations from taking it at the
    // same time, and the query finds rows in use that have it already. If the reservation fails,
    // the query isn't run.
    Database &database = m_session.database();
    const Values wanted{ { u"tbl"_s, m_name }, { u"code"_s, code },
        { u"within_transaction"_s, database.inTransaction() } };
    return database.call(u"reserve_code"_s, wanted).first().value(0).toBool()
        && database
               .run(u"select from %1 where beactive = '是' and upper(%2) = :code and %3 <> :id"_s.arg(
                        quotedName(m_name), quotedName(m_code), quotedName(m_key)),
                   { { u"code"_s, code }, { u"id"_s, ownId } })
               .isEmpty();
}
