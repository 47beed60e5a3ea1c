import { activeTextEdit, changeText, endTyping, noteSelection } from "@engine/canvas/tools/text";
import { claimEditTicket, watchStyleChoice } from "@engine/live";
import { googleFontCatalog, isBuiltInFont, loadFontWithTimeout, parseFontStyleKey } from "@engine/text/fonts";
import { applyTextStyle, applyTextStyleToMany, type TextStylePatch } from "@engine/text/style";
import { type EditorWorld, FontStyle } from "@engine/world/core";

/** Writes of one field that follow each other this closely, as in a drag, are one change of an edited text. */
const SAME_CHANGE_MS = 1000;
let lastEdited = { text: -1, keys: "", at: 0 };

const editOf = (world: EditorWorld, texts: readonly number[]) => {
  const edit = activeTextEdit();
  return edit?.world === world && texts.includes(edit.eid) ? edit : null;
};

/** Runs a style change so that it can be undone by itself, also in a text that is being edited on the canvas. */
function asOneChange(
  world: EditorWorld,
  texts: readonly number[],
  patch: TextStylePatch,
  write: () => void,
): void {
  const edit = editOf(world, texts);
  if (!edit) {
    write();
    return;
  }
  const keys = Object.keys(patch).join();
  const now = performance.now();
  const continues =
    lastEdited.text === edit.eid && lastEdited.keys === keys && now - lastEdited.at < SAME_CHANGE_MS;
  if (!continues) endTyping();
  lastEdited = { text: edit.eid, keys, at: now };
  noteSelection(edit);
  changeText(edit, write, true);
}

/** Styles texts as one undo step. In one that is being edited, what is selected there. */
export const styleTexts = (world: EditorWorld, texts: readonly number[], patch: TextStylePatch): void =>
  asOneChange(world, texts, patch, () => applyTextStyleToMany(world, texts, patch));

/** A drag or another text's edit holds a transaction, which what comes late must not join. */
async function whenWritable(world: EditorWorld, texts: readonly number[]): Promise<void> {
  while (world.history.isTransacting && !editOf(world, texts)) await world.history.whenFree();
}

/** Sets weight and slope once the face is there, in the texts for which nobody has chosen others meanwhile. */
export async function chooseFontStyle(
  world: EditorWorld,
  texts: readonly number[],
  family: string,
  styleKey: string,
): Promise<void> {
  const { weight, italic } = parseFontStyleKey(styleKey);
  const stillWanted = claimEditTicket(world, "style", texts);
  await loadFontWithTimeout(world, family, weight || "400", italic);
  await whenWritable(world, texts);
  const wanted = stillWanted();
  if (!wanted.length) return;
  styleTexts(world, wanted, {
    fontWeight: weight || "400",
    fontStyle: italic ? FontStyle.ITALIC : FontStyle.NORMAL,
  });
}

const hasNoItalics = (family: string) =>
  isBuiltInFont(family) || googleFontCatalog()?.get(family)?.italics.length === 0;

/** Sets a family once it is there. A weight that was chosen while it loaded stays. */
export async function chooseFontFamily(
  world: EditorWorld,
  texts: readonly number[],
  family: string,
  current: { weight: string; italic: boolean },
): Promise<void> {
  const patch: TextStylePatch = hasNoItalics(family)
    ? { fontFamily: family, fontStyle: FontStyle.NORMAL }
    : { fontFamily: family };
  const stillWanted = claimEditTicket(world, "family", texts);
  const hasNewerStyle = watchStyleChoice(world, texts);
  await loadFontWithTimeout(world, family, current.weight, patch.fontStyle === undefined && current.italic);
  await whenWritable(world, texts);
  const wanted = stillWanted();
  if (!wanted.length) return;
  asOneChange(world, wanted, patch, () =>
    world.history.transaction("Style text", () => {
      for (const text of wanted) {
        applyTextStyle(world, text, hasNewerStyle(text) ? { fontFamily: family } : patch);
      }
    }),
  );
}
