-- The model of a maker elsewhere that made it; null for what Velk itself made.
alter table generations add made_by text;
create or replace view usage_records as
select id, person_id as user_id, config, made_by from generations where deleted_at is null;

-- What each voice sounds like: spoken once, by whoever speaks here.
create table voice_samples (
  voice text not null,
  speaker text not null,
  -- A WAV file in base64.
  sound text not null,
  primary key (voice, speaker)
);
