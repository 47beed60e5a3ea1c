import { referencedFrameKey } from "@document/commands";
import { assetsRevision } from "@document/sources";
import { regionOf } from "@editor/layout";
import { useDeletionKeys, useWorld } from "@ui/controls";
import { createComputed, createEffect, createMemo, type JSX, on, onCleanup, onMount, Show } from "solid-js";
import { deletePickedBlocks } from "../canvas/bento/commands";
import type { EditedTemplate } from "../edited-template";
import {
  clearSlotSelection,
  closeSlotAdjustFor,
  getAdjustedSlot,
  getSelectedTemplateSlots,
  OWN_KEYS,
  setCoveredTemplate,
} from "./picked-slots";
import { SlotImageEditor } from "./slot-editor";
import { removeSlots } from "./slot-list";
import { SlotScenePanel } from "./slot-scene-editor";

/** The settings of a template, or in their place the editor of the slot that is open. */
export function SlotOrSettings(props: {
  host: number;
  edited: EditedTemplate;
  /** Its pictures have no settings of their own. */
  isOff?: boolean;
  children: JSX.Element;
}) {
  const world = useWorld();
  const key = world.components.Key[props.host] ?? "";
  const imageIn = (slot: number) => props.edited.template()?.images[slot] ?? "";
  const isScene = (slot: number) => referencedFrameKey(imageIn(slot)) !== null;
  const open = createMemo(() => {
    assetsRevision(world);
    if (props.isOff) return null;
    const place = getAdjustedSlot();
    const isOpen = place?.key === key && (isScene(place.slot) || world.assets.has(imageIn(place.slot)));
    return isOpen ? place.slot : null;
  });
  createComputed(() => setCoveredTemplate(open() === null ? null : key));
  // It closes with its picture, and stays closed when an undo brings that back.
  createComputed(
    on(open, (now, before) => {
      if (now === null && typeof before === "number") closeSlotAdjustFor(key);
    }),
  );
  // Who chooses another template wants to see its settings.
  const chosen = createMemo(() => `${props.edited.template()?.template} ${props.edited.template()?.name}`);
  createComputed(on(chosen, () => closeSlotAdjustFor(key), { defer: true }));
  onCleanup(() => {
    closeSlotAdjustFor(key);
    clearSlotSelection(key);
    setCoveredTemplate(null);
  });

  let mark: HTMLElement | undefined;
  /** Who has pressed a clip or a keyframe since means that one, though the editor of the picture is still open. */
  let isAtTimeline = false;
  onMount(() => {
    const note = (event: PointerEvent) => {
      isAtTimeline = ["layers", "timeline"].includes(regionOf(event) ?? "");
    };
    window.addEventListener("pointerdown", note, true);
    onCleanup(() => window.removeEventListener("pointerdown", note, true));
  });
  const isWorkedOn = () => {
    const { activeElement: focused, body } = document;
    if ((open() === null && !getSelectedTemplateSlots(key).size) || isAtTimeline) return false;
    // The list of pictures finds a new place for the focus.
    if (focused?.closest(`[${OWN_KEYS}]`)) return false;
    return focused === body || focused === world.canvas || mark?.parentElement?.contains(focused) === true;
  };
  // Whoever has just picked, turned or cropped a picture means that one: the canvas would delete the whole template.
  useDeletionKeys(isWorkedOn, () => {
    const slot = open();
    if (slot === null && deletePickedBlocks(world)) return;
    const slots = slot === null ? [...getSelectedTemplateSlots(key)] : [slot];
    closeSlotAdjustFor(key);
    removeSlots(world, props.host, slots);
    // The next picture, which has its place now, wasn't picked.
    clearSlotSelection(key);
  });
  let leftAt = 0;
  const viewportAround = () => mark?.closest("[data-slot=scroll-viewport]");
  const isSettings = createMemo(() => open() === null);
  createComputed(
    // Before the settings go: what comes in their place may be too short to be scrolled as far.
    on(isSettings, (shown) => !shown && (leftAt = viewportAround()?.scrollTop ?? 0), { defer: true }),
  );
  createEffect(
    on(
      isSettings,
      (shown) => {
        const viewport = viewportAround();
        if (!viewport) return;
        const editor = mark!.nextElementSibling?.getBoundingClientRect().top ?? 0;
        viewport.scrollTop = shown
          ? leftAt
          : viewport.scrollTop + editor - viewport.getBoundingClientRect().top;
      },
      { defer: true },
    ),
  );
  return (
    <>
      <i ref={mark} class="hidden" />
      <Show when={open() !== null} fallback={props.children}>
        <Show
          when={isScene(open()!)}
          fallback={<SlotImageEditor host={props.host} edited={props.edited} at={open()!} />}
        >
          <SlotScenePanel host={props.host} edited={props.edited} at={open()!} />
        </Show>
      </Show>
    </>
  );
}
