-- What was told to a maker elsewhere, so that it is never asked, and paid, twice.
alter table generations add maker_note text;
