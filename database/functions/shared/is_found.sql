-- Whether somebody who types this means these goods: by code, barcode, mnemonic or name.
create or replace function is_found(goods spkfk, typed text) returns boolean language sql stable as $$
    select starts_with(lower(goods.spbh), lower(typed)) or starts_with(goods.sptm, typed)
           or strpos(lower(concat_ws(chr(10), goods.zjm, goods.spmch, goods.suming)), lower(typed)) > 0;
$$;
