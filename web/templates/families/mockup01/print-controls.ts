/*
 * Declares the controls for printed mockups: which setting each one writes, its range, and the
 * condition under which it shows. Conditions look at the parameters, mostly at the product that
 * the device stands for, so one setting can have several sliders with ranges for different
 * products. Fallback values come from the product's defaults. The pose and move lists differ from
 * the rest: choosing an entry writes a whole group of parameters, and reading compares that group
 * with the present ones.
 */
import type { TemplateParams } from "@engine/world/templates";
import {
  color,
  formatDegrees,
  formatFixed2,
  formatPercentRounded,
  type OptionsControl,
  options,
  type SliderControl,
  slider,
  type TemplateManifest,
  toggle,
} from "../../registry/controls";
import { defaultPrintParams, GSM_TO_MM, PRINT_PARAM_KEYS, type PrintField } from "../../scenes/print/params";
import { type PrintProduct, printInnerLeafCount, printProductOf } from "../../scenes/print/products";
import { PRINT_CAMERA_LIBRARY } from "./print-library";
import { printMoveParams, printPoseParams } from "./print-moves";

type Condition = (params: TemplateParams) => boolean;
/**
 * Returns a copy, so the control passed in stays as it was. The condition given here replaces one
 * that the control already had.
 */
const when = <C extends object>(condition: Condition, control: C): C & { when: Condition } => ({
  ...control,
  when: condition,
});

/**
 * A device that is no print has no product. The assertion only quiets the compiler, and the search
 * for undefined then finds nothing, so the condition is false.
 */
const printProductIn =
  (...products: PrintProduct[]): Condition =>
  ({ device }) =>
    products.includes(printProductOf(device)!);
export const isPrintMockup: Condition = ({ device }) => printProductOf(device) !== undefined;
/**
 * Sheets, bound products and the credit card don't overlap. That is why three sliders for bend can
 * stand in the list while at most one of them shows. isCard cuts across this division: it holds
 * for one of the sheets and for the credit card.
 */
const isSheet = printProductIn("a4", "card");
const isBound = printProductIn("booklet", "book");
const isCard = printProductIn("card", "credit");

const millimetres = (value: number) => `${Math.round(value * 100) / 100} mm`;
const grams = (value: number) => `${Math.round(value)} g/m²`;

/**
 * Looks the product up at the time of asking, so the fallback follows a change of device. Without
 * a product it is 0.
 */
const defaultOf = (field: PrintField) => (params: TemplateParams) => {
  const product = printProductOf(params.device);
  return product ? defaultPrintParams(product)[field] : 0;
};

/**
 * Takes the field's name within the print parameters and turns it into the stored key. Unless told
 * otherwise, a slider shows for every print and is marked as not keyframed; those that can be
 * animated pass true at the end.
 */
const printSlider = (
  field: PrintField,
  label: string,
  min: number,
  max: number,
  step: number,
  format: SliderControl["format"],
  condition: Condition = isPrintMockup,
  keyframe = false,
): SliderControl =>
  when(condition, {
    ...slider(PRINT_PARAM_KEYS[field], label, min, max, step, format, defaultOf(field)),
    keyframe,
  });

/**
 * The stored thickness counts only if it is a number; otherwise the product's default is taken.
 */
const printThicknessOf = (params: TemplateParams) =>
  typeof params.printThickness === "number" ? params.printThickness : defaultOf("thickness")(params);
/**
 * Stores a weight of its own. Until one is set, the slider shows the weight that matches the
 * present thickness, rounded to whole grams, so the two agree from the start.
 */
const weight = (label: string, min: number, max: number, product: PrintProduct): SliderControl =>
  when(printProductIn(product), {
    ...slider("printGsm", label, min, max, 1, grams, (params) =>
      Math.round(printThicknessOf(params) / GSM_TO_MM),
    ),
    keyframe: false,
  });

/**
 * Whether there is anything to turn: a booklet whose pages are all on the cover has no inner
 * leaves, and the slider for turning pages is then hidden. Missing page counts are taken from the
 * product's default.
 */
