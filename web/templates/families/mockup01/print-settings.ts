/*
 * Declares the controls for print mockups: pose and move lists, paper, shape, material and ink.
 * Conditions built from the device decide which controls show, and several keys have alternative
 * sliders for different products, each with its own range. Where nothing is stored, sliders fall
 * back to the defaults of the current product. The pose and move lists work differently: choosing
 * an entry writes a whole set of camera and paper parameters, and reading compares the stored
 * parameters with that set to tell whether the choice still stands.
 */
import type { TemplateParams } from "@document/world/templates";
import {
  again,
  choice,
  color,
  during,
  either,
  type SliderOptions,
  type Stored,
  settings,
  slider,
  toggle,
  withoutControl,
} from "../../registry/settings";
import { degrees, hundredths, wholePercent } from "../../registry/units";
import { defaultPrintParams, GSM_TO_MM, PRINT_PARAM_KEYS, type PrintField } from "../../scenes/print/params";
import { type PrintProduct, printInnerLeafCount, printProductOf } from "../../scenes/print/products";
import { DEVICE, isPrintMockup } from "./device-settings";
import { PRINT_CAMERA_LIBRARY } from "./print-library";
import { printMoveParams, printPoseParams } from "./print-moves";

type Device = Stored<"device">;
type Condition = (params: Device) => boolean;
/**
 * A device that is no print yields no product, and undefined is in none of these lists, so the
 * condition is false for it and the assertion does no harm.
 */
const printProductIn =
  (...products: PrintProduct[]): Condition =>
  ({ device }) =>
    products.includes(printProductOf(device)!);
const isSheet = printProductIn("a4", "card");
const isBound = printProductIn("booklet", "book");
const isCard = printProductIn("card", "credit");
const isBook = printProductIn("book");
const isBooklet = printProductIn("booklet");
const isCredit = printProductIn("credit");

const millimetres = (value: number) => `${Math.round(value * 100) / 100} mm`;
const grams = (value: number) => `${Math.round(value)} g/m²`;

/**
 * Turns the table round, from stored key to field, because a slider's fallback is told the key it
 * is stored under while the defaults are listed by field.
 */
const FIELDS = Object.fromEntries(
  Object.entries(PRINT_PARAM_KEYS).map(([field, key]) => [key, field as PrintField]),
);
/**
 * Gives the product's default for a field, or 0 where the device is no print, so that fallbacks
 * have a number whichever device is set.
 */
const usual = (field: PrintField, { device }: Device): number => {
  const product = printProductOf(device);
  return product ? defaultPrintParams(product)[field] : 0;
};

/** A number that each print has another one for at first. */
const print = <Name extends string = never>(label: string, options: SliderOptions<Name>) =>
  slider(label, { keyframe: false, fallback: (params, name) => usual(FIELDS[name], params), ...options });

/**
 * A stored thickness counts only if it is a number; anything else gives the product's default.
 */
const thicknessOf = (params: Stored<"printThickness" | "device">) =>
  typeof params.printThickness === "number" ? params.printThickness : usual("thickness", params);
/**
 * One weight slider for one product. The products need different ranges, so printGsm below joins
 * four of these and their conditions pick the one that fits the device.
 */
const weight = (label: string, from: number, to: number, product: PrintProduct) =>
  slider(label, {
    ...{ from, to, as: grams, keyframe: false, when: printProductIn(product) },
    // With no weight stored, the slider shows the one that matches the present thickness, rounded
    // to whole grams. A document that holds just a thickness thus still shows a fitting weight.
    fallback: (params) => Math.round(thicknessOf(params) / GSM_TO_MM),
  });

/**
 * Tells whether any leaves lie inside the cover to be turned. The page count is the stored one or
 * the product's default, and a device that is no print has none.
 */
const hasLeaves = (params: Stored<"printPages" | "device">) => {
  const { device, printPages } = params;
  const pages = typeof printPages === "number" ? printPages : usual("pages", params);
  const product = printProductOf(device);
  return product !== undefined && printInnerLeafCount(product, pages) > 0;
};

/**
 * Undefined for a device that is no print; both option lists below turn that into an empty list.
 */
