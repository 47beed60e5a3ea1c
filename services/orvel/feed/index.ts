/*
 * Gathers the feed's routes and its table script into one area, whose tidying deletes pages past
 * their day and then old events.
 */
import type { Area } from "../../server";
import { changePreference, readOnboarding, removeOldEvents, takeEvents } from "./deeds";
import tables from "./feed.sql?raw";
import { readFeed, removeOldPages } from "./pages";
import { readWall } from "./wall";

export const feedArea: Area = {
  name: "orvel-feed",
  routes: [readWall, readFeed, changePreference, takeEvents, readOnboarding],
  migrations: [tables],
  async tidyForAll({ db }) {
    await removeOldPages(db);
    await removeOldEvents(db);
  },
};
