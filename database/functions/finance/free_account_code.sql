-- A book that comes with a newer program leaves the codes of a shop's own books alone: documents name them by code.
create or replace function free_account_code() returns trigger
language plpgsql as $$
begin
    while exists (select from zhbuzl z where z.jsfsbh = new.jsfsbh) loop
        new.jsfsbh := cast(new.jsfsbh as integer) + 1;
    end loop;
    return new;
end $$;

create or replace trigger free_account_code before insert on zhbuzl
    for each row when (new.kind <> '' and new.jsfsbh ~ '^\d{1,8}$') execute function free_account_code();