const libraryOf = ({ device }: Device) => {
  const product = printProductOf(device);
  return product && PRINT_CAMERA_LIBRARY[product];
};

/**
 * The order here is the order in the list, since a category's index is part of its rank.
 */
const PRINT_POSE_CATEGORIES = ["Floating", "Wide", "Grounded"];
/** Cards are listed lying first, all else upright. */
const printPoseOptions = (params: TemplateParams) => {
  const library = libraryOf(params);
  if (!library) return [];
  const isFirst = isCard(params);
  // Orientation outweighs category, as 10 is more than the highest category index, 2. For a card,
  // a landscape Wide pose ranks 1 and a portrait Floating one 10; for a booklet the same two rank
  // 11 and 0. A pose without isLandscape counts as portrait.
  const rank = ({ category, isLandscape = false }: (typeof library.poses)[number]) =>
    (isLandscape === isFirst ? 0 : 10) + PRINT_POSE_CATEGORIES.indexOf(category);
  // The map makes a new array, so sorting leaves the library's own order alone. Poses of equal
  // rank keep that order.
  return library.poses.map((pose) => ({ pose, value: pose.id })).sort((a, b) => rank(a.pose) - rank(b.pose));
};

const printMoveOptions = (params: TemplateParams) => libraryOf(params)?.moves ?? [];

/**
 * Stands for parameters that match no listed choice. No pose or move may use it as its id.
 */
const OWN = "own";
/** A list that acts: what was chosen shows for as long as nobody changes it. */
const chooser = (
  key: "printPose" | "printMove",
  label: string,
  choices: (params: TemplateParams) => { value: string; label: string }[],
  paramsOf: (choice: string, params: TemplateParams) => TemplateParams | undefined,
) =>
  choice(label, (params) => [{ value: OWN, label: "Own" }, ...choices(params)], {
    display: "select",
    when: isPrintMockup,
    // Works out afresh what the stored choice would set and compares each value with what is
    // stored. If a move's last key is at 4 it sets a duration of 4, so changing the duration to 6
    // makes the list show "Own". Keyframes are left out of the comparison, because they are built
    // as new objects on each call and could never be strictly equal.
    read(params) {
      const { paramTracks: _, ...still } = paramsOf(String(params[key]), params) ?? { [key]: OWN };
      return Object.entries(still).every(([name, value]) => params[name] === value)
        ? String(params[key])
        : OWN;
    },
    // Choosing "Own" finds no entry, so just the marker is cleared and the camera and paper stay
    // as they are.
    write: (choice, params) => paramsOf(choice, params) ?? { [key]: undefined },
  });

const pose = chooser(
  "printPose",
  "Pose",
  (params) =>
    printPoseOptions(params).map(({ value, pose: { name, category, isLandscape } }) => ({
      value,
      label: `${name} — ${category}, ${isLandscape ? "landscape" : "portrait"}`,
    })),
  (choice, params) => {
    // Looks among the current product's poses alone. An id that this product's library lacks gives
    // undefined, which reads as "Own".
    const chosen = printPoseOptions(params).find(({ value }) => value === choice);
    // A pose can be found only when the device has a product, so the assertion holds. The current
    // params go along so that keyframes of unrelated parameters, such as exposure, are carried
    // over.
    return chosen && printPoseParams(printProductOf(params.device)!, chosen.pose, params);
  },
);

const move = chooser(
  "printMove",
  "Move",
  (params) => printMoveOptions(params).map(({ name, id }) => ({ value: id, label: name })),
  (choice, params) => {
    // Works like the pose list, but the result also holds keyframes and a duration. A move clears
    // printPose and a pose clears printMove, so choosing from one list resets the other to "Own".
    const chosen = printMoveOptions(params).find(({ id }) => id === choice);
    return chosen && printMoveParams(printProductOf(params.device)!, chosen, params);
  },
);

type Ink = Stored<"device" | "printInk">;
/**
 * A missing ink, or one that is not a string, counts as "print". The Ink control reads through
 * this too, so that the list and the conditions below agree.
 */
const inkOf = ({ printInk }: Stored<"printInk">) => (typeof printInk === "string" ? printInk : "print");
/**
 * The device is checked as well as the ink, so a stored ink doesn't bring up foil or varnish
 * controls once the device is no longer a print.
 */
