create table email_preferences (
  person_id uuid primary key references people on delete cascade,
  news boolean not null,
  orvel_weekly boolean not null,
  stock_drop boolean not null
);

-- What came with somebody's description of a problem. The mail about it leads here.
create table problem_reports (
  id uuid primary key,
  person_id uuid not null references people on delete cascade,
  message text not null,
  diagnostic text not null,
  created_at timestamptz(3) not null default now()
);
create index on problem_reports (person_id);
create index on problem_reports (created_at);
