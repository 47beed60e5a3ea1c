import { LABEL_FONT, labelFontReady } from "../../label-font";

/** What the looks write numbers and labels in. */
export function monoFont(weight: number, size: number): string {
  void labelFontReady();
  return `${weight} ${Math.round(size * 100) / 100}px ${LABEL_FONT}`;
}
