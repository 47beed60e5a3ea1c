/*
 * Plays a short fixed sentence in the look of a caption preset, looping for as long as it is
 * mounted. A timer moves a clock signal; from it follow the current group of words, the text the
 * preset shows at that moment, and the accented stretch within it. The text is then drawn in three
 * pieces, before, inside and after the accent, so that only the middle one takes the accent's
 * weight, size and colour.
 */
import { groupCaptionWords } from "@document/clips";
import { prepareBuiltInFont } from "@document/fonts";
import { colorIntToHex } from "@document/world/colour";
import { BlendMode, FontStyle, TextAlign, TextCase } from "@document/world/core";
import { accentColor, type CaptionPreset } from "@picture/media/captions";
import { createMemo, createSignal, onCleanup, Show } from "solid-js";

const WORD_SECONDS = 0.45;
/**
 * The words follow each other without a gap: "Say" runs from 0 to 0.45 seconds, "it" from 0.45 to
 * 0.9.
 */
const SPOKEN = ["Say", "it", "in", "your", "own", "way"].map((text, at) => ({
  text,
  start: at * WORD_SECONDS,
  end: (at + 1) * WORD_SECONDS,
}));
/**
 * One word longer than the speech: (6 + 1) × 0.45 = 3.15 seconds, while the last word ends at 2.7.
 * The rest is a pause before the loop starts over.
 */
const LENGTH_SECONDS = (SPOKEN.length + 1) * WORD_SECONDS;
const FONT_PX = 11;

const CASES: Partial<Record<TextCase, string>> = {
  [TextCase.UPPER]: "uppercase",
  [TextCase.LOWER]: "lowercase",
};

/** A few words as a caption type shows them, over and over. */
export function CaptionSample(props: { preset: CaptionPreset }) {
  const { preset } = props;
  const { text: look } = preset;
  // Not awaited, so the sample renders at once; the catch keeps a failed load from becoming an
  // unhandled rejection.
  void prepareBuiltInFont(look.fontFamily, look.fontWeight).catch(() => {
    // The words show in the panel's own font.
  });
  const groups = groupCaptionWords([{ text: "", words: SPOKEN }], preset.limit);
  const [seconds, setSeconds] = createSignal(0);
  const begun = performance.now();
  // Ticks every 150 ms, three times a word. The time is measured from `begun` rather than summed
  // up per tick, so late ticks don't add up to a drift.
  const timer = setInterval(
    () => setSeconds(((performance.now() - begun) / 1000) % LENGTH_SECONDS),
    (WORD_SECONDS * 1000) / 3,
  );
  // Without this the interval would go on setting the signal after the sample is gone.
  onCleanup(() => clearInterval(timer));

  // The last group whose first word has begun. The first word starts at 0 and the clock never
  // falls below it, so the first group matches from the start, and a group stays up until the next
  // one begins.
  const group = createMemo(() => groups.findLastIndex(([first]) => first.start <= seconds()));
  const moment = () => {
    const { text, accent } = preset.show(groups[group()], seconds());
    // Without an accent both ends sit at the text's length: the first slice is then the whole
    // text, the middle is hidden and the last is empty. With "Say it" and an accent from 4 to 6,
    // the pieces are "Say ", "it" and "".
    return { text, start: accent?.start ?? text.length, end: accent?.end ?? text.length };
  };
  const color = () => {
    const color = accentColor(preset, undefined, group(), moment());
    return color === undefined ? undefined : colorIntToHex(color);
  };
  return (
    <span
      aria-hidden="true"
      class="grid h-9 w-32 shrink-0 items-center overflow-hidden whitespace-pre rounded-sm bg-black px-2 text-white"
      style={{
        "font-family": `"${look.fontFamily}"`,
        "font-weight": look.fontWeight,
        "font-size": `${FONT_PX}px`,
        "font-style": look.fontStyle === FontStyle.ITALIC ? "italic" : "normal",
        "line-height": Math.max(1, look.leading),
        "text-align": look.textAlign === TextAlign.LEFT ? "left" : "center",
        "text-transform": (CASES[look.textCase ?? TextCase.ORIGINAL] ?? "none") as "none",
        ...(preset.blendMode === BlendMode.DIFFERENCE
          ? { background: "linear-gradient(90deg, black 50%, white 50%)" }
          : {}),
      }}
    >
      <span style={{ "mix-blend-mode": preset.blendMode === BlendMode.DIFFERENCE ? "difference" : "normal" }}>
        {moment().text.slice(0, moment().start)}
        <Show when={moment().end > moment().start}>
          <span
            style={{
              "font-weight": preset.accent?.fontWeight,
              "font-size": `${preset.accent?.scale ?? 1}em`,
              color: color(),
            }}
          >
            {moment().text.slice(moment().start, moment().end)}
          </span>
        </Show>
        {moment().text.slice(moment().end)}
      </span>
    </span>
  );
}
