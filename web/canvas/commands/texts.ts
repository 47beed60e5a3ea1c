/*
 * Builds the table of commands that work on selected texts, plus a color picker. Each record pairs
 * keys with a condition and an action, and both get the world and look at the selection anew when
 * they are called. The style toggles are handed the list of selected texts, while copying and
 * pasting of looks get only the world and report back whether, or on how many texts, they worked.
 */
import type { Command } from "@document/commands/table";
import { type EditorWorld, hasComponent, noneOf, queryEntities } from "@document/world/core";
import { notices } from "@ground/page";
import { toggleBold, toggleItalic, toggleUnderline } from "@picture/text/style";
import { copyProperties, hasCopiedProperties, pasteProperties, runEyedropper, selectedTexts } from "./looks";

const hasTexts = (world: EditorWorld): boolean => selectedTexts(world).length > 0;
/** Whoever has only captions selected cuts them, with the talk, by the key that makes texts bold. */
const hasWrittenTexts = (world: EditorWorld): boolean =>
  selectedTexts(world).some((eid) => !hasComponent(world, eid, world.components.Caption));

export const textCommands: readonly Command[] = [
  {
    name: "bold",
    label: "Bold",
    keys: ["Mod+B"],
    first: true,
    whileTyping: true,
    enabled: hasWrittenTexts,
    // One text that is no caption is enough to enable this, but the whole selection is handed
    // over, captions included.
    perform: (world) => toggleBold(world, selectedTexts(world)),
  },
  {
    name: "italic",
    label: "Italic",
    keys: ["Mod+I"],
    first: true,
    whileTyping: true,
    enabled: hasTexts,
    perform: (world) => toggleItalic(world, selectedTexts(world)),
  },
  {
    name: "underline",
    label: "Underline",
    keys: ["Mod+U"],
    first: true,
    whileTyping: true,
    enabled: hasTexts,
    perform: (world) => toggleUnderline(world, selectedTexts(world)),
  },
  {
    name: "copy-properties",
    label: "Copy properties",
    keys: ["Alt+Mod+C"],
    enabled: hasTexts,
    perform(world) {
      // The notice depends on the result, so a copy that took nothing stays silent.
      if (copyProperties(world)) notices.success("Properties copied");
    },
  },
  {
    name: "paste-properties",
    label: "Paste properties",
    keys: ["Alt+Mod+V"],
    enabled: (world) => hasTexts(world) && hasCopiedProperties(),
    perform(world) {
      const count = pasteProperties(world);
      // A count of 0 shows nothing, 1 gives "Properties pasted" and 3 gives "Properties pasted on
      // 3 texts".
      if (count) notices.success(`Properties pasted${count > 1 ? ` on ${count} texts` : ""}`);
    },
  },
  {
    name: "eyedropper",
    label: "Pick color",
    keys: ["I"],
    // Unlike the other commands here, this one accepts any selected entity with a geometry, not
    // just texts; deleted ones don't count.
    enabled: (world) => {
      const { Selected, Geometry, Deleted } = world.components;
      return queryEntities(world, [Selected, Geometry, noneOf(Deleted)]).length > 0;
    },
    perform: runEyedropper,
  },
];
