-- What the demonstration firm has got so far, so that a start goes on where the one before was stopped. Each line is
-- written together with what it names. Empty once the firm is whole.
create table demonstration (
  company_id uuid not null references companies on delete cascade,
  step text not null,
  record_id uuid,
  created_at timestamptz not null default now(),
  primary key (company_id, step)
);
