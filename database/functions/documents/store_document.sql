-- Saves and posts an open document: its number, what its type calls, and its rows in the tables where it is read later.
-- Answers the number, also when an earlier try was stored and only its answer got lost.
-- replaces: the saved document that this one takes the place of. reverses: the posted one whose lines it takes back.
create or replace function store_document(gzid text, djlx text, fdbs text default '', mkbh text default 'A',
                                          djbh_tiqu text default '', replaces text default '', reverses text default '',
                                          out djbh text)
language plpgsql as $$
declare
    rule constant S_BillPosting := posting_rule(djlx);
    stored text;        -- a reversal becomes further lines of the document that it takes back
    step djsavetb;
begin
    insert into dj_gzrec (gzid, djbhbs) values (gzid, rule.djbs || rule.djlx) on conflict do nothing;
    select r.djbh into djbh from dj_gzrec r where r.gzid = store_document.gzid for update;
    if djbh <> '' then
        return;
    end if;
    djbh := case when replaces <> '' then replaces else (SOF_getmaxbh_fdbs(fdbs, rule.djbs, 3, mkbh)).maxbh end;
    stored := case when reverses <> '' then reverses else djbh end;

    if replaces <> '' then
        perform check_changeable(replaces, rule);
    end if;
    -- head first: deleted lines give back what they had taken from their source
    if replaces <> '' and rule.linetb <> '' then
        for step in select * from djsavetb s where s.djlx = rule.djlx and s.lx in ('H', 'M')
        order by s.lx, s.beizhu loop
            execute format('delete from %I where djbh = $1', lower(step.tbname)) using replaces;
        end loop;
    end if;
    perform set_document_head(gzid, jsonb_build_object('djbh', stored));
    if reverses = '' then
        perform sort_lines(gzid, rule);
    end if;
    for step in select * from djsavetb s where s.djlx = rule.djlx and s.lx = 'P' order by s.beizhu loop
        execute format('select %I(gzid => $1, djlxbs => $2, fdbs => $3, mkbh => $4, djbh_tiqu => $5,
                                  djkp_xiugai_flag => $6)', lower(step.tbname))
        using gzid, djlx, fdbs, mkbh, djbh_tiqu, case when replaces <> '' then '是' else '否' end;
    end loop;

    for step in select * from djsavetb s where s.djlx = rule.djlx and s.lx in ('H', 'M') order by s.lx, s.beizhu loop
        if step.lx = 'M' then
            perform copy_rows(work_table(rule), lower(step.tbname), 'gzid', gzid, jsonb_build_object(
                'djbh', stored, 'chonghdjbh', case when reverses <> '' then djbh else '' end, 'fdbs', fdbs,
                'to_fdbs', coalesce((document_head(gzid) || document_branch(rule, fdbs)) ->> 'to_fdbs', '')));
        elsif reverses = '' then
            perform insert_row(lower(step.tbname), document_head(gzid) || document_branch(rule, fdbs)
                               || jsonb_build_object('djbh', djbh, 'fdbs', fdbs));
        end if;
    end loop;
    if rule.failed = 'rejected' then     -- what failed its inspection goes no further
        execute format('update %I set is_zx = ''是'' where djbh = $1 and (shl = 0 or gsp_check = ''不合格'')',
                       lower(rule.linetb)) using stored;
    end if;
    if rule.movement = 'send' and reverses = '' then     -- the other shop hears what is wrong with the boxes
        update ywmxk l set gsp_check = '不合格', beizhu = coalesce(nullif(l.beizhu, ''), b.state)
        from batches_left b
        where l.djbh = stored and b.GuidPiCi = l.GuidPiCi
          and b.state not in ('合格', '在退货区', '在待验区', '在发货区');
    end if;
    if rule.movement in ('receipt', 'issue') and rule.owed <> '' then
        perform check_ledger(stored, case when reverses <> '' then djbh else '' end);
    end if;
    if reverses <> '' then
        perform mark_reversed(reverses, djbh);
    end if;
    update S_PictureLibrary_File f set ObjectID = stored where f.ObjectID = document_head(gzid) ->> 'guid';
    perform tell_shop(stored);
end $$;
