create table orvel_boards (
  id uuid primary key,
  owner_id uuid not null references people on delete cascade,
  -- "inbox" for the first one. Stands in addresses, where the id tells boards apart.
  slug text not null,
  name text not null,
  -- The name in small letters: one person has each only once.
  name_key text not null,
  visibility text not null,
  -- Among the owner's boards, the smallest first.
  place integer not null,
  created_at timestamptz(3) not null default clock_timestamp(),
  -- Moves with its name, visibility, people and saves, never with a look.
  updated_at timestamptz(3) not null default clock_timestamp(),
  unique (owner_id, name_key)
);

-- Who else may add to a board.
create table orvel_board_members (
  board_id uuid not null references orvel_boards on delete cascade,
  person_id uuid not null references people on delete cascade,
  joined_at timestamptz(3) not null default clock_timestamp(),
  -- Whom somebody has put on a board is asked by a link, and has it among their own boards once they have opened it.
  opened_at timestamptz(3),
  primary key (board_id, person_id)
);
create index on orvel_board_members (person_id);

create table orvel_saves (
  board_id uuid not null references orvel_boards on delete cascade,
  media_id uuid not null references orvel_media on delete cascade,
  -- What somebody has saved on another's board stays there when they go.
  saver_id uuid references people on delete set null,
  saved_at timestamptz(3) not null default clock_timestamp(),
  primary key (board_id, media_id)
);
create index on orvel_saves (media_id);
create index on orvel_saves (saver_id);
create index on orvel_saves (board_id, saved_at desc, media_id desc);
