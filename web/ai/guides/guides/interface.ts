/*
 * Builds the Markdown text from which assistants learn how people use the editor. A fixed
 * introduction comes first, then a list of shortcuts put together at each call. The names in the
 * table go through the command registry, which gives the label and the keys, so that these follow
 * the editor and only the grouping is kept here. A name that the registry refuses drops out of the
 * list silently.
 */
import { commandKeys, getCommand, makingTools } from "@document/commands";

const INTRODUCTION = `People know frames as scenes. In the middle is the canvas with them. The toolbar at its lower edge has the tools. On the left are the project's Media and the Templates, on the right the settings of what is selected, with Export above them, and below the timeline of the open scene. The Velk sign at the top left opens the menu with File, Edit, View, Tool and Help.

- **Open a scene's timeline:** click the scene, or its name above it.
- **Animate:** select a layer and choose an animation under Animations on the right, or press the diamond beside a value to set a keyframe at the playhead.
- **Bring in files:** drag them onto the canvas, or the menu, then File, then “Import from computer...”.
- **Generate a picture, film or voice:** “Generate with AI” in the toolbar. To have a picture changed, select it and choose above the toolbar.
- **Use a template:** the tab Templates on the left; drag one onto the canvas, or into a scene.
- **Export a film:** select the scene, then Export at the top right. For one picture: the menu, then File, then Export, then “Export current frame”.
- **Change a scene's size or color:** select it, then the settings on the right.
- **Let another AI app work here:** the menu, then “Use another AI app…” (in the desktop application).`;

/** What people ask for, by the names of the commands. */
const COMMANDS: Readonly<Record<string, readonly string[]>> = {
  "Make something": [...makingTools, "create-scene", "import", "new-folder"],
  "Change what is selected": [
    ...["undo", "redo", "copy", "cut", "paste", "duplicate", "delete", "hide", "copy-properties"],
    ...["paste-properties", "group", "ungroup", "sequence", "unwrap-sequence", "use-as-mask"],
    ...["bring-to-front", "send-to-back", "bring-forward", "send-backward", "split"],
  ],
  Select: ["select-all", "select-parent", "select-children", "deselect"],
  Play: ["play", "playhead-to-start", "playhead-to-end"],
  View: [
    ...["zoom-in", "zoom-out", "zoom-reset", "zoom-to-fit", "zoom-to-selection"],
    ...["zoom-timeline-in", "zoom-timeline-out"],
  ],
  "Save and export": ["save", "export-scene", "export-frame", "copy-png"],
};

/**
 * Gives a list of one or none, so that flatMap leaves out a refused command together with its
 * separator.
 */
function describeCommand(name: string): string[] {
  try {
    const { label } = getCommand(name);
    const keys = commandKeys(name);
    // A command without keys is told by its label alone, without the colon.
    return [keys ? `${label}: ${keys}` : label];
  } catch {
    // Not every editor has every command.
    return [];
  }
}

/** How people do things themselves, with the names and keys that they see. */
export function describeInterface(): string {
  // Groups keep the order of the table. One whose commands are all refused still shows its title,
  // with nothing after the dash.
  const lists = Object.entries(COMMANDS).map(
    ([title, names]) => `**${title}** — ${names.flatMap(describeCommand).join("; ")}`,
  );
  // The guides tab takes the first line as the title, so the heading has to stay there.
  return `# Interface\n\n${INTRODUCTION}\n\n## Shortcuts\n\n${lists.join("\n\n")}`;
}
