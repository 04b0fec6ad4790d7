-- Clients remember what these tables say: settings, branches, and what is on offer. Whoever changes it tells them; they hear it
-- with their next answer.
create or replace function tell_clients() returns trigger
language plpgsql as $$
begin
    perform pg_notify('remembered', '');
    return null;
end $$;

do $$
declare
    told text;
begin
    foreach told in array array['gsetup', 's_configlist', 'chain_info_fendian', 'cuxfahz', 'cuxfamx', 'cuxhyr', 'cuxhyrspmx',
                                'hyxgspmx', 'promotion_hyxg', 'retail_promotion_meetmoney'] loop
        execute format('create or replace trigger tell_clients after insert or update or delete or truncate on %I '
                       'for each statement execute function tell_clients()', told);
    end loop;
end $$;
