/*
 * Shows the attributes of the chosen item, of its band or of the paper as a form, and writes edits
 * back to the design. Lists of Property describe which fields there are; build turns such a list
 * into widgets, and refresh does so again only when the kind of the chosen thing changes. Values
 * travel as attribute strings: value turns a stored string into what the field shows, take turns
 * the field's text back, and set tries it on a copy of the template before the design is changed.
 * A refused value is marked on its field.
 */
#include "platform/reports/DesignProperties.h"

#include "platform/reports/Printing.h"
#include "platform/reports/TableColumns.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"

#include <QFontDatabase>
#include <QGridLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

using Property = DesignProperties::Property;
using Choices = QList<std::pair<QString, QString>>;

// For lists where the text shown is also the text stored.
Choices same(const QStringList &texts)
{
    Choices values;
    for (const QString &text : texts)
        values.append({ text, text });
    return values;
}

// The default entry stores an empty string, and the families are limited to those that can write
// Simplified Chinese.
Choices fonts()
{
    QStringList names;
    for (const QString &family : QFontDatabase::families(QFontDatabase::SimplifiedChinese))
        names.append(family);
    return Choices{ { u"默认"_s, {} } } + same(names);
}

const Choices sizes
    = same({ u"7"_s, u"8"_s, u"9"_s, u"10"_s, u"11"_s, u"12"_s, u"14"_s, u"16"_s, u"18"_s, u"22"_s, u"28"_s });

// Stored as width x height in millimetres, so A4 upright is 210x297 and on its side 297x210. Rolls
// have the word roll in place of a height.
const Choices papers{ { u"A4 竖放"_s, u"210x297"_s }, { u"A4 横放"_s, u"297x210"_s }, { u"A5 横放"_s, u"210x148"_s },
    { u"连续纸 二等分"_s, u"241x140"_s }, { u"连续纸 三等分"_s, u"241x93"_s }, { u"连续纸 整张"_s, u"241x280"_s },
    { u"小票 58毫米"_s, u"58xroll"_s }, { u"小票 80毫米"_s, u"80xroll"_s }, { u"标签 60×40"_s, u"60x40"_s } };

// Four fields share the one attribute box; the last number picks the part between its commas. With
// a box of 10,20,50,5 the width field, part 2, shows 50.
const QList<Property> place{ { u"box"_s, u"左(毫米)"_s, Property::Line, true, 0 },
    { u"box"_s, u"上"_s, Property::Line, true, 1 }, { u"box"_s, u"宽"_s, Property::Line, true, 2 },
    { u"box"_s, u"高"_s, Property::Line, true, 3 } };

const Property condition{ u"if"_s, u"打印条件"_s };

const Property colour{ u"color"_s, u"颜色"_s, Property::Choice, true, -1,
    { { u"黑"_s, u"#000000"_s }, { u"红"_s, u"#c00000"_s }, { u"蓝"_s, u"#1030a0"_s }, { u"绿"_s, u"#107030"_s },
        { u"灰"_s, u"#707070"_s } } };

// The default size is stored as 0 here, unlike the default font, which is an empty string. The
// list for the paper has no such entry.
QList<Property> letters()
{
    return { { u"font"_s, u"字体"_s, Property::Choice, false, -1, fonts() },
        { u"size"_s, u"字号"_s, Property::Choice, true, -1, Choices{ { u"默认"_s, u"0"_s } } + sizes }, colour,
        { u"bold"_s, u"粗体"_s, Property::Check, true }, { u"italic"_s, u"斜体"_s, Property::Check, true } };
}

