create table mails (
  id uuid primary key,
  recipient text not null,
  subject text not null,
  body text not null,
  created_at timestamptz(3) not null default now(),
  -- For a mail server: when the mail is due. Null where the outbox is all that there is.
  due timestamptz(3),
  tries int not null default 0,
  -- The person whom the mail names or has come to. It goes when they go.
  person_id uuid
);
create index on mails (created_at);
create index on mails (due);
create index on mails (person_id);
