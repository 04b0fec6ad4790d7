-- People look for names by their sound: whatever is ordered by one comes by pinyin, on the screen and on paper.
do $$
declare
    tab text;
    changes text;
begin
    for tab, changes in
        select a.attrelid::regclass, string_agg(format('alter column %I type text collate "zh-x-icu"', a.attname), ', ')
        from pg_attribute a join pg_class c on c.oid = a.attrelid
        where c.relkind = 'r' and c.relnamespace = current_schema()::regnamespace
          and a.attcollation = 'pg_catalog.default'::regcollation
          and a.attname in (
            'spmch', 'shengccj', 'shpchd', 'physic_name', 'giftname', 'cxfamch',
            'dwmch', 'duifname', 'ent_name', 'from_user_name', 'fdmch', 'to_fdmch', 'from_fdmch',
            'zhyname', 'ywy', 'xshy', 'shky', 'yshname', 'sjname', 'cardname', 'bzname', 'bm',
            'huowname', 'jwhname', 'carname', 'reportname', 'gnmch')
        group by a.attrelid loop
        execute format('alter table %s %s', tab, changes);
    end loop;
end $$;