const hasLeaves: Condition = (params) => {
  const { device, printPages } = params;
  const pages = typeof printPages === "number" ? printPages : defaultOf("pages")(params);
  const product = printProductOf(device);
  return product !== undefined && printInnerLeafCount(product, pages) > 0;
};

const libraryOf = ({ device }: TemplateParams) => {
  const product = printProductOf(device);
  return product && PRINT_CAMERA_LIBRARY[product];
};

/**
 * The order matters, as the position in this list is the second part of a pose's rank.
 */
const PRINT_POSE_CATEGORIES = ["Floating", "Wide", "Grounded"];
/** Cards are listed lying first, all else upright. */
const printPoseOptions = (params: TemplateParams) => {
  const library = libraryOf(params);
  if (!library) return [];
  const isFirst = isCard(params);
  // The favoured orientation gets 0 and the other 10, more than any category adds. On an A4 sheet
  // an upright Grounded pose has rank 2 and a landscape Floating one 10, so the upright one comes
  // first; on a card it is the other way round. The default of false is needed because an unset
  // isLandscape would equal neither value.
  const rank = ({ category, isLandscape = false }: (typeof library.poses)[number]) =>
    (isLandscape === isFirst ? 0 : 10) + PRINT_POSE_CATEGORIES.indexOf(category);
  // Sorting works on the new array made by map, so the library keeps its order. Poses of equal
  // rank stay in the order of the library.
  return library.poses.map((pose) => ({ pose, value: pose.id })).sort((a, b) => rank(a.pose) - rank(b.pose));
};

const printMoveOptions = (params: TemplateParams) => libraryOf(params)?.moves ?? [];

/**
 * Stands for no choice. It must differ from every id in the library, or that entry could not be
 * told from it.
 */
const OWN = "own";
/** A list that acts: what was chosen shows for as long as nobody changes it. */
const chooser = (
  key: string,
  label: string,
  choices: (params: TemplateParams) => { value: string; label: string }[],
  paramsOf: (choice: string, params: TemplateParams) => TemplateParams | undefined,
): OptionsControl => ({
  kind: "options",
  key,
  label,
  display: "select",
  when: isPrintMockup,
  options: (params) => [{ value: OWN, label: "Own" }, ...choices(params)],
  read(params) {
    // Works out again what the stored choice would write. For a choice that is unknown or missing
    // the substitute leads to Own either way. The paramTracks are taken out, so a difference in
    // them doesn't affect what is shown.
    const { paramTracks: _, ...still } = paramsOf(String(params[key]), params) ?? { [key]: OWN };
    // One differing value is enough to show Own. The comparison is by identity, so it works for
    // numbers, strings and the like, and paramsOf has to give the same result again for parameters
    // it has already written.
    return Object.entries(still).every(([name, value]) => params[name] === value) ? String(params[key]) : OWN;
  },
  // Own matches no entry, so choosing it only clears the stored choice and leaves pose and paper
  // as they stand.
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
    const chosen = printPoseOptions(params).find(({ value }) => value === choice);
    // The assertion holds because the options are empty without a product, so a pose can only have
    // been found where there is one.
    return chosen && printPoseParams(printProductOf(params.device)!, chosen.pose, params);
  },
);

const move = chooser(
  "printMove",
  "Move",
  (params) => printMoveOptions(params).map(({ name, id }) => ({ value: id, label: name })),
  (choice, params) => {
    // Ids are unique within one product only. After a change of device the same id can therefore
    // find another product's move, or none.
    const chosen = printMoveOptions(params).find(({ id }) => id === choice);
    return chosen && printMoveParams(printProductOf(params.device)!, chosen, params);
  },
);

/**
 * Anything but a string counts as plain print. The ink control reads through this function as
 * well, so what it displays and which sliders are visible can't disagree.
 */
const inkOf = ({ printInk }: TemplateParams) => (typeof printInk === "string" ? printInk : "print");
const hasInk =
  (...inks: string[]): Condition =>
  (params) =>
    isPrintMockup(params) && inks.includes(inkOf(params));
