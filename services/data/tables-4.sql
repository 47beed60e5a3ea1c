-- What people saved in the application's first generation, for those who bring it along.
create table first_generation_folders (
  id uuid primary key,
  user_id uuid not null references people on delete cascade,
  name text not null
);
create index on first_generation_folders (user_id);

create table first_generation_templates (
  id uuid primary key,
  user_id uuid not null references people on delete cascade,
  name text not null,
  settings jsonb not null,
  created_at timestamptz(3) not null default now()
);
create index on first_generation_templates (user_id, created_at, id);

-- The curve that each kind of template had for those that bring none of their own.
create table first_generation_curves (
  user_id uuid not null references people on delete cascade,
  mode text not null,
  curve jsonb not null,
  primary key (user_id, mode)
);