QList<Property> propertiesOf(const ReportItem &item)
{
    switch (item.kind) {
    case ReportItem::Kind::Line:
        return place + QList<Property>{ { u"line"_s, u"粗细"_s, Property::Line, true }, colour, condition };
    case ReportItem::Kind::Picture:
        return QList<Property>{ { u"text"_s, u"文件或字段"_s, Property::Lines }, { u"name"_s, u"图片名称"_s } } + place
            + QList<Property>{ condition };
    case ReportItem::Kind::Barcode:
        return QList<Property>{ { u"text"_s, u"内容"_s, Property::Lines },
            { u"code"_s, u"条码种类"_s, Property::Choice, false, -1,
                { { u"自动"_s, {} }, { u"商品条码 EAN"_s, u"ean"_s }, { u"Code 128"_s, u"code128"_s },
                    { u"Code 39"_s, u"code39"_s }, { u"二维码"_s, u"qr"_s }, { u"Data Matrix"_s, u"datamatrix"_s } } },
            { u"value"_s, u"显示数字"_s, Property::Check, true } }
        + place + QList<Property>{ condition };
    case ReportItem::Kind::Text:
        break;
    }
    // Texts leave the switch and get this list. The frame value top,bottom has a comma of its own,
    // which does no harm because frame is not edited in parts: it is compared and written whole.
    return QList<Property>{ { u"text"_s, u"内容"_s, Property::Lines } } + letters()
        + QList<Property>{ { u"align"_s, u"左右"_s, Property::Choice, true, -1,
                               { { u"靠左"_s, u"left"_s }, { u"居中"_s, u"center"_s }, { u"靠右"_s, u"right"_s } } },
              { u"valign"_s, u"上下"_s, Property::Choice, true, -1,
                  { { u"靠上"_s, u"top"_s }, { u"居中"_s, u"middle"_s }, { u"靠下"_s, u"bottom"_s } } },
              { u"format"_s, u"显示格式"_s, Property::Choice, false, -1,
                  Choices{ { u"原样"_s, {} } }
                      + same({ u"0"_s, u"0.00"_s, u"0.00##"_s, u"#,##0.00"_s, u"yyyy-MM-dd"_s, u"yyyy年M月d日"_s }) },
              { u"frame"_s, u"边框"_s, Property::Choice, true, -1,
                  { { u"无"_s, {} }, { u"四周"_s, u"all"_s }, { u"下边"_s, u"bottom"_s }, { u"上边"_s, u"top"_s },
                      { u"上下"_s, u"top,bottom"_s } } },
              { u"fill"_s, u"底色"_s, Property::Choice, true, -1,
                  { { u"无"_s, {} }, { u"浅灰"_s, u"#eeeeee"_s }, { u"灰"_s, u"#cccccc"_s },
                      { u"浅黄"_s, u"#fff8d0"_s } } },
              { u"grow"_s, u"随内容增高"_s, Property::Check } }
    + place + QList<Property>{ condition };
}

// The order of these steps is the order on the form: for a data band the source comes first, then
// height, items per row, new page and condition. The beginning and the end of a group both show
// what they group by.
QList<Property> propertiesOf(const ReportBand &band, const Choices &sources)
{
    QList<Property> properties{ { u"height"_s, u"高(毫米)"_s, Property::Line, true } };
    if (band.kind == ReportBand::Kind::Group || band.kind == ReportBand::Kind::GroupEnd)
        properties.append({ u"by"_s, u"分组依据"_s });
    if (band.kind == ReportBand::Kind::Data)
        properties.prepend({ u"rows"_s, u"打印"_s, Property::Choice, false, -1, sources });
    if (band.kind == ReportBand::Kind::Data)
        properties.append({ u"across"_s, u"每行几个"_s, Property::Line, true });
    if (band.kind == ReportBand::Kind::Group || band.kind == ReportBand::Kind::Data)
        properties.append({ u"newpage"_s, u"另起一页"_s, Property::Check });
    return properties + QList<Property>{ condition };
}

QList<Property> propertiesOfPaper()
{
    // The margins are stored as left, top, right, bottom but shown as left and right, then top and
    // bottom, so the part numbers run 0, 2, 1, 3. Changing the order of the fields must leave each
    // number with its caption.
    return { { u"title"_s, u"报表名称"_s }, { u"paper"_s, u"纸张"_s, Property::Choice, false, -1, papers },
        { u"margins"_s, u"左边距"_s, Property::Line, true, 0 }, { u"margins"_s, u"右边距"_s, Property::Line, true, 2 },
        { u"margins"_s, u"上边距"_s, Property::Line, true, 1 }, { u"margins"_s, u"下边距"_s, Property::Line, true, 3 },
        { u"font"_s, u"字体"_s, Property::Choice, false, -1, fonts() },
        { u"size"_s, u"字号"_s, Property::Choice, true, -1, sizes },
        { u"printer"_s, u"打印机"_s, Property::Choice, false, -1,
            Choices{ { u"默认打印机"_s, {} } } + same(printers()) } };
}

QString headingOf(const Design &design)
{
    const Design::Spot spot = design.current();
    if (const ReportItem *item = design.item(spot))
        switch (item->kind) {
        case ReportItem::Kind::Text:
            return u"文字"_s;
        case ReportItem::Kind::Line:
            return u"线条"_s;
        case ReportItem::Kind::Picture:
            return u"图片"_s;
        case ReportItem::Kind::Barcode:
            return u"条码"_s;
        }
    return spot.band >= 0 ? bandName(design.report().bands.at(spot.band).kind) : u"纸张和边距"_s;
}

// These attributes can mention fields, so value and take pass them through m_names in opposite
// directions. Both must use this same test, or a text would be translated one way only.
bool holdsNames(const Property &property)
{
    return property.name == u"text" || property.name == u"if" || property.name == u"by";
}

