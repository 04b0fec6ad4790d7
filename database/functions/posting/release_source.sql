-- Lines that are deleted give back what they had taken from their source.
create or replace function release_source() returns trigger
language plpgsql as $$
declare
    source text;
begin
    for source in select distinct d.xgdjbh collate "C" from deleted d where d.xgdjbh <> '' order by 1 loop
        perform lock_document(source);
        perform mark_source(source);
    end loop;
    return null;
end $$;

drop trigger if exists release_source on jxddmx;
create trigger release_source after delete on jxddmx
referencing old table as deleted for each statement execute function release_source();
drop trigger if exists release_source on gsp_jxdjmx;
create trigger release_source after delete on gsp_jxdjmx
referencing old table as deleted for each statement execute function release_source();
drop trigger if exists release_source on jxdjmx;
create trigger release_source after delete on jxdjmx
referencing old table as deleted for each statement execute function release_source();
