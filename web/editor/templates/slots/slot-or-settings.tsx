import { useWorld } from "@ui/controls";
import { createEffect, createMemo, type JSX, on, onCleanup, Show } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import { clearTemplateSlotSelection, closeSlotAdjustFor, getAdjustedSlot } from "./picked-slots";
import { SlotEditor } from "./slot-editor";

/** The settings of a template, or in their place the editor of the slot that is open. */
export function SlotOrSettings(props: { host: number; edited: EditedTemplate; children: JSX.Element }) {
  const key = useWorld().components.Key[props.host] ?? "";
  const images = () => props.edited.template()?.images ?? [];
  const open = createMemo(() => {
    const place = getAdjustedSlot();
    return place?.key === key && place.slot < images().length ? place.slot : null;
  });
  onCleanup(() => {
    closeSlotAdjustFor(key);
    clearTemplateSlotSelection(key);
  });

  let mark!: HTMLElement;
  let leftAt = 0;
  createEffect(
    on(
      () => open() === null,
      (isClosed, wasClosed) => {
        const viewport = mark.closest("[data-slot=scroll-viewport]");
        if (!viewport || wasClosed === undefined) return;
        if (!isClosed) leftAt = viewport.scrollTop;
        viewport.scrollTop = isClosed ? leftAt : 0;
      },
    ),
  );
  return (
    <>
      <i ref={mark} class="hidden" />
      <Show when={open() !== null} fallback={props.children}>
        <SlotEditor host={props.host} edited={props.edited} at={open()!} />
      </Show>
    </>
  );
}
