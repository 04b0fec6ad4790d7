-- The quantity or amount of a line that the rule of its type names (shlfld, jefld).
create or replace function line_value(line tmp_dj_line, field text) returns numeric
language plpgsql immutable as $$
begin
    return case field
        when '' then 0
        when 'shl' then line.shl
        when 'je' then line.je
        when 'psshl' then line.psshl
        when 'psje' then line.psje
        when 'dbje' then line.dbje
        when 'syje' then line.syje
        when 'baosshl' then line.baosshl
        when 'baoyshl' then line.baoyshl
        when 'diaorsl' then line.diaorsl
        when 'diaorje' then line.diaorje
        when 'diaocsl' then line.diaocsl
        when 'diaocje' then line.diaocje
        when 'jifenzj' then line.jifenzj
    end;        -- another one is a fault of the rule
end $$;
