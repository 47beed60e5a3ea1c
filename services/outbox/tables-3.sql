-- The person whom the mail names or has come to. It goes when they go.
alter table mails add column person_id uuid;
create index on mails (person_id);
