/*
 * Bundles what can be read and changed about one slot into an object of accessors and actions.
 * Reads go through the slot list at the current index, and writes go back through the list's own
 * edits, so nothing of the slot is copied here. The only state of its own is the last request to
 * seek. It counts on the slot being there: callers create it only while there is one.
 */
import type { AssetRecord } from "@document/sources";
import { formatDimensions } from "@ground/basics";
import { slotCropAspect } from "@picture/paint";
import { lockSlotCropAspect, normalizeSlotEdits, type SlotLook } from "@templates/slots/edits";
import type { SlotState } from "@templates/slots/slots";
import { createSignal } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import { type Sides, turnCrop } from "./crop-values";
import type { SlotList } from "./slot-list";

/** What the sections about one slot read and change. */
export function createSlotEditing(
  props: { edited: EditedTemplate; at: number },
  list: SlotList,
  asset: () => AssetRecord,
) {
  const slot = () => list.slots()[props.at];
  const write = (change: Partial<SlotState>) => list.change(props.at, change);
  const look = (): SlotLook => slot().look ?? {};
  const shape = () => list.shapeOf(props.at);
  /** The crop, where the picture has a frame. */
  const frame = () => {
    // A slot with a shape of its own forces that aspect on the crop. Without one, a crop whose
    // aspect comes out as null counts as no frame.
    const [{ crop }, given] = [slot(), shape()];
    if (given) return lockSlotCropAspect(crop, given);
    return crop && slotCropAspect(crop) !== null ? crop : null;
  };
  const sides = (): Sides => {
    const { width = 0, height = 0 } = asset();
    // An odd number of turns swaps the sides: 1600 by 900 turned once, or three times, reads as
    // 900 by 1600.
    return (look().turns ?? 0) % 2 ? { width: height, height: width } : { width, height };
  };
  // `seq` makes a second request for the same moment a new one; 0 means that none was made yet.
  const [seek, setSeek] = createSignal({ seq: 0, at: 0 });
  return {
    asset,
    slot,
    shape,
    frame,
    sides,
    seek,
    write,
    loopSec: list.loopSec,
    replace: (image: string) => list.replace(props.at, image),
    // Merged over the present look, so a change names only the keys it is about.
    setLook: (change: Partial<Record<keyof SlotLook, unknown>>) =>
      write({ look: normalizeSlotEdits({ ...look(), ...change }) }),
    turn() {
      const crop = frame();
      const turned = normalizeSlotEdits({ ...look(), turns: (look().turns ?? 0) + 1 });
      // `sides()` still gives the sides before this turn, as the look isn't written yet. Look and
      // crop go in one write, which makes them one undo step.
      write({ look: turned, ...(crop ? { crop: turnCrop(crop, sides()) } : {}) });
    },
    showSecond: (at: number) => setSeek(({ seq }) => ({ seq: seq + 1, at })),
    facts() {
      const { width, height } = asset();
      const count = list.slots().length;
      return [
        count > 1 && !list.labels().length ? `Card ${props.at + 1} of ${count}` : "",
        width && height ? formatDimensions(width, height) : "",
      ]
        .filter(Boolean)
        .join(" | ");
    },
    dragStart: props.edited.beginTemplateEdit,
    dragEnd: props.edited.endTemplateEdit,
  };
}
export type SlotEditing = ReturnType<typeof createSlotEditing>;
