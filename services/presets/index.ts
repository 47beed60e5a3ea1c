import type { Area } from "../server";

/** Templates' settings that administrators published. */
export const presetsArea: Area = { name: "presets", routes: [], migrations: [] };
