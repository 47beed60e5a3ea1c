import type { Area } from "../server";

/** Projects that administrators made templates of. */
export const templatesArea: Area = { name: "templates", routes: [], migrations: [] };
