import { keysOf } from "@document/commands/keys";
import { parseColorValue } from "@document/world/colour";
import { createSignal, onCleanup, onMount } from "solid-js";
import { toast } from "../kit/toast";

/** Open pickers, the newest last. It gets the key. */
const pickers: (() => void)[] = [];

const inText = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  target.closest('input, textarea, select, [contenteditable="true"]') !== null;

function onKeyDown(event: KeyboardEvent) {
  if (keysOf(event) !== "i" || event.repeat) return;
  // Someone who types "ivory" wants no eyedropper.
  if (inText(event.target)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  pickers.at(-1)?.();
}

/** Gives the key I to an open colour picker. Answers the release. */
function holdEyedropperKey(pick: () => void): () => void {
  if (!pickers.length) window.addEventListener("keydown", onKeyDown, true);
  pickers.push(pick);
  return () => {
    pickers.splice(pickers.lastIndexOf(pick), 1);
    if (!pickers.length) window.removeEventListener("keydown", onKeyDown, true);
  };
}

type EyeDropperApi = new () => { open(): Promise<{ sRGBHex: string }> };
const eyeDropper = () => (globalThis as { EyeDropper?: EyeDropperApi }).EyeDropper;

/** Takes a colour from anywhere on the screen, by the button and by the key I. */
export function useEyedropper(onPick: (color: number) => void) {
  const [isPicking, setPicking] = createSignal(false);
  async function pick() {
    const Api = eyeDropper();
    if (!Api || isPicking()) return;
    setPicking(true);
    try {
      const color = parseColorValue((await new Api().open()).sRGBHex);
      if (color === null) throw new Error("The eyedropper gave no colour");
      onPick(color);
    } catch (error) {
      console.warn("[velk] picking a colour from the screen failed", error);
      toast.error("Couldn’t pick a color from the screen");
    } finally {
      setPicking(false);
    }
  }
  onMount(() => onCleanup(holdEyedropperKey(() => void pick())));
  return { pick, isDisabled: () => isPicking() || !eyeDropper() };
}
