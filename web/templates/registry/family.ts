import type { BackgroundSpec, TemplateParams, TrimSegment } from "@document/world/templates";
import type { PlaceCards } from "../draw/cards";
import type { OpenPainter } from "../draw/painter";
import type { TemplateManifest } from "./controls";
import type { FamilySettings } from "./settings";

/** A ready setting of a family. */
export interface TemplatePreset {
  /** Part of the key of each template made from it. */
  slug: string;
  name: string;
  /** A film on the media host for templates, and how many seconds it lasts; "" and 0 where there is none. */
  thumb: string;
  thumbDur: number;
  /** All parameters of the family. */
  params: TemplateParams;
  /** The size of its frame, where it isn't that of most. */
  frame?: { width: number; height: number };
  /** It is only a part of its frame: a layer of this size over a picture, in the middle unless it says where. */
  stage?: { layer: { width: number; height: number; x?: number; y?: number }; backdrop(): Promise<File> };
}

/** The screen, page or window that a picture stands in. */
export interface SlotShape {
  /** The size in pixels at which a picture fits it exactly. */
  width: number;
  height: number;
  /** Its corners' radius, as a part of the width. */
  cornerFrac?: number;
  /** What is cut out at its top, as parts of the width and height. */
  cutout?: { wFrac: number; hFrac: number; yFrac: number; kind: string };
}

/** A part of a template that stands on the timeline as a clip, in seconds of the template. */
export interface TemplateClip {
  id: string;
  label: string;
  start: number;
  end: number;
}

/** What is known of a family at once; the rest comes with `load`, for the templates that a project shows. */
export interface TemplateFamily {
  id: string;
  label: string;
  /** What one sees move in it, for whoever can't look. */
  motion: string;
  /** Its end leads on to its beginning: a film that shows no whole loops of it would jump where it begins anew. */
  isSeamless: boolean;
  defaults: TemplateParams;
  /** Of its presets, in their order. */
  slugs: readonly string[];
  /** What a preset is called; without it by the family's label and its number. */
  nameOf?(slug: string): string;
  /** Whether nothing moves in a preset, though it does in others beside it. */
  isStill?(slug: string): boolean;
  /** Width by height of a preset's picture in lists, where it isn't that of most. */
  tileRatio?(slug: string): number | undefined;
  /** Whether a preset shows in lists; all do without it. Reactive. */
  isOffered?(slug: string): boolean;
  loopSec(params: TemplateParams): number;
  /** It begins with an empty frame. One that was just placed shows the middle of its loop. */
  beginsEmpty?(params: TemplateParams): boolean;
  load(): Promise<FamilyContents>;
  /** It is a scene in space; layers may stand among its cards where it has a middle. */
  space?: { hasMiddle: boolean };
  /** Placed alone it is a layer of a frame that lasts as long as it. */
  bringsFrame?(params: TemplateParams): boolean;
  /** How many slots it has; without it as many as it has pictures. */
  slots?(params: TemplateParams): number;
  /** Names of its slots, where each is another one. */
  slotLabels?(params: TemplateParams): readonly string[];
  /** The slot that stays empty until somebody puts a picture into just that one; -1 without one. */
  slotByHand?(params: TemplateParams): number;
  /** The shape that a slot gives to its picture; without one the person chooses. */
  slotShape?(params: TemplateParams, slot: number): SlotShape | null;

