-- For a mail server: when the mail is due. Null where the outbox is all that there is.
alter table mails add column due timestamptz(3), add column tries int not null default 0;
create index on mails (due);