const hasInk =
  (...inks: string[]) =>
  (params: Ink) =>
    isPrintMockup(params) && inks.includes(inkOf(params));
const isPressed = hasInk("emboss", "deboss");
const isMetallic = hasInk("silver", "gold", "holo", "metal");
const isVarnished = hasInk("varnish");

/**
 * Width and height show unless the paper is fitted to the design. Just a stored true hides them,
 * so a missing printFit leaves them visible. Credit cards get neither slider.
 */
const isSized = (params: Stored<"device" | "printFit">) =>
  isPrintMockup(params) && !isCredit(params) && params.printFit !== true;

/**
 * Sliders made by print() take no keyframes by default. Shared options like these turn them on,
 * which works because print() spreads its options last.
 */
const bent = { by: 1, as: degrees, keyframe: true };
const lift = { from: 0, to: 12, by: 0.1, as: millimetres, keyframe: true };
/** Plastic hardly bends. */
const stiff = { ...lift, to: 1, by: 0.01, when: isCredit };
const leaves = { from: 0, by: 0.01, as: hundredths, keyframe: true };
/**
 * A plain share from 0 to 1. It sets no keyframe of its own, so sliders that use it keep print()'s
 * default and can't be animated.
 */
const share = { from: 0, to: 1, by: 0.01, as: hundredths };
const edge = { from: 0.05, to: 0.5, by: 0.01, as: millimetres };
/**
 * Runs to both sides of zero, so that one slider covers raised as well as pressed foil or varnish.
 */
const relief = { from: -0.6, to: 0.6, by: 0.01, as: millimetres };

