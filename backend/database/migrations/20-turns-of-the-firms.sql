-- `crashes`: how often the process ended during the task since it last made progress.
-- `steps`: how often the task has given way after a step. Of a firm's tasks, those with fewer steps go first.
alter table taches add column crashes integer not null default 0;
alter table taches add column steps integer not null default 0;

-- The worker looks at the first task of each firm.
create index on taches (company_id, (payload ? 'can_wait'), steps, due_at);
drop index taches_due_at_idx;
