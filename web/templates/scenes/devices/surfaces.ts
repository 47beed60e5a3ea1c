/*
 * Decides what the parts of a device are made of and builds their materials. materialFamilyOf
 * finds the surface for a part, createStudioMaterial builds it from the SURFACES table and patches
 * its shader, and applyFinishColour then replaces colour and light where the finish matters.
 * Materials that are done with go to retire, which recognises kinds by the program key that the
 * patch has set.
 */
import {
  Color,
  type Material,
  MeshPhysicalMaterial,
  type MeshPhysicalMaterialParameters,
  type MeshStandardMaterial,
} from "three";
import { type DeviceClass, type DeviceRig, deviceClassOf } from "../rigs/rigs";
import { patchStudioShader, type StudioUniforms, type SurfaceFeatures } from "./shading";

/** What a part of a device is made of. */
export type Surface = keyof typeof SURFACES;

interface SurfaceLook {
  material: MeshPhysicalMaterialParameters;
  features: SurfaceFeatures;
}

const METAL = { edge: true, backGain: true } satisfies SurfaceFeatures;
const GRAINY = { ...METAL, metalGrain: true };
/**
 * Factors for the light that remains: 0.85 takes away 15 percent, 0.12 takes away 88.
 */
const LIPS = { lip: 0.85, frontLip: 0.12 };
const BACK_GLASS = { edge: true, backGain: true, glass: true, softEdge: true };
const PANE = { metalness: 0.35, roughness: 0.5, clearcoat: 0.8, clearcoatRoughness: 0.35, ior: 1.47 };
const OPTICS = { metalness: 0, color: "#0b0e18" };
/**
 * About 1.4. It is used as opticSat, so it strengthens colours and doesn't add light.
 */
const OPTIC_LIGHT = 1.65 * 0.85;

/**
 * The keys make up the Surface type and also name the shader programs, so surfaces with different
 * features need different keys. Satin, button and coverGlass have no roughness here because
 * createStudioMaterial sets it by device class.
 */
const SURFACES = {
  satin: { material: { metalness: 0.95 }, features: { ...GRAINY, ...LIPS } },
  button: { material: { metalness: 0.95 }, features: { ...GRAINY, buttonRim: 0.85 } },
  polished: { material: { metalness: 1, roughness: 0.38 }, features: { ...METAL, ...LIPS } },
  polishedButton: { material: { metalness: 1, roughness: 0.6 }, features: { ...METAL, buttonRim: 0.85 } },
  aluminium: { material: { metalness: 0.95, roughness: 0.45 }, features: GRAINY },
  cavity: {
    material: { metalness: 0.95, roughness: 0.94, envMapIntensity: 0.18, color: "#616365" },
    features: { edge: true },
  },
  backGlass: { material: PANE, features: BACK_GLASS },
  backGlassInset: { material: PANE, features: { ...BACK_GLASS, noGlassEdge: true } },
  coverGlass: {
    material: {
      metalness: 0,
      clearcoat: 0.2,
      envMapIntensity: 0.2,
      specularIntensity: 0.35,
      color: "#030304",
    },
    features: {},
  },
  lens: {
    material: {
      ...OPTICS,
      roughness: 0.1,
      clearcoat: 1,
      clearcoatRoughness: 0.05,
      envMapIntensity: 0.55,
      specularIntensity: 0.9 * Math.sqrt(0.48),
      iridescence: 0.5,
      transparent: true,
      opacity: 0.2,
      depthWrite: false,
    },
    features: { edge: true, opticSat: OPTIC_LIGHT },
  },
  pupil: {
    material: {
      ...OPTICS,
      roughness: 0.5,
      envMapIntensity: 5,
      specularIntensity: 1,
      specularColor: new Color("#5fd0a8"),
    },
    features: { optic: true, opticSat: OPTIC_LIGHT },
  },
  frontPupil: {
    material: {
      ...OPTICS,
      roughness: 0.19,
      envMapIntensity: 0.65,
      specularIntensity: 0.43,
      iridescence: 0.69,
    },
    features: { opticSat: 1.65 },
  },
  antenna: {
    material: { metalness: 0, roughness: 0.88, envMapIntensity: 0.6, specularIntensity: 0.26 },
    features: { edge: true, backGain: true },
  },
  gasket: {
    material: { metalness: 0, roughness: 0.86, envMapIntensity: 0.12, color: "#0d0d0f" },
    features: {},
  },
  socket: { material: { metalness: 0, roughness: 0.9, color: "#050505" }, features: {} },
  keyLegend: {
    material: {
      metalness: 0,
      roughness: 1,
      envMapIntensity: 0,
      emissive: "#484848",
      color: "#000000",
    },
    features: {},
  },
  flash: {
    material: { metalness: 0, roughness: 0.39, ior: 1.46, color: "#c5c8c8" },
    features: { edge: true },
  },
} satisfies Record<string, SurfaceLook>;

