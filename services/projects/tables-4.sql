-- When somebody last gave the project its name.
alter table projects add column named_at timestamptz(3);
