/*
 * Mends misspelt search words and finds what else a word may be called, with one table of synonyms
 * behind both. The table is split once on loading into lines, an index from word to line, and a
 * vocabulary that the colour names join. For matching, a word is brought to its singular and
 * plural, looked up in the index and widened to its line. For correction, a word is measured
 * against the vocabulary by edit distance and replaced only by a single nearest entry. The helpers
 * expect normalised words; the functions that take raw text normalise it first.
 */
import { normalizeSearchQuery } from "./orvel";
import { COLOR_NAMES } from "./orvel-colors";

/** Each line says one thing in several ways. A word belongs to the first line that has it. */
export const SEARCH_SYNONYMS = `
aerial, above, from above, top view, overhead, birds eye, drone
sea, ocean, seaside, marine
beach, shore, shoreline, coast
wave, wavy, swirl, swirls, flow, curves, curvy
underwater, diving, deep sea, reef
lake, pond, river, lagoon
mountain, ridge, peak, alps, summit
mist, fog, haze, misty, foggy, hazy
hill, valley, meadow, countryside, field, rural
forest, woods, woodland, trees, pine
desert, dunes, canyon, mesa
sky, clouds, cloudy
sunset, dusk, evening, golden hour, sundown
sunrise, dawn, daybreak
morning, early
night, midnight, nighttime, nocturnal
moon, moonlight, lunar
space, outer space, universe, galaxy, cosmos, planet, astronomy
aurora, northern lights, polar lights
rain, rainy, raindrops, drops
snow, snowy, winter, ice, frost, icy
summer, sunny
autumn, fall
spring, springtime
fire, flame, campfire
nature, landscape, scenery, outdoors
flower, floral, bouquet, blossom, blooms
leaf, leaves, foliage, fern
plant, houseplant, house plant, potted plant, indoor plant, greenery, botanical, botanicals
cactus, succulent, cacti
jungle, tropical, monstera
mushroom, fungi, toadstool
animal, wildlife, zoo, creature
pet, cat, kitten, dog, puppy
bird, owl, flamingo, penguin
insect, bug, bee, ladybird, ladybug
fish, koi, carp
cute, adorable, kawaii
playful, fun, funny, quirky
fruit, citrus, lemon
vegetable, carrot, veggies
food, meal, dish, cuisine
breakfast, brunch
dessert, cake, pastry, bakery, sweets
ice cream, ice lolly, popsicle
coffee, latte, espresso, cappuccino, cafe
tea, teapot
cup, mug
drink, beverage, juice, smoothie, soda
cocktail, martini, cocktail glass, cocktail glasses
wine, bottle of wine
restaurant, dinner, dining
bottle, flask
packaging, package, packaging design, box, pouch
product, packshot, product photography, product shot
cosmetics, skincare, skin care, cream, serum, lotion, moisturizer
makeup, make up, lipstick, blush
nail polish, manicure, nails
beauty, beauty products
perfume, fragrance, scent, cologne
spa, wellness, relax, relaxation
bath, bathroom, bathtub
mockup, mock up, blank, template
podium, pedestal, plinth, stage, display
frame, picture frame
poster, flyer, placard
typography, lettering, type, font, typeface, letter
branding, identity, brand identity, stationery, business card, business cards
magazine, editorial, spread, layout
book, reading, library, novel
cover, book cover, album cover, sleeve
notebook, journal, sketchbook
map, maps, cartography
contour, topographic, topography, terrain
record, vinyl, turntable, album
music, song, concert, jazz
headphones, headset, earphones, audio
camera, photography, photo
film, cinema, movie
computer, desktop computer, monitor, pc
laptop, notebook computer
keyboard, typing
phone, smartphone, mobile, mobile phone
app, ui, ux, interface, user interface, screen
code, coding, developer, programming
technology, tech, electronics, circuit, hardware
server, data center, data centre, network
robot, automation, bot
game, gaming, video game
controller, game pad, gamepad, joystick
toy, toys, building blocks
icon, symbol, pictogram
heart, love, valentine
lock, padlock, security, privacy
notification, alert, bell, reminder
calendar, schedule, appointment
mail, email, envelope, letterbox
chat, speech bubble, conversation, message
search, magnifier, magnifying glass
idea, brainstorm, brainstorming, sticky notes
chart, graph, statistics, diagram
business, finance, success
office, desk, workspace, workplace, home office
meeting, conference, team
doctor, medicine, medical, hospital, nurse
pill, capsule, pharmacy, tablets
health, healthy, healthcare
construction, builder, engineer
chair, armchair, seat, stool
sofa, couch
interior, living room, room, lounge, interior design, home decor
furniture, furnishing
bedroom, bed, sleep
kitchen, cooking
lamp, lantern, lighting, light bulb
glow, glowing, luminous
neon, neon sign, neon light
candle, candlelight
vase, vessel, pottery, ceramics, ceramic, clay pot
stone, rock, pebbles, stones
balance, zen, balancing
still life, arrangement
wood, wooden, timber
marble, marbled
terrazzo, stone floor
glass, ribbed glass, fluted glass
chrome, metal, metallic, steel, liquid metal
gold, golden
leather, leathery
fabric, textile, cloth, silk, satin, velvet, drapery
texture, surface, material
pattern, seamless, repeating, tiles
tartan, plaid, checkered
geometric, geometry, shapes, bauhaus
line, lines, linear
circle, circles, round, concentric
spiral, spiral staircase
stairs, staircase, stairwell, steps
abstract, abstraction
gradient, blur, blurry, blurred, color blend
grain, grainy, noise
halftone, dots, dotted
holographic, iridescent, hologram, foil
background, backdrop, wallpaper
paper, papercut, paper cut, cutout, origami, collage
illustration, drawing, artwork, vector
craft, handmade, handcrafted
character, avatar, cartoon, mascot
portrait, face, headshot
woman, women, lady, female, girl
man, men, guy, male, boy
child, kid, children
family, parent, father, mother
grandmother, grandfather, old man, old woman, elderly, senior
people, person, human, crowd
silhouette, outline, mysterious
shadow, shadows, shade
car, automobile, auto
vehicle, vehicles, transport, transportation
van, camper, camper van, campervan, motorhome
bus, public transport, coach
train, railway, railroad
bicycle, bike, cycling
plane, airplane, aeroplane, aircraft
balloon, balloons
hot air balloon, ballooning
boat, ship, sailing, yacht, sailboat
rocket, spaceship, spacecraft, launch
travel, trip, journey, vacation, holiday, tourism
suitcase, luggage, packing
hiking, hiker, trekking, backpack
camping, camp, tent
island, islands, archipelago
lighthouse, beacon
swimming pool, pool, swimming, swim, swimmer
surfing, surf, surfboard, surfer
umbrella, parasol
sport, sports, athletics
gym, fitness, workout, exercise, dumbbell
running, runner, jogging, marathon
yoga, meditation, pilates, stretching, mindfulness
football, soccer
trophy, award, winner, prize
dance, dancer, dancing, flamenco
party, celebration, birthday
gift, present, presents
bag, handbag, purse, tote
jewelry, jewellery, jewel, earrings, necklace
watch, wristwatch, clock, time
sunglasses, glasses, eyewear, spectacles
hat, cap, beanie
fashion, clothes, clothing, apparel, outfit
shirt, t shirt, tee shirt, tshirt
sweater, jumper, knitwear, knit, pullover
sewing, thread, tailor
hair, hairstyle, braids, curls
retro, vintage, nostalgic, old fashioned
minimal, minimalist, minimalism, simple
modern, contemporary
calm, quiet, peaceful, serene, tranquil
warm, cosy, cozy
dark, moody, gloomy
bold, striking, vibrant, bright
colorful, color, multicolored, rainbow
pastel, soft, delicate
luxury, elegant, premium, high end, highend, luxurious
japanese, japan, asian
city, urban, cityscape, skyline, downtown
street, alley, road
building, architecture, facade, buildings
arch, arches, archway
house, home, cabin, cottage
shop, store, market, storefront
reflection, reflections, mirrored
`
  .trim()
  .split("\n")
  .map((line) => line.split(", "));

