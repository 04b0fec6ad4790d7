create table if not exists S_FunctionModuleList (
    gnbh text primary key,
    gnmch text default '',
    RunModuleType text default '',
    RunModuleName text default '',
    RunFormClassName text default '',
    RunPara text default ''  -- what the window opens with: document type, table, query
);
comment on table S_FunctionModuleList is 'What the client can open';

create table if not exists S_MainMenu (
    ID text primary key,
    PID text default 'RootNode',  -- parent, or RootNode
    MenuName text default '',
    MenuCode text default '',
    gnbh text default '',
    NodeLevel integer default 0,
    NodeLeaf integer default 0,
    mkbh text default 'A',
    NodeAbsoluteIndex integer default 0  -- parents before their children
);
comment on table S_MainMenu is 'The menu tree';

create table if not exists S_Info_CaoZuo (
    CaoZuoID text primary key,
    CaoZuoCode text default '',
    CaoZuoName text default '',
    OperationType text default ''
);
comment on table S_Info_CaoZuo is 'Operations that need a right of their own';

create table if not exists S_Info_gnbhVSCaoZuo (
    gnbh text,
    CaoZuoID text,
    primary key (gnbh, CaoZuoID)
);
comment on table S_Info_gnbhVSCaoZuo is 'Which of them a module has';

create table if not exists S_Info_QuanXian (
    qxID text primary key,
    qxCode text default '',
    qxName text default '',
    zjm text default '',
    beactive text default '是',
    FlfaID text default '',
    CreateDateTime timestamp(0) default localtimestamp,
    CreateUser text default '',
    LastModifyDateTime timestamp(0) default localtimestamp,
    LastModifyUser text default ''
);
comment on table S_Info_QuanXian is 'Sets of rights';

create table if not exists S_Info_JueSe (
    jsID text primary key,
    jsCode text default '',
    jsName text default '',
    zjm text default '',
    beactive text default '是',
    FlfaID text default '',
    CreateDateTime timestamp(0) default localtimestamp,
    CreateUser text default '',
    LastModifyDateTime timestamp(0) default localtimestamp,
    LastModifyUser text default ''
);
comment on table S_Info_JueSe is 'Roles';

create table if not exists S_JueSe_QuanXianList (
    jsID text,
    qxID text,
    primary key (jsID, qxID)
);
comment on table S_JueSe_QuanXianList is 'The rights of a role';

create table if not exists S_JueSe_UserList (
    jsID text,
    ZhyID text,
    primary key (jsID, ZhyID)
);
comment on table S_JueSe_UserList is 'Who has a role';

create table if not exists S_QuanXian_FunctionList (
    qxID text,
    gnbh text,
    gnlx text default 'M',
    mkbh text default 'A',
    primary key (qxID, gnbh)
);
comment on table S_QuanXian_FunctionList is 'Modules in a set of rights';

create table if not exists S_PermissionMenu (
    qxID text,
    ID text,
    MenuName text default '',
    PID text default '',
    primary key (qxID, ID)
);
comment on table S_PermissionMenu is 'Menu entries in a set of rights';

create table if not exists S_PermissionList_gnbh_CaoZuo (
    qxID text,
    gnbh text,
    CaoZuoID text,
    primary key (qxID, gnbh, CaoZuoID)
);
comment on table S_PermissionList_gnbh_CaoZuo is 'Operations in a set of rights';

create table if not exists gsetup (
    shezdm text,
    shezmc text,
    shezlx text default '',
    quesz text default '',
    shurz text default '',  -- the value
    shuom text default '',
    primary key (shezdm, shezmc)
);
comment on table gsetup is 'Settings of the shop';

create table if not exists S_ConfigList (
    RootItemName text,
    ChildItemName text,
    ChildItemInputValue text default '',  -- the value
    ChildItemType text default '',
    ChildItemDefaultValue text default '',
    primary key (RootItemName, ChildItemName)
);
comment on table S_ConfigList is 'More settings of the shop';

create table if not exists setting_rule (
    store text,             -- gsetup, S_ConfigList, dj_gsetup (of a document), or the client's file
    section text,
    name text,
    usual text default '',
    fits text default '',   -- a pattern for all its values; empty: any
    says text default '',   -- what they are, for who sets it
    primary key (store, section, name)
);
comment on table setting_rule is 'What a setting may be';

