-- Copies of the program whose people work together in projects. One that hasn't been seen for a while has ended.
create table room_copies (
  id text primary key,
  seen_at timestamptz(3) not null
);

-- In which copy everything happens that is done together in a project.
create table room_homes (
  project_id text primary key,
  copy_id text not null references room_copies on delete cascade
);
create index on room_homes (copy_id);
