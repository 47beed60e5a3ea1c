import { SECONDARY_BUTTON } from "@canvas/gestures";
import { setTimelinePlayhead, timelinePlayhead } from "@document/clips";
import { layerLocalFrame } from "@document/world/animation";
import { type EditorWorld, hasComponent } from "@document/world/core";
import { templates } from "@document/world/templates";
import { perProject } from "@ground/basics";
import { BENTO_DRAG, type BentoDragPreview } from "@templates/families/bento01/drag";
import { addBentoBlockAt } from "@templates/families/bento01/edits";
import { keepPictures } from "@templates/families/bento01/pictures";
import { readBento } from "@templates/families/bento01/settings";
import { type BentoParams, type BentoPlace, bentoBlockIndex } from "@templates/families/bento01/state";
import { bentoCycleSeconds, bentoLayoutAt, bentoLayoutStart } from "@templates/families/bento01/timing";
import {
  clearLiveTemplateParams,
  editTemplate,
  setLiveTemplateParams,
  shownTemplate,
} from "@templates/programs";
import { visibleImageSlotIndices } from "@templates/slots/edits";
import { isSampleCardPath } from "@templates/slots/sample-cards";
import { slotsOf, withSlots } from "@templates/slots/slots";
import {
  closeSlotAdjustFor,
  getSelectedTemplateSlots,
  setSelectedTemplateSlots,
  toggleSlotInSelection,
} from "../slots/picked-slots";

/** The blocks of a bento as the panel and the canvas pick and change them. A picked block is a picked slot. */

type Shown = NonNullable<ReturnType<typeof shownTemplate>>;

/** The stored pictures that a template shows; none while numbered cards stand for them. */
export function shownPictures({ images, params }: Pick<Shown, "images" | "params">): number[] {
  if (images.every(isSampleCardPath)) return [];
  return visibleImageSlotIndices(params, images.length).filter((slot) => slot < images.length);
}

/** The slot by which a block is picked: that of its picture, else the block's own number. */
export const slotOfBlock = (pictures: readonly number[], block: number): number =>
  pictures.length ? pictures[block % pictures.length] : block;

/** Changes the blocks and layouts of a bento, in one undo step. Answers whether anything is different now. */
export function editBento(
  world: EditorWorld,
  host: number,
  edit: (state: BentoParams) => BentoParams | null,
  label = "Edit bento",
): boolean {
  const before = shownTemplate(world, host);
  const key = world.components.Key[host] ?? "";
  const picked = before ? pickedBlocks(key, before) : [];
  const isChanged = editTemplate(world, host, label, (shown) => {
    const state = readBento(shown.params);
    const after = edit(state);
    if (!after || after === state) return null;
    const pictures = shownPictures(shown);
    const order = keepPictures(state, after, pictures.length);
    const slots = slotsOf(shown);
    const isReordered = order.length !== pictures.length || order.some((from, at) => from !== at);
    const visible = order.map((from) => slots[pictures[from]]);
    const texts = visible.map((slot) => JSON.stringify(slot));
    // Of a picture that was shown twice, that of a block which is gone isn't needed any more.
    const left = visible.filter((_, at) => at < after.blocks.length || texts.indexOf(texts[at]) === at);
    const moved = slots.flatMap((slot, at) => (pictures.includes(at) ? left.splice(0, 1) : [slot]));
    const filled = isReordered ? withSlots(shown, [...moved, ...left]) : shown;
    // The settings that are open would be those of another picture.
    if (isReordered) closeSlotAdjustFor(key);
    const { blocks, layouts, waves, transition, pushAxis, zigzagSplit } = after;
    const changed = { blocks, layouts, waves, transition, pushAxis, zigzagSplit, count: blocks.length };
    return { params: { ...filled.params, ...changed }, images: filled.images };
  });
  // Picks stay with their blocks, whose pictures may have changed places.
  if (isChanged && picked.length)
    setSelectedTemplateSlots(key, new Set(picked.flatMap((id) => slotIn(world, host, id) ?? [])));
  return isChanged;
}

/** Shows a bento as a drag would leave it; null ends that. */
export function setBentoDragState(world: EditorWorld, host: number, preview: BentoDragPreview | null): void {
  if (preview) setLiveTemplateParams(world, host, { [BENTO_DRAG]: preview });
  else clearLiveTemplateParams(world, host);
}

