-- What is to be said against a new goods, or OK.
create or replace function SPBase_Info_BeforePost(
    FangAnCode text, FangAnName text, hshjj numeric, jj numeric, lshj numeric, huiytj numeric, spid text, UserName text,
    fdbs text, mkbh text default 'A', out strresult text)
language plpgsql stable as $$
begin
    if least(hshjj, jj, lshj, huiytj) < 0 then
        perform refuse(1, '进价、零售价和会员价不能小于零，请检查');
    end if;
    perform refuse_branch('spkfk', fdbs);
    strresult := case
        when coalesce(lshj, 0) < hshjj then '零售价低于含税进价，请检查'
        when huiytj > 0 and huiytj < hshjj then '会员价低于含税进价，请检查'
        else 'OK' end;
end $$;
