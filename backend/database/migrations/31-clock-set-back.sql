-- When a task was last changed. A time that is still to come shows that the clock was set back since.
alter table taches add column updated_at timestamptz not null default now();
