-- What refers to a file is looked for whenever one is removed.
create index on object_parts (file);
create index on upload_parts (file);

-- What the file takes of its person's room: its size, and at least a block.
alter table stored_files add column room bigint not null default 0;
update stored_files set room = greatest(size, 4096) where is_kept or size > 0;

-- The sum for each person. Whoever changes a file's room changes it, too.
create table rooms (
  person_id uuid primary key references people on delete cascade,
  used bigint not null
);
insert into rooms
select person_id, sum(room) from stored_files where person_id is not null group by person_id;

create index on objects (created_at) where key like 'uploads/%';

-- A file that the first copy of the program has stored. Whoever doesn't find it has another store than the others.
create table store_mark (
  is_only boolean primary key default true check (is_only),
  file text not null references stored_files
);