const SATIN_ROUGHNESS: Record<DeviceClass, number> = {
  phone: 0.42,
  tablet: 0.45,
  laptop: 0.5,
  display: 0.45,
};
/**
 * A factor on the environment light of satin parts and buttons of laptops.
 */
const LAPTOP_LIGHT = 0.65;

/** "native" parts keep the material that their model gives them. */
type SurfaceOrNative = Surface | "native";

/**
 * Pairs each name with the surface, in the form that a Map takes.
 */
const named = (surface: SurfaceOrNative, ...names: string[]) => names.map((name) => [name, surface] as const);

const PHONE_PARTS = [
  ...named("satin", "vUgmkmbQjXTaqEc", "vmHtEpzvjsKvWzR", "mEyfsugDbInWtmQ"),
  ...named("cavity", "hGSiEINnkluBUrq"),
  ...named("backGlass", "WElbLmMkunjUugH"),
  ...named("coverGlass", "bjwbzXNxYqKWocZ", "CdskNDibuwmDHgp", "xTzzeALhtKGEYmp"),
  ...named("frontPupil", "KxoFhEDBkxQgtjV"),
  ...named("socket", "FGiOncfTbhplOxD"),
  ...named("antenna", "ZKYcumThEAllgKc"),
  ...named(
    "native",
    "obqsXOwHbuntmdg",
    "rWTUuVcPAAIaxme",
    "NJtxhMpxfaBshfC",
    "fREYAZareuwsSmV",
    "VHayjpcemEFwuHx",
  ),
];
const PHONE_KEYS = named(
  "button",
  "IhutpDtXiHOXZQQ",
  "MLXiLvzAcyadwsO",
  "tGmDwIVAJzsXtCr",
  "PiNlHXRokKeMMue",
);

/** The surfaces of the materials and parts that the models name. */
const MODEL_MATERIAL_MAPS: Record<string, Map<string, SurfaceOrNative>> = {
  iphone18pro: new Map([...PHONE_PARTS, ...PHONE_KEYS]),
  iphone17pro: new Map([...PHONE_PARTS, ...PHONE_KEYS]),
  iphoneduo: new Map([
    ...named("polished", "pOHYMArkYgGMSvE", "TJvImvzeubEEDzE"),
    ...named("aluminium", "isnmyjbXNQZlHGY"),
    ...named("backGlassInset", "hpXWDkYkMocrDql"),
    ...named("polishedButton", "MyBIzTBvbXlVjff"),
    ...named("coverGlass", "AfMuGuGyrRdWvGa", "DHVeopyQCCjAHKQ"),
    ...named("socket", "yakTRrHfzYtGymu"),
    ...named("antenna", "qsaDpVIHURYREdD"),
  ]),
  ipadpro: new Map([
    ...named("satin", "AQYGetoGtanvwug"),
    ...named("coverGlass", "XNGnABPczwTbWgT", "oEZBpBosiGFGrje"),
    ...named("button", "dEqjAvbQicrvXoz"),
    ...named("polished", "ioQSlInKMVNsjqt"),
    ...named("aluminium", "LLBNrYOHNiKTrbU"),
    ...named("lens", "loBBousUrOTXPRo"),
    ...named("pupil", "sGohTDCrhhUDIZD"),
    ...named("socket", "EVdgcavmYNObzDF", "aPPnBxFIwgZAkre", "qinKWICYUqaYsGI"),
    ...named("flash", "VWQzTXHeKrsWjom"),
  ]),
  universal: new Map([...named("satin", "Rims"), ...named("coverGlass", "CardGlass")]),
  macbook14: new Map([
    ...named("satin", "HdeQgqDhVRltuvQ", "WiyOPYJEeiHNVjF"),
    ...named("coverGlass", "ZtrFkpzRROyZncn"),
    ...named("gasket", "waAAeDqzqDLObIi", "vJOGifqMXcmlCkF", "IqdrVPEOaZqbHHo"),
    ...named("keyLegend", "quuXrfeUujYrUMo"),
    ...named("socket", "GdPtFLZURIXFHzu"),
  ]),
  displayxdr: new Map([
    ...named("satin", "MSkMQXmvZdOsszM"),
    ...named("coverGlass", "YHgwkvASVOaousL"),
    ...named("polished", "jvJBYyOCabObecq"),
    ...named("gasket", "rdnAZnoRcBBxxCG"),
  ]),
};

