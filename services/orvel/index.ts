import type { Area } from "../server";
import { boardsArea } from "./boards";
import { doorArea } from "./door";
import { feedArea } from "./feed";
import { mediaArea } from "./media";
import { profilesArea } from "./profiles";
import { searchArea } from "./search";
import { forOrvel, sessionArea } from "./session";
import { uploadsArea } from "./uploads";

/** What Orvel's pages ask for. A new subject is a folder and a line here, with routes and tables of its own. */
const subjects: readonly Area[] = [
  sessionArea,
  mediaArea,
  boardsArea,
  profilesArea,
  feedArea,
  uploadsArea,
  searchArea,
];
const forPages = subjects.map((area) => ({ ...area, routes: area.routes.map(forOrvel) }));

export const orvelAreas: readonly Area[] = [...forPages, doorArea(forPages)];
