-- The token that this one replaced. An answer may get lost: then the old one comes again.
alter table refresh_tokens add column parent text;
create index on refresh_tokens (parent);

-- What only the device that asked for a code can match.
alter table link_tokens add column challenge text;
