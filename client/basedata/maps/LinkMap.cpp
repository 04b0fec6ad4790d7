/*
 * Links rows of two tables through a third, with the statements put together from the names and
 * keys in LinkMapKind. Each side has a find box whose text filters its list on every read. A
 * change of the current owner leads to readLinks(), which fills the middle grid. addLink() and
 * removeLink() change the link table and then bring up to date the lists that this affects.
 * m_onlyFree remembers which list of owners is shown, so that these later steps can keep to it.
 */
#include "client/basedata/maps/LinkMap.h"

#include "client/shell/GridLayouts.h"
#include "client/shell/Session.h"
#include "platform/data/Statement.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSplitter>

using namespace Qt::StringLiterals;

LinkMap::LinkMap(Session &session, const LinkMapKind &kind)
    : m_session(session)
    , m_kind(kind)
    , m_owners(session.database())
    , m_things(session.database())
    , m_links(session.database())
{
    m_links.setTarget(kind.table, { u"RowGuid"_s });
    m_links.beforePost = [this] {
        // The column is optional in a link table, so it is looked for before it is stamped.
        if (m_links.has(u"LastModifyDateTime"))
            m_links.set(u"LastModifyDateTime", m_session.now());
    };

    m_linkGrid = new Grid;
    m_linkGrid->setFooter(true);
    m_linkGrid->setReadOnly(kind.save.isEmpty());

    QList<Command> commands{ { .caption = kind.all,
                                 .work =
                                     [this] {
                                         // readOwners() filters by this box, so text left in it
                                         // would keep the list from being complete.
                                         m_findOwner->clear();
                                         readOwners();
                                     },
                                 .isMain = true },
        { .caption = kind.free, .work = [this] {
             m_findOwner->clear();
             readOwners(true);
         } } };
    if (!kind.save.isEmpty())
        commands += { .caption = kind.save, .work = [this] { m_links.post(); } };
    commands += QList<Command>{
        { .caption = u"网格宽度设置(&W)"_s,
            .work =
                [this] {
                    storeLayout(*m_linkGrid, m_session, { KeptLayout::Lists, m_kind.layout, m_kind.title });
                } },
        { .caption = u"退出(&Q)"_s, .work = [this] { close(); }, .startsGroup = true }
    };
    setCommands(commands);
    onClose = [this] { m_links.settle(); };

    const auto button = [this](const QString &caption, void (LinkMap::*work)()) {
        auto *const button = new QPushButton(caption);
        connect(button, &QPushButton::clicked, this, [this, work] { commanded(this, [&] { (this->*work)(); }); });
        return button;
    };
    auto *const middle = new Page;
    middle->addStrip().addWidget(look::makeLabel(u"所选%1的%2"_s.arg(kind.owners.name, kind.things.name)));
    middle->setContent(m_linkGrid);
    QHBoxLayout &buttons = middle->addStrip();
    buttons.setSpacing(look::buttonGap);
    buttons.addWidget(button(kind.add, &LinkMap::addLink));
    buttons.addWidget(button(kind.remove, &LinkMap::removeLink));
    buttons.addStretch();

    auto *const sides = new QSplitter;
    // makeSide() fills m_ownerGrid and m_findOwner through its reference parameters. Until it has
    // run, neither may be used, and so neither may readOwners().
    sides->addWidget(makeSide(kind.owners, m_owners, m_ownerGrid, m_findOwner, [this] { readOwners(); }));
    sides->addWidget(middle);
    sides->addWidget(makeSide(kind.things, m_things, m_thingGrid, m_findThing, [this] { readThings(); }));
    m_ownerGrid->setFooterNote(u"红色：还没有%1"_s.arg(kind.things.name));
    // Relies on the column linked, which readOwners() adds to the owners' own statement.
    m_ownerGrid->textColour = [this](int row, const QString &) {
        return m_owners.valueAt(row, u"linked").toBool() ? QColor() : QColor(Qt::red);
    };

    setContent(sides);
    if (!kind.note.isEmpty()) {
        QLabel *const note = look::makeLabel(kind.note, look::Text::Note);
        note->setContentsMargins(look::windowEdge, 4, look::windowEdge, 6);
        add(note);
    }

    setFocusProxy(m_ownerGrid);

    readThings();
    readOwners();
    m_ownerGrid->setDataset(&m_owners);
    m_thingGrid->setDataset(&m_things);
    m_linkGrid->setDataset(&m_links);
    applyLayout(*m_linkGrid, session, { KeptLayout::Lists, kind.layout, kind.title });
    // Connected after the first reads, as readOwners() has already read the links itself.
    connect(&m_owners, &Dataset::currentRowChanged, this, [this] { guarded(this, [this] { readLinks(); }); });
}

QWidget *LinkMap::makeSide(
    const LinkMapKind::Side &side, Dataset &rows, Grid *&grid, QLineEdit *&finder, const std::function<void()> &read)
{
    grid = new Grid;
    grid->setColumns(side.columns);
    grid->setReadOnly(true);
    grid->setFooter(true);
    grid->setAlwaysMarked(true); // the buttons in the middle work with it
    finder = new QLineEdit;
    finder->setFixedHeight(look::field);
    // The lambda outlives this call and holds rows and grid by reference, so callers must pass
    // members of the page and not local variables. read is copied, because the function passed in
    // may be a temporary.
    connect(finder, &QLineEdit::returnPressed, this,
        [this, &rows, &grid, read] { guarded(this, [&] { find(rows, *grid, read); }); });
    grid->onTaken = [&finder] { focusToRetype(finder); };

    QLabel *const label = look::makeLabel(side.search);
    label->setBuddy(finder);
    auto *const whole = new Page;
    whole->addStrip().addWidget(look::makeLabel(u"全部%1"_s.arg(side.name)));
    whole->setContent(grid);
    QHBoxLayout &below = whole->addStrip();
    below.addWidget(label);
    below.addWidget(finder, 1);
    return whole;
}