/** Of several blocks that show one picture, the one that was pressed last. */
const pressed = perProject(() => new Map<string, string>());

/** Picks a block alone, or the slots that are given with it. */
export function pickBlock(world: EditorWorld, host: number, id: string, slots?: ReadonlySet<number>): void {
  const key = world.components.Key[host] ?? "";
  const slot = slotIn(world, host, id);
  if (slot === null || !key) return;
  pressed().set(key, id);
  setSelectedTemplateSlots(key, slots ?? new Set([slot]));
}

function slotIn(world: EditorWorld, host: number, id: string): number | null {
  const shown = shownTemplate(world, host);
  const at = shown ? bentoBlockIndex(readBento(shown.params).blocks, id) : -1;
  return shown && at >= 0 ? slotOfBlock(shownPictures(shown), at) : null;
}

type Press = Pick<MouseEvent, "button" | "shiftKey" | "metaKey" | "ctrlKey">;

/** With Shift or a command key one more block is picked, or one less. A menu is for all that is picked. */
export function pressBlock(world: EditorWorld, host: number, id: string, event: Press): void {
  const slot = slotIn(world, host, id);
  if (slot === null) return;
  const picked = getSelectedTemplateSlots(world.components.Key[host] ?? "");
  const isAdditive = event.shiftKey || event.metaKey || event.ctrlKey;
  const isKept = event.button === SECONDARY_BUTTON && picked.has(slot);
  pickBlock(world, host, id, isKept ? picked : toggleSlotInSelection(picked, slot, isAdditive));
}

/** Adds a block to an empty cell of a layout, and picks it. */
export function addBlock(world: EditorWorld, host: number, layout: number, { c, r }: BentoPlace): void {
  let added: string | undefined;
  editBento(world, host, (now) => {
    const next = addBentoBlockAt(now, layout, c, r);
    added = next?.blocks.find(({ id }) => !now.blocks.some((block) => block.id === id))?.id;
    return next;
  });
  if (added) pickBlock(world, host, added);
}

/** The picked blocks of a bento, one for each picked slot, those of a layout before others. */
export function pickedBlocks(key: string, shown: Shown, layout?: number): string[] {
  const state = readBento(shown.params);
  const pictures = shownPictures(shown);
  const places = layout === undefined ? {} : state.layouts[layout].places;
  return [...getSelectedTemplateSlots(key)]
    .sort((a, b) => a - b)
    .flatMap((slot) => {
      const ids = state.blocks.flatMap(({ id }, at) => (slotOfBlock(pictures, at) === slot ? [id] : []));
      const inView = ids.filter((id) => places[id]);
      const candidates = inView.length ? inView : ids;
      return candidates.find((id) => id === pressed().get(key)) ?? candidates[0] ?? [];
    });
}

/**
 * Moves the playhead to where a layout comes to rest: the first time within the clip that it does, else to where it is
 * seen at all. Answers whether there is such a moment.
 */
export function seekToLayout(world: EditorWorld, host: number, layout: number): boolean {
  const layer = templates.getTemplateDrawingSurface(world, host);
  const shown = shownTemplate(world, host);
  if (layer === null || !shown) return false;
  const state = readBento(shown.params);
  const { PlaybackRate, Trim } = world.components;
  const isClip = hasComponent(world, layer, Trim);
  const [from, end] = isClip ? [Trim.start[layer] ?? 0, Trim.end[layer] ?? Infinity] : [0, Infinity];
  const inFrames = (seconds: number) => Math.ceil(seconds * world.frameRate - 1e-6);
  const start = bentoLayoutStart(state, layout);
  const cycle = bentoCycleSeconds(state);
  let rounds = 0;
  while (inFrames(start + rounds * cycle) < from) rounds++;
  let frame = inFrames(start + rounds * cycle);
  if (frame >= end) {
    // The clip is shorter than a round: it may still hold the end of its rest, or a part of a transition.
    frame = Math.ceil(from);
    while (frame < end && bentoLayoutAt(state, frame / world.frameRate) !== layout) frame++;
    if (frame >= end) return false;
  }
  const distance = (frame - layerLocalFrame(world, layer)) / (PlaybackRate[layer] || 1);
  setTimelinePlayhead(world, timelinePlayhead(world) + Math.round(distance));
  return true;
}
