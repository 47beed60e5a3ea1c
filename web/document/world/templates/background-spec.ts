/** A background as a style sheet describes it: angles grow clockwise from the top. */
export type BackgroundSpec =
  { kind: "color"; color: string; opacity?: number } | GradientSpec | { kind: "image" };

export interface GradientSpec {
  kind: "gradient";
  /** Anything but "radial" is linear. */
  style?: string;
  angleDeg: number;
  stops: readonly { offset: number; color: string; opacity?: number }[];
}
