create table secrets (
  name text primary key,
  value text not null
);

-- When one of several copies of the program last did what is done once for all.
create table turns (
  name text primary key,
  taken_at timestamptz not null
);
