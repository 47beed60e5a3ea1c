-- Files that somebody wants to send, for a day.
create table orvel_uploads (
  -- Also of the picture or film, unless that is there already.
  id uuid primary key,
  person_id uuid not null references people on delete cascade,
  title text not null,
  source_url text,
  board_id uuid,
  -- Whether the chosen board is for some people only.
  is_private boolean not null,
  -- What it has become.
  media_id uuid references orvel_media on delete cascade,
  created_at timestamptz(3) not null default now()
);
create index on orvel_uploads (person_id);
create index on orvel_uploads (media_id);

alter table orvel_media
  -- A film is 'processing' while it gets a copy that browsers play, and 'failed' where there is none. Only its owner sees
  -- it then.
  add column status text not null default 'ready';

-- Films that wait for a look at what browsers would play of them.
create table orvel_film_copies (
  media_id uuid primary key references orvel_media on delete cascade,
  tries integer not null default 0,
  -- Some program works on it until then.
  taken_until timestamptz not null default 'epoch'
);
