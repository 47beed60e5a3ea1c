import type { TemplateParams } from "@engine/world/templates";
import {
  BufferAttribute,
  BufferGeometry,
  Color,
  DynamicDrawUsage,
  type Euler,
  Group,
  Mesh,
  type Texture,
  Vector3,
} from "three";
import type { PictureSize } from "../../draw/cards";
import { canSeeThrough, type SlotPicture } from "../../draw/paint";
import { isPlaceholderImage } from "../../slots/placeholders";
import type { DeviceBody } from "../devices/body";
import { type BodyLight, environmentMapFor } from "../devices/light";
import { retire } from "../devices/surfaces";
import { rendererLife } from "../renderer";
import { channelsOf } from "../rigs/finish";
import {
  coverFitTransform,
  createPrintMaterial,
  PRINT_INK_MODES,
  type PrintMaterial,
  paperTint,
  pressOf,
  type Stock,
} from "./materials";
import { meshPaperSlab, type PaperBuffers, type PaperVertices } from "./mesh";
import { type PrintParams, resolvePrintParams } from "./params";
import {
  isHolographicPaper,
  type PrintFace,
  type PrintProduct,
  paperColoursFor,
  printSlotFaces,
  printUnitsPerMetre,
} from "./products";
import { createShadowUniforms } from "./shader";
import { createShadowCaster } from "./shadow";
import { buildPaperSlabs, type PaperSlab, printShapeKey } from "./slabs";

/** A bright wall behind the paper, so that its edges glow, and a large lamp beside the camera. */
const LIGHT: BodyLight = {
  frontFill: 0.3,
  rearPower: 6,
  rearSize: 3.9,
  rearHeightRatio: 1.4,
  rearDistance: 1.5,
  rearY: 0.9,
  feather: 0.34,
  sideFill: 0,
  key: { power: 1.6, size: 6, at: [-1.6, 1.2, 2.5] },
};
const FILL = 0.22;
const NOIR_FILL = 0.12;
const NOIR_LIGHT: BodyLight = {
  frontFill: 0.04,
  rearPower: 2.2,
  rearSize: 3.4,
  rearHeightRatio: 0.5,
  rearDistance: 1.6,
  rearY: 0.15,
  feather: 0.75,
  sideFill: 0.07,
  key: { power: 0.9, size: 4.5, at: [-1.5, 1.1, 2.8] },
};

function isNoirBackdrop(backdrop: string | null): boolean {
  if (!channelsOf(backdrop)) return false;
  const { r, g, b } = new Color(backdrop!);
  return 0.2126 * r + 0.7152 * g + 0.0722 * b < 0.06;
}

/** Geometry of which only the numbers change while a sheet bends. */
function geometryOf(vertices: PaperVertices): BufferGeometry {
  const geometry = new BufferGeometry();
  const set = (name: string, values: Float32Array, size: number) =>
    geometry.setAttribute(name, new BufferAttribute(values, size).setUsage(DynamicDrawUsage));
  set("position", vertices.position, 3);
  set("normal", vertices.normal, 3);
  set("aUv", vertices.uv, 2);
  set("aPaper", vertices.paper, 3);
  set("aEdge", vertices.edge, 1);
  geometry.setIndex(new BufferAttribute(vertices.index, 1));
  return geometry;
}

function refresh(geometry: BufferGeometry): void {
  for (const attribute of Object.values(geometry.attributes)) attribute.needsUpdate = true;
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
}

interface MeshedSlab {
  slab: PaperSlab;
  buffers: PaperBuffers;
  /** Top, bottom and edge. */
  meshes: Mesh<BufferGeometry>[];
}

