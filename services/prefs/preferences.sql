-- What people set and saved for all their projects, as their pages keep it.
create table preferences (
  person_id uuid primary key references people on delete cascade,
  record jsonb not null,
  version integer not null
);

-- Easings that people saved in the application's first generation, for those who bring them along.
create table first_generation_easings (
  user_id uuid not null references people on delete cascade,
  id text not null,
  name text not null,
  h1x double precision not null,
  h1y double precision not null,
  h2x double precision not null,
  h2y double precision not null,
  primary key (user_id, id)
);
