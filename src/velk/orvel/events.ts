import type { MainEvent, MainEvents } from "@contracts/channels";

/** What a tab hears of the page in its frame. */
export type OrvelEvent = Extract<MainEvent, `orvel-desktop:${string}` | "velk:orvel-organise">;

/** Tells the tab, which gets the view's id as well. */
export type TellTab = <Channel extends OrvelEvent>(
  channel: Channel,
  data: Omit<MainEvents[Channel], "id">,
) => void;
