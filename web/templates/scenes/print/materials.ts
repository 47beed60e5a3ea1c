import { smoothStep } from "@ground/basics";
import {
  Color,
  DoubleSide,
  FrontSide,
  MeshPhysicalMaterial,
  type MeshPhysicalMaterialParameters,
  MeshStandardMaterial,
  Vector4,
} from "three";
import type { PrintInk, PrintParams } from "./params";
import {
  createPaperUniforms,
  type PaperPasses,
  type PaperUniforms,
  patchPaperShader,
  type ShadowUniforms,
} from "./shader";

export type Stock = "paper" | "cover" | "plastic" | "pages" | "chip" | "plate" | "bed" | "metalEdge";

export interface PrintMaterial {
  material: MeshStandardMaterial;
  /** Metal parts have none. */
  uniforms: PaperUniforms | null;
  stock: Stock;
  /** A face, "#edge" for the coloured edge of a card, or "-". */
  face: string;
}

const PAPER: MeshPhysicalMaterialParameters = {
  roughness: 1,
  ior: 1.45,
  specularIntensity: 0.22,
  sheen: 0.1,
  sheenRoughness: 0.9,
  sheenColor: "#fff9e9",
};
const METALS = {
  chip: {
    color: "#e0cb98",
    metalness: 0.9,
    roughness: 0.35,
    envMapIntensity: 1.6,
    polygonOffset: true,
    polygonOffsetFactor: -2,
    polygonOffsetUnits: -4,
  },
  /** Darker than the contacts on it, which are all of one metal: else they can't be told from it. */
  plate: {
    color: "#b09a68",
    metalness: 0.9,
    roughness: 0.5,
    envMapIntensity: 1.3,
    polygonOffset: true,
    polygonOffsetFactor: -2,
    polygonOffsetUnits: -4,
  },
  bed: {
    color: "#8c8d8f",
    metalness: 0.15,
    roughness: 0.75,
    envMapIntensity: 0.8,
    polygonOffset: true,
    polygonOffsetFactor: -1,
    polygonOffsetUnits: -2,
  },
  metalEdge: { color: "#e3e4e5", metalness: 1, roughness: 0.36 },
};
const PLASTIC: MeshPhysicalMaterialParameters = {
  roughness: 0.42,
  ior: 1.48,
  specularIntensity: 0.45,
  clearcoat: 0.1,
  clearcoatRoughness: 0.4,
};

export function createPrintMaterial(
  stock: Stock,
  face: string,
  passes: PaperPasses,
  shadows: ShadowUniforms,
): PrintMaterial {
  const side = stock === "metalEdge" || stock === "pages" || face === "-" ? DoubleSide : FrontSide;
  if (stock === "chip" || stock === "plate" || stock === "bed" || stock === "metalEdge") {
    const material = new MeshStandardMaterial({ ...METALS[stock], dithering: true, side });
    material.userData.isThin = true;
    return { material, uniforms: null, stock, face };
  }
  const look = stock === "plastic" ? PLASTIC : PAPER;
  const material = new MeshPhysicalMaterial({ ...look, metalness: 0, dithering: true, side });
  material.userData.isThin = face === "-" || face === "#edge";
  const uniforms = createPaperUniforms();
  uniforms.uPages.value = stock === "pages" ? 1 : 0;
  patchPaperShader(material, stock === "plastic" ? "plastic" : "stock", passes, { ...uniforms, ...shadows });
  return { material, uniforms, stock, face };
}

const [WARM, SHEEN] = [new Color("#ffedd0"), new Color("#fff9e9")];

/** What a stock's colour makes of it: dark ones warm, shine and let light through less. */
export function paperTint(colour: string, warmth: number, isPlastic: boolean) {
  const own = new Color(colour);
  const light = 0.2126 * own.r + 0.7152 * own.g + 0.0722 * own.b;
  const share = smoothStep(0.03, 0.65, light);
  return {
    tint: own.clone().lerp(WARM, 0.22 * warmth * (isPlastic ? 1 : share)),
    sheen: own.clone().lerp(SHEEN, share),
    transmission: Math.sqrt(Math.min(1, light / 0.65)),
  };
}

interface InkMode {
  mode: number;
  relief: number;
  foil: readonly [red: number, green: number, blue: number];
  isHolographic?: boolean;
}

const NONE = [0, 0, 0] as const;
/** What each ink means to the paper's material. */
export const PRINT_INK_MODES: Record<PrintInk, InkMode> = {
  print: { mode: 1, relief: 0, foil: NONE },
  emboss: { mode: 2, relief: 1, foil: NONE },
  deboss: { mode: 2, relief: -1, foil: NONE },
  varnish: { mode: 4, relief: 0.7, foil: NONE },
  silver: { mode: 3, relief: -0.35, foil: [0.6, 0.61, 0.64] },
  gold: { mode: 3, relief: -0.35, foil: [1, 0.7, 0.3] },
  holo: { mode: 3, relief: -0.35, foil: [0.8, 0.81, 0.84], isHolographic: true },
  metal: { mode: 3, relief: -0.35, foil: [0.72, 0.45, 0.2] },
};

/** The depth, edge and softness of what an ink presses into the stock; lengths are metres. */
export function pressOf(options: PrintParams): readonly [depth: number, edge: number, softness: number] {
  const { pressDepth, pressEdge, pressSoft, foilDepth, foilEdge, foilSoft } = options;
  switch (PRINT_INK_MODES[options.ink].mode) {
    case 2:
      return [pressDepth / 1000, pressEdge / 1000, pressSoft];
    case 3:
      return [foilDepth / 1000, foilEdge / 1000, foilSoft];
    case 4:
      return [options.varnishDepth / 1000, options.varnishEdge / 1000, options.varnishSoft];
    default:
      return [0, 0.00015, 0.5];
  }
}

/** The middle part of a picture that covers a face: its share, and where it begins. Both are width by height. */
export function coverFitTransform(picture: number, face: number): Vector4 {
  if (!(picture > 0) || !(face > 0)) return new Vector4(1, 1, 0, 0);
  const [across, down] = [Math.min(1, face / picture), Math.min(1, picture / face)];
  return new Vector4(across, down, (1 - across) / 2, (1 - down) / 2);
}
