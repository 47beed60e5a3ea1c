alter table sign_ins add column started_at timestamptz(3) not null default now();

-- Where somebody has signed in before: there, other people's wrong passwords don't keep them out.
create table known_senders (
  hash text primary key,
  person_id uuid not null references people on delete cascade,
  seen_at timestamptz(3) not null default now()
);
create index on known_senders (person_id);