create table if not exists S_ConfigMobilePay (
    PayName text,
    PayType text,
    SecretKey text default '',
    AppID text default '',
    MerchantID text default '',
    cashier_id text default '',
    primary key (PayName, PayType)
);
comment on table S_ConfigMobilePay is 'Accounts for mobile payment';

create table if not exists S_ConfigPay_shouqianba (
    clientid text primary key,
    shouqianba_app_id text default '',
    shouqianba_terminal_sn text default '',
    shouqianba_terminal_key text default '',
    shouqianba_device_id text default '',
    shouqianba_merchant_sn text default '',
    shouqianba_merchant_name text default '',
    shouqianba_store_sn text default '',
    shouqianba_store_name text default '',
    shouqianba_remark text default '',
    LastModifyDateTime timestamp(0) default localtimestamp
);
comment on table S_ConfigPay_shouqianba is 'Payment terminals of the workstations';

create table if not exists maxbh (
    biaoshi text primary key,
    recnum integer default 0,
    maxbh text default ''
);
comment on table maxbh is 'Counters that windows read and write themselves: the last closing, the shifts of a till';

create table if not exists S_FunctionCalls (
    call_id text primary key,
    answer text default '',  -- of the first call
    CallTime timestamp(0) default localtimestamp
);
comment on table S_FunctionCalls is 'Calls that may come a second time, with their first answer';

create table if not exists S_Logs (
    RowID bigint generated by default as identity primary key,
    OperationDate text default '',
    OperationTime text default '',
    UserName text default '',
    RunModuleName text default '',
    UserOperation text default '',
    ComputerName text default '',
    IPAddress text default '',
    fdbs text default '',
    mkbh text default 'A'
);
comment on table S_Logs is 'Who did what, when';
create index if not exists S_Logs_day on S_Logs (OperationDate);

create table if not exists ErrorMessage (
    RowID bigint generated by default as identity primary key,
    rq text default '',
    ontime text default '',
    gzid text default '',
    djbh text default '',
    username text default '',
    ErrorMessage text default '',
    ErrorTitle text default ''
);
comment on table ErrorMessage is 'Payments and documents that failed half-way';

-- What everybody who can log in may do, with its name. Who is no longer kept from the purchase price has gained a
-- right.
create or replace view staff_rights as
with held as (
    select u.ZhyID, r.qxID from S_JueSe_UserList u join S_Info_ZhiYuan z using (ZhyID)
    join S_JueSe_QuanXianList r using (jsID)
    where z.beactive = '是' and trim(z.LoginName) <> ''),
windows as (
    select h.ZhyID, m.gnbh, m.MenuName from held h join S_PermissionMenu p using (qxID) join S_MainMenu m on m.ID = p.ID
    where m.gnbh <> ''),
operations as (
    select h.ZhyID, p.gnbh, c.CaoZuoID, c.CaoZuoCode, c.CaoZuoName
    from held h join S_PermissionList_gnbh_CaoZuo p using (qxID) join S_Info_CaoZuo c using (CaoZuoID))
select u.ZhyID, 'admin' as gnbh, '' as CaoZuoID, '管理员' as name
from S_JueSe_UserList u join S_Info_ZhiYuan z using (ZhyID)
where u.jsID = 'admin' and z.beactive = '是' and trim(z.LoginName) <> ''
union select ZhyID, gnbh, '', MenuName from windows
union select ZhyID, gnbh, CaoZuoID, CaoZuoName from operations where CaoZuoCode not in ('10009', '10010')
union
select w.ZhyID, w.gnbh, c.CaoZuoID, replace(c.CaoZuoName, '隐藏', '查看')
from windows w join S_Info_gnbhVSCaoZuo f using (gnbh) join S_Info_CaoZuo c using (CaoZuoID)
where c.CaoZuoCode in ('10009', '10010')
  and not exists (select from operations o where (o.ZhyID, o.gnbh, o.CaoZuoID) = (w.ZhyID, w.gnbh, c.CaoZuoID));
