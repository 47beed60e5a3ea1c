alter table orvel_media
  -- Of the bytes that its owner has sent: the same file is there only once.
  add column hash text,
  -- Whether only those see it who see a board with it.
  add column is_private boolean not null default false,
  add column is_animated boolean not null default false,
  -- Whether a picture of the film lies beside it.
  add column has_poster boolean not null default false,
  -- How a film's colours change: [{hex, t, weight}], t from 0 to 1.
  add column color_script jsonb not null default '[]';
create unique index on orvel_media (hash, owner_id);