/**
 * Stands in the satin list as well, and is compared with material.name when colours are applied.
 */
const TRACKPAD = "WiyOPYJEeiHNVjF";
/** How strongly parts of a laptop mirror its screen; metal does without being named. */
const MIRRORED: Record<string, number | undefined> = {
  [TRACKPAD]: 1.25 * 2 ** -1.05,
  waAAeDqzqDLObIi: 1.6,
  IqdrVPEOaZqbHHo: 0.25 * 2 ** -1.05,
};

export function materialFamilyOf(
  { key }: DeviceRig,
  material: MeshStandardMaterial,
  part: string,
): SurfaceOrNative {
  const parts = MODEL_MATERIAL_MAPS[key];
  // The name of the part wins over the name of its material, so a single part can differ from
  // others that share a material. A model without a map gets past both lookups.
  const known = parts?.get(part) ?? parts?.get(material.name);
  if (known) return known;
  // The prefix covers the two models that share PHONE_PARTS. Their unlisted parts are sorted by
  // metalness, while unlisted parts of other models keep their own material.
  return key.startsWith("iphone1") ? (material.metalness > 0.5 ? "satin" : "gasket") : "native";
}

/** Makes the material of a part. */
export function createStudioMaterial(
  surface: Surface,
  uniforms: StudioUniforms,
  rig: DeviceRig,
  modelMaterial: string,
): MeshPhysicalMaterial {
  const deviceClass = deviceClassOf(rig);
  const { material: values, features }: SurfaceLook = SURFACES[surface];
  // The model's name is kept because applyFinishColour finds the trackpad by it.
  const material = new MeshPhysicalMaterial({ ...values, dithering: true, name: modelMaterial });
  // Set before the shader is patched, though not part of it: roughness is an ordinary uniform, so
  // device classes can differ in it.
  if (surface === "satin" || surface === "button") material.roughness = SATIN_ROUGHNESS[deviceClass];
  if (surface === "coverGlass") {
    material.roughness = material.clearcoatRoughness = deviceClass === "display" ? 0.32 : 0.66;
  }
  // Unlisted satin mirrors at about 0.48 and the trackpad at 1.25 times that, about 0.6.
  // Everything else unlisted gets 0, which makes the shader skip the reflection.
  const mirrored = MIRRORED[modelMaterial] ?? (surface === "satin" ? 2 ** -1.05 : 0);
  patchStudioShader(material, surface, features, uniforms, deviceClass, {
    laptopScreenScale: { value: mirrored },
  });
  return material;
}

/**
 * Lives as long as the module, so devices made later still find the programs.
 */
const kept = new Map<string, Material>();

/** The last material of a kind takes its program along, and building that again is slow: one of each kind stays. */
export function retire(material: Material): void {
  // Hand over a material just once: on a second call it would find its own kind in the map and be
  // disposed of, although it is the one being kept.
  const kind = material.customProgramCacheKey();
  if (kept.has(kind)) material.dispose();
  else kept.set(kind, material);
}