/** Of two sliders for one setting the wider one comes first: keyframes stay within it. */
export const PRINTS = settings(
  {
    Pose: { printPose: pose, printMove: move },
    Paper: {
      printFit: toggle("Fit paper to design", { when: printProductIn("a4", "booklet", "book") }),
      printWidth: print("Width", { from: 40, to: 600, as: millimetres, when: isSized }),
      printHeight: print("Height", { from: 40, to: 600, as: millimetres, when: isSized }),
      printGsm: either(
        weight("Paper weight", 75, 938, "a4"),
        weight("Paper weight", 75, 938, "card"),
        weight("Page weight", 38, 156, "booklet"),
        weight("Page weight", 38, 156, "book"),
      ),
      printThickness: print("Thickness", { from: 0.5, to: 1.2, by: 0.01, as: millimetres, when: isCredit }),
      bookletPages: again(
        "printPages",
        choice(
          "Pages",
          { 4: "4", 8: "8" },
          {
            // Choices are strings but page counts are stored as numbers, so the value is converted
            // both ways. Without a stored number the list shows "8".
            read: ({ printPages }) => (typeof printPages === "number" ? String(printPages) : "8"),
            // It has to be stored as a number: hasLeaves ignores a string and would use the
            // default page count instead.
            write: (pages) => ({ printPages: Number(pages) }),
            when: isBooklet,
          },
        ),
      ),
      printPages: print("Pages", { from: 20, to: 600, by: 2, as: (pages) => pages.toFixed(0), when: isBook }),
      chip: again(
        "printChip",
        choice(
          "Chip",
          { on: "With chip", off: "Without" },
          {
            // Only a stored false means no chip; a missing value reads as "on".
            read: ({ printChip }) => (printChip === false ? "off" : "on"),
            write: (chosen) => ({ printChip: chosen === "on" }),
            when: isCredit,
          },
        ),
      ),
      printChip: withoutControl({ missing: true }),
      printEdge: choice(
        "Edge",
        { none: "None", silver: "Silver", gold: "Gold", colour: "Color" },
        { missing: "none", when: isCard },
      ),
      printEdgeColor: color("Edge color", {
        missing: "#c8c8c4",
        // The product is checked again because printEdge may still hold "colour" after a change to
        // a device without this edge setting.
        when: (params: Stored<"device" | "printEdge">) => isCard(params) && params.printEdge === "colour",
      }),
    },
    Shape: {
      printBend: either(
        print("Bend", { ...bent, from: -45, to: 45, when: isSheet }),
        print("Bend", { ...bent, from: -12, to: 12, when: isCredit }),
        print("Bend", { ...bent, from: 0, to: 45, when: isBound }),
      ),
      printCurlTL: either(print("Top left lift", { ...lift, when: isSheet }), print("Top left lift", stiff)),
      printCurlTR: either(
        print("Top right lift", { ...lift, when: isSheet }),
        print("Corner lift", { ...lift, when: isBound }),
        print("Top right lift", stiff),
      ),
      printCurlBL: either(
        print("Bottom left lift", { ...lift, when: isSheet }),
        print("Bottom left lift", stiff),
      ),
      printCurlBR: either(
        print("Bottom right lift", { ...lift, when: isSheet }),
        print("Bottom right lift", stiff),
      ),
      printFold: print("Fold", { ...bent, from: 0, to: 165, when: isSheet }),
      printFoldPosition: print("Fold position", {
        ...{ from: 15, to: 85, as: wholePercent, keyframe: true, when: isSheet },
      }),
      printOpening: either(
        print("Book opening", { ...bent, from: 0, to: 180, when: isBooklet }),
        print("Book opening", { ...bent, from: 0, to: 160, when: isBook }),
      ),
      printTurn: either(
        print("Turn pages", { ...leaves, to: 9, when: isBook }),
        print("Turn pages", {
          ...leaves,
          to: 2,
          // A booklet whose page count leaves no inner leaves has nothing to turn, so the slider
          // is hidden then.
          when: (params: Stored<"device" | "printPages">) => isBooklet(params) && hasLeaves(params),
        }),
      ),
      printCoverLift: print("Cover lift", { ...bent, from: 0, to: 100, when: isBook }),
      printFan: print("Fan pages", { ...share, when: isBound }),
      printPartition: print("Open at", { from: 0, to: 100, as: wholePercent, when: isBook }),
    },
    Material: during(isPrintMockup, {
      printWarmth: print("Warmth", share),
      printGrain: print("Grain", share),
      printGrainSize: print("Grain size", share),
      printScatter: print("Edge translucency", share),
      printSpread: print("Translucency spread", { from: 0.2, to: 12, by: 0.1, as: millimetres }),
      printRoughness: print("Roughness", { ...share, from: 0.3 }),
      printShadows: print("Contact shadows", { ...share, unless: isCredit }),
    }),
    "Foiling and effects": {
      printInk: choice(
        "Ink",
        {
          print: "Print",
          emboss: "Emboss",
          deboss: "Deboss",
          varnish: "Varnish",
          silver: "Silver",
          gold: "Gold",
          holo: "Holographic",
          metal: "Metallic color",
        },
        { missing: "print", display: "select", read: inkOf, when: isPrintMockup },
      ),
      printFoilColor: color("Metallic color", { missing: "#b87333", when: hasInk("metal") }),
      printPressDepth: print("Emboss depth", {
        from: 0,
        to: 0.6,
        by: 0.01,
        as: millimetres,
        when: isPressed,
      }),
      printPressEdge: print("Emboss edge", { ...edge, when: isPressed }),
      printPressSoft: print("Emboss softness", { ...share, when: isPressed }),
      printFoilDepth: print("Foil raised / pressed", { ...relief, when: isMetallic }),
      printFoilEdge: print("Foil edge", { ...edge, when: isMetallic }),
      printFoilSoft: print("Foil softness", { ...share, when: isMetallic }),
      printFoilShine: print("Foil shine", { ...share, when: isMetallic }),
      printVarnishDepth: print("Varnish raised / pressed", { ...relief, when: isVarnished }),
      printVarnishEdge: print("Varnish edge", { ...edge, when: isVarnished }),
      printVarnishSoft: print("Varnish softness", { ...share, when: isVarnished }),
    },
  },
  {
    tab: "composition",
    beside: DEVICE,
    "Foiling and effects": {
      note: "How the front is printed. The Finish layer picture (the third slot, after Front and Back) takes the ink over the front artwork; without one, the front artwork itself is the ink. Use an SVG or a transparent PNG — on a flat picture, white is clear.",
    },
  },
);
