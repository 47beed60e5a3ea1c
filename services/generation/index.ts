import type { Area } from "../server";

/** Pictures, films and voices that are made for people. */
export const generationArea: Area = { name: "generation", routes: [], migrations: [] };
