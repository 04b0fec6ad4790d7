-- Whether a shop has a database of its own that hears of this one. A branch reaches all others through the head office.
create or replace function is_elsewhere(fdbs text) returns boolean
language plpgsql stable as $$
begin
    return coalesce(fdbs, '') <> '' and exists (select from Chain_Lines) and fdbs <> own_branch()
        and exists (select from Chain_Lines l where l.line in (
            fdbs, (select f.fdbs from Chain_Info_FenDian f where f.IsNo_ZongDian = '是' limit 1)));
end $$;
