/** What is known of a type reel before its layers are loaded. */
export interface TypeReelEntry {
  /**
   * Must be unique: the slug is made from it, and of two entries with one slug the lookup would
   * find just the later.
   */
  id: string;
  /** "typography-" and the id. */
  slug: string;
  /**
   * Written out by hand and not derived from the id: "open-every-day-pop" is called "Open every
   * day".
   */
  name: string;
  /**
   * With the height, one of two sizes here: 1440 by 1080 or 1080 by 1440.
   */
  width: number;
  height: number;
  /** At 30 a second. */
  frames: number;
  /** The frame that shows best what it is like. */
  still: number;
}

/** Most have their name in full after this part of their time. */
const STILL = 0.82;

/**
 * Takes the size first and gives back a function for the entries of that size. There, `still` is a
 * share of the length and becomes a whole frame: Kerb has 354 frames and 0.93, which is 329.22 and
 * so frame 329; Parla names no share, and 159 * 0.82 gives frame 130.
 */
const list =
  (width: number, height: number) =>
  (id: string, name: string, frames: number, still = STILL): TypeReelEntry => ({
    ...{ id, slug: `typography-${id}`, name, width, height, frames },
    still: Math.round(frames * still),
  });
/**
 * Landscape, four to three.
 */
const wide = list(1440, 1080);
/**
 * Portrait, the same sides turned.
 */
const tall = list(1080, 1440);

/** All type reels, in the order in which they are listed everywhere. */
export const TYPE_REEL_CATALOGUE: readonly TypeReelEntry[] = [
  wide("kerb", "Kerb", 354, 0.93),
  wide("make-good-work", "Make good work", 201),
  wide("parla", "Parla", 159),
  wide("nocturne", "Nocturne", 264, 0.2),
  tall("the-wall", "The Wall", 147),
  tall("crumb", "Crumb", 240, 0.89),
  wide("hack-weekend", "Hack Weekend", 243, 0.93),
  wide("out-of-office", "Out of office", 120),
  tall("ferrow", "Ferrow", 151),
  tall("open-every-day-pop", "Open every day", 93),
  wide("foundry-club", "Foundry Club", 255, 0.88),
  wide("the-scoop", "The Scoop", 217),
  wide("rise-and-run", "Rise and run", 201),
  wide("nord-sailmakers", "Nord Sailmakers", 250, 0.92),
  tall("kova", "Kova", 263),
  tall("glyphs", "Glyphs", 91, 0.03),
  tall("ready-set-go", "Ready, set, go", 123),
  tall("tool-library", "Tool Library", 292, 0.9),
  wide("sprout", "Sprout", 300, 0.94),
  wide("kestrel", "Kestrel", 192),
  wide("northline", "Northline", 167),
  wide("studio-parallel", "Studio Parallel", 282, 0.89),
  tall("halfmoon-press", "Halfmoon Press", 195, 0.86),
  tall("morrow", "Morrow", 223),
  wide("oak-iron", "Oak & Iron", 259, 0.93),
  wide("field-notebook", "Field Notebook", 190),
  tall("good-ideas-word-by-word", "Good ideas", 109),
  tall("slow-evening", "Slow Evening", 179),
  tall("specimen", "Specimen", 264, 0.25),
  tall("late-takes", "Late Takes", 140),
  wide("montra", "Montra", 150, 0.95),
  wide("ember", "Ember", 150),
  wide("matcha", "Matcha", 84, 0.95),
  wide("crate-co", "Crate & Co", 271),
  tall("loop-radio", "Loop Radio", 199),
  tall("moss", "Moss", 152),
  tall("linen", "Linen", 219),
  tall("ticket", "Ticket", 209),
  wide("courtside", "Courtside", 162),
  wide("pebble", "Pebble", 166),
  tall("monochrome", "Monochrome", 210),
  tall("daybreak", "Daybreak", 199),
  tall("leafy", "Leafy", 182),
  tall("ferment", "Ferment", 134),
  wide("drum", "Drum", 166),
  wide("volta", "Volta", 169, 0.62),
  tall("margin-notes", "Margin Notes", 159),
  tall("studio-2026", "Studio 2026", 178, 0.6),
];

/**
 * Built once when the module loads, so a lookup needn't walk the list.
 */
const bySlug = new Map(TYPE_REEL_CATALOGUE.map((reel) => [reel.slug, reel]));

/**
 * Wants the whole slug: "typography-kerb" finds Kerb, while "kerb" alone gives undefined, as does
 * any unknown one.
 */
export const typographyReelBySlug = (slug: string): TypeReelEntry | undefined => bySlug.get(slug);
