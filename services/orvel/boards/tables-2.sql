-- Whom somebody has put on a board is asked by a link, and has it among their own boards once they have opened it.
alter table orvel_board_members add column opened_at timestamptz(3);
update orvel_board_members set opened_at = joined_at;