/**
 * From a word to the index of its line. The order of the lines carries meaning: moving one can
 * change which line a word belongs to, and which one `variantsOf` prefers.
 */
const meanings = new Map<string, number>();
for (const [line, words] of SEARCH_SYNONYMS.entries()) {
  for (const word of words) if (!meanings.has(word)) meanings.set(word, line);
}

/** All that is said in place of a word or phrase, which it needn't contain itself; none when nothing is known of it. */
export const synonymsOf = (phrase: string): readonly string[] =>
  SEARCH_SYNONYMS[meanings.get(phrase) ?? -1] ?? [];

/** Words that the correction of a search takes for right, and offers. */
export const SEARCH_VOCABULARY: ReadonlySet<string> = new Set([
  ...SEARCH_SYNONYMS.flat(),
  ...COLOR_NAMES,
  "jewelry",
]);

/**
 * The rules for endings would spoil these: “news” would become “new” and “series” would become
 * “sery”.
 */
const UNCHANGING = new Set(["news", "series"]);
/**
 * Splitting an empty string gives one empty word, which the filter takes out, so text without
 * letters or digits has no tokens.
 */
const tokensOf = (text: string): string[] => normalizeSearchQuery(text).split(" ").filter(Boolean);

/**
 * Cuts endings by rule, without asking whether the result is a word; callers look it up beside the
 * original, so a wrong guess usually just finds nothing.
 */
