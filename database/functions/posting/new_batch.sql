-- A batch of its own for goods that come in. A receipt is where its batch comes from, unless pici_from names an older one.
create or replace function new_batch(GuidPiCi text, spid text, hw text, gebjj numeric, pici_dwID text, pihao text,
                                     sxrq text, baozhiqi text, spbsm text, pici_from text) returns text
language sql volatile as $$
    insert into Store_pihao_pici (GuidPiCi, hw, spid, gebjj, shl, pici_dwID, spbsm, pici_from, pihao, sxrq, baozhiqi, rq, dangqzht)
    select id, hw, spid, gebjj, 0, coalesce(nullif(pici_dwID, ''), 'DWI00010000'), coalesce(spbsm, ''),
           coalesce(nullif(pici_from, ''), id), coalesce(pihao, ''), coalesce(sxrq, ''), coalesce(baozhiqi, ''),
           to_char(clock_timestamp(), 'yyyy-mm-dd'), '合格'
    from (select coalesce(nullif(new_batch.GuidPiCi, ''), new_guid()) as id) i
    returning GuidPiCi;
$$;
