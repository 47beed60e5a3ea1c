/*
 * Gives the selected shapes a colour and carries the look of one text over to others. The
 * eyedropper reads a colour from the screen, finds out which fills are tintable drawings and
 * passes both to pickColour, which sends texts through their text style and other shapes through
 * their fills. The copied look is kept in the module, apart from any world, until the next
 * successful copy replaces it.
 */
import { valueAtRest } from "@document/world/animation";
import { parseColorValue, pickScreenColor } from "@document/world/colour";
import {
  appendChild,
  createEntity,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  noneOf,
  PaintKind,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { notices } from "@ground/page";
import { detectSvgTint } from "@picture/media/shown";
import { applyTextStyleToMany, styleAtPosition, type TextStylePatch } from "@picture/text/style";

/**
 * A layer without an entry in the cache counts as having no fills.
 */
const fillsOf = (world: EditorWorld, layer: number): readonly number[] =>
  world.components.Cache.fills[layer] ?? [];

const selectedShapes = (world: EditorWorld): readonly number[] => {
  const { Selected, Geometry, Deleted } = world.components;
  return queryEntities(world, [Selected, Geometry, noneOf(Deleted)]);
};
export const selectedTexts = (world: EditorWorld): number[] =>
  selectedShapes(world).filter((eid) => world.components.Geometry[eid] === GeometryKind.TEXT);

/** Gives a shape a colour; false when it is painted with something that has none. */
function colourShape(
  world: EditorWorld,
  eid: number,
  colour: number,
  tintable: ReadonlySet<number>,
): boolean {
  // Hidden fills are passed over, and the last visible solid one wins, even if an image comes
  // after it. Without a solid fill, just the last visible image is considered: if that is not in
  // `tintable`, an earlier drawing that is will not be coloured either.
  const { Color, Hidden, Paint } = world.components;
  const fills = fillsOf(world, eid).filter((fill) => !hasComponent(world, fill, Hidden));
  const front = fills.findLast((fill) => Paint[fill] === PaintKind.IMAGE);
  const solid = fills.findLast((fill) => Paint[fill] === PaintKind.SOLID);
  let fill = solid ?? (front !== undefined && tintable.has(front) ? front : undefined);
  if (fill === undefined) {
    // Visible fills that can't take a colour are a refusal. A new solid fill is made only when no
    // visible one exists, which includes shapes whose fills are all hidden.
    if (fills.length) return false;
    fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.SOLID);
    appendChild(world, fill, eid);
  }
  setComponent(world, fill, Color, colour);
  return true;
}

/** Gives the selected layers a colour, and drawings in `tintable` fills too. Answers how many took it. */
export function pickColour(
  world: EditorWorld,
  colour: number,
  tintable: ReadonlySet<number> = new Set(),
): number {
  const shapes = selectedShapes(world);
  // Leaves before the transaction, so that an empty selection starts none.
  if (!shapes.length) return 0;
  return world.history.transaction("Pick color", () => {
    const texts = selectedTexts(world);
    if (texts.length) applyTextStyleToMany(world, texts, { color: colour });
    const others = shapes.filter((eid) => !texts.includes(eid));
    // Texts all count as coloured, other shapes only if colourShape agreed: two texts and three
    // shapes, one of them with a photo as its sole fill, give 4.
    return texts.length + others.filter((eid) => colourShape(world, eid, colour, tintable)).length;
  });
}

/**
 * Shared by all calls on the page: while one pick is under way, a second call returns at once.
 */
let isPicking = false;

/** Picks a colour from the screen for the selected layers. */
export async function runEyedropper(world: EditorWorld): Promise<void> {
  if (!("EyeDropper" in window)) {
    notices.info("The eyedropper needs Chrome or the desktop app");
    return;
  }
  if (isPicking) return;
  isPicking = true;
  try {
    const text = await pickScreenColor();
    const colour = text === null ? null : parseColorValue(text);
    // No colour, or a text that can't be read as one, ends here without a change; the finally
    // block still frees the eyedropper.
    if (colour === null) return;
    const fills = selectedShapes(world).flatMap((eid) => fillsOf(world, eid));
    // Promise.all keeps the order of its input, so tints[at] belongs to fills[at] whichever is
    // detected first.
    const tints = await Promise.all(fills.map((fill) => detectSvgTint(world, fill)));
    pickColour(world, colour, new Set(fills.filter((_, at) => tints[at].tintable)));
  } finally {
    isPicking = false;
  }
}

/** The look of a text, to be given to others. */
interface CopiedProperties {
  style: TextStylePatch;
  /**
   * Null when the source text had no fill; pasting then leaves the fill opacity of the targets
   * alone.
   */
  fillOpacity: number | null;
  opacity: number;
}
let copied: CopiedProperties | null = null;
export const hasCopiedProperties = (): boolean => copied !== null;

/** Whether there was a text to copy from. */
export function copyProperties(world: EditorWorld): boolean {
  // With several texts selected, the first one is the source. Without any, an earlier copy is
  // kept.
  const [text] = selectedTexts(world);
  if (text === undefined) return false;
  const [fill] = fillsOf(world, text);
  // The style at position 0 stands for the whole text. It is cloned so that later changes to the
  // source can't reach into the copy.
  copied = {
    style: structuredClone(styleAtPosition(world, text, 0)),
    fillOpacity: fill === undefined ? null : valueAtRest(world, fill, "opacity"),
    opacity: valueAtRest(world, text, "opacity"),
  };
  return true;
}

/** Gives the selected texts the copied look. Answers how many there were. */
export function pasteProperties(world: EditorWorld): number {
  const texts = selectedTexts(world);
  if (!copied || !texts.length) return 0;
  const { style, fillOpacity, opacity } = copied;
  const { Appearance } = world.components;
  // Style and opacities go into one transaction. Only the first fill of each text gets the copied
  // fill opacity, just as only the first was read when copying.
  world.history.transaction("Paste properties", () => {
    applyTextStyleToMany(world, texts, style);
    for (const text of texts) {
      const [fill] = fillsOf(world, text);
      if (fillOpacity !== null && fill !== undefined) {
        setComponent(world, fill, Appearance, { opacity: fillOpacity });
      }
      setComponent(world, text, Appearance, { opacity });
    }
  });
  return texts.length;
}
