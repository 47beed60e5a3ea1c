import type { Area } from "../server";

/** What installed applications ask for newer versions. */
export const releasesArea: Area = { name: "releases", routes: [], migrations: [] };