// What contains the typed text in one of the searched columns.
static QString found(const LinkMapKind::Side &side)
{
    // concat_ws leaves out null columns, so one of them doesn't make the whole text null. The line
    // break keeps a match from running across two columns: ab and cd aren't found by bc. An empty
    // box gives %%, which matches every row.
    return u"concat_ws(chr(10), r."_s + side.searched.join(u", r."_s) + u") ilike '%' || :find || '%'"_s;
}

void LinkMap::readOwners(bool onlyFree)
{
    // The find box calls this without an argument, so a search goes back to all owners, linked or
    // not.
    m_onlyFree = onlyFree;
    // Serves twice: as a column for the red colour and, negated, as the filter for owners without
    // a link.
    const QString linked = u"exists (select from %1 l where l.%2 = r.%2)"_s.arg(m_kind.table, m_kind.owners.key);
    m_owners.open(u"select r.*, "_s + linked + u" as linked from ("_s + m_kind.owners.rows + u") r where "_s
            + found(m_kind.owners) + (onlyFree ? u" and not "_s + linked : QString()) + u" order by r."_s
            + m_kind.owners.order,
        { { u"find"_s, likePart(m_findOwner->text().trimmed()) } });
    // The current owner may be another one now, or there may be none, so the middle must follow.
    readLinks();
}

void LinkMap::readThings()
{
    // Used only with onlyOnce: a thing that any owner has is then left out of the list on the
    // right.
    const QString taken
        = u" and not exists (select from %1 l where l.%2 = r.%2)"_s.arg(m_kind.table, m_kind.things.key);
    m_things.open(u"select r.* from ("_s + m_kind.things.rows + u") r where "_s + found(m_kind.things)
            + (m_kind.onlyOnce ? taken : QString()) + u" order by r."_s + m_kind.things.order,
        { { u"find"_s, likePart(m_findThing->text().trimmed()) } });
}

void LinkMap::readLinks()
{
    const QString key = m_kind.things.key;
    // All texts go into a single arg() call, so a % followed by a digit inside the things'
    // statement isn't taken for a placeholder.
    m_links.open(u"select l.*, r.* from %1 l join (%2) r on r.%3 = l.%3 where l.%4 = :owner order by r.%5"_s.arg(
                     m_kind.table, m_kind.things.rows, key, m_kind.owners.key, m_kind.things.order),
        { { u"owner"_s, m_owners.text(m_kind.owners.key) } });
}

// Nothing found leaves the list as it was.
void LinkMap::find(Dataset &rows, Grid &grid, const std::function<void()> &read)
{
    read();
    // read() takes its filter from the box, so the box must be emptied before the second call, or
    // that would find nothing again. The address of rows tells which box it is.
    if (rows.isEmpty()) {
        (&rows == &m_owners ? m_findOwner : m_findThing)->clear();
        read();
        throw Refused(u"记录数为零!"_s);
    }
    grid.setFocus();
}

void LinkMap::addLink()
{
    if (m_owners.isEmpty() || m_things.isEmpty())
        throw Refused(u"没有记录被选择！"_s);
    const auto isThere = [](const LinkMapKind::Side &side, const QString &key) {
        return u"exists (select from (%1) r where r.%2 = %3)"_s.arg(side.rows, side.key, key);
    };
    // The insert selects its row only if both the owner and the thing still exist in their
    // statements, so no link to a deleted row comes about.
    const Rows added = m_session.database().run(u"insert into %1 (%2, %3) select :owner, :thing where "_s.arg(
                                                    m_kind.table, m_kind.owners.key, m_kind.things.key)
            + isThere(m_kind.owners, u":owner"_s) + u" and "_s + isThere(m_kind.things, u":thing"_s),
        { { u"owner"_s, m_owners.text(m_kind.owners.key) }, { u"thing"_s, m_things.text(m_kind.things.key) } });
    // No row inserted means that one of the two is gone. Both lists are read again before the
    // refusal, so that the next choice is made from current rows, with the owners still limited as
    // before.
    if (added.affected() == 0) {
        readThings();
        readOwners(m_onlyFree);
        throw Refused(u"所选%1或%2已被别人删除，请重新选择！"_s.arg(m_kind.owners.name, m_kind.things.name));
    }
    // The thing just given away must leave the list on the right.
    if (m_kind.onlyOnce)
        readThings();
    if (!m_onlyFree) // there the owner would be gone, and the next thing be given to another
        m_owners.refresh(); // it isn't red any more
    // The insert went past m_links, so the new link shows only after reading.
    readLinks();
    m_linkGrid->setFooterNote(m_kind.added);
}

void LinkMap::removeLink()
{
    if (m_links.isEmpty())
        return;
    // Taken before the removal, while the row is still current. The things' side must have at
    // least one column.
    const QString name = m_links.text(m_kind.things.columns.first().field);
    if (!ask(this, u"确定要删除:"_s + name + u"吗？"_s, { .buttons = Question::OkCancel }))
        return;
    m_links.remove();
    // The thing belongs to nobody now, so it can be offered on the right again.
    if (m_kind.onlyOnce)
        readThings();
    // Losing the last link turns the owner red, which shows once linked is read again.
    if (!m_onlyFree)
        m_owners.refresh();
    m_linkGrid->setFooterNote(m_kind.removed);
}
