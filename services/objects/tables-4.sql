-- Where a file holds more than is seen and heard of it, as JSON; null where nobody can tell. Noted once somebody gets the
-- file who must not learn of it.
create table object_notes (
  key text primary key references objects on delete cascade,
  places text
);

-- Nobody gets its notes. Those of templates belong to everybody.
alter table objects add column is_bare boolean not null default false;
update objects set is_bare = true where key like 'users/00000000-0000-0000-0000-000000000000/%';
