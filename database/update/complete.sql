-- After the schema's scripts: what they leave out in a table that is there already, and the rows of the new program.
do $$
declare
    statement text;
begin
    for statement in
        select format('alter table %I add constraint %I %s', t.relname, new.conname,
                      replace(pg_get_constraintdef(new.oid), 'fresh.', ''))
        from pg_constraint new
        join pg_class t on t.oid = new.conrelid and t.relnamespace = 'fresh'::regnamespace
        where not exists (select from pg_constraint old
                          where old.conrelid = format('public.%I', t.relname)::regclass and old.conname = new.conname)
        order by new.contype = 'f'
    loop
        execute statement;
    end loop;
end $$;

-- Bills of programs that didn't note which lines bear the rebate: all of them, by what they cost.
do $$
declare
    sold text[];
begin
    foreach sold slice 1 in array array[['retmast', 'retmxls'], ['pos_mast', 'pos_mxls']] loop
        continue when to_regclass(sold[1]) is null;
        execute format($f$
            update %2$I l set yhje = s.part
            from (select t.lshh, t.plh, round(m.yhje * sum(t.sshje) over upTo / sum(t.sshje) over whole, 2)
                                        - round(m.yhje * (sum(t.sshje) over upTo - t.sshje) / sum(t.sshje) over whole, 2) as part
                  from %1$I m join %2$I t on t.lshh = m.lshh
                  where m.yhje > 0 and m.djlx <> '814' and not exists (select from %2$I o where o.lshh = m.lshh and o.yhje <> 0)
                  window upTo as (partition by t.lshh order by t.plh), whole as (partition by t.lshh)) s
            where (l.lshh, l.plh) = (s.lshh, s.plh)
            $f$, sold[1], sold[2]);
    end loop;
end $$;
