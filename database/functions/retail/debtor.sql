-- Who owes a bill that is taken on credit: the member, else the buyer.
create or replace function debtor(bill tmp_pos_mast) returns text
language sql immutable as $$
    select trim(coalesce(nullif(bill.CardName, ''), bill.idcardName, ''));
$$;
