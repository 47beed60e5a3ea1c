/*
 * Makes the materials of a print when they are first asked for, keeps them in one map and feeds
 * their uniforms. dressSlab comes first: it puts materials on the meshes of a slab and notes the
 * size of its faces. paint and light then go through the map, so they reach only what slabs have
 * asked for by then and must run again once new materials are made. setInked and shade change
 * which materials the next dressSlab picks.
 */
import { Color, type Euler, type Texture } from "three";
import { retire } from "../devices/surfaces";
import {
  coverFitTransform,
  createPrintMaterial,
  PRINT_INK_MODES,
  type PrintMaterial,
  paperTint,
  pressOf,
  type Stock,
} from "./materials";
import type { MeshedSlab } from "./paper";
import type { PrintParams } from "./params";
import { isHolographicPaper, type PrintProduct } from "./products";
import type { createShadowUniforms } from "./shader";
import type { PaperSlab } from "./slabs";

/** What one face shows. */
export interface PrintSlotTexture {
  texture: Texture | null;
  aspect: number;
  isOpaque: boolean;
}
const NOTHING: PrintSlotTexture = { texture: null, aspect: 0, isOpaque: true };

/** Paper, pictures and inks on the faces and edges of a print, which has so many `units` to a metre. */
export function createPrintSurfaces(
  product: PrintProduct,
  units: number,
  shadows: ReturnType<typeof createShadowUniforms>,
) {
  const materials = new Map<string, PrintMaterial>();

  /** Plain fronts do without what foil and the like need. */
  let isInked = false;
  let isShaded = false;
  const materialOf = (stock: Stock, face = "-"): PrintMaterial => {
    const hasInk = face === "front" && isInked;
    // Whatever changes how a material is built belongs in its key, as in "chip:-:false:false".
    // When a flag turns, older entries stay in the map and others are made beside them.
    const key = `${stock}:${face}:${hasInk}:${isShaded}`;
    let known = materials.get(key);
    if (!known) materials.set(key, (known = createPrintMaterial(stock, face, { hasInk, isShaded }, shadows)));
    return known;
  };

  function dressSlab({ slab, meshes }: MeshedSlab, { edge }: PrintParams): void {
    const { part, thickness, left, right, height, gutter = 0 } = slab;
    const stock: Stock = part;
    // Functions, so that only the rim in use is made: each call of materialOf adds to the map that
    // paint goes through.
    const rims: Record<Exclude<PaperSlab["edge"], "none">, () => PrintMaterial> = {
      chip: () => materialOf("chip"),
      pages: () => materialOf("pages"),
      card: () => {
        // Silver and gold share one material; paint gives it its colour.
        if (edge === "silver" || edge === "gold") return materialOf("metalEdge");
        return materialOf(stock, edge === "colour" ? "#edge" : undefined);
      },
      stock: () => materialOf(stock),
      cover: () => materialOf(stock),
    };
    const dressed = [materialOf(stock, slab.top), materialOf(stock, slab.bottom)];
    if (slab.edge !== "none") dressed.push(rims[slab.edge]());
    for (const [index, { material, uniforms, stock: own }] of dressed.entries()) {
      meshes[index].material = material;
      if (!uniforms) continue;
      uniforms.uFaceSize.value.set(right - left, height);
      // Falls with thickness: 0.001 gives about 0.41, 0.005 about 0.01. Blocks of pages count as
      // not thin at all.
      uniforms.uThin.value = own === "pages" ? 0 : Math.exp(-900 * thickness);
      // The two faces come first in the list; a rim, at index 2, has no gutter.
      uniforms.uGutter.value = index < 2 ? gutter : 0;
    }
  }

  function paint(made: PrintParams, colour: string, pictures: ReadonlyMap<string, PrintSlotTexture>): void {
    const isPlastic = product === "credit";
    const { tint, sheen, transmission } = paperTint(colour, made.warmth, isPlastic);
    const isFoilStock = isHolographicPaper(colour);
    const ink = PRINT_INK_MODES[made.ink];
    const finish = pictures.get("finish") ?? NOTHING;
    const edge = new Color(made.edgeColor);
    if (edge.getHSL({ h: 0, s: 0, l: 0 }).l > 0.6) edge.multiplyScalar(0.8);

    for (const { material, uniforms, stock, face } of materials.values()) {
      // Stands before the check for uniforms, so that metal gets its colour with or without them.
      if (stock === "metalEdge") material.color.set(made.edge === "gold" ? "#d2ae68" : "#e3e4e5");
      if (!uniforms) continue;
      material.color.copy(face === "#edge" ? edge : tint);
      if ("sheenColor" in material) (material.sheenColor as Color).copy(sheen);
      material.roughness = made.roughness;
      const set = (values: Partial<Record<keyof typeof uniforms, number>>) => {
        for (const [name, value] of Object.entries(values)) {
          uniforms[name as keyof typeof uniforms].value = value;
        }
      };
      // Set by dressSlab; the fit of both pictures below depends on it.
      const size = uniforms.uFaceSize.value;
      const own = pictures.get(face) ?? NOTHING;
      const takesInk = face === "front" && isInked;
      // Without a finish picture the front's own picture is the ink: uArtPrint goes to 0, and
      // uInkLuma follows that picture's opacity instead.
      const isOwnInk = takesInk && !finish.texture;
      // Grain size 0.5 leaves the scale at 1, while 0 gives 0.4 and 1 gives 2.5. Spread and
      // thickness are divided by 1000 here.
      set({
        uGrain: 1.98 * made.grain,
        uGrainScale: 2.5 ** (2 * (made.grainSize - 0.5)),
        uScatter: face === "spine" ? 0 : made.scatter * (isPlastic ? 1 : transmission),
        uSpread: made.spread / 1000,
        uShadows: made.shadows,
        uHoloStock: isFoilStock && stock !== "pages" ? 1 : 0,
        uPageT: made.thickness / 1000,
        uUnits: units,
        uArtOn: own.texture ? 1 : 0,
        uArtPrint: isOwnInk ? 0 : 1,
        uFxOn: takesInk && finish.texture ? 1 : 0,
        uInkLuma: (finish.texture ? finish : own).isOpaque ? 1 : 0,
        uInkMode: ink.mode,
        uInkRelief: ink.relief,
        uHolo: ink.isHolographic ? 1 : 0,
        uFoilShine: made.foilShine,
      });
      uniforms.uArt.value = own.texture;
      uniforms.uArtXf.value.copy(coverFitTransform(own.aspect, size.x / size.y));
      uniforms.uFx.value = takesInk ? finish.texture : null;
      uniforms.uFxXf.value.copy(coverFitTransform(finish.aspect, size.x / size.y));
      uniforms.uFx3.value.fromArray(pressOf(made));
      // Only metal takes its colour from the parameters; other inks bring their own from the table
      // of modes.
      if (made.ink === "metal") uniforms.uFoil.value.set(made.foilColor);
      else uniforms.uFoil.value.setRGB(...ink.foil);
    }
  }

  return {
    dressSlab,
    paint,
    /** Whether the front has foil or the like, before its slabs are dressed. */
    setInked(inked: boolean): void {
      isInked = inked;
    },
    /** From now on parts of the print may lie in the shadow of others. It stays so: what bends once often does again. */
    shade(): void {
      // Slabs that are already dressed keep their materials until dressSlab runs for them again.
      isShaded = true;
    },
    isShaded: () => isShaded,
    light(surroundings: Texture, turn: Euler): void {
      for (const { material } of materials.values()) {
        material.envMap = surroundings;
        material.envMapRotation.copy(turn);
      }
    },
    release(): void {
      for (const { material, uniforms } of materials.values()) {
        // Lets go of the pictures first, so that the retired material no longer points at them.
        if (uniforms) uniforms.uArt.value = uniforms.uFx.value = null;
        retire(material);
      }
    },
  };
}
