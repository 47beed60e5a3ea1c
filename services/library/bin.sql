-- In "Recently deleted": still readable, and removed for good after a month.
alter table library_rows add column deleted_at timestamptz(3);
