/**
 * Turns the colour words in a search into shades to look for. Each table row is packed into two
 * strings, which `family` unpacks once as the module loads, and both the flat list of names and
 * the search read the resulting table. A search settles on a single family, even when it names
 * several, and answers with that family's shades or an empty list.
 */
export interface ColorFamily {
  label: string;
  aliases: readonly string[];
  /** "#rrggbb", from dark to light. */
  variants: readonly string[];
}

const family = (names: string, variants: string): ColorFamily => {
  // The split is on a comma and a space, so a name may hold a space itself, as "navy blue" does.
  // The first name becomes the label.
  const [label, ...aliases] = names.split(", ") as [string, ...string[]];
  return { label, aliases, variants: variants.split(" ").map((digits) => `#${digits}`) };
};

/** What people call colours. Of two names that fit a search equally well, the first one counts. */
export const COLOR_FAMILIES: readonly ColorFamily[] = [
  family("red, scarlet", "7f1d1d 991b1b b91c1c dc2626 ef4444 f87171"),
  family("crimson", "5f0715 7f1020 991b2f b5122d dc143c e11d48"),
  family("burgundy, maroon", "3f111d 581c2a 6d1f2c 7f2438 9f3048 b9465d"),
  family("orange, coral", "7c2d12 9a3412 c2410c ea580c f97316 fb923c"),
  family("amber, honey", "78350f 92400e b45309 d97706 f59e0b fbbf24"),
  family("yellow, gold, golden", "713f12 a16207 ca8a04 eab308 facc15 fde047"),
  family("green, lime", "14532d 166534 15803d 16a34a 22c55e 86efac"),
  family("emerald, emerald green", "064e3b 065f46 047857 059669 10b981 34d399"),
  family("olive, moss", "3f3f16 525c1d 6b7d2a 7f8f33 9cae45 bac764"),
  family("sage", "3f5137 5f734f 738a62 87a878 a3bc92 c0d3b2"),
  family("mint", "14532d 047857 10b981 34d399 6ee7b7 a7f3d0"),
  family("teal", "134e4a 115e59 0f766e 0d9488 14b8a6 5eead4"),
  family("cyan, turquoise, aqua", "164e63 155e75 0e7490 0891b2 06b6d4 67e8f9"),
  family("blue", "1e3a8a 1d4ed8 2563eb 3b82f6 60a5fa 93c5fd"),
  family("navy, navy blue", "020617 0f172a 172554 1e3a8a 1d4ed8 2563eb"),
  family("indigo", "312e81 3730a3 4338ca 4f46e5 6366f1 818cf8"),
  family("purple, violet", "581c87 6b21a8 7e22ce 9333ea a855f7 c084fc"),
  family("lavender", "6d5a9f 7c6bbd 8b7bd1 a78bfa c4b5fd ddd6fe"),
  family("magenta", "86198f a21caf c026d3 d946ef e879f9 f0abfc"),
  family("pink, rose", "831843 9d174d be185d db2777 ec4899 f9a8d4"),
  family("brown, tan, copper, rust", "3f2415 5c321d 7c4524 8b5a35 a66a3f c49a6c"),
  family("beige, cream, nude, ivory", "8a755f ad967a c8b391 d8c4a8 e6d6bd f3ead8"),
  family("gray, grey, silver, slate, charcoal", "1f2937 374151 4b5563 6b7280 9ca3af d1d5db"),
  family("black", "030303 0a0a0a 111111 18181b 27272a 3f3f46"),
  family("white", "d6d3d1 e5e5e5 eeeae2 f4f4f1 fafaf9 ffffff"),
];

export const COLOR_NAMES: readonly string[] = COLOR_FAMILIES.flatMap(({ label, aliases }) => [
  label,
  ...aliases,
]);

export interface ColorVariant {
  hex: string;
  label: string;
  /** The name that was found in the search. */
  token: string;
}

/** Shades of the colour that a search names; the longest name counts. */
export function colorVariantsForName(query: string, count = 6): ColorVariant[] {
  // Spaces at both ends let a name match whole words only: "Navy-Blue" becomes " navy blue ",
  // while "tan" isn't found in " tangerine ".
  const words = ` ${query
    .toLowerCase()
    .replace(/[^a-z\d]+/g, " ")
    .trim()} `;
  let best: { family: ColorFamily; token: string; score: number } | undefined;
  for (const family of COLOR_FAMILIES) {
    for (const token of [family.label, ...family.aliases]) {
      // Ten points a letter put length first, and the extra point only decides between names of
      // equal length: "navy blue" gets 90, against 41 each for "navy" and "blue".
      const score = 10 * token.length + (token === family.label ? 1 : 0);
      // A tie must not replace the earlier find, so the order of the table matters: "navy blue"
      // aside, "navy and blue" gives blue.
      if (words.includes(` ${token} `) && score > (best?.score ?? 0)) best = { family, token, score };
    }
  }
  if (!best) return [];
  const { family: found, token } = best;
  // Counts from the dark end, so a small `count` leaves out the lightest shades.
  return found.variants.slice(0, count).map((hex) => ({ hex, label: found.label, token }));
}
