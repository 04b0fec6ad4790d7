-- Balances that an older program has lost by adding what was no number are added up anew. Whatever else isn't one counts
-- as not filled in.
do $$
declare
    place record;
    spoilt boolean;
    col text;
begin
    if exists (select from pg_constraint where connamespace = 'public'::regnamespace and conname = 'numbers')
        or to_regclass('zhbuzhye') is null then
        return;
    end if;
    update Base_Info_Card c set (ye, jifen) = (
        select coalesce(sum(nullif(r.CashMoney + r.GiveMoney, 'NaN')), 0), coalesce(sum(nullif(r.jifen, 'NaN')), 0)
        from DAT_CardRecords r where r.CardID = c.CardID)
    where 'NaN' in (c.ye, c.jifen);
    update mchk d set (xsyfkye, cgyfkye) = (
        select coalesce(sum(nullif(y.yfkczje, 'NaN')) filter (where y.yfklx = '销售预付款'), 0),
               coalesce(sum(nullif(y.yfkczje, 'NaN')) filter (where y.yfklx = '采购预付款'), 0)
        from DAT_DanWei_yfk y where y.dwbh = d.dwbh)
    where 'NaN' in (d.xsyfkye, d.cgyfkye);
    update zhbuzhye j set jcje = s.balance
    from (select b.RowID, sum(coalesce(nullif(b.zengjje - b.jiansje, 'NaN'), 0))
                          over (partition by b.jsfsid order by b.plh) as balance
          from zhbuzhye b join zhbuzl z using (jsfsid) where z.bqye = 'NaN') s
    where s.RowID = j.RowID;
    update zhbuzl z set bqye = (select j.jcje from zhbuzhye j where j.jsfsid = z.jsfsid order by j.plh desc limit 1)
    where z.bqye = 'NaN';
    for place in
        select c.oid::regclass as tab, array_agg(quote_ident(a.attname)) as cols,
               string_agg(quote_ident(a.attname), ', ') as list
        from pg_class c
        join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
        join pg_type t on t.oid = a.atttypid and 'numeric'::regtype in (t.oid, t.typbasetype)
        where c.relkind = 'r' and c.relnamespace = 'public'::regnamespace group by c.oid loop
        execute format('select exists (select from %s where greatest(%s) >= ''Infinity'' or least(%2$s) = ''-Infinity'')',
                       place.tab, place.list) into spoilt;
        continue when not spoilt;
        foreach col in array place.cols loop
            execute format('update %s set %s = default where %2$s in (''NaN'', ''Infinity'', ''-Infinity'')', place.tab,
                           col);
        end loop;
    end loop;
end $$;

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

-- The shop's own views, in the order in which they were made. Of one that asks for what is gone the operation log keeps
-- the text.
do $$
declare
    old record;
    reader record;
    index text;
begin
    for old in select * from fresh.views_before order by place loop
        if old.is_shops then
            begin
                execute format('create %s %I as %s', old.kind, old.name, old.definition);
                foreach index in array old.indexes loop
                    execute index;
                end loop;
            exception when others then
                perform write_log('', '数据库升级', format('视图 %s 不能再用（%s）：%s', old.name, sqlerrm, old.definition),
                                  own_branch());
            end;
        end if;
        for reader in select r.grantee, r.privilege_type from aclexplode(old.rights) r
                      where r.grantee <> r.grantor and to_regclass(quote_ident(old.name)) is not null loop
            execute format('grant %s on %I to %s', reader.privilege_type, old.name,
                           case when reader.grantee
                           = 0 then 'public' else quote_ident(pg_get_userbyid(reader.grantee)) end);
        end loop;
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
                                        - round(m.yhje * (sum(t.sshje) over upTo - t.sshje) / sum(t.sshje) over whole,
                                                2) as part
                  from %1$I m join %2$I t on t.lshh = m.lshh
                  where m.yhje > 0 and m.djlx <> '814'
                    and not exists (select from %2$I o where o.lshh = m.lshh and o.yhje <> 0)
                  window upTo as (partition by t.lshh order by t.plh), whole as (partition by t.lshh)) s
            where (l.lshh, l.plh) = (s.lshh, s.plh)
            $f$, sold[1], sold[2]);
    end loop;
