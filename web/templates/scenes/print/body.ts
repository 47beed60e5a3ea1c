import { hasGraphicsCard } from "@ground/page";
import { Color, Group, Vector3 } from "three";
import type { PictureSize } from "../../draw/cards";
import { canSeeThrough, type SlotPicture } from "../../draw/paint";
import { isPlaceholderImage } from "../../draw/placeholders";
import type { MockupParams } from "../../families/mockup01/params";
import type { DeviceBody } from "../devices/body";
import { type BodyLight, environmentMapFor } from "../devices/light";
import { rendererLife } from "../renderer";
import { channelsOf } from "../rigs/finish";
import { createPaper } from "./paper";
import { type PrintParams, resolvePrintParams } from "./params";
import {
  type PrintFace,
  type PrintProduct,
  paperColoursFor,
  printSlotFaces,
  printUnitsPerMetre,
} from "./products";
import { createShadowUniforms } from "./shader";
import { PrintShadowCaster } from "./shadow";
import { isFlatSheet } from "./slabs";
import { createPrintSurfaces, type PrintSlotTexture } from "./surfaces";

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

/** A print that stands in a scene like a device: paper with thickness, pictures on its faces, and inks. */
export function createPrintBody(product: PrintProduct): DeviceBody {
  const units = printUnitsPerMetre(product);
  const root = new Group();
  const space = new Group();
  root.add(space);
  space.scale.setScalar(units);
  const shadows = createShadowUniforms();
  const caster = new PrintShadowCaster(shadows);
  const paper = createPaper(product, space);
  const surfaces = createPrintSurfaces(product, units, shadows);
  let options: PrintParams | null = null;
  let frontAspect = 0;
  let light = LIGHT;
  let slots: PrintFace[] = [];

  function take(params: MockupParams): PrintParams {
    options = resolvePrintParams(product, params, frontAspect);
    paper.reshape(options);
    for (const slab of paper.slabs()) surfaces.dressSlab(slab, options);
    return options;
  }

  return {
    root,
    space,
    screen: null,
    cover: null,
    applyFinish() {},
    light: surfaces.light,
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
        const shown = slots.flatMap((face, slot): [string, PrintSlotTexture][] => {
          const texture = textures[slot];
          const picture = pictures[slot];
          if (!texture || !picture) return [];
          return [[face, { texture, aspect: aspectOf(sizes[slot]), isOpaque: isOpaque(picture) }]];
        });
        const byFace = new Map(shown);
        surfaces.setInked(byFace.has("finish") || (wanted.ink !== "print" && byFace.has("front")));
        // Without a graphics card it takes as long to look for shadows as for all the other light.
        if (hasGraphicsCard() || !isFlatSheet(product, wanted)) surfaces.shade();
        const made = take(params);
        const { bodyColor } = params;
        const colour = channelsOf(bodyColor) ? String(bodyColor) : paperColoursFor(product)[0].hex;
        surfaces.paint(made, colour, byFace);
      },
      castShadow(renderer, scene, camera, sample) {
        shadows.uSample.value = sample;
        if (!options?.shadows || !surfaces.isShaded()) {
          shadows.uShadowOn.value = 0;
          return;
        }
        const key = new Vector3(...light.key!.at).normalize();
        const version = `${rendererLife()} ${paper.shape}`;
        caster.cast(renderer, scene, space, camera, key, 0.025 * units, version);
      },
      faces: () => paper.faces(slots),
    },

    release() {
      paper.release();
      caster.release();
      shadows.uShadowMap.value = null;
      surfaces.release();
    },
  };
}

const isOpaque = (picture: SlotPicture) => isPlaceholderImage(picture) || !canSeeThrough(picture);
