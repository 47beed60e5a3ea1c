/** Layers copied in a design tool, in terms of no encoding: what the builder turns into layers of the document. */

export interface GradientStop {
  offset: number;
  color: number;
  opacity?: number;
}
export type Pair = readonly [x: number, y: number];

interface PaintLook {
  /** 0xRRGGBB */
  color?: number;
  opacity?: number;
  blend?: string;
}
/** Places are parts of the layer's box. */
export type DesignPaint = PaintLook &
  (
    | { type: "solid" }
    | { type: "image"; image: string; scale?: string; crop?: readonly number[] }
    | { type: "linear"; from?: Pair; to?: Pair; stops: readonly GradientStop[] }
    | { type: "angular"; centre?: Pair; rxEnd?: Pair; ryEnd?: Pair; stops: readonly GradientStop[] }
    /** The radius is in pixels. */
    | { type: "radial"; centre?: Pair; radius: number; stops: readonly GradientStop[] }
  );

export interface DesignStroke {
  weight: number;
  align?: string;
  join?: string;
  cap?: string;
  dash?: readonly number[];
  /** Weights of the sides: top, right, bottom and left. */
  sides?: readonly number[];
  miter?: number;
}

export interface DesignShadow {
  inner?: boolean;
  color: number;
  opacity?: number;
  blur: number;
  x: number;
  y: number;
  spread?: number;
}

export interface DesignTextStyle {
  family?: string;
  weight?: number;
  italic?: boolean;
  size?: number;
  /** Parts of the font size; 0 stands for the font's own line height. */
  leading?: number;
  tracking?: number;
  case?: string;
  decoration?: string;
  list?: string;
  listLevel?: number;
  openType?: string;
  color?: number;
}

export interface DesignText {
  chars: string;
  style: DesignTextStyle;
  ranges: readonly { start: number; end: number; style: DesignTextStyle }[];
  align?: string;
  valign?: string;
  grow?: string;
  paragraphSpacing?: number;
  paragraphIndent?: number;
  listSpacing?: number;
  hangingList?: boolean;
  path?: { paths: readonly DesignPath[]; w?: number; h?: number; start?: number };
}

export interface DesignPath {
  d: string;
  rule?: "nonzero" | "evenodd";
}

export interface DesignNode {
  /** "text", "picture", "group", "vector", "ellipse", "frame"; anything else is a rectangle. */
  kind: string;
  name?: string;
  x: number;
  y: number;
  w: number;
  h: number;
  /** Degrees. */
  rotation?: number;
  flipX?: boolean;
  opacity?: number;
  blend?: string;
  hidden?: boolean;
  constraints?: { h?: string; v?: string };
  fills?: readonly DesignPaint[];
  strokes?: readonly DesignPaint[];
  stroke?: DesignStroke;
  shadows?: readonly DesignShadow[];
  backgroundBlur?: number;
  blur?: number;
  radius?: number | readonly number[];
  smoothing?: number;
  clips?: boolean;
  children?: readonly DesignNode[];
  mask?: { node: DesignNode; mode: string };
  picture?: string;
  vector?: { paths: readonly DesignPath[]; w?: number; h?: number };
  text?: DesignText;
  /** Draws a text as shapes, for when its font is missing. */
  outline?: DesignNode;
}

export interface DesignClipboardPayload {
  roots: readonly DesignNode[];
  images: Readonly<Record<string, { data: string; name: string; mime: string }>>;
  fonts: readonly { family: string; weight: number; italic: boolean }[];
  copiedAt: number;
  /** Told to the person after the paste. */
  notes: readonly string[];
}
