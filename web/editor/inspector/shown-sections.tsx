import type { EditorWorld } from "@document/world/core";
import { loadPart } from "@ground/page";
import { createSignal, type JSX } from "solid-js";
import type { InspectorMode } from "./modes";
import { BackgroundSection } from "./sections/background";

/** What the panel is open for; it never changes under a section, which is made anew instead. */
export interface Inspected {
  readonly mode: InspectorMode;
  /** The selected layers. */
  readonly nodes: ReadonlySet<number>;
}

export interface InspectorSection {
  /** The modes in which the section can show, or those in which it can't. */
  readonly modes: readonly InspectorMode[] | { readonly allBut: readonly InspectorMode[] };
  /** A further condition, asked once a frame. */
  when?(inspected: Inspected, world: EditorWorld): boolean;
  show(inspected: Inspected): JSX.Element;
}

/** All there is while nothing is selected, as in a project that has just been opened. */
export const BACKGROUND: InspectorSection = {
  modes: ["stage"],
  when: ({ nodes }) => !nodes.size,
  show: () => <BackgroundSection />,
};

const [sections, setSections] = createSignal<readonly InspectorSection[]>([BACKGROUND]);

/** Those that can show in a mode. */
export const sectionsIn = (mode: InspectorMode): readonly InspectorSection[] =>
  sections().filter(({ modes }) => ("allBut" in modes ? !modes.allBut.includes(mode) : modes.includes(mode)));

/** The others are large, and the editor shows before they are there. */
export async function loadInspectorSections(): Promise<void> {
  const { INSPECTOR_SECTIONS } = await loadPart(() => import("./sections"));
  setSections(INSPECTOR_SECTIONS);
}
