-- Completed steps of the demonstration firm, so that an interrupted start can resume. Each row is written in the same
-- transaction as its step. Emptied once all steps are done.
create table demonstration (
  company_id uuid not null references companies on delete cascade,
  step text not null,
  record_id uuid,
  created_at timestamptz not null default now(),
  primary key (company_id, step)
);