end $$;

-- What older programs let in and today's refuse: a count below zero is taken back, to be made again, a goods' price
-- below zero becomes 0. The operation log tells what it was.
do $$
declare
    place text[];
begin
    if to_regclass('spkfk') is null then
        return;
    end if;
    perform write_log('', '商品盘点', format('实盘数量 %s 已取消，请重新录入：盘点单 %s，%s', trim_scale(w.shpshl), w.djbh,
                                         goods_label(w.spid)), own_branch())
    from (select djbh, spid, shpshl from Base_PanDian_New_mx union select djbh, spid, shpshl from pdmx
          union select djbh, spid, shpshl from temp_PanDian_Input_Records) w
    where w.shpshl < 0 and not exists (select from cwk c where c.djbh = w.djbh);
    foreach place slice 1 in array '{{Base_PanDian_New_mx, IsNo_PanDian}, {pdmx, pdbz},
                                     {temp_PanDian_Input_Records, IsNo_PanDian}}'::text[] loop
        execute format('update %s l set (shpshl, shpje, psshl, psje, %s) = (0, 0, 0, 0, ''否'')
                        where l.shpshl < 0 and not exists (select from cwk c where c.djbh = l.djbh)', place[1],
                            place[2]);
    end loop;
    perform write_log('', '商品资料', format('%s %s 已改为 0，请重新填写：%s', s.FieldChineseName, to_jsonb(g) ->> lower(s.FieldName),
                                         goods_label(g.spid)),
                      own_branch())
    from spkfk g join S_TableFieldDisplayStyle s on lower(s.TableName) = 'spkfk'
      and to_jsonb(g) ->> lower(s.FieldName) like '-%'
    where least(g.hshjj, g.jj, g.shj, g.hshsj, g.lshj, g.huiytj, g.huiytj2, g.huiytj3) < 0
      and lower(s.FieldName) in ('hshjj', 'jj', 'shj', 'hshsj', 'lshj', 'huiytj', 'huiytj2', 'huiytj3');
    update spkfk g
    set (hshjj, jj, shj, hshsj, lshj, huiytj, huiytj2, huiytj3) = (
        greatest(g.hshjj, 0), greatest(g.jj, 0), greatest(g.shj, 0), greatest(g.hshsj, 0), greatest(g.lshj, 0),
        greatest(g.huiytj, 0), greatest(g.huiytj2, 0), greatest(g.huiytj3, 0))
    where least(g.hshjj, g.jj, g.shj, g.hshsj, g.lshj, g.huiytj, g.huiytj2, g.huiytj3) < 0;
end $$;

-- Two cards whose numbers differ in letter case only: one would pay with the money of the other.
do $$
declare
    card record;
    number text;
begin
    if to_regclass('base_info_card') is null then
        return;
    end if;
    for card in select CardID, CardCode from Base_Info_Card where CardCode <> upper(trim(CardCode)) order by CardID loop
        number := upper(trim(card.CardCode));
        if exists (select from Base_Info_Card c where c.CardCode = number) then
            number := number || '-' || upper(card.CardID);
            perform write_log('', '会员卡', format('卡号 %s 改为 %s，请给顾客换卡：另一张卡的卡号只有大小写不同', card.CardCode, number),
                              own_branch());
        end if;
        update Base_Info_Card c set CardCode = number where c.CardID = card.CardID;
        update Clinic_PatientcaseHistory_Master h set CardCode = number where h.CardCode = card.CardCode;
    end loop;
end $$;

select pg_notify('remembered', '');     -- to clients of the older program, as tell_clients does
