// How a screen for retail bills is laid out.

#include "client/retail/screen/BillScreen.h"
#include "client/shell/Session.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Scans.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

// A long text has two lines and doesn't widen the window, nor make it higher on a small screen.
class Hint : public QLabel
{
public:
    Hint()
    {
        setWordWrap(true);
        setMinimumHeight(1);
    }
    bool hasHeightForWidth() const override { return false; }
};

constexpr int bandHeight = 84, leastBandHeight = 66;
constexpr int resultsWidth = 520, leastResultsWidth = 390;
constexpr int smallScreen = 1200;
constexpr int besideCommands = 800; // there is room for the name of the shop

// What it holds must be read whole on a small screen, too.
struct BoxWidth
{
    int usual, least;
};
const QHash<QString, BoxWidth> boxWidths{ { u"xiaoph"_s, { 122, 122 } }, { u"shky"_s, { 90, 58 } },
    { u"bzname"_s, { 60, 48 } }, { u"xshy2"_s, { 90, 58 } }, { u"cardcode"_s, { 104, 88 } },
    { u"cardname"_s, { 66, 58 } }, { u"jifen"_s, { 76, 68 } }, { u"koul"_s, { 50, 42 } }, { u"ontime"_s, { 78, 72 } } };

// An amount on the right of what it is called.
QLabel *addAmount(QHBoxLayout *row, const QString &name, look::Text text)
{
    row->addWidget(look::makeLabel(name, look::Text::TillLabel));
    row->addSpacing(look::labelGap);
    QLabel *const amount = look::makeLabel(u"0.00"_s, text);
    amount->setFixedHeight(leastBandHeight);
    row->addWidget(amount);
    return amount;
}

} // namespace

void BillScreen::addCommands()
{
    m_commands.run = [this](const QString &name) {
        catchUp();
        for (const BillCommand &command : m_kind.commands) {
            if (command.name != name)
                continue;
            if (!command.right.isEmpty() && !mayEnd(command.right)) // any more
                throw Refused(u"对不起，您没有“%1”的权限!"_s.arg(command.caption));
            return command.work(*this);
        }
    };
    const auto add = [this](BillCommand::Place place, const QString &parent) {
        for (const BillCommand &command : m_kind.commands)
            if (command.place == place)
                m_commands.add({ .caption = command.caption,
                    .name = command.name,
                    .shortcut = QKeySequence(command.keys),
                    .parent = parent,
                    .isMain = command.name == u"TB205" });
    };
    m_commands.add({ .caption = u"POS主菜单(&A)"_s });
    add(BillCommand::Main, u"POS主菜单"_s);
    m_commands.add({ .caption = u"辅助功能"_s });
    add(BillCommand::Extras, u"辅助功能"_s);
    add(BillCommand::Bar, {});
}

// Popup menu of the lines, and the keys that have no other entry.
void BillScreen::addLineMenu()
{
    for (const BillCommand &command : m_kind.commands)
        if (command.place == BillCommand::Hidden)
            m_commands.add(
                { .caption = command.caption, .name = command.name, .shortcut = QKeySequence(command.keys) });
    for (const QString &name : { u"act_Delete_one_mxsp"_s, u"act_DeleteAll"_s, u"act_chufanginput"_s, u""_s,
             u"act_copys"_s, u"act_DanPinDaZhe"_s, u"act_ZhengDanZheKou"_s, u"tbtm_xshy"_s, u"act_ChaiLing"_s }) {
        QAction *command = m_commands.action(name);
        if (name.isEmpty()) {
            command = new QAction(m_grid);
            command->setSeparator(true);
        }
        m_grid->addAction(command);
    }
}

void BillScreen::applyRights()
{
    const QStringList codes = m_session.operationCodes(m_kind.function);
    for (const BillCommand &command : m_kind.commands)
        if (!command.right.isEmpty())
            m_commands.setAllowed(command.name, codes.contains(command.right));
    const bool mayChangePrice = codes.contains(u"20001"_s);
    m_grid->changeColumn(u"dj", [=](GridColumn &column) { column.editable = mayChangePrice; });
    if (Field *const price = m_lineFields->field(u"dj"))
        price->setReadOnly(!mayChangePrice);
}

QWidget *BillScreen::makeToolBar()
{
    QToolBar *const bar = m_commands.makeToolBar();
    auto *const gap = new QWidget;
    gap->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    bar->addWidget(gap);
    QLabel *const name = look::makeLabel(u"POS收银系统--"_s + m_settings.shopName, look::Text::Value);
    name->setContentsMargins(0, 0, look::windowEdge + 10, 0);
    m_shopName = bar->addWidget(name);
    return bar;
}

bool BillScreen::isHidden(const QString &field) const { return m_kind.hidden.contains(field, Qt::CaseInsensitive); }

