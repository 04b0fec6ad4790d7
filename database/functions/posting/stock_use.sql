-- For what a document takes goods out (see pick_batches); null when it takes none. Those that only prepare a delivery
-- or a return are held to the same rules, so that the warehouse isn't refused afterwards.
create or replace function stock_use(djbs text) returns text
language sql immutable as $$
    select case when djbs in ('XSA', 'XSG', 'MCB') then 'sale'
                when djbs in ('JHC', 'JHT', 'JHK') then 'back'
                when djbs = 'CPD' then 'count'
                when djbs in ('CDB', 'CCK', 'CKD', 'CBS', 'MTA', 'MTB') then 'stock' end;
$$;