/** A print that stands in a scene like a device: paper with thickness, pictures on its faces, and inks. */
export function createPrintBody(product: PrintProduct): DeviceBody {
  const units = printUnitsPerMetre(product);
  const root = new Group();
  const space = new Group();
  root.add(space);
  space.scale.setScalar(units);
  const shadows = createShadowUniforms();
  const caster = createShadowCaster(shadows);
  const materials = new Map<string, PrintMaterial>();
  const slabs = new Map<string, MeshedSlab>();
  let options: PrintParams | null = null;
  let frontAspect = 0;
  let shape = "";
  let light = LIGHT;
  let slots: PrintFace[] = [];

  /** Plain fronts do without what foil and the like need. */
  let isInked = false;
  const materialOf = (stock: Stock, face = "-"): PrintMaterial => {
    const hasInk = face === "front" && isInked;
    const key = `${stock}:${face}:${hasInk}`;
    let known = materials.get(key);
    if (!known) materials.set(key, (known = createPrintMaterial(stock, face, hasInk, shadows)));
    return known;
  };

  function dressSlab({ slab, meshes }: MeshedSlab, { edge }: PrintParams): void {
    const { part, thickness, left, right, height, gutter = 0 } = slab;
    const stock: Stock = part;
    const rims: Record<Exclude<PaperSlab["edge"], "none">, () => PrintMaterial> = {
      chip: () => materialOf("chip"),
      pages: () => materialOf("pages"),
      card: () => {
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
      uniforms.uThin.value = own === "pages" ? 0 : Math.exp(-900 * thickness);
      uniforms.uGutter.value = index < 2 ? gutter : 0;
    }
  }

  function reshape(next: PrintParams): void {
    const key = printShapeKey(product, next);
    if (key === shape) return;
    shape = key;
    const dropped = new Set(slabs.keys());
    for (const slab of buildPaperSlabs(product, next)) {
      dropped.delete(slab.key);
      const known = slabs.get(slab.key);
      const buffers = meshPaperSlab(slab, known?.buffers ?? null);
      if (known?.buffers === buffers) {
        known.slab = slab;
        for (const { geometry } of known.meshes) refresh(geometry);
        continue;
      }
      if (known) drop(known);
      const parts = [buffers.top, buffers.bottom, buffers.rim].flatMap((part) => part ?? []);
      const meshes = parts.map((part) => new Mesh<BufferGeometry>(geometryOf(part)));
      space.add(...meshes);
      slabs.set(slab.key, { slab, buffers, meshes });
    }
    for (const name of dropped) {
      drop(slabs.get(name)!);
      slabs.delete(name);
    }
  }

  function drop({ meshes }: MeshedSlab): void {
    for (const mesh of meshes) {
      mesh.removeFromParent();
      mesh.geometry.dispose();
    }
  }

  interface Shown {
    texture: Texture | null;
    aspect: number;
    isOpaque: boolean;
  }
  const NOTHING: Shown = { texture: null, aspect: 0, isOpaque: true };

  function paint(made: PrintParams, colour: string, pictures: ReadonlyMap<string, Shown>): void {
    const isPlastic = product === "credit";
    const { tint, sheen, transmission } = paperTint(colour, made.warmth, isPlastic);
    const isFoilStock = isHolographicPaper(colour);
    const ink = PRINT_INK_MODES[made.ink];
    const finish = pictures.get("finish") ?? NOTHING;
    const edge = new Color(made.edgeColor);
    if (edge.getHSL({ h: 0, s: 0, l: 0 }).l > 0.6) edge.multiplyScalar(0.8);

    for (const { material, uniforms, stock, face } of materials.values()) {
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
      const size = uniforms.uFaceSize.value;
      const own = pictures.get(face) ?? NOTHING;
      const takesInk = face === "front" && isInked;
      const isOwnInk = takesInk && !finish.texture;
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
      if (made.ink === "metal") uniforms.uFoil.value.set(made.foilColor);
      else uniforms.uFoil.value.setRGB(...ink.foil);
    }
  }

  function take(params: TemplateParams): PrintParams {
    options = resolvePrintParams(product, params, frontAspect);
    reshape(options);
    for (const slab of slabs.values()) dressSlab(slab, options);
    return options;
  }

  return {
    root,
    space,
    screen: null,
    cover: null,
    applyFinish() {},
    light(surroundings: Texture, turn: Euler) {
      for (const { material } of materials.values()) {
        material.envMap = surroundings;
        material.envMapRotation.copy(turn);
      }
    },
    move: (_pose, params) => void take(params),
    openness: () => 1,

    printed: {
      printStudioEnvironment(renderer, backdrop) {
        light = isNoirBackdrop(backdrop) ? NOIR_LIGHT : LIGHT;
        shadows.uFill.value = light === LIGHT ? FILL : NOIR_FILL;
        return environmentMapFor(renderer, light);
      },
      show({ params, slots: sizes }, pictures, textures) {
        const aspectOf = (size: PictureSize | null | undefined) => (size ? size.width / size.height : 0);
        frontAspect = pictures[0] ? aspectOf(sizes[0]) : 0;
        const wanted = resolvePrintParams(product, params, frontAspect);
        slots = printSlotFaces(product, wanted.pages);
        const shown = slots.flatMap((face, slot): [string, Shown][] => {
          const texture = textures[slot];
          const picture = pictures[slot];
          if (!texture || !picture) return [];
          return [[face, { texture, aspect: aspectOf(sizes[slot]), isOpaque: isOpaque(picture) }]];
        });
        const byFace = new Map(shown);
        isInked = byFace.has("finish") || (wanted.ink !== "print" && byFace.has("front"));
        const made = take(params);
        const { bodyColor } = params;
        const colour = channelsOf(bodyColor) ? String(bodyColor) : paperColoursFor(product)[0].hex;
        paint(made, colour, byFace);
      },
      castShadow(renderer, scene, camera, sample) {
        shadows.uSample.value = sample;
        if (!options?.shadows) {
          shadows.uShadowOn.value = 0;
          return;
        }
        const key = new Vector3(...light.key!.at).normalize();
        const version = `${rendererLife()} ${shape}`;
        caster.cast(renderer, scene, space, camera, key, 0.025 * units, version);
      },
      faces() {
        return [...slabs.values()].flatMap(({ slab }) => {
          const { left, right, height, surface } = slab;
          const [top, bottom] = [height / 2, -height / 2];
          const cornersOf = (from: number, to: number) =>
            [surface(from, top), surface(to, top), surface(to, bottom), surface(from, bottom)].map((point) =>
              space.localToWorld(new Vector3(...point)),
            );
          return [
            { slot: slab.top ? slots.indexOf(slab.top) : -1, corners: cornersOf(left, right) },
            { slot: slab.bottom ? slots.indexOf(slab.bottom) : -1, corners: cornersOf(right, left) },
          ].filter(({ slot }) => slot >= 0);
        });
      },
    },

    release() {
      for (const slab of slabs.values()) drop(slab);
      caster.release();
      shadows.uShadowMap.value = null;
      for (const { material, uniforms } of materials.values()) {
        if (uniforms) uniforms.uArt.value = uniforms.uFx.value = null;
        retire(material);
      }
    },
  };
}

const isOpaque = (picture: SlotPicture) => isPlaceholderImage(picture) || !canSeeThrough(picture);
