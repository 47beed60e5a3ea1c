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
-- Those that came before anybody looked.
insert into orvel_film_copies (media_id) select id from orvel_media where kind = 'video' and seed is null;
