-- A record of one of the shop's own kinds: its head and, where the lines are about goods, one for each batch number.
create or replace function GSP_Info_mxls(
    djbs text, tmpdjbh text, FangAnCode text, FangAnName text, CheckDate text, jingren text, beizhu text default '',
    username text default '') returns void
language plpgsql as $$
declare
    kind GSP_Info_FangAn;
    head constant jsonb := jsonb_build_object('djbh', tmpdjbh, 'fangancode', FangAnCode, 'fanganname', FangAnName,
        'rq', picked_day(CheckDate), 'jingren', jingren, 'beizhu', beizhu, 'username', username);
    line jsonb;
    isThere boolean;
begin
    select * into kind from GSP_Info_FangAn f where f.djbs = GSP_Info_mxls.djbs;
    if not found then
        perform refuse(2, format('没有单据标识为“%s”的GSP信息方案', djbs));
    end if;
    execute format('select exists (select from %I where djbh = $1)',
                   lower(kind.FangAn_Table_hz)) into isThere using tmpdjbh;
    if isThere then
        return;
    end if;
    perform insert_row(lower(kind.FangAn_Table_hz), head);
    if exists (select from pg_attribute a where a.attrelid = cast(lower(kind.FangAnCode) as regclass)
               and a.attname = 'spid' and not a.attisdropped) then
        for line in select to_jsonb(l) from GSP_Info_SelectMX(djbs, tmpdjbh, FangAnCode, FangAnName, CheckDate, jingren,
                                                              beizhu, '', username) l loop
            perform insert_row(lower(kind.FangAnCode), line);
        end loop;
    end if;
end $$;
