import type { Area } from "../server";

/** The films that people exported. */
export const exportsArea: Area = { name: "exports", routes: [], migrations: [] };