function singularOf(word: string): string {
  if (word === "shoes") return "shoe";
  if (UNCHANGING.has(word)) return word;
  // Must come before the general rule for “s”, which would turn “parties” into “partie”. The
  // length keeps “ties” out, which becomes “tie” further down.
  if (word.length > 4 && word.endsWith("ies")) return `${word.slice(0, -3)}y`;
  if (/(ch|sh|x|z)es$/.test(word)) return word.slice(0, -2);
  // Words in “ss”, “us” and “is” stay whole, such as “glass” and “bus”, and so do words of three
  // letters, such as “gas”.
  return word.length > 3 && /[^sui]s$/.test(word) ? word.slice(0, -1) : word;
}
/**
 * Expects a singular, as `variantsOf` hands it over. A word that still ends in “s” is left alone,
 * so “glass” gets no second ending.
 */
function pluralOf(word: string): string {
  if (word === "footwear" || UNCHANGING.has(word)) return word;
  if (word.length > 2 && word.endsWith("y")) return `${word.slice(0, -1)}ies`;
  if (/(ch|sh|x|z)$/.test(word)) return `${word}es`;
  return word.endsWith("s") ? word : `${word}s`;
}

/** What a single word is also found by: its synonyms, then its own forms. */
export function searchWordVariants(word: string): string[] {
  // Normalising can make several words of one: “t-shirt” becomes “t shirt” and “monochrome”
  // becomes “black white”. Both therefore give an empty list, like any phrase.
  const [token, ...more] = tokensOf(word);
  return token && more.length === 0 ? variantsOf(token) : [];
}
/** The same of a word that is normalised. */
export function variantsOf(token: string): string[] {
  const singular = singularOf(token);
  const forms = [token, singular, pluralOf(singular)];
  // The typed word, its singular and its plural are all looked up, so “parties” finds the line
  // that has only “party”. Unknown forms drop out, while index 0 is kept, since `??` replaces only
  // null and undefined.
  const lines = forms.flatMap((form) => meanings.get(form) ?? []);
  // Where forms stand on different lines, the earliest wins: “woods” is on the line of “forest”
  // and “wood” on a later one, so “woods” brings forest words. The set removes repeats and keeps
  // the synonyms ahead of the forms.
  return [...new Set([...(lines.length > 0 ? SEARCH_SYNONYMS[Math.min(...lines)]! : []), ...forms])];
}

/**
 * Variants with at least this many letters may match inside a longer word; shorter ones must stand
 * alone. So “pets”, which is widened to “cat”, doesn't find “education”.
 */
const SHORTEST_PART = 4;
/** Whether a text speaks of all that a search asks for, be it in other words. */
export function softMatchesQuery(text: string, query: string): boolean {
  const asked = normalizeSearchQuery(query);
  return matchesVariants(normalizeSearchQuery(text), asked, asked.split(" ").filter(Boolean).map(variantsOf));
}
/** The same for many texts; all is normalised. */
export function matchesVariants(
  text: string,
  query: string,
  variants: readonly (readonly string[])[],
): boolean {
  // The whole query counts wherever it occurs, even inside a word and whatever its length. An
  // empty query is part of any text and so matches everything.
  if (text.includes(query)) return true;
  // Blanks at both ends let a short variant match the first and last word too.
  const words = ` ${text} `;
  return (
    variants.length > 0 &&
    variants.every((some) =>
      some.some((one) => words.includes(one.length >= SHORTEST_PART ? one : ` ${one} `)),
    )
  );
}

/** How many letters must be typed, left out, exchanged or swapped with their neighbours; none of them twice. */
export function damerauLevenshteinDistance(a: string, b: string): number {
  // Only three rows of the table are held: the current one and the two before it. Cell j of a row
  // is the distance between the first i letters of `a` and the first j of `b`.
  let beforeLast: number[] = [];
  // Turning nothing into the first j letters takes j insertions. With an empty `a` the loop
  // doesn't run, and this row already gives the length of `b`.
  let last = Array.from({ length: b.length + 1 }, (_, at) => at);
  for (let i = 1; i <= a.length; i++) {
    const row = [i];
    for (let j = 1; j <= b.length; j++) {
      const exchanged = last[j - 1]! + (a[i - 1] === b[j - 1] ? 0 : 1);
      row[j] = Math.min(last[j]! + 1, row[j - 1]! + 1, exchanged);
      // Two neighbours that changed places cost 1 and not 2, counted from the cell before both
      // letters. That makes “portriat” one step from “portrait”.
      if (i > 1 && j > 1 && a[i - 1] === b[j - 2] && a[i - 2] === b[j - 1]) {
        row[j] = Math.min(row[j]!, beforeLast[j - 2]! + 1);
      }
    }
    // The older row must be saved before `last` is overwritten, or swaps would be counted from the
    // wrong row.
    beforeLast = last;
    last = row;
  }
  return last[b.length]!;
}

