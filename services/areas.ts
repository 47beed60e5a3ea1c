import { authArea } from "./auth";
import { collabArea } from "./collab";
import { dataArea } from "./data";
import { secretsArea } from "./db/secrets";
import { exportsArea } from "./exports";
import { generationArea } from "./generation";
import { libraryArea } from "./library";
import { objectsArea } from "./objects";
import { orvelAreas } from "./orvel";
import { outboxArea } from "./outbox";
import { prefsArea } from "./prefs";
import { presetsArea } from "./presets";
import { projectsArea } from "./projects";
import { releasesArea } from "./releases";
import { reportsArea } from "./reports";
import type { Area } from "./server";
import { sharesArea } from "./shares";
import { stockArea } from "./stock";
import { tasteArea } from "./taste";
import { teamsArea } from "./teams";
import { templatesArea } from "./templates";

/** All that the service offers. A new subject is a folder and a line here. */
export const areas: readonly Area[] = [
  secretsArea,
  outboxArea,
  authArea,
  dataArea,
  objectsArea,
  libraryArea,
  teamsArea,
  projectsArea,
  sharesArea,
  reportsArea,
  prefsArea,
  stockArea,
  tasteArea,
  collabArea,
  generationArea,
  exportsArea,
  templatesArea,
  presetsArea,
  releasesArea,
  ...orvelAreas,
];