const isPressed = hasInk("emboss", "deboss");
/**
 * The coloured metal shares the foil sliders with silver, gold and holo; its colour has a control
 * of its own.
 */
const isMetallic = hasInk("silver", "gold", "holo", "metal");
const isVarnished = hasInk("varnish");

/**
 * Width and height can be set by hand only while the paper isn't fitted to the design. The credit
 * card never offers them.
 */
const isSized: Condition = (params) =>
  !printProductIn("credit")(params) && isPrintMockup(params) && params.printFit !== true;
const isBook = printProductIn("book");
const isBooklet = printProductIn("booklet");
const isCredit = printProductIn("credit");

/** Of two sliders for one setting the wider one comes first: keyframes stay within it. */
export const printControls: TemplateManifest = [
  { title: "Pose", tab: "composition", controls: [pose, move] },
  {
    title: "Paper",
    tab: "composition",
    controls: [
      when(printProductIn("a4", "booklet", "book"), toggle("printFit", "Fit paper to design")),
      printSlider("width", "Width", 40, 600, 1, millimetres, isSized),
      printSlider("height", "Height", 40, 600, 1, millimetres, isSized),
      weight("Paper weight", 75, 938, "a4"),
      weight("Paper weight", 75, 938, "card"),
      weight("Page weight", 38, 156, "booklet"),
      weight("Page weight", 38, 156, "book"),
      printSlider("thickness", "Thickness", 0.5, 1.2, 0.01, millimetres, isCredit),
      when(isBooklet, {
        ...options("printPages", "Pages", [
          ["4", "4"],
          ["8", "8"],
        ]),
        // The choice is stored as a number but listed as text, hence the conversion in both
        // directions. A value that isn't a number shows as 8.
        read: ({ printPages }: TemplateParams) => (typeof printPages === "number" ? String(printPages) : "8"),
        write: (choice: string) => ({ printPages: Number(choice) }),
      }),
      printSlider("pages", "Pages", 20, 600, 2, (pages) => pages.toFixed(0), isBook),
      when(isCredit, {
        ...options("printChip", "Chip", [
          ["on", "With chip"],
          ["off", "Without"],
        ]),
        // Only an explicit false means no chip, so a setting that was never stored shows the card
        // with one.
        read: ({ printChip }: TemplateParams) => (printChip === false ? "off" : "on"),
        write: (choice: string) => ({ printChip: choice === "on" }),
      }),
      when(
        isCard,
        options(
          "printEdge",
          "Edge",
          [
            ["none", "None"],
            ["silver", "Silver"],
            ["gold", "Gold"],
            ["colour", "Color"],
          ],
          "none",
        ),
      ),
      when((params) => isCard(params) && params.printEdge === "colour", {
        ...color("printEdgeColor", "Edge color"),
        fallback: "#c8c8c4",
      }),
    ],
  },
  {
    title: "Shape",
    tab: "composition",
    controls: [
      printSlider("bend", "Bend", -45, 45, 1, formatDegrees, isSheet, true),
      printSlider("bend", "Bend", -12, 12, 1, formatDegrees, isCredit, true),
      printSlider("bend", "Bend", 0, 45, 1, formatDegrees, isBound, true),
      printSlider("curlTL", "Top left lift", 0, 12, 0.1, millimetres, isSheet, true),
      printSlider("curlTL", "Top left lift", 0, 1, 0.01, millimetres, isCredit, true),
      printSlider("curlTR", "Top right lift", 0, 12, 0.1, millimetres, isSheet, true),
      printSlider("curlTR", "Corner lift", 0, 12, 0.1, millimetres, isBound, true),
      printSlider("curlTR", "Top right lift", 0, 1, 0.01, millimetres, isCredit, true),
      printSlider("curlBL", "Bottom left lift", 0, 12, 0.1, millimetres, isSheet, true),
      printSlider("curlBL", "Bottom left lift", 0, 1, 0.01, millimetres, isCredit, true),
      printSlider("curlBR", "Bottom right lift", 0, 12, 0.1, millimetres, isSheet, true),
      printSlider("curlBR", "Bottom right lift", 0, 1, 0.01, millimetres, isCredit, true),
      printSlider("fold", "Fold", 0, 165, 1, formatDegrees, isSheet, true),
      printSlider("foldPosition", "Fold position", 15, 85, 1, formatPercentRounded, isSheet, true),
      printSlider("wholeOpening", "Book opening", 0, 180, 1, formatDegrees, isBooklet, true),
      printSlider("wholeOpening", "Book opening", 0, 160, 1, formatDegrees, isBook, true),
      printSlider("turn", "Turn pages", 0, 9, 0.01, formatFixed2, isBook, true),
      printSlider(
        "turn",
        "Turn pages",
        0,
        2,
        0.01,
        formatFixed2,
        (params) => isBooklet(params) && hasLeaves(params),
        true,
      ),
      printSlider("opening", "Cover lift", 0, 100, 1, formatDegrees, isBook, true),
      printSlider("fan", "Fan pages", 0, 1, 0.01, formatFixed2, isBound),
      printSlider("partition", "Open at", 0, 100, 1, formatPercentRounded, isBook),
    ],
  },
  {
    title: "Material",
    tab: "composition",
    controls: [
      printSlider("warmth", "Warmth", 0, 1, 0.01, formatFixed2),
      printSlider("grain", "Grain", 0, 1, 0.01, formatFixed2),
      printSlider("grainSize", "Grain size", 0, 1, 0.01, formatFixed2),
      printSlider("scatter", "Edge translucency", 0, 1, 0.01, formatFixed2),
      printSlider("spread", "Translucency spread", 0.2, 12, 0.1, millimetres),
      printSlider("roughness", "Roughness", 0.3, 1, 0.01, formatFixed2),
      printSlider(
        "shadows",
        "Contact shadows",
        0,
        1,
        0.01,
        formatFixed2,
        (params) => isPrintMockup(params) && !isCredit(params),
      ),
    ],
  },
  {
    title: "Foiling and effects",
    tab: "composition",
    note: "How the front is printed. The Finish layer picture (the third slot, after Front and Back) takes the ink over the front artwork; without one, the front artwork itself is the ink. Use an SVG or a transparent PNG — on a flat picture, white is clear.",
    controls: [
      when(isPrintMockup, {
        ...options("printInk", "Ink", [
          ["print", "Print"],
          ["emboss", "Emboss"],
          ["deboss", "Deboss"],
          ["varnish", "Varnish"],
          ["silver", "Silver"],
          ["gold", "Gold"],
          ["holo", "Holographic"],
          ["metal", "Metallic color"],
        ]),
        display: "select" as const,
        read: inkOf,
      }),
      when(hasInk("metal"), { ...color("printFoilColor", "Metallic color"), fallback: "#b87333" }),
      printSlider("pressDepth", "Emboss depth", 0, 0.6, 0.01, millimetres, isPressed),
      printSlider("pressEdge", "Emboss edge", 0.05, 0.5, 0.01, millimetres, isPressed),
      printSlider("pressSoft", "Emboss softness", 0, 1, 0.01, formatFixed2, isPressed),
      printSlider("foilDepth", "Foil raised / pressed", -0.6, 0.6, 0.01, millimetres, isMetallic),
      printSlider("foilEdge", "Foil edge", 0.05, 0.5, 0.01, millimetres, isMetallic),
      printSlider("foilSoft", "Foil softness", 0, 1, 0.01, formatFixed2, isMetallic),
      printSlider("foilShine", "Foil shine", 0, 1, 0.01, formatFixed2, isMetallic),
      printSlider("varnishDepth", "Varnish raised / pressed", -0.6, 0.6, 0.01, millimetres, isVarnished),
      printSlider("varnishEdge", "Varnish edge", 0.05, 0.5, 0.01, millimetres, isVarnished),
      printSlider("varnishSoft", "Varnish softness", 0, 1, 0.01, formatFixed2, isVarnished),
    ],
  },
];