/**
 * Looked up before anything is measured. “jewelery” is one letter away from both “jewelry” and
 * “jewellery”, which would be a tie and leave it as it is.
 */
const MISSPELLINGS = new Map([
  ["jewelery", "jewelry"],
  ["jewellry", "jewelry"],
  ["jewerly", "jewelry"],
  ["jewlery", "jewelry"],
]);
/** Right as they stand, although they look like a word above with a wrong letter. */
const LOOKALIKES = new Set(
  `bacon bench block branch brook brows brush chain chili clover college concrete creative crown curry earring elephant
  feather grape grass growing heard horse juicy lanes lightning lover maple marker parking pasted place plain plate poppy
  quite racket sample sheep shorts skate skirt spice spots stain stars stems storm story string sweet swing tides tires
  tourist trail while witch woven write`.split(/\s+/),
);
/** Whether somebody who types this means it. */
export const isKnownWord = (token: string): boolean =>
  [token, singularOf(token)].some((word) => SEARCH_VOCABULARY.has(word) || LOOKALIKES.has(word));

/**
 * The first limit is for the typed word, the second for the word put in its place. Four typed
 * letters, as in “lmap”, stay untouched, though a word of five may be mended to one of four.
 */
const SHORTEST_MENDED = 5;
const SHORTEST_OFFERED = 4;
/**
 * The least share of letters that must agree, measured on the longer word. Two steps in eight
 * letters give 1 - 2/8 = 0.75 and pass; two in seven would give 0.71 and fail.
 */
const LEAST_ALIKE = 0.74;

/**
 * Returns the token itself whenever it is in doubt, so the caller can tell a correction by
 * comparing the two.
 */
function correctToken(token: string): string {
  const known = MISSPELLINGS.get(token);
  if (known) return known;
  if (token.length < SHORTEST_MENDED || isKnownWord(token)) return token;
  const allowed = token.length >= 8 ? 2 : 1;
  // Starts one step beyond what is allowed, so a word must lie within the limit to become the
  // best.
  let best = { word: "", distance: allowed + 1 };
  let isClear = false;
  for (const word of SEARCH_VOCABULARY) {
    // The distance is at least the difference in length, so that test only saves work. The first
    // letter is a rule of its own: “nountain” is never compared with “mountain”.
    const isNear = Math.abs(word.length - token.length) <= allowed && word[0] === token[0];
    if (!isNear || word.length < SHORTEST_OFFERED) continue;
    const distance = damerauLevenshteinDistance(token, word);
    if (distance < best.distance) {
      best = { word, distance };
      // A nearer word settles earlier ties; an equally near one makes the choice unclear again.
      // The vocabulary is a set, so a word listed twice can't tie with itself.
      isClear = true;
    } else if (distance === best.distance) isClear = false;
  }
  const alike = 1 - best.distance / Math.max(token.length, best.word.length);
  return isClear && alike >= LEAST_ALIKE ? best.word : token;
}

export interface SearchCorrection {
  /**
   * Between 0.72 and 0.96. It falls with the number of words changed and doesn't tell how near
   * each one was.
   */
  confidence: number;
  correctedQuery: string;
  /**
   * One entry for each word of `originalQuery`, in the same order. An entry may itself contain a
   * blank, because the vocabulary has phrases.
   */
  correctedTokens: string[];
  /**
   * The normalised text, not the letters as they were typed.
   */
  originalQuery: string;
}

/** What somebody probably meant to type; null when nothing looks wrong, or several words could be meant. */
export function correctSearchQuery(text: string): SearchCorrection | null {
  const originalQuery = normalizeSearchQuery(text);
  if (!originalQuery) return null;
  const tokens = originalQuery.split(" ");
  const correctedTokens = tokens.map(correctToken);
  const correctedQuery = correctedTokens.join(" ");
  // Compared with the normalised text, so what normalising mends by itself is no correction: “Grey
  // Backround” has already become “gray background” and gives null.
  if (correctedQuery === originalQuery) return null;
  // At least 1 here, since the queries differ. One changed word gives 0.96, two give 0.9, and from
  // five on it stays at 0.72.
  const changed = correctedTokens.filter((token, at) => token !== tokens[at]).length;
  return {
    confidence: Math.max(72, 96 - 6 * (changed - 1)) / 100,
    correctedQuery,
    correctedTokens,
    originalQuery,
  };
}