std::unique_ptr<QWidget> makeField(const Property &property)
{
    switch (property.kind) {
    case Property::Lines: {
        auto memo = std::make_unique<MemoField>(property.name);
        memo->setFixedHeight(76);
        // Otherwise Tab would type a tab character and the keyboard could not leave the memo.
        memo->setTabChangesFocus(true);
        return memo;
    }
    case Property::Check:
        return std::make_unique<CheckField>(property.name, property.caption);
    case Property::Choice: {
        auto choice = std::make_unique<ChoiceField>(property.name);
        QStringList shown;
        // The widget knows only the captions; value and take match them with the stored strings.
        for (const auto &value : property.values)
            shown.append(value.first);
        choice->setValues(shown);
        // With the policy below, a long caption cannot widen the form. The horizontal scroll bar
        // is off, so whatever is too wide would be out of reach.
        choice->setMinimumContentsLength(1);
        choice->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        return choice;
    }
    case Property::Line:
        break;
    }
    auto line = std::make_unique<TextField>(property.name);
    line->setMinimumWidth(40);
    return line;
}

} // namespace

DesignProperties::DesignProperties(Design &design, const ReportData &data, QWidget *parent)
    : QScrollArea(parent)
    , m_design(design)
    , m_names(data)
{
    // The first source is stored as an empty name, so a band that names no source shows the first
    // title. This has to be filled before refresh, which may build a form from it.
    for (const ReportData::NamedRows &source : data.sources)
        m_sources.append({ source.title, m_sources.isEmpty() ? QString() : source.name });
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    refresh();
}

void DesignProperties::refresh()
{
    const Design::Spot spot = m_design.current();
    const ReportItem *item = m_design.item(spot);
    // The kinds of items, then those of bands, then the paper.
    const int kind = item ? int(item->kind)
        : spot.band >= 0  ? 10 + int(m_design.report().bands.at(spot.band).kind)
                          : 100;
    // Going from one text to another keeps the widgets and only renews their values. Bands count
    // from 10 and the paper is 100, so the item kinds have to stay below 10 to remain distinct.
    if (kind != m_builtFor)
        build(item               ? propertiesOf(*item)
                : spot.band >= 0 ? propertiesOf(m_design.report().bands.at(spot.band), m_sources)
                                 : propertiesOfPaper());
    m_builtFor = kind;
    // A field is passed over only while it has both the focus and changed text; focus alone does
    // not keep an old value.
    for (const auto &[property, field] : m_fields)
        if (!field->isModified() || !field->widget()->hasFocus()) // not under the user's fingers
            field->setText(value(property));
}

void DesignProperties::build(const QList<Property> &properties)
{
    // The fields belong to the old page, which setWidget deletes at the end, so the list must not
    // keep pointers to them.
    m_fields.clear();
    auto *page = new QWidget;
    auto *grid = new QGridLayout(page);
    grid->setContentsMargins(look::windowEdge, 4, look::windowEdge, look::windowEdge);
    grid->setHorizontalSpacing(look::labelGap);
    grid->setVerticalSpacing(6);
    // The grid has label, field, label, field; the two field columns share the spare width.
    grid->setColumnStretch(1, 1);
    grid->setColumnStretch(3, 1);

    auto *heading = new QLabel(headingOf(m_design));
    look::setText(heading, look::Text::Value);
    grid->addWidget(heading, 0, 0, 1, 4);

    int row = 1, column = 0;
    for (const Property &property : properties) {
        // A full-width field cannot start in the middle, so a half one before it leaves the rest
        // of its row empty.
        if (column > 0 && !property.isHalf)
            ++row, column = 0;
        // The grid gives the widget a parent when it is added to the page, which then owns it.
        QWidget *widget = makeField(property).release();
        Field *field = Field::of(widget);
        const int span = property.isHalf ? 1 : 3;
        // A check box carries its own caption, so the label column stays empty and the box lines
        // up with the other fields.
        if (property.kind == Property::Check) {
            grid->addWidget(widget, row, column + 1, 1, span);
        } else {
            auto *label = new QLabel(property.caption);
            look::setText(label, look::Text::Label);
            grid->addWidget(label, row, column,
                property.kind == Property::Lines ? Qt::AlignRight | Qt::AlignTop : Qt::AlignRight | Qt::AlignVCenter);
            grid->addWidget(widget, row, column + 1, 1, span);
        }
        m_fields.append({ property, field });
        // The property is captured as a copy because the list passed in may be gone by the time
        // the user edits.
        field->onEdited = [this, property, field] { guarded(this, [&] { take(property, *field); }); };
        // A half field takes two columns and a full one four. Starting at row 1, left goes to
        // column 0 and top to column 2; the count is then 4, so width begins row 2.
        column += property.isHalf ? 2 : 4;
        if (column >= 4)
            ++row, column = 0;
    }
    // An empty row below the last takes the spare height and keeps the fields together at the top.
    grid->setRowStretch(row + 1, 1);
    setWidget(page);
}

