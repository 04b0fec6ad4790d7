-- A part of a source line with its price and amounts; at cost when the source names no price. before: what other parts
-- of it have taken already. Each costs what it adds to the amount of all, so that together they lose no cent.
create or replace function priced(line tmp_dj_line, goods spkfk, quantity numeric, cost numeric,
                                  before numeric default 0) returns tmp_dj_line
language plpgsql immutable as $$
declare
    agreed constant boolean := line.hshj is not null;
    rate constant numeric := coalesce(line.shlv, goods.shlv, 0);
    price constant numeric := coalesce(line.hshj, with_tax(cost, rate, 5));
    whole constant numeric := round(price * (before + quantity), 2);
    part constant numeric := round(price * before, 2);
begin
    line.shl := quantity;
    line.shlv := rate;
    line.hshj := price;
    line.dj := net_of_tax(price, rate, 5);
    line.hsje := whole - part;
    line.chbje := round(cost * quantity, 2);
    line.je := case when agreed then net_of_tax(whole, rate) - net_of_tax(part, rate) else line.chbje end;
    line.she := line.hsje - line.je;
    line.lshje := round(coalesce(goods.lshj, 0) * quantity, 2);
    line.ml := line.je - line.chbje;
    return line;
end $$;
