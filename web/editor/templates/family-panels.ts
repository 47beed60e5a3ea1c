import type { Component } from "solid-js";
import type { EditedTemplate } from "./edited-template";
import { recordingPanel } from "./recording/panel";

type Part = Component<{ edited: EditedTemplate }>;

/** What the panel shows of a family besides the controls that it describes. */
export interface FamilyPanel {
  /** By the title of the section that it follows. */
  after?: Readonly<Record<string, Part | undefined>>;
  /** At the end of a section. */
  within?: Readonly<Record<string, Part | undefined>>;
  /** Above all sections of the family. */
  first?: Part;
  /** What lies behind it matters most. */
  showsBackgroundFirst?: boolean;
  /** Its pictures matter most: each has a place of its own. */
  showsPicturesFirst?: boolean;
  /** Its film is cut and exchanged on the timeline: the panel only asks for one. */
  editsFilmOnTimeline?: boolean;
  /** Its settings depend on each other: there is no way back to all that it came with. */
  keepsValues?: boolean;
}

export const FAMILY_PANELS: Readonly<Record<string, FamilyPanel | undefined>> = {
  screenrec01: recordingPanel,
  mockup01: { keepsValues: true },
  bento01: { showsPicturesFirst: true },
};