const FINISH_COLOURS: Record<string, string | undefined> = {
  black: "#2b2b2d",
  spaceblack: "#2e2f31",
  silver: "#e3e4e5",
  burgundy: "#6f3448",
  glacier: "#bfd8ea",
};
const LAPTOP_SATIN: Record<string, string | undefined> = { spaceblack: "#2e2f31", silver: "#cecfcf" };
const WHITE = new Color("#ffffff");

/**
 * Scratch values for applyFinishColour, overwritten by each call.
 */
const base = new Color();
const hsl = { h: 0, s: 0, l: 0 };

/** Gives a part the colour of the device's finish, and as much light as that colour needs. */
export function applyFinishColour(
  material: MeshPhysicalMaterial,
  surface: Surface,
  finish: string,
  bodyColour: string,
  deviceClass: DeviceClass,
): void {
  // A finish without an entry takes the body colour of the device.
  base.set(FINISH_COLOURS[finish] ?? bodyColour);
  // With three's default colour management this is measured on linear values: glacier comes to
  // about 0.67 and counts as light, burgundy to about 0.1.
  const { l: lightness } = base.getHSL(hsl);
  const isLight = lightness > 0.6;
  const isLaptop = deviceClass === "laptop";
  // Scales a copy, so `base` stays unscaled for the brightness check at the end.
  const paint = (factor: number, light: number) => {
    material.color.copy(base).multiplyScalar(factor);
    material.envMapIntensity = light;
  };
  const metal = isLight ? 0.8 : 1;
  switch (surface) {
    case "satin":
    case "button": {
      // A silver laptop gets 0.62 * 0.65, about 0.4.
      paint(metal, (lightness < 0.3 ? 0.8 : isLight ? 0.62 : 0.75) * (isLaptop ? LAPTOP_LIGHT : 1));
      const own = isLaptop ? LAPTOP_SATIN[finish] : undefined;
      // Replaces the painted colour outright, so the 0.8 for light metals no longer applies; the
      // light set by paint stays.
      if (own) material.color.set(own);
      // Follows the laptop colours, since setting those afterwards would undo the darker shade.
      if (material.name === TRACKPAD) {
        material.color.multiplyScalar(0.92);
        material.envMapIntensity *= 1.12;
      }
      break;
    }
    case "polished":
    case "polishedButton":
      paint(metal, deviceClass === "display" ? 0.13 : 0.65);
      break;
    case "aluminium":
      paint(metal, 0.75);
      break;
    case "backGlass":
    case "backGlassInset":
      paint(0.84, 0.65);
      break;
    case "antenna":
      // Returns early: antennas keep the light from SURFACES and get no lift for dark finishes.
      material.color.copy(base).lerp(WHITE, isLight ? 0 : 0.08);
      return;
    default:
      // Glass fronts, lenses, gaskets and the like look the same in every finish.
      return;
  }
  // Very dark finishes would else look black, whatever their colour.
  const sentBack = 0.2126 * base.r + 0.7152 * base.g + 0.0722 * base.b;
  // No lift from a brightness of 0.12 up, and the full 1.8 from 0.02 down. The black finish lies
  // near 0.024, which gives about 1.77, so black satin on a phone goes from 0.8 to about 1.4.
  material.envMapIntensity *= 1 + 0.8 * Math.min(1, Math.max(0, (0.12 - sentBack) / 0.1));
}

/**
 * The lower end is a grey, so letters stay readable at 0. The emissive colour in SURFACES lasts
 * only until the glow is first set.
 */
const [DIM_LEGEND, BRIGHT_LEGEND] = [new Color("#8a8a88"), new Color("#ffffff")];

/** Lights the letters of a keyboard, from 0 to 1. */
export const setKeyLegendGlow = (material: MeshPhysicalMaterial, amount: number) =>
  void material.emissive.lerpColors(DIM_LEGEND, BRIGHT_LEGEND, Math.min(1, Math.max(0, amount)));
