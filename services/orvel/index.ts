import type { Area } from "../server";
import { feedArea } from "./feed";
import { mediaArea } from "./media";
import { sessionArea } from "./session";

/** What Orvel's pages ask for. A new subject is a folder and a line here, with routes and tables of its own. */
export const orvelAreas: readonly Area[] = [sessionArea, mediaArea, feedArea];
