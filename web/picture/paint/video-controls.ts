/** Playback controls laid over a clip on the canvas, in the clip's own units. */

const PLAY_BUTTON_MAX_RADIUS = 36;
const PLAY_BUTTON_MIN_RADIUS = 10;
const TRANSPORT_MIN_WIDTH = 200;
const TRANSPORT_MIN_HEIGHT = 120;
const TRANSPORT_BAND_HEIGHT = 40;
const TRANSPORT_BAR_HEIGHT = 4;
/**
 * Centred on the 4-unit bar, so the pointer reaches it 8 units above and below.
 */
const TRANSPORT_HIT_HEIGHT = 20;
const TRANSPORT_INSET = 16;
const TRANSPORT_GAP = 12;
const TRANSPORT_MIN_LABELLED_BAR = 80;
const SOUND_GLYPH_SIZE = 16;
const SOUND_GLYPH_MARGIN = 16;
/**
 * Reaches 6 units past the glyph on each side. It starts 38 units from the clip's right edge and
 * the bar's reach ends at least 44 from it, so the two never overlap.
 */
const SOUND_HIT_SIZE = 28;
const SCRIM_MAX_HEIGHT = 72;

export interface ControlRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface VideoControlsLayout {
  button: { cx: number; cy: number; radius: number; paused: boolean };
  /** The band at the bottom; null on clips too small for it. */
  transport: {
    bar: ControlRect;
    /** Where the pointer reaches the bar. */
    hit: ControlRect;
    /** 0 to 1 */
    progress: number;
    /** The shade that keeps the band readable. */
    scrim: { y: number; height: number };
    label: { x: number; cy: number } | null;
    sound: { glyph: { x: number; y: number; size: number }; hit: ControlRect; muted: boolean } | null;
  } | null;
}

export interface VideoControlsState {
  width: number;
  height: number;
  /**
   * Only the ratio of `frame` to `duration` is used, so both must count in the same unit.
   */
  playing: boolean;
  frame: number;
  duration: number;
  hasSound: boolean;
  muted: boolean;
  /** The measured width of the time label. */
  labelWidth: number;
}

/**
 * NaN and infinite values become 0, so a clip with such a side gets no layout.
 */
const sizeOf = (value: number) => (Number.isFinite(value) ? value : 0);

/** Null for clips too small for even the button. */
export function layoutVideoControls(state: VideoControlsState): VideoControlsLayout | null {
  const width = sizeOf(state.width);
  const height = sizeOf(state.height);
  // A quarter of the shorter side, up to 36: a 100 by 60 clip gets 15. Any side below 40 falls
  // under the smallest radius.
  const radius = Math.min(PLAY_BUTTON_MAX_RADIUS, width / 4, height / 4);
  if (!(width > 0 && height > 0) || radius < PLAY_BUTTON_MIN_RADIUS) return null;
  const button = { cx: width / 2, cy: height / 2, radius, paused: !state.playing };
  // At a height of 120 the button spans 30 to 90 and the bar's reach 90 to 110, so they just don't
  // overlap.
  if (width < TRANSPORT_MIN_WIDTH || height < TRANSPORT_MIN_HEIGHT) return { button, transport: null };

  const middle = height - TRANSPORT_BAND_HEIGHT / 2;
  const reserved = state.hasSound ? SOUND_GLYPH_MARGIN + SOUND_GLYPH_SIZE + TRANSPORT_GAP : TRANSPORT_INSET;
  const labelWidth = Math.max(0, sizeOf(state.labelWidth));
  const whole = width - TRANSPORT_INSET - reserved;
  // A clip 320 wide with sound has 260 for the bar; a label of 60 leaves 188 and starts at 216. At
  // a width of 200 only 68 would be left, so the label goes and the bar takes all 140.
  const besideLabel = whole - labelWidth - TRANSPORT_GAP;
  const isLabelled = labelWidth > 0 && besideLabel >= TRANSPORT_MIN_LABELLED_BAR;
  const barWidth = isLabelled ? besideLabel : whole;

  const soundX = width - SOUND_GLYPH_MARGIN - SOUND_GLYPH_SIZE;
  // Half the height until the clip is 144 tall, then 72.
  const scrimHeight = Math.min(SCRIM_MAX_HEIGHT, height / 2);
  // A duration of zero or NaN gives 0; a frame past the end is held at 1 below.
  const progress = state.duration > 0 ? state.frame / state.duration : 0;
  return {
    button,
    transport: {
      bar: {
        x: TRANSPORT_INSET,
        y: middle - TRANSPORT_BAR_HEIGHT / 2,
        width: barWidth,
        height: TRANSPORT_BAR_HEIGHT,
      },
      hit: {
        x: TRANSPORT_INSET,
        y: middle - TRANSPORT_HIT_HEIGHT / 2,
        width: barWidth,
        height: TRANSPORT_HIT_HEIGHT,
      },
      progress: Math.min(1, Math.max(0, sizeOf(progress))),
      scrim: { y: height - scrimHeight, height: scrimHeight },
      label: isLabelled ? { x: TRANSPORT_INSET + barWidth + TRANSPORT_GAP, cy: middle } : null,
      sound: state.hasSound
        ? {
            glyph: { x: soundX, y: middle - SOUND_GLYPH_SIZE / 2, size: SOUND_GLYPH_SIZE },
            hit: {
              x: soundX + (SOUND_GLYPH_SIZE - SOUND_HIT_SIZE) / 2,
              y: middle - SOUND_HIT_SIZE / 2,
              width: SOUND_HIT_SIZE,
              height: SOUND_HIT_SIZE,
            },
            muted: state.muted,
          }
        : null,
    },
  };
}
