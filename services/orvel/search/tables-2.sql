-- Without a server that tidies up, what was added lately would lie unsorted, and each search would read all of it.
alter index orvel_media_words_idx set (fastupdate = off);
alter index orvel_media_shades_idx set (fastupdate = off);
select gin_clean_pending_list('orvel_media_words_idx'), gin_clean_pending_list('orvel_media_shades_idx');
