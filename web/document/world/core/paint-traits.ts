import { PaintKind } from "./codes";

/** What a paint is, for whoever needn't know which kind it is. */
export interface PaintTraits {
  isGradient?: true;
  /** Shows a file of the project. */
  isMedia?: true;
  /** Is one picture at each moment, which shaders and small previews can take. */
  isPicture?: true;
  /** Looks different as time goes on, though nothing of it is animated. */
  moves?: true;
  /** A program draws it. */
  isProgram?: true;
}

const TRAITS: Readonly<Record<PaintKind, PaintTraits>> = {
  [PaintKind.SOLID]: {},
  [PaintKind.LINEAR_GRADIENT]: { isGradient: true },
  [PaintKind.RADIAL_GRADIENT]: { isGradient: true },
  [PaintKind.ANGULAR_GRADIENT]: { isGradient: true },
  [PaintKind.IMAGE]: { isMedia: true, isPicture: true },
  [PaintKind.VIDEO]: { isMedia: true, isPicture: true, moves: true },
  [PaintKind.SEQUENCE]: { isMedia: true, moves: true },
  [PaintKind.WAVEFORM]: { moves: true },
  [PaintKind.HTML]: { isProgram: true, moves: true },
  [PaintKind.SURFACE]: { isProgram: true, moves: true },
  [PaintKind.SHADER]: { isProgram: true },
};
const NONE: PaintTraits = {};

/** Of a kind that a newer version has stored, nothing is known. */
export const paintTraits = (kind: PaintKind | undefined): PaintTraits => TRAITS[kind as PaintKind] ?? NONE;
