-- Letters that this shop couldn't take: the goods may be known by now.
create or replace function try_again() returns void
language plpgsql as $$
declare
    letter Chain_Letters;
    fault text;
begin
    for letter in select * from Chain_Letters l where l.fault <> '' and l.receiver = own_branch()
      and l.kind = 'document' order by l.sender, l.serial for update loop
        fault := deal_with(letter);
        if fault <> letter.fault then
            letter.fault := fault;
            update Chain_Letters l set fault = letter.fault, answered = clock_timestamp() where l.id = letter.id;
            perform answer_letter(letter);
        end if;
    end loop;
end $$;
