create table if not exists hwsp (
    hw text,
    spid text,
    chbdj numeric(14, 5) default 0,  -- value ÷ quantity
    hwshl numeric(14, 2) default 0,
    hwje numeric(14, 2) default 0,  -- value at cost
    xlh integer default 0,
    zdshj price default 0,  -- lowest selling price
    jwh text default '',
    primary key (hw, spid)
);
comment on table hwsp is 'Stock by location, with its value';
create index if not exists hwsp_goods on hwsp (spid);

create table if not exists spkfjc (
    spid text primary key,
    kcshl numeric(14, 2) default 0,
    kcje numeric(14, 2) default 0,
    chbdj numeric(14, 5) default 0,
    zhjj numeric(14, 5) default 0,  -- last purchase price, with tax
    fdbs text default '',
    zhouxl numeric(14, 2) default 0,  -- sold in the last week, month, year
    yuexl numeric(14, 2) default 0,
    nianxl numeric(14, 2) default 0
);
comment on table spkfjc is 'Stock by goods, over all locations';

create table if not exists Store_pihao_pici (
    GuidPiCi text primary key,
    hw text default '',
    spid text default '',
    gebjj numeric(14, 5) default 0,  -- its own cost price
    shl numeric(14, 2) default 0,
    pici_dwID text default 'DWI00010000',  -- supplier
    spbsm text default '',
    pici_from text default '',  -- the receipt where it all came from
    pihao text default '',
    sxrq text default '',
    baozhiqi text default '',
    rq text default '',
    dangqzht text default '合格'  -- 合格, or why it is locked
);
comment on table Store_pihao_pici is 'Stock by batch. A batch that moves gets a row of its own at the target';
-- 280101 was once taken for a month of the year 2801.
update Store_pihao_pici set sxrq = regexp_replace(sxrq, '^(..)(..)-', '20\1-\2-')
where sxrq ~ '^2[1-9](0[1-9]|1[0-2])-(0[1-9]|1[0-2])$';
create index if not exists Store_pihao_pici_goods on Store_pihao_pici (spid, hw);
create index if not exists Store_pihao_pici_location on Store_pihao_pici (hw, spid);
create index if not exists Store_pihao_pici_origin on Store_pihao_pici (pici_from);

create table if not exists removed_batches (
    like Store_pihao_pici including defaults,
    primary key (GuidPiCi)
);
comment on table removed_batches is 'Batches that somebody has deleted; batch_at brings them back with their goods';
create index if not exists removed_batches_goods on removed_batches (spid);

create table if not exists splsk (
    plh text primary key,  -- Z, branch, 10 digits; rises in the order of posting
    djbh text default '',
    dj_sn integer default 0,
    spid text default '',
    GuidPiCi text default '',
    jzhh text default '',
    djbs text default '',
    rq text default '',  -- the server's day, never the typed one
    pdbz text default '否',
    yishj text default '否',
    ontime text default '',
    hw text default '',
    bm text default '',
    ywy text default '',
    ywyid text default '',
    username text default '',
    pihao text default '',
    chbdj numeric(14, 5) default 0,
    chkshl numeric(14, 2) default 0,  -- out, at cost
    chkje numeric(14, 2) default 0,
    ml numeric(14, 2) default 0,
    hwjcsh numeric(14, 2) default 0,  -- the location afterwards: quantity, value
    hwjcer numeric(14, 2) default 0,
    jcshl numeric(14, 2) default 0,  -- the goods afterwards: quantity, value
    jcje numeric(14, 2) default 0,
    zhy text default '',
    dwbh text default '',
    yjzh text default '否',  -- 是 = in closing jzhh
    rkshl numeric(14, 2) default 0,  -- in
    rkdj numeric(14, 5) default 0,
    rkje numeric(14, 2) default 0,
    xshje numeric(14, 2) default 0,
    xshe numeric(14, 2) default 0  -- sales without tax = chkje + ml
);
comment on table splsk is 'Goods ledger: one row a document line and batch, only ever added to';
create index if not exists splsk_goods on splsk (spid, plh, rq);  -- the day: what stock there was then
create index if not exists splsk_document on splsk (djbh, dj_sn);
create index if not exists splsk_counts on splsk (spid, plh) where djbs = 'CPD';
create index if not exists splsk_day on splsk (rq);
create index if not exists splsk_open on splsk (rq) where yjzh = '否';
create index if not exists splsk_closed on splsk (jzhh) where yjzh = '是';

