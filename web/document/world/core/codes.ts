/**
 * The numbers under which the document stores its choices. Stored projects, built-in documents and other
 * devices carry them, so a code never changes and a new member takes the next free one.
 */

type Code<T> = T[keyof T];

/**
 * `as const` keeps each number as a literal type; without it the type below would be plain
 * `number`. As RECT is 0, whether an entity has a geometry must be asked with `undefined`, not by
 * truthiness.
 */
export const GeometryKind = { RECT: 0, TEXT: 1, ELLIPSE: 2, PATH: 3 } as const;
/**
 * Shares its name with the object, as types and values live apart. `Code` takes the union of the
 * object's values, here 0 | 1 | 2 | 3, so a new member widens it by itself.
 */
export type GeometryKind = Code<typeof GeometryKind>;

/** What each kind is, `paintTraits` tells. */
export const PaintKind = {
  SOLID: 0,
  IMAGE: 1,
  VIDEO: 2,
  LINEAR_GRADIENT: 3,
  RADIAL_GRADIENT: 4,
  ANGULAR_GRADIENT: 5,
  WAVEFORM: 6,
  SEQUENCE: 7,
  SHADER: 8,
  SURFACE: 9,
  HTML: 10,
} as const;
export type PaintKind = Code<typeof PaintKind>;

/**
 * NONE is 4 here but 0 in `TextDecoration`, `ListStyle` and `RevealCaretStyle`, so a test for 0
 * doesn't mean "none" everywhere.
 */
export const ScaleMode = { FIT: 0, FILL: 1, COVER: 2, CROP: 3, NONE: 4 } as const;
export type ScaleMode = Code<typeof ScaleMode>;

/**
 * The names are those of the canvas blend modes, with SOURCE_OVER for plain drawing on top. The
 * last four work on the colour as a whole, the others channel by channel.
 */
export const BlendMode = {
  SOURCE_OVER: 0,
  MULTIPLY: 1,
  SCREEN: 2,
  OVERLAY: 3,
  DARKEN: 4,
  LIGHTEN: 5,
  COLOR_DODGE: 6,
  COLOR_BURN: 7,
  HARD_LIGHT: 8,
  SOFT_LIGHT: 9,
  DIFFERENCE: 10,
  EXCLUSION: 11,
  HUE: 12,
  SATURATION: 13,
  COLOR: 14,
  LUMINOSITY: 15,
} as const;
export type BlendMode = Code<typeof BlendMode>;

export const StrokeJoin = { MITER: 0, ROUND: 1, BEVEL: 2 } as const;
export type StrokeJoin = Code<typeof StrokeJoin>;

export const StrokeCap = { BUTT: 0, ROUND: 1, SQUARE: 2 } as const;
/**
 * Made of the same numbers as `StrokeJoin` and `StrokeAlign`, so the compiler takes one for
 * another: SQUARE, BEVEL and OUTSIDE are all 2.
 */
export type StrokeCap = Code<typeof StrokeCap>;

export const StrokeAlign = { CENTER: 0, INSIDE: 1, OUTSIDE: 2 } as const;
export type StrokeAlign = Code<typeof StrokeAlign>;

/**
 * `Constraint` holds one of these for each axis, so MIN and MAX name no side.
 */
export const ConstraintMode = { MIN: 0, MAX: 1, CENTER: 2, STRETCH: 3, SCALE: 4 } as const;
export type ConstraintMode = Code<typeof ConstraintMode>;

/** OUTLINE clips with the mask's shape, ALPHA with its drawn pixels. */
export const MaskModeCode = { OUTLINE: 0, ALPHA: 1 } as const;
export type MaskModeCode = Code<typeof MaskModeCode>;

/**
 * The codes jump from 8 to 100, so they can't be counted through or used as places in a dense
 * array. SHADER is another number here than in `PaintKind`, where it is 8.
 */
export const EffectType = {
  BRIGHTNESS: 0,
  CONTRAST: 1,
  SATURATE: 2,
  GRAYSCALE: 3,
  SEPIA: 4,
  INVERT: 5,
  HUE_ROTATION: 6,
  LAYER_BLUR: 7,
  BACKGROUND_BLUR: 8,
  SHADER: 100,
} as const;
export type EffectType = Code<typeof EffectType>;

export const TextAlign = { LEFT: 0, CENTER: 1, RIGHT: 2, JUSTIFY: 3 } as const;
export type TextAlign = Code<typeof TextAlign>;

export const TextBaseline = { TOP: 0, MIDDLE: 1, BOTTOM: 2, ALPHABETIC: 3 } as const;
export type TextBaseline = Code<typeof TextBaseline>;

export const TextCase = { ORIGINAL: 0, UPPER: 1, LOWER: 2, TITLE: 3, SMALL_CAPS: 4 } as const;
export type TextCase = Code<typeof TextCase>;

export const VerticalTrim = { STANDARD: 0, TIGHT: 1 } as const;
export type VerticalTrim = Code<typeof VerticalTrim>;

export const FontStyle = { NORMAL: 0, ITALIC: 1, OBLIQUE: 2 } as const;
export type FontStyle = Code<typeof FontStyle>;

/**
 * These are choices, not flags: UNDERLINE | STRIKETHROUGH gives 3, which is no code, so one value
 * can't hold both.
 */
export const TextDecoration = { NONE: 0, UNDERLINE: 1, STRIKETHROUGH: 2 } as const;
export type TextDecoration = Code<typeof TextDecoration>;

