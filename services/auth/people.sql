create table people (
  id uuid primary key,
  email text not null unique,
  password_hash text,
  email_confirmed_at timestamptz(3),
  -- The person's own words. They never decide a right.
  metadata jsonb not null default '{}',
  created_at timestamptz(3) not null default now()
);

create table identities (
  provider text not null,
  subject text not null,
  person_id uuid not null references people on delete cascade,
  primary key (provider, subject)
);
create index on identities (person_id);

create table sign_ins (
  id uuid primary key,
  person_id uuid not null references people on delete cascade,
  expires_at timestamptz(3) not null,
  started_at timestamptz(3) not null default now()
);
create index on sign_ins (person_id);

create table refresh_tokens (
  hash text primary key,
  sign_in_id uuid not null references sign_ins on delete cascade,
  used_at timestamptz(3),
  -- The token that this one replaced. An answer may get lost: then the old one comes again.
  parent text
);
create index on refresh_tokens (sign_in_id);
create index on refresh_tokens (parent);

-- Each works once: it is deleted when it is used.
create table link_tokens (
  hash text primary key,
  person_id uuid not null references people on delete cascade,
  kind text not null,
  -- What the link brings into force.
  email text,
  password_hash text,
  expires_at timestamptz(3) not null,
  -- What only the device that asked for a code can match.
  challenge text
);
create index on link_tokens (person_id);

create table attempts (
  key text primary key,
  count int not null,
  until timestamptz(3) not null
);

-- Where somebody has signed in before: there, other people's wrong passwords don't keep them out.
create table known_senders (
  hash text primary key,
  person_id uuid not null references people on delete cascade,
  seen_at timestamptz(3) not null default now()
);
create index on known_senders (person_id);