// In a table the cells below each other have one width.
bool DesignProperties::isCellWidth(const Property &property) const
{
    // Part 2 of box is the width; left, top and height of a cell are set like those of other
    // items.
    return property.name == u"box" && property.part == 2
        && !tableBands(m_design.report(), m_design.current().band).isEmpty();
}

QString DesignProperties::value(const Property &property) const
{
    const Design::Spot spot = m_design.current();
    const ReportItem *item = m_design.item(spot);
    QString value = item ? attribute(*item, property.name)
        : spot.band >= 0 ? attribute(m_design.report().bands.at(spot.band), property.name)
                         : attribute(m_design.report(), property.name);
    if (property.part >= 0)
        value = value.section(u',', property.part, property.part);
    // A stored #c00000 is shown as 红. A value that is not in the list, such as size 13, is not
    // lost but shown as it is.
    for (const auto &[shown, stored] : property.values)
        if (stored == value)
            return shown;
    if (property.kind == Property::Check)
        return value == u"yes" ? u"是"_s : u"否"_s;
    return holdsNames(property) ? m_names.shown(value) : value;
}

void DesignProperties::take(const Property &property, Field &field)
{
    QString value = property.kind == Property::Check ? (field.text() == u"是" ? u"yes"_s : u"no"_s) : field.text();
    // The reverse of the search in value: a caption becomes its stored string, and text that is no
    // caption goes on as typed.
    for (const auto &[shown, stored] : property.values)
        if (shown == value) {
            value = stored;
            break;
        }
    if (holdsNames(property))
        value = m_names.stored(value);
    field.setRefused(!set(property, value));
}

bool DesignProperties::set(const Property &property, const QString &value)
{
    const auto changed = [&](auto &owner) {
        // Only one part is replaced, and the rest comes from the owner itself: part 2 set to 60
        // turns 10,20,50,5 into 10,20,60,5. The attribute must already list that part, since it is
        // written by index.
        QStringList parts = attribute(owner, property.name).split(u',');
        if (property.part >= 0)
            parts[property.part] = value;
        return ::setAttribute(owner, property.name, property.part < 0 ? value : parts.join(u','));
    };
    // A group cannot do without something to group by, so an empty text is refused here.
    if (property.name == u"by" && value.isEmpty())
        return false;
    const Design::Spot spot = m_design.current();
    const ReportItem *item = m_design.item(spot);
    if (item && isCellWidth(property)) {
        // Millimetres become hundredths, so 12.5 gives 1250; text that is no number gives 0 and
        // ends up refused. The cell's left edge tells resizeColumn which column is meant.
        const int width = int(value.toDouble() * 100), left = item->box.x();
        m_design.change([&](ReportTemplate &report) { resizeColumn(report, spot.band, left, width); }, u"width"_s);
        return width > 0;
    }
    // Tried first: a value that makes no sense changes nothing.
    ReportTemplate trial = m_design.report();
    // The copy also serves later: the new height is read from it, and for the paper and the
    // remaining band attributes it replaces the whole template.
    const bool isGood = item ? changed(trial.bands[spot.band].items[spot.item])
        : spot.band >= 0     ? changed(trial.bands[spot.band])
                             : changed(trial);
    if (!isGood)
        return false;
    // The part belongs to the key, so left gives set box0 and width set box2. The functions passed
    // along with it hold references to locals and have to run before this method returns.
    const QString key = u"set "_s + property.name + QString::number(property.part);
    if (item)
        m_design.changeChosen([&](ReportItem &each) { changed(each); }, key);
    else if (spot.band >= 0 && property.name == u"by")
        m_design.change(
            [&](ReportTemplate &report) {
                // A copy is needed, since the loop also overwrites the band it was read from.
                // Bands of the section that group by something else, such as a nested group, keep
                // their value.
                const QString before = report.bands.at(spot.band).by;
                for (const int band : sectionBands(report, spot.band)) // the group's beginning and end
                    if (report.bands.at(band).by == before)
                        report.bands[band].by = value;
            },
            key);
    else if (spot.band >= 0 && property.name == u"height")
        m_design.change(
            [&](ReportTemplate &report) { resizeBand(report.bands[spot.band], trial.bands.at(spot.band).height); },
            key);
    else
        m_design.change([&](ReportTemplate &report) { report = trial; }, key);
    return true;
}

void DesignProperties::editText()
{
    // Lines, bands and the paper have no text property, so for them nothing happens. Selecting
    // everything lets the first key typed replace the old text.
    for (const auto &[property, field] : m_fields)
        if (property.name == u"text") {
            field->widget()->setFocus();
            if (auto *memo = qobject_cast<QPlainTextEdit *>(field->widget()))
                memo->selectAll();
        }
}
