/** The theme as the canvas needs it: plain values, read again when the theme changes. */

const CLIP_KINDS = [
  "caption",
  "text",
  "scene",
  "group",
  "mask",
  "adjustment",
  "html",
  "video",
  "image",
  "audio",
  "shape",
] as const;
/**
 * Taken from the list, so a kind added there joins the type and has its colours read as well.
 */
export type ClipKind = (typeof CLIP_KINDS)[number];

export interface ClipColors {
  background: string;
  foreground: string;
  primary: string;
}

export interface TimelineColors {
  ground: string;
  /** Under what the pointer touches. */
  hover: string;
  muted: string;
  ring: string;
  line: string;
  /** Parts neighbours of one colour. */
  edge: string;
  scrubber: string;
  rulerText: string;
  rulerTick: string;
  keyframe: string;
  wash: string;
  washEdge: string;
  clip: Record<ClipKind, ClipColors>;
}

/**
 * Takes the values from custom properties on the root element. For the kind `video` the background
 * comes from `--color-clip-video-background`.
 */
function readColors(): TimelineColors {
  const style = getComputedStyle(document.documentElement);
  // A property that is not set gives an empty string, not an error.
  const color = (name: string) => style.getPropertyValue(`--color-${name}`).trim();
  const clipColors = (kind: ClipKind): ClipColors => ({
    background: color(`clip-${kind}-background`),
    foreground: color(`clip-${kind}-foreground`),
    primary: color(`clip-${kind}-primary`),
  });
  return {
    ground: color("timeline"),
    hover: color("accent"),
    muted: color("muted"),
    ring: color("border-ring"),
    line: color("border-input"),
    edge: color("border-darker"),
    scrubber: color("border-scrubber"),
    rulerText: color("ruler-text"),
    rulerTick: color("ruler-tick"),
    keyframe: color("keyframe"),
    wash: color("wash"),
    washEdge: color("wash-edge"),
    clip: Object.fromEntries(CLIP_KINDS.map((kind) => [kind, clipColors(kind)])) as TimelineColors["clip"],
  };
}

/** The colours of the present theme, for as long as `stop` was not called. */
export function watchTimelineColors(): { current(): TimelineColors; stop(): void } {
  // Null means that the colours were not read yet or are out of date.
  let colors: TimelineColors | null = null;
  const observer = new MutationObserver(() => {
    // Only the cache is dropped here. Several changes in a row thus cost one reading, made when
    // the colours are next asked for.
    colors = null;
  });
  // A change of theme has to touch one of these attributes on the root element to be noticed.
  observer.observe(document.documentElement, { attributeFilter: ["data-kb-theme", "class", "style"] });
  return {
    current: () => (colors ??= readColors()),
    // Colours already read stay cached after this, whatever the theme does.
    stop: () => observer.disconnect(),
  };
}
