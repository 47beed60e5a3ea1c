-- When something of a person's was last taken up: whoever has waited longest comes next.
create table generation_turns (
  person_id uuid primary key references people on delete cascade,
  taken_at timestamptz(3) not null
);
