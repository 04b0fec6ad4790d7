-- After a backup was read back, here or there: both ends of a line have every letter of that branch once. server: how
-- the other end is reached. What this shop had written since the backup is put back, and its numbers go on behind it.
create or replace function meet_again(server text, branch text) returns void
language plpgsql as $$
declare
    cols constant text := 'id, serial, sender, receiver, kind, djbh, content, written, answered, fault';
    known constant text[] := array(select l.id from Chain_Letters l where branch in (l.sender, l.receiver));
    there text[];
    letter Chain_Letters;
begin
    execute format('select array(select id from dblink(%L, %L) l (id text))', server,
                   format('select id from Chain_Letters where %L in (sender, receiver)', branch)) into there;
    execute format('update Chain_Letters l set answered = t.answered, fault = t.fault
                    from dblink(%L, %L) t (id text, answered timestamptz, fault text)
                    where t.id = l.id and l.answered is null and l.receiver <> own_branch()', server,
                   format('select id, answered, fault from Chain_Letters
                           where answered is not null and %L in (sender, receiver)', branch));
    execute format('insert into Chain_Letters (%1$s) select * from dblink(%2$L, %3$L) l
                    (id text, serial bigint, sender text, receiver text, kind text, djbh text, content jsonb,
                     written timestamptz, answered timestamptz, fault text)',
                   cols, server,
                   format('select %s from Chain_Letters where %L in (sender, receiver) and id <> all (%L)
                           order by written, serial', cols, branch, known));

    perform setval(pg_get_serial_sequence('Chain_Letters', 'serial'), max(l.serial)) from Chain_Letters l
    where l.sender = own_branch() having count(*) > 0;
    for letter in select distinct on (l.djbh) l.* from Chain_Letters l
                  where l.sender = own_branch() and l.kind = 'document' and l.id = any (there) and l.id <> all (known)
                  order by l.djbh, l.serial desc loop
        perform put_back(letter.djbh, letter.content);
    end loop;
    perform go_on_behind(array(select distinct l.djbh from Chain_Letters l
                               where l.sender = own_branch() and l.kind = 'document'));

    with lost as (delete from Chain_Letters l where branch in (l.sender, l.receiver) and l.receiver <> own_branch()
                  and l.id <> all (there) returning l.*)
    insert into Chain_Letters select * from lost order by written, serial;       -- sent again
end $$;
