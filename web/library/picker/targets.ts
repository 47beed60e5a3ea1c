import type { LibraryEntry } from "../assets/entries";

/** What a caller wants from the media library. */
export type LibraryPickerTarget =
  /** One picture or film for a slot of a template. */
  | { kind: "template-slot"; index: number }
  /** One picture for a value; `label` is its name in lower case. */
  | { kind: "param-media"; label: string; media?: PickedMedia }
  /** Pictures and films for a template; `slots` is how many it shows, null for any number. */
  | { kind: "template-images"; slots: number | null }
  /** Files for the open project. */
  | { kind: "project-media" }
  /** Files for a form, which takes `max` at most. */
  | { kind: "files"; label: string; max: number; media: PickedMedia; action: "add" | "use" };

export type PickedMedia = "images" | "images-and-videos";

export interface PickerAction {
  id: "use" | "add";
  label: string;
  primary: true;
  enabled: boolean;
}

export function libraryPickerTitle(target: LibraryPickerTarget): string {
  switch (target.kind) {
    case "project-media":
      return "Add to project from the media library";
    case "param-media":
      return `Choose ${target.label} from the media library`;
    case "files":
      return target.action === "add"
        ? `Add to ${target.label} from the media library`
        : `Choose ${target.label} from the media library`;
    case "template-slot":
      return "Choose a picture from the media library";
    case "template-images":
      return "Choose pictures from the media library";
  }
}

/** What can be done with `chosen` files, of which `present` are in the open project already. */
export function libraryPickerActions(
  target: LibraryPickerTarget,
  chosen: number,
  present = 0,
): PickerAction[] {
  const action = (id: PickerAction["id"], label: string, enabled: boolean): PickerAction[] => [
    { id, label, primary: true, enabled },
  ];
  switch (target.kind) {
    case "template-slot":
      return action("use", "Use this picture", chosen === 1);
    case "param-media":
      return action("use", `Use as ${target.label}`, chosen === 1);
    case "files": {
      const { label, max } = target;
      const isPossible = chosen >= 1 && chosen <= max;
      if (target.action === "add")
        return action("use", chosen ? `Add ${chosen} to ${label}` : `Add to ${label}`, isPossible);
      return action(
        "use",
        max > 1 && chosen > 1 ? `Use ${chosen} as ${label}` : `Use as ${label}`,
        isPossible,
      );
    }
    case "project-media": {
      const left = chosen - Math.min(present, chosen);
      if (present === 0 || chosen === 0) break;
      if (left === 0) return action("add", chosen > 1 ? "All in this project" : "In this project", false);
      return action("add", left > 1 ? `Add ${left} to project` : "Add to project", true);
    }
  }
  return action("add", chosen > 1 ? `Add ${chosen} to project` : "Add to project", chosen > 0);
}

/** Whether files of a kind can be chosen; the library lists no others then. */
export function targetAcceptsKind(kind: LibraryEntry["kind"], target: LibraryPickerTarget): boolean {
  if (target.kind === "project-media") return true;
  if (kind === "IMAGE") return true;
  if (target.kind === "files" || target.kind === "param-media")
    return kind === "VIDEO" && target.media === "images-and-videos";
  return kind === "VIDEO";
}
