#pragma once

class FieldGroup;

// Refuses days from start_rq to end_rq that end before they begin: nothing would be found, and nobody told why.
void checkPeriod(FieldGroup &fields);
