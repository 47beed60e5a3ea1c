create table teams (
  id uuid primary key,
  name text not null,
  -- A team whose owner has gone has ended: its projects can be looked at and copied, and nothing else.
  owner_id uuid references people on delete set null,
  created_at timestamptz(3) not null default now()
);
create index on teams (owner_id);

-- People of a team, and invitations to it that nobody has accepted yet.
create table team_members (
  id uuid primary key,
  team_id uuid not null references teams on delete cascade,
  -- Null while the invitation is open. Somebody is in one team at a time.
  person_id uuid unique references people on delete cascade,
  seat text not null check (seat in ('editor', 'viewer')),
  -- Where the invitation went.
  email text not null,
  invited_by uuid references people on delete set null,
  invited_at timestamptz(3) not null default now(),
  -- When the mail last went out.
  sent_at timestamptz(3),
  -- Of the token in the newest mail.
  token_hash text unique,
  expires_at timestamptz(3),
  joined_at timestamptz(3),
  active_at timestamptz(3),
  check ((person_id is null) = (joined_at is null))
);
create index on team_members (team_id);
create index on team_members (invited_by);
create unique index on team_members (team_id, email) where person_id is null;
