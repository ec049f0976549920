-- Tells a name that nobody has touched since it was added. Those that are there already count as touched.
alter table noeuds_noms add column updated_at timestamptz not null default now();