-- Beside the ledger, which closings write to: nobody waits for them.
create table if not exists later_costs (
    plh text primary key,
    je numeric(14, 5) not null
);
comment on table later_costs is 'What prices agreed since have added to the cost of an entry of the ledger; later_cost reads it';

create table if not exists zhbuzl (
    jsfsid text primary key,
    jsfsbh text default '',
    isnode text default '否',  -- 是 = can be booked on
    iskzf text default '否',  -- 是 = offered for payment
    beactive text default '是',
    -- what postings know it by: cash, card, points, credit, prepaid, receivable, payable, stock, cost
    kind text default '', jsfsmch text default '',
    isno_yfk text default '否',  -- 是 = offered for prepayments
    IsNo_MobilePay text default '否',
    PrintCopies integer default 1,
    bqye numeric(14, 2) default 0,  -- balance
    RowID integer default 0,
    zjm text default '',
    yishj text default '否',
    fdbs text default '',
    GuidLock text default '',
    FlfaID text default '',
    CreateUser text default '',
    LastModifyUser text default '',
    CreateDateTime timestamp(0) default localtimestamp,
    LastModifyDateTime timestamp(0) default localtimestamp
);
comment on table zhbuzl is 'Account books, which are also the ways to pay';
update zhbuzl z set kind = k.kind
from (values ('cash', 'DJS00000001'), ('card', 'DJS00000100'), ('points', 'DJS00000103'), ('credit', 'DJS00000109'),
             ('prepaid', 'DJS00000110'),
             ('receivable', '113'), ('stock', '135'), ('payable', '203'), ('cost', '511')) k(kind, known)
where z.kind = '' and k.known in (z.jsfsid, z.jsfsbh);      -- older shops know them by id or code
create unique index if not exists zhbuzl_kind on zhbuzl (kind) where kind <> '';
-- What older programs let people choose: stock, cost and debts are no way to pay.
update zhbuzl set iskzf = '否', isno_yfk = '否' where kind in ('receivable', 'stock', 'payable', 'cost')
  and '是' in (iskzf, isno_yfk);

create table if not exists zhbuzhye (
    RowID bigint generated by default as identity primary key,
    plh text unique,  -- Z and 10 digits, given at the commit together with jcje
    jsfsid text default '',
    djbh text default '',
    jzhh text default '',
    yjzh text default '否',
    yishj text default '否',
    rq text default '',
    zhy text default '',
    ywy text default '',
    zph text default '',
    dwbh text default '',
    beizhu text default '',
    bm text default '',
    zengjje numeric(14, 2) default 0,  -- added
    jiansje numeric(14, 2) default 0,  -- taken
    jcje numeric(14, 2) default 0  -- balance afterwards
);
comment on table zhbuzhye is 'Journal of the account books';
create index if not exists zhbuzhye_book on zhbuzhye (jsfsid, plh);
create index if not exists zhbuzhye_document on zhbuzhye (djbh);
create index if not exists zhbuzhye_open on zhbuzhye (rq) where yjzh = '否';
create index if not exists zhbuzhye_closed on zhbuzhye (jzhh) where yjzh = '是';
create unique index if not exists zhbuzhye_pending on zhbuzhye (djbh, jsfsid, dwbh) where plh is null;