export const TextPosition = { NORMAL: 0, SUPERSCRIPT: 1, SUBSCRIPT: 2 } as const;
export type TextPosition = Code<typeof TextPosition>;

export const ListStyle = { NONE: 0, BULLET: 1, NUMBER: 2 } as const;
export type ListStyle = Code<typeof ListStyle>;

export const CaptionType = {
  CLASSIC: 0,
  WHISPER: 1,
  STARK: 2,
  SPOTLIGHT: 3,
  PAPER: 4,
  GUINEA: 5,
  CASCADE: 6,
} as const;
export type CaptionType = Code<typeof CaptionType>;

export const TransitionType = {
  DISSOLVE: 0,
  FADE_TO_BLACK: 1,
  FADE_TO_WHITE: 2,
  SLIDE_FROM_LEFT: 3,
  SLIDE_FROM_RIGHT: 4,
} as const;
export type TransitionType = Code<typeof TransitionType>;

/**
 * Many names return in `TextMotion` under other numbers: FADE is 0 here and 2 there, BLUR 9 and 8,
 * SPIN 7 and 14. A code must not pass from one to the other without going by name.
 */
export const AnimationType = {
  FADE: 0,
  SLIDE_UP: 1,
  SLIDE_DOWN: 2,
  SLIDE_LEFT: 3,
  SLIDE_RIGHT: 4,
  GROW: 5,
  SHRINK: 6,
  SPIN: 7,
  TWIST: 8,
  BLUR: 9,
  GAIN: 10,
  SCRAMBLE: 11,
  APPEAR_WORD: 12,
  APPEAR_CHAR: 13,
} as const;
export type AnimationType = Code<typeof AnimationType>;

/**
 * Stored beside the type in `Animation`, so that FADE needs one code for both coming and going.
 */
export const AnimationPhase = { IN: 0, OUT: 1 } as const;
export type AnimationPhase = Code<typeof AnimationPhase>;

/**
 * Slides run up, down, left, right, but wipes right, left, up, down. No fixed distance leads from
 * one to the other: SLIDE_UP + 7 is 10, which is WIPE_RIGHT and not WIPE_UP.
 */
export const TextMotion = {
  REVEAL: 0,
  SCRAMBLE: 1,
  FADE: 2,
  SLIDE_UP: 3,
  SLIDE_DOWN: 4,
  SLIDE_LEFT: 5,
  SLIDE_RIGHT: 6,
  SCALE: 7,
  BLUR: 8,
  ROTATE: 9,
  WIPE_RIGHT: 10,
  WIPE_LEFT: 11,
  WIPE_UP: 12,
  WIPE_DOWN: 13,
  SPIN: 14,
  TWIST: 15,
  VOLUME: 16,
  RISE_SOFT: 17,
  TRACK_IN: 18,
  SHINE: 19,
  MOVE: 20,
  COUNTER: 21,
  DRAW: 22,
} as const;
export type TextMotion = Code<typeof TextMotion>;

/**
 * Runs from the coarsest unit to the finest.
 */
export const TextAnimatorBasis = { LAYER: 0, LINE: 1, WORD: 2, CHAR: 3 } as const;
export type TextAnimatorBasis = Code<typeof TextAnimatorBasis>;

export const TextUnitOrder = { READING: 0, REVERSED: 1, CENTER_OUT: 2, EDGES_IN: 3, RANDOM: 4 } as const;
export type TextUnitOrder = Code<typeof TextUnitOrder>;

/**
 * Not in order of height, as CENTER comes first. BOTTOM is 3 here but 2 in `TextBaseline`.
 */
export const TextAnimatorOrigin = { CENTER: 0, TOP: 1, BASELINE: 2, BOTTOM: 3 } as const;
export type TextAnimatorOrigin = Code<typeof TextAnimatorOrigin>;

export const RevealCaretStyle = { NONE: 0, BAR: 1, BLOCK: 2 } as const;
export type RevealCaretStyle = Code<typeof RevealCaretStyle>;

export const CounterStyle = { ROLL: 0, TALLY: 1 } as const;
export type CounterStyle = Code<typeof CounterStyle>;

export const ScrambleSet = { MIXED: 0, LETTERS: 1, DIGITS: 2, SYMBOLS: 3, BLOCKS: 4, BINARY: 5 } as const;
export type ScrambleSet = Code<typeof ScrambleSet>;

/** The tools of the canvas: `world.selection.tool`. Never stored. */
export const EditorTool = {
  MOVE: 0,
  HAND: 1,
  SCALE: 2,
  SCENE: 3,
  RECT: 4,
  LINE: 5,
  ELLIPSE: 6,
  POLYGON: 7,
  PEN: 8,
  PATH_EDIT: 9,
  TEXT: 10,
  TEXT_EDIT: 11,
  CLIP_PATH: 12,
  LINEAR_GRADIENT: 13,
  RADIAL_GRADIENT: 14,
  ANGULAR_GRADIENT: 15,
} as const;
/**
 * The tool as a number, while `ChosenTool` below holds names: `EditorTool[name]` leads from one to
 * the other. A new tool counts as chosen by people unless `EditingTool` lists it too.
 */
export type EditorTool = Code<typeof EditorTool>;

/** They come and go with what is being edited. */
type EditingTool =
  "PATH_EDIT" | "TEXT_EDIT" | "CLIP_PATH" | "LINEAR_GRADIENT" | "RADIAL_GRADIENT" | "ANGULAR_GRADIENT";
/** What people choose in the rail, in menus and by keys. */
export type ChosenTool = Exclude<keyof typeof EditorTool, EditingTool>;
