-- Makes the menu, the roles and their rights from the files beside this one.
create temp table module (place serial, module text, parameter text, caption text, opens text, "group" text,
                          number text, rights_of text, rights text, users text);
create temp table menu_group (place serial, name text, id text);
create temp table operation (code text, name text, roles text);
create temp table role (id text, code text, name text, zjm text);
\copy module (module, parameter, caption, opens, "group", number, rights_of, rights, users) from 'modules.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy menu_group (name, id) from 'groups.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy operation from 'operations.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy role from 'roles.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')

update module set number = module || parameter where number = '';
update module set rights_of = number where rights_of = '';

insert into S_FunctionModuleList (gnbh, gnmch, RunModuleType, RunModuleName, RunFormClassName, RunPara)
select number, caption, case when opens = 'window' and parameter = '' then 'EXE' else 'FRM' end, module,
       'T' || module, parameter
from module;

-- Ids are the same in every database of a chain.
create function pg_temp.guid(text text) returns text language sql as
$$ select '{' || upper(cast(md5(text) as uuid)::text) || '}' $$;
update menu_group set id = pg_temp.guid('menu:' || name) where id = '';

create temp table node as
select id, 'RootNode' as parent, name, '' as number, 0 as level, place as top, 0 as place from menu_group
union all
select pg_temp.guid('menu:' || m.number), g.id, m.caption, m.number, 1, g.place, m.place
from module m join menu_group g on g.name = m."group";

insert into S_MainMenu (ID, PID, MenuName, MenuCode, gnbh, NodeLevel, NodeLeaf, NodeAbsoluteIndex)
select id, parent, name,
       lpad(top::text, 2, '0') ||
       case level when 1 then lpad((row_number() over (partition by top order by place) - 1)::text, 2, '0') else '' end,
       number, level, level, row_number() over (order by top, place) - 1
from node;

insert into S_Info_CaoZuo (CaoZuoID, CaoZuoCode, CaoZuoName) select code, code, name from operation;
insert into S_Info_gnbhVSCaoZuo (gnbh, CaoZuoID)
select distinct m.rights_of, split_part(r.code, ':', 1) from module m, string_to_table(m.rights, ' ') r(code)
where r.code <> '';

insert into S_Info_JueSe (jsID, jsCode, jsName, zjm) select id, code, name, zjm from role;
insert into S_Info_QuanXian (qxID, qxCode, qxName, zjm)
select replace(id, 'JSI', 'QXI'), replace(code, 'JS', 'QX'), name, zjm from role;
insert into S_JueSe_QuanXianList (jsID, qxID) select id, replace(id, 'JSI', 'QXI') from role;

create temp table user_of as
select q.qxID, m.* from module m cross join string_to_table(m.users, ' ') u(role)
join S_Info_QuanXian q on q.qxName = u.role;
insert into S_QuanXian_FunctionList (qxID, gnbh) select qxID, number from user_of;
insert into S_PermissionMenu (qxID, ID, MenuName, PID)
select distinct u.qxID, n.id, n.name, n.parent
from user_of u join node l on l.number = u.number join node n on n.id in (l.id, l.parent);

insert into S_PermissionList_gnbh_CaoZuo (qxID, gnbh, CaoZuoID)
select distinct u.qxID, u.rights_of, o.code
from user_of u join S_Info_QuanXian q using (qxID) cross join string_to_table(u.rights, ' ') r(code)
join operation o on o.code = split_part(r.code, ':', 1)
where o.roles = '' and split_part(r.code, ':', 2) in ('', q.qxName)
union
select q.qxID, f.gnbh, o.code
from operation o cross join string_to_table(o.roles, ' ') r(role) join S_Info_QuanXian q on q.qxName = r.role
join S_Info_gnbhVSCaoZuo f on f.CaoZuoID = o.code
where o.code not in ('10009', '10010') or exists (select from user_of u where (u.qxID, u.rights_of) = (q.qxID, f.gnbh));

-- The administrator, who has no password before somebody sets one.
insert into S_JueSe_UserList (jsID, ZhyID) values ('admin', 'admin');