create table if not exists mxysyf (
    djbh text,
    dj_sn integer,
    dj_sort integer default 0,
    rq text default '',
    dwbh text default '',
    ywy text default '',
    ywyid text default '',
    bm text default '',
    spid text default '',
    shl numeric(14, 2) default 0,
    hshj numeric(14, 5) default 0,
    hsje numeric(14, 2) default 0,  -- owed, signed
    yisfje numeric(14, 2) default 0,  -- settled so far
    jieqing text default '否',
    primary key (djbh, dj_sn)
);
comment on table mxysyf is 'What is owed, by document line: S_BillPosting.owed says by customers or to suppliers';
create index if not exists mxysyf_open on mxysyf (dwbh) where jieqing <> '是';

create table if not exists DAT_js_mxls (
    jsdjbh text,
    djbh text,
    dj_sn integer,
    jiesje numeric(14, 2) default 0,
    primary key (jsdjbh, djbh, dj_sn)
);
comment on table DAT_js_mxls is 'What each settlement settled';
create index if not exists DAT_js_mxls_line on DAT_js_mxls (djbh, dj_sn);

create table if not exists jzlsk (
    jzhh text primary key,
    nian text default '',
    yue text default '',
    jzrq text default '',
    beizhu text default '',
    whole text default ''  -- the last one that has found all goods; empty: this one
);
comment on table jzlsk is 'Month closings';

create table if not exists closed_stock (
    jzhh text,
    hw text,  -- empty: the whole shop, where a move between locations is no movement
    spid text,
    bqrsh numeric(14, 2) default 0,  -- in, of it purchases
    bqrj numeric(14, 2) default 0,
    cgsl numeric(14, 2) default 0,
    cgje numeric(14, 2) default 0,
    cksl numeric(14, 2) default 0,  -- out, of it sales
    ckcb numeric(14, 2) default 0,
    bqxsshl numeric(14, 2) default 0,
    bqxscbje numeric(14, 2) default 0,
    bqysh numeric(14, 2) default 0,  -- at this closing
    bqye numeric(14, 2) default 0,
    xshje numeric(14, 2) default 0,
    xsml numeric(14, 2) default 0,
    primary key (jzhh, hw, spid)
);
comment on table closed_stock is 'What the closings have found: goods that had moved, and all of them once a year';

create table if not exists ymhwjzhz (
    jzhh text,
    hw text,
    shqjzhshl numeric(14, 2) default 0,
    shqjzhje numeric(14, 2) default 0,
    bqrsh numeric(14, 2) default 0,
    bqrj numeric(14, 2) default 0,
    cgsl numeric(14, 2) default 0,
    cgje numeric(14, 2) default 0,
    cksl numeric(14, 2) default 0,
    ckcb numeric(14, 2) default 0,
    bqxsshl numeric(14, 2) default 0,
    bqxscbje numeric(14, 2) default 0,
    bqysh numeric(14, 2) default 0,
    bqye numeric(14, 2) default 0,
    xshje numeric(14, 2) default 0,
    xsml numeric(14, 2) default 0,
    primary key (jzhh, hw)
);
comment on table ymhwjzhz is 'Closing balances by location';

create table if not exists gjymjzhk (
    jzhh text,
    dwbh text,
    shqjzh numeric(14, 2) default 0,
    bqjf numeric(14, 2) default 0,  -- added, settled, balance
    bqdf numeric(14, 2) default 0,
    bqye numeric(14, 2) default 0,
    primary key (jzhh, dwbh)
);
comment on table gjymjzhk is 'Closing balances of the suppliers';

create table if not exists xshymjzhk (
    jzhh text,
    dwbh text,
    shqjzh numeric(14, 2) default 0,
    bqjf numeric(14, 2) default 0,  -- added, settled, balance
    bqdf numeric(14, 2) default 0,
    bqye numeric(14, 2) default 0,
    primary key (jzhh, dwbh)
);
comment on table xshymjzhk is 'Closing balances of the customers';

-- Counts the entries of splsk and zhbuzhye.
create sequence if not exists ledger_serial;
