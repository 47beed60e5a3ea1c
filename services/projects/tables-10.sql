-- The newest edits of the room's pages that came into the account: whoever left at once learns whether theirs did.
alter table project_rooms add column edits text;
