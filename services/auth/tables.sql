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
  expires_at timestamptz(3) not null
);
create index on sign_ins (person_id);

create table refresh_tokens (
  hash text primary key,
  sign_in_id uuid not null references sign_ins on delete cascade,
  used_at timestamptz(3)
);
create index on refresh_tokens (sign_in_id);

-- Each works once: it is deleted when it is used.
create table link_tokens (
  hash text primary key,
  person_id uuid not null references people on delete cascade,
  kind text not null,
  -- What the link brings into force.
  email text,
  password_hash text,
  expires_at timestamptz(3) not null
);
create index on link_tokens (person_id);

create table attempts (
  key text primary key,
  count int not null,
  until timestamptz(3) not null
);
