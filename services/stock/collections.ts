/**
 * Holds sets of stock pictures as plain data, built once when the module loads. Each is written as
 * a title and a block of picture names, from which the helper below makes the id and the list.
 * Nothing here compares the names with the stock, so they have to be spelt as they are there. A
 * picture may stand in several sets, as olive-branch-in-a-round-vase does.
 */
export interface StockCollection {
  id: string;
  name: string;
  /** Names of pictures; the first one stands for the collection. */
  pictures: readonly string[];
}

/**
 * The id follows from the name, "Soft light" giving "soft-light", so a new name also means a new
 * id. Splitting at any run of white space lets the names wrap over indented lines; without the
 * trim, a block that starts with a space would get an empty first name, the very one that stands
 * for the set.
 */
const collection = (name: string, pictures: string): StockCollection => ({
  id: name.toLowerCase().replaceAll(" ", "-"),
  name,
  pictures: pictures.trim().split(/\s+/),
});

/** Sets picked by hand, in the order in which lists show them. */
export const COLLECTIONS: readonly StockCollection[] = [
  collection(
    "Soft light",
    `sun-through-fluted-glass perfume-with-low-sun pink-evening-at-the-shore peach-fading-into-lilac
     unmade-bed-sunday-light above-the-clouds-at-dawn tree-pose-at-sunrise soap-film-colours
     last-light-on-open-water blue-morning-no-wind blue-armchair-in-late-sun candles-in-the-dusk`,
  ),
  collection(
    "Quiet shapes",
    `stairs-arches-and-noon-sun empty-stage-peach clay-jug-black-vase wooden-chair-hard-shadow
     day-cream-on-sage-steps pastel-stones-in-balance white-bottles-white-room quarter-circles-and-squares
     palm-shadow-on-a-blue-wall frame-for-your-picture empty-stage-deep-blue olive-branch-in-a-round-vase`,
  ),
  collection(
    "Calm greens",
    `fir-ridges-hardly-a-sound green-layers-like-moss olive-branch-in-a-round-vase soft-hills-early-green
     pine-forest-in-the-fog sage-fading-into-cream green-lake-without-a-ripple bonsai-on-a-low-table
     green-hills-after-rain height-lines-on-green sitting-quietly-among-leaves three-small-succulents`,
  ),
  collection(
    "Behind a title",
    `orange-heat-blue-edge dark-velvet-waves golden-silk-folded blue-layers-like-water pink-and-purple-blur
     green-light-slow-night liquid-chrome-in-violet terrazzo-dark-floor paper-mountains-at-moonrise
     canyon-of-cut-paper rose-satin-in-folds ink-swirled-on-water`,
  ),
  collection(
    "Seen from above",
    `parasols-on-the-beach-from-above swimming-lanes-from-above flat-white-from-above tennis-court-from-above
     oranges-and-lemons-on-blue umbrellas-in-the-rain-from-above road-through-autumn-woods
     container-ship-from-above islands-in-a-turquoise-sea car-park-in-bright-colours pizza-night-from-above`,
  ),
  collection(
    "City nights",
    `side-street-with-neon-signs city-lights-through-wet-glass skyline-across-the-water
     corner-shop-still-open good-night-in-pink-light city-blocks-with-the-lights-on
     night-train-over-the-viaduct tail-lights-in-the-mountains`,
  ),
];
