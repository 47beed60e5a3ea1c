import type { Area } from "../server";

/** Rooms in which people edit a project together. */
export const collabArea: Area = { name: "collab", routes: [], migrations: [] };
