#pragma once

class Definition;
class QWidget;
class Session;

// Lines and frames that a shop has drawn behind the boxes of a type without lines of goods, in pixels from the corner
// of its head (linetab).
void drawLines(Session &session, const Definition &definition, QWidget *head);
