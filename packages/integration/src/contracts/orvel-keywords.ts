/** What the wall has to offer, each with what somebody who looks for it may want to see, too. */
const LINES = `
Packaging: bottle, label, mockup
Poster: typography, halftone, graphic
Typography: poster, lettering, editorial
Branding: business cards, packaging, letter
Editorial: magazine, layout, book cover
Mockup: packaging, phone mockup, frame
Product photography: packaging, podium, soft light
Skincare: cosmetics, spa, bottle
Perfume: bottle, luxury, dark
Still life: vase, fruit, shadow
Ceramics: vase, cup, handmade
Interior: living room, lamp, chair
Furniture: chair, lamp, sofa
Architecture: facade, stairs, arch
Aerial view: beach, fields, islands
Landscape: mountains, forest, lake
Mountains: mist, layers, paper landscape
Sunset: sea, evening, pink sky
Night city: neon, skyline, rain
Neon: neon sign, night, pink
Space: moon, planet, rocket
Beach: sea, parasol, surfing
Swimming pool: summer, water, turquoise
Underwater: whale, submarine, reef
Botanical: leaves, houseplant, pressed leaves
Flowers: tulips, sunflower, bouquet
Food: breakfast, fruit, dessert
Fruit: citrus, pattern, still life
Coffee: cup, latte, packaging
Drinks: cocktail, smoothie, iced tea
Portrait: illustration, character, silhouette
Illustration: portrait, poster, leaves
3D: character, chrome, abstract
Character: 3d character, avatar, clay
Animals: cat, bird, cute
Abstract: gradient, waves, chrome
Gradient: blur, grain, pastel
Texture: fabric, marble, terrazzo
Fabric: silk, velvet, knit
Pattern: geometric, tiles, fruit pattern
Geometric: shapes, circles, bauhaus
Paper: paper cut, folded paper, layers
Map: topographic map, lines, city map
Retro: radio, camera, poster
Minimal: calm, background, white
Pastel: gradient, soft, sweets
Technology: phone, laptop, circuit
User interface: app, phone, screen
Music: record, headphones, concert
Fashion: handbag, jewelry, clothes
Jewelry: gold, pearls, earrings
Vehicles: car, van, bicycle
Travel: suitcase, islands, hiking
Sports: tennis, running, basketball
Yoga: meditation, spa, balance
Workspace: desk, notebook, meeting
Party: balloons, gift, cake
Holographic: iridescent, chrome, rainbow
Black and white: moon, stairs, circles
Japanese: sushi, bonsai, waves
`;

/**
 * One line of the table above, split up: "Poster: typography, halftone, graphic" gives the label
 * "Poster" and three related words.
 */
export interface Keyword {
  label: string;
  /**
   * In the order of the line, and written in lower case while labels begin with a capital, so
   * matching one against the other has to ignore case. A related word needs no line of its own:
   * "lamp" has none.
   */
  related: readonly string[];
}

/**
 * Built once, when the module loads, in the order of the table. The trim takes off the line breaks
 * next to the backticks; without it the first and last lines would be empty, have no second part,
 * and make the split of the related words throw on import.
 */
export const SEARCH_KEYWORDS: readonly Keyword[] = LINES.trim()
  .split("\n")
  .map((line) => {
    // The cast is a promise that nothing checks: each line needs one colon followed by a space. A
    // second one would cut off whatever comes after it.
    const [label, related] = line.split(": ") as [string, string];
    // Splits at comma and space, so "business cards" stays one entry.
    return { label, related: related.split(", ") };
  });
