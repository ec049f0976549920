-- `updated_at` follows every change, in each table that has it.
do $$
declare
  dated regclass;
begin
  for dated in
    select attrelid from pg_attribute join pg_class on pg_class.oid = attrelid
    where attname = 'updated_at' and relkind = 'r' and relnamespace in ('public'::regnamespace, 'auth'::regnamespace)
  loop
    execute format('drop trigger if exists touch on %s', dated);
    execute format('create trigger touch before update on %s for each row execute function touch_updated_at()', dated);
  end loop;
end $$;
