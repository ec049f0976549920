-- Rows private to one member. Only that member and background work can read or change them.

do $$
declare
  personal record;
begin
  for personal in
    select * from (values
      ('app_installations', 'user_id = (select auth.uid())'),
      ('ui_views', $rule$scope = 'tenant' or author_id = (select auth.uid())$rule$),
      ('ui_view_pins', 'user_id = (select auth.uid())'),
      ('alerts', 'member_id = (select auth.uid())'),
      ('conversations', 'user_id = (select auth.uid())'),
      ('conversation_messages', 'exists (select from conversations where id = conversation_id)'),
      ('consultations', 'user_id = (select auth.uid())'),
      ('recus_refus', 'user_id = (select auth.uid())')
    ) as rules (name, rule)
  loop
    execute format('drop policy if exists own_rows on %I', personal.name);
    execute format(
      $policy$create policy own_rows on %I as restrictive using (%s or (select auth.canal()) = 'system')$policy$,
      personal.name, personal.rule
    );
  end loop;
end $$;
