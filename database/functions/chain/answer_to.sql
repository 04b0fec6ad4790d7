-- Waits for the answer to a letter. Null when none has come in that time, else what speaks against it, or an empty
-- text.
create or replace function answer_to(letter text, seconds numeric) returns text
language plpgsql as $$
declare
    patience constant timestamptz := clock_timestamp() + seconds * interval '1 s';
    answer text;
begin
    loop
        select l.fault into answer from Chain_Letters l where l.id = letter and l.answered is not null;
        exit when answer is not null or clock_timestamp() > patience;
        perform pg_sleep(0.1);
    end loop;
    return answer;
end $$;
