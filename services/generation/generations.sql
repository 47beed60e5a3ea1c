create table generations (
  id uuid primary key,
  person_id uuid not null references people on delete cascade,
  -- The page's own name for its request: sent again, it never starts a second generation.
  request_id text,
  mode text not null,
  model text not null,
  -- What was asked for. References lie in the store under their keys, or are addresses elsewhere.
  request jsonb not null,
  -- The page's settings as it sent them, for doing the same again.
  config jsonb,
  status text not null default 'pending' check (status in ('pending', 'completed', 'failed')),
  -- Keys of the finished files.
  outputs jsonb not null default '[]',
  error text,
  tries integer not null default 0,
  -- Whoever makes it says so again and again; after that moment another copy of the program takes over.
  taken_until timestamptz(3) not null default '-infinity',
  created_at timestamptz(3) not null default clock_timestamp(),
  completed_at timestamptz(3),
  -- The row stays for a while: the same request may still be on its way.
  deleted_at timestamptz(3),
  -- What was told to a maker elsewhere, so that it is never asked, and paid, twice.
  maker_note text,
  -- The model of a maker elsewhere that made it; null for what Velk itself made.
  made_by text,
  unique (person_id, request_id)
);
create index on generations (person_id, created_at desc, id desc);
create index on generations (created_at) where status = 'pending';

-- Uploads that a generation was made from.
create table generation_references (
  generation_id uuid not null references generations on delete cascade,
  key text not null references objects on delete cascade,
  primary key (generation_id, key)
);
create index on generation_references (key);

create view usage_records as
select id, person_id as user_id, config, made_by from generations where deleted_at is null;

-- When something of a person's was last taken up: whoever has waited longest comes next.
create table generation_turns (
  person_id uuid primary key references people on delete cascade,
  taken_at timestamptz(3) not null
);

-- What each voice sounds like: spoken once, by whoever speaks here.
create table voice_samples (
  voice text not null,
  speaker text not null,
  -- A WAV file in base64.
  sound text not null,
  primary key (voice, speaker)
);