// All in one row, each as wide as what it holds.
QWidget *BillScreen::makeHeadFields()
{
    auto *const strip = new QWidget;
    auto *const row = new QHBoxLayout(strip);
    row->setContentsMargins(look::windowEdge, 6, look::windowEdge, 6);
    row->setSpacing(4);
    for (const FieldSpec &spec : m_definition.fields(u"B")) {
        auto *const field = new TextField(spec.name, strip);
        field->setCaption(spec.caption);
        field->setReadOnly(spec.readOnly);
        const BoxWidth width = boxWidths.value(spec.name, { 66, 60 });
        field->setFixedHeight(look::field);
        field->setMinimumWidth(width.least);
        field->setMaximumWidth(width.usual);
        m_headFields->add(field);
        if (spec.name == u"cardcode")
            acceptScans(field, [this](const QString &code) { return !isArticle(code); });
        if (spec.width > 0 && !isHidden(spec.name)) {
            QLabel *const label = look::makeLabel(spec.caption);
            row->addWidget(label);
            row->addWidget(field);
            row->addSpacing(6);
            if (spec.name == u"ontime") // the computer has a clock, too
                m_onLargeScreens = { label, field };
        } else {
            field->hide();
        }
    }
    row->addStretch();
    FieldGroup &fields = *m_headFields;
    fields.bind(m_head.row());
    fields.onKey = [this](Field &field, QKeyEvent &key) {
        return (field.isReadOnly() && typeGoods(key)) || handleHeadKey(field, key);
    };
    fields.onLeave = [this](Field &field, bool changed) {
        if (changed)
            takeHead(field);
    };
    fields.onDoubleClick = [this](Field &field) { chooseHead(field.name()); };
    return strip;
}

QWidget *BillScreen::makeLineFields()
{
    static const QStringList numbers{ u"shl"_s, u"dj"_s, u"kcshl"_s };
    QList<FieldSpec> specs = m_definition.fields(u"L", [](const Rows::Row &field) {
        return numbers.contains(field.text(u"fieldname")) ? FieldSpec::Number : FieldSpec::Text;
    });
    for (FieldSpec &spec : specs)
        spec.readOnly = m_definition.head(spec.name).text(u"canedit") != u"Y"_s;
    auto *const form = new FieldForm(specs, FieldForm::Till);
    m_lineFields = &form->fields();
    FieldGroup &fields = *m_lineFields;
    fields.bind(m_lines.rows());
    fields.onKey = [this](Field &field, QKeyEvent &key) {
        return (field.isReadOnly() && typeGoods(key)) || handleLineKey(field, key);
    };
    fields.onEnter = [this](Field &field) {
        const bool wasReady = std::exchange(m_isReady, true);
        if (field.isModified()) // by now: a new line would take the first digits of a scan, and begins with its Enter
            return;
        if (field.name() == u"spbh" && wasReady)
            beginLine(false);
        else
            static_cast<QLineEdit *>(field.widget())->selectAll();
    };
    fields.onLeave = [this](Field &field, bool) {
        if (field.name() == u"spbh" && !field.widget()->hasFocus()) // else the next article is being scanned already
            m_lines.dropUnfinished();
    };
    fields.onEnd = [this] { m_lineFields->focusFirst(); };
    QWidget *const code = m_lineFields->field(u"spbh")->widget();
    acceptScans(code);
    setFocusProxy(code);
    return form;
}

void BillScreen::makeGrid()
{
    QList<GridColumn> columns = m_definition.columns();
    columns.removeIf([this](const GridColumn &column) {
        return column.field == u"dj_sort" || column.field == u"plh" || isHidden(column.field);
    });
    for (GridColumn &column : columns) {
        const bool isQuantity = column.field == u"shl", isPrice = column.field == u"dj",
                   isAmount = column.field == u"sshje";
        column.editable = isQuantity || isPrice;
        column.fullWidth = column.fullWidth * 8 / 5; // large letters
        if (isPrice || isAmount) // nothing yet in the new line
            column.format = isPrice ? u"0.00##;-0.00##;"_s : u"0.00;-0.00;"_s;
        column.colour = isQuantity || isPrice || isAmount ? QColor(Qt::yellow) : QColor();
        column.textColour = isQuantity ? QColor(Qt::darkGreen)
            : isPrice                  ? QColor(Qt::blue)
            : isAmount                 ? QColor(Qt::red)
                                       : QColor();
    }
    m_grid = new Grid;
    m_grid->setColumns(columns);
    m_grid->setRowNumbers(true);
    m_grid->setSize(Grid::Size::Till);
    m_grid->setAlwaysMarked(true);
    m_grid->setPostsWhenLeft(false);
    m_grid->setFooter(false);
    m_grid->setNumbersInSight(true);
    m_grid->setMinimumHeight(look::tillTitleRow + 5 * look::tillRow / 2);
    m_grid->setDataset(&m_lines.rows());
    const auto needsPrescription = [this](int row) { return m_lines.rows().textAt(row, u"chflx") == u"处方药"_s; };
    m_grid->rowColour = [=](int row) { return needsPrescription(row) ? QColor(Qt::yellow) : QColor(); };
    m_grid->textColour = [=](int row, const QString &field) {
        return field == u"chflx" && needsPrescription(row) ? QColor(Qt::magenta) : QColor();
    };
    m_grid->onEnter = [this](const QString &) {
        hint(u"欢迎光临..."_s); // the line may say something else
        if (attempt([this] { m_lines.store(); }))
            m_lineFields->focusFirst();
        return true;
    };
    m_grid->onKey = [this](const QString &field, QKeyEvent *key) { return handleGridKey(field, *key); };
    m_grid->onDoubleClick = [this](const QString &column) {
        chooseFromList(column);
        return true;
    };
}

