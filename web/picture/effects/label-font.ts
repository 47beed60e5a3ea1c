import { notePictureChange } from "@document/world/core";
import { prepareBuiltInFont } from "@picture/text";

const FAMILY = "JetBrains Mono";
export const LABEL_FONT = `"${FAMILY}", ui-monospace, monospace`;

let isReady = false;
let loading: Promise<void> | null = null;

/** Has the page load the font of labels and coordinates; null once it is there. Labels come in another one so far. */
export function labelFontReady(): Promise<void> | null {
  if (isReady) return null;
  loading ??= prepareBuiltInFont(FAMILY).then(
    () => {
      isReady = true;
      notePictureChange();
    },
    (error) => {
      loading = null;
      console.warn("[velk] the font of labels could not be loaded", error);
    },
  );
  return loading;
}
