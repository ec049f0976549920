-- Every table with a `company_id` is restricted to the rows of the caller's firm. Where it is nullable, the platform's
-- rows are readable too. New tables get this policy automatically.

grant usage on schema public to authenticated, zelu_writer, zelu_looker;
grant select on all tables in schema public to zelu_writer, zelu_looker;
grant insert, update (nombre) on action_audit_log to zelu_looker;

do $$
declare
  firm_table record;
  mine constant text := 'company_id = (select auth.company())';
begin
  for firm_table in
    select format('%I', c.relname) as name, a.attnotnull as owned
    from pg_class c join pg_attribute a on a.attrelid = c.oid and a.attname = 'company_id' and not a.attisdropped
    where c.relnamespace = 'public'::regnamespace and c.relkind = 'r'
  loop
    execute format('alter table %s enable row level security', firm_table.name);
    execute format('grant insert, update, delete on %s to zelu_writer', firm_table.name);
    execute format('drop policy if exists own_firm on %s', firm_table.name);
    execute format('create policy own_firm on %s using (%s)', firm_table.name, mine);
    execute format('drop policy if exists platform_rows on %s', firm_table.name);
    if not firm_table.owned then
      execute format('create policy platform_rows on %s for select using (company_id is null)', firm_table.name);
    end if;
  end loop;
end $$;

alter table companies enable row level security;
drop policy if exists own_firm on companies;
create policy own_firm on companies using (id = (select auth.company()));
grant update on companies to zelu_writer;