  /** Its parts that stand as clips in its frame on the timeline, where people move, trim, copy and remove them. */
  clips?: {
    list(params: TemplateParams): readonly TemplateClip[];
    /** The parameters once the clips lie like this. A new one is a copy of another. */
    place(params: TemplateParams, clips: readonly (TemplateClip & { copyOf?: string })[]): TemplateParams;
  };
  /** The parameters that go with the film or picture in its first slot. `isOther` says whether it had another one. */
  mediaParams?(
    params: TemplateParams,
    media: { width?: number; height?: number; duration?: number },
    isOther: boolean,
  ): TemplateParams;
  /**
   * The parameters once its film, so many seconds long, is cut in two at a second of the template; null where nothing
   * can be cut. `count` is how many pictures it shows.
   */
  split?(params: TemplateParams, seconds: number, filmSeconds: number, count: number): TemplateParams | null;
  /** The stretches of its film that are heard. */
  soundOf?(params: TemplateParams): readonly TrimSegment[];
  /**
   * The parameters that go with all pictures that it shows, by the lengths of films; null stands for a picture.
   * `before` says how many there were.
   */
  followPictures?(params: TemplateParams, films: readonly (number | null)[], before: number): TemplateParams;
  /** What it wants to lie behind it, as a fill that can be changed like any other. */
  backgroundOf?(params: TemplateParams): BackgroundSpec | null;
  /** What it shows has a shape of its own, so that nothing lies behind it. */
  isCutOut?(params: TemplateParams): boolean;
  /**
   * What goes along from its former parameters when another template of it takes the place of one; `untouched` are those
   * with which that one comes.
   */
  keepOwn?(params: TemplateParams, former: TemplateParams, untouched?: TemplateParams): TemplateParams;
  /** Parameters that tell of the film in its first slot, and of no other one: they go where it goes. */
  ofFilm?: readonly string[];
  /**
   * Parameters without a control that newer templates come with, because they are drawn in another way since. A stored
   * template without them keeps to the way of its time.
   */
  marks?: readonly string[];
  /** How its parameters are stored, where that isn't how they are used. Reading leaves used ones as they are. */
  stored?: { read(params: TemplateParams): TemplateParams; write(params: TemplateParams): TemplateParams };
}

interface SharedContents {
  controls: TemplateManifest;
  presets: readonly TemplatePreset[];
  /** Sliders that cannot have keyframes in this family, besides those that never can. */
  lockedSliders?: readonly string[];
  /** How many numbered cards stand in where there are no pictures; without it `count` says so. */
  placeholders?(params: TemplateParams): number;
  /** What settings show besides the pictures of slots. */
  assets?(params: TemplateParams): readonly string[];
  /** How many times larger than its card a picture is shown, where only a part of it is: so many pixels it needs. */
  closeness?(params: TemplateParams, time: number): number;
  /** Its height for a width of 1, where it is as high as what it shows needs. */
  ownHeight?(params: TemplateParams, picture: { width: number; height: number } | null): number | null;
  /**
   * When the film in its first slot is heard with its picture: `seconds` is how long the film is, `total` how long the
   * template is seen.
   */
  heardFilm?(params: TemplateParams, film: { seconds: number; total: number }): readonly TrimSegment[];
  /** The second of the film in a slot at a second of the template, where each slot has a clock of its own. */
  slotTime?(params: TemplateParams, slot: number, time: number, count: number): number;
}

/**
 * It draws its frames itself, and says for how many pictures it has places, Infinity where there is one for each, or
 * which of them it shows.
 */
interface DrawnContents {
  open: OpenPainter;
  positions(params: TemplateParams): number | readonly number[];
}

/** Most families only say where their cards are: what is seen follows from that. */
export type FamilyContents = SharedContents & ({ place: PlaceCards } | DrawnContents);

/** How many slots a family has with these settings: Infinity where there is one for each picture. */
export const resolveFamilySlots = (
  { slots }: Pick<TemplateFamily, "slots"> = {},
  params: TemplateParams,
): number => slots?.(params) ?? Number.POSITIVE_INFINITY;

/** Where the picture lies by which people choose a template. */
export const stillAddress = (key: string): string => `/velk/templates/${key.replace("/", "-")}.webp`;

/** "carousel-01", "carousel-02" … */
export const numberedSlugs = (name: string, count: number): string[] =>
  Array.from({ length: count }, (_, index) => `${name}-${String(index + 1).padStart(2, "0")}`);

/** "Carousel 01". A label with a number of its own ("Magazine 03") leaves it to the slug's. */
export const presetName = (label: string, slug: string): string =>
  `${label.replace(/ \d\d$/, "")} ${/\d\d/.exec(slug)?.[0]}`;

/** Makes presets of what each sets differently from the family's defaults. */
export const presetsOf =
  <Values>(
    { label, nameOf }: Pick<TemplateFamily, "label" | "nameOf">,
    { defaults }: Pick<FamilySettings<Values>, "defaults" | "read">,
  ) =>
  (slug: string, thumbDur: number, overrides: Partial<Values>): TemplatePreset => ({
    slug,
    name: nameOf?.(slug) ?? presetName(label, slug),
    thumb: thumbDur ? `templates/video-thumbnails/${slug}.webm` : "",
    thumbDur,
    params: { ...defaults, ...overrides },
  });