QWidget *BillScreen::makeTotals()
{
    auto *const band = new QWidget;
    band->setProperty("band", true);
    band->setMinimumHeight(leastBandHeight);
    band->setMaximumHeight(bandHeight);
    auto *const row = new QHBoxLayout(band);
    row->setContentsMargins(20, 0, 24, 0);
    row->setSpacing(0);
    m_hint = new Hint;
    m_hint->setObjectName(u"hint"_s);
    look::setText(m_hint, look::Text::TillLabel);
    m_hint->setText(u"欢迎光临..."_s);
    row->addWidget(m_hint, 1);
    row->addSpacing(20);
    m_quantity = addAmount(row, u"数量合计"_s, look::Text::Amount);
    row->addSpacing(36);
    m_listed = addAmount(row, u"应收金额"_s, look::Text::Amount);
    row->addSpacing(36);
    m_paid = addAmount(row, u"实收金额"_s, look::Text::AmountToCollect);
    return band;
}

// The last bill: its change stays readable until the next one is paid.
QWidget *BillScreen::makeResults()
{
    auto *const panel = new QWidget;
    panel->setMinimumWidth(leastResultsWidth);
    panel->setMaximumWidth(resultsWidth);
    auto *const columns = new QHBoxLayout(panel);
    columns->setContentsMargins(24, 4, 24, 4);
    auto *const amounts = new QGridLayout;
    columns->addLayout(amounts);
    columns->addStretch();
    for (const QString &caption : m_kind.results.first(m_kind.results.size() - 1)) {
        const int row = int(m_results.size());
        QLabel *const amount = look::makeLabel({}, look::Text::TillValue);
        amount->setMinimumWidth(70);
        amount->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        amounts->addWidget(look::makeLabel(caption, look::Text::TillLabel), row, 0);
        amounts->addWidget(amount, row, 1, Qt::AlignRight);
        m_results += amount;
    }
    auto *const last = new QVBoxLayout;
    columns->addLayout(last);
    last->addWidget(look::makeLabel(m_kind.results.last(), look::Text::TillLabel), 0, Qt::AlignRight);
    m_results += look::makeLabel({}, look::Text::AmountToCollect);
    m_results.last()->setObjectName(u"lbl_zhaol"_s);
    m_results.last()->setMinimumHeight(leastBandHeight); // figures need less than letters
    last->addWidget(m_results.last(), 1, Qt::AlignRight | Qt::AlignVCenter);
    return panel;
}

void BillScreen::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    m_shopName->setVisible(width() >= besideCommands); // it stands above, too
    for (QWidget *const each : std::as_const(m_onLargeScreens))
        each->setVisible(width() >= smallScreen);
    fitResults();
}

// The change stays large, the number of a slip has to fit beside its amounts.
void BillScreen::fitResults()
{
    const bool isSmall = width() < smallScreen;
    for (QLabel *const amount : std::as_const(m_results)) {
        if (amount == m_results.last()) {
            const bool isLong = amount->text().size() > (isSmall ? 6 : 8);
            return look::setText(amount, isLong ? look::Text::TillValue : look::Text::AmountToCollect);
        }
        look::setText(amount, isSmall ? look::Text::TillLabel : look::Text::TillValue);
        amount->setForegroundRole(look::softRole);
    }
}

QWidget *BillScreen::makeKeys()
{
    auto *const strip = new QWidget;
    auto *const keys = new QHBoxLayout(strip);
    keys->setContentsMargins(look::windowEdge, 4, look::windowEdge, 4);
    keys->setSpacing(4);
    for (const QString &name : m_kind.keys)
        keys->addWidget(m_commands.makeKeyButton(name));
    keys->addStretch();
    QPushButton *const pay = m_commands.makeKeyButton(u"TB205");
    pay->setMinimumWidth(100);
    keys->addWidget(pay);
    return strip;
}
