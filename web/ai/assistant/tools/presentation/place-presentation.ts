/*
 * Turns one request for a social presentation into a frame on the canvas with its cards filled.
 * The tool matches the layout's name, hands the profile layouts to `placeProfile` and sends the
 * rest through `placeLayout`. That one first reads and checks the arguments, so bad input is
 * refused before the canvas changes, then finds room, places the layout and gives keys to the
 * frames involved. The answer pairs the cards with their images, and notes tell the assistant
 * which of its wishes had no effect.
 */
import { findFreePlacement } from "@canvas/tools";
import { ensureEntityKey } from "@document/commands";
import { type EditorWorld, isLive, noneOf, queryEntities } from "@document/world/core";
import { PROFILE_FRAMES } from "@templates/presentation/profile-frames";
import { velkPlacePresentation } from "@templates/presentation/social";
import {
  type CarouselMotionId,
  isPost,
  type Phone,
  presentationTemplateOf,
  type SocialLayout,
  type SocialOptions,
  velkResolveLayout,
} from "@templates/presentation/social-layouts";
import { openFirstFrame } from "../methods/entities";
import { rememberPerson } from "../methods/selection";
import { imageRefs, keepKeys, referenceTo } from "../methods/template";
import { frameChildLayers, solidFillOf } from "../methods/tree";
import {
  colorToHex,
  optionalNumberArg,
  optionalStringArg,
  PLACE,
  quoted,
  taughtWords,
  type Words,
  wordArg,
} from "../protocol/arguments";
import type { ToolCall } from "../protocol/call";
import { number, objectSchema, type Tool, type ToolArguments, text, toolTextResult } from "../protocol/tool";
import { describedLayouts, GAP, matchLayoutName, PRESENTATION_LAYOUT_LIST, readGround } from "./layouts";
import { placeProfile } from "./place-profile";

const PHONES: Words<Phone> = [
  ["black", "black"],
  ["silver", "silver"],
];
const THEMES: Words<"light" | "dark"> = [
  ["light", "light"],
  ["dark", "dark"],
];
/**
 * The value is the first side divided by the second, so "3:4" becomes 0.75.
 */
const ASPECTS: Words<number> = [
  ["3:4", 3 / 4],
  ["1:1", 1],
];
/**
 * Six words lead to three ids: "glide" gives the same motion as "linear", "settle" as "ease-out"
 * and "swing" as "ease-in-out".
 */
const MOTIONS: Words<CarouselMotionId> = [
  ["linear", "linear"],
  ["ease-out", "ease-out"],
  ["ease-in-out", "ease-in-out"],
  ["glide", "linear"],
  ["settle", "ease-out"],
  ["swing", "ease-in-out"],
];

const words = (list: Words<unknown>) => ({ type: "string" as const, enum: taughtWords(list) });

/** The pictures of each card; a card of its own may have several. */
function cardImages(world: EditorWorld, images: unknown): (string | string[])[] {
  // Anything but a list counts as no images, which leaves the cards with their placeholders.
  const given: unknown[] = Array.isArray(images) ? images : [];
  // A nested list stays nested, while a single image is wrapped for `imageRefs` and unwrapped
  // again. The result therefore has one entry for each card, and an image's index remains the
  // card's index.
  return given.map((image) =>
    Array.isArray(image) ? imageRefs(world, image) : imageRefs(world, [image])[0]!,
  );
}

/** How far the red, green and blue of two colours are from each other. */
function colorDistance(one: string, other: string): number {
  // Reads the pairs of digits after the "#", so both colours must have the form #rrggbb; a short
  // #fff would give NaN. Between #ffffff and #f0f0f0 each channel differs by 15, which makes a
  // distance of about 26.
  const channels = (hex: string) => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  const against = channels(other);
  return Math.hypot(...channels(one).map((value, channel) => value - against[channel]!));
}

/** Refuses a ground into which a card would melt: frames show with their own. */
function refuseMelting(world: EditorWorld, ground: string, images: readonly unknown[]): void {
  for (const [at, image] of images.flat().entries()) {
    // Only a number can be a frame's id here. Media ids are strings and pass without a check, as
    // do frames that are gone or have no solid fill.
    const own = typeof image === "number" && isLive(world, image) ? solidFillOf(world, image) : undefined;
    // White on #f0f0f0 is about 26 apart and refused; white on #e0e0e0 is about 54 apart and
    // accepted.
    if (own && colorDistance(ground, own) < 40)
      throw new Error(
        `ground ${ground} is card ${at + 1}'s own background (${own}) — it blends into the ground. Pick a ground that contrasts with EVERY card (another brand colour, a light neutral, black)`,
      );
  }
}

/** What was asked for that a layout doesn't have. */
function notesOn(layout: SocialLayout, count: number, options: SocialOptions): string[] {
  const { name, card, motion, single } = layout;
  const given = options.images?.length ?? 0;
  const isStory = !isPost(card);
  // Each entry is either a sentence or the falsy rest of its condition, and the filter at the end
  // keeps the sentences. `counts` is compared with undefined because false is a real wish, for the
  // clean icon row.
  return [
    options.phone && !card.phone && `${name} has no phones — phone ignored (pick a phone layout)`,
    options.theme && isStory && "theme is for post cards — ignored on stories",
    options.postAspect && isStory && "post_aspect is for posts — ignored",
    options.motion && !motion && "motion is for carousels — ignored",
    options.counts !== undefined && isStory && "counts is for post cards — ignored",
    single !== "all" &&
      given > count &&
      `${name} holds ${count} — ${given - count} image(s) left out; use a bigger layout or a second one`,
    motion && given > 0 && given < 3 && "a carousel needs 3+ images — the rest show placeholders",
    !given && "no images given — the cards show numbered placeholders",
  ].filter((note) => typeof note === "string");
}

/**
 * Deleted frames still exist as entities, so they have to be left out by name of the component.
 */
const framesOf = (world: EditorWorld): readonly number[] => {
  const { Deleted, Scene } = world.components;
  return queryEntities(world, [Scene, noneOf(Deleted)]);
};

/**
 * The cards of a row are layers of its frame; a carousel shows frames that stand below it, which weren't there `before`.
 * Each with what it shows.
 */
function cardsOf(
  world: EditorWorld,
  frame: number,
  { card, motion, single }: SocialLayout,
  images: SocialOptions["images"] = [],
  before: ReadonlySet<number>,
) {
  const { Name, Position } = world.components;
  // Where one card takes all images, several come back as the whole list and a single one as
  // itself. Otherwise the card at an index gets the image at that index, or null where there are
  // fewer images than cards.
  const imageAt = (at: number) => ({
    image: (single === "all" && images.length > 1 ? images : images[at]) ?? null,
  });
  if (!motion) {
    // The cards are told from the frame's other layers by how their names begin. Renaming them in
    // a layout would empty this list, and their order must be that of the images.
    const cards = frameChildLayers(world, frame).filter((eid) => /^(Post|Story)/.test(Name[eid] ?? ""));
    return { cards: cards.map((layer_id, at) => ({ layer_id, name: Name[layer_id], ...imageAt(at) })) };
  }
  // The placing call returns only the main frame, so the carousel's other frames are found as
  // those that are new since `before`. Sorting them from left to right restores the order in which
  // they are paired with the images.
  const frames = framesOf(world)
    .filter((eid) => eid !== frame && !before.has(eid))
    .sort((a, b) => (Position.x[a] ?? 0) - (Position.x[b] ?? 0))
    .map((frame_id, at) => ({ frame_id, name: Name[frame_id], ...imageAt(at) }));
  return isPost(card) ? { post_frames: frames } : { story_frames: frames };
}

async function placeLayout(world: EditorWorld, call: ToolCall, known: SocialLayout, args: ToolArguments) {
  const groundColor = readGround(args.ground);
  // Reading the colour and writing it out again gives one spelling, which `colorDistance` depends
  // on.
  const ground = groundColor === undefined ? undefined : colorToHex(groundColor);
  const given = Array.isArray(args.images) ? args.images : [];
  // Takes the images as they were given, while a frame is still a bare number; `cardImages` turns
  // them into references further down.
  if (ground) refuseMelting(world, ground, given);
  const [x, y] = [optionalNumberArg(args.x, "x", PLACE), optionalNumberArg(args.y, "y", PLACE)];
  const handle = optionalStringArg(args.handle);
  const avatar = args.avatar === undefined ? undefined : imageRefs(world, [args.avatar])[0];
  // The `wordArg` and text readings happen before anything is placed, so a word that is refused
  // leaves no half-made presentation. The account is added only with a handle or an avatar,
  // otherwise the layout keeps its own.
  const options: SocialOptions = {
    images: cardImages(world, given),
    phone: wordArg(args.phone, "phone", PHONES),
    theme: wordArg(args.theme, "theme", THEMES),
    postAspect: wordArg(args.post_aspect, "post_aspect", ASPECTS),
    motion: wordArg(args.motion, "motion", MOTIONS),
    counts: typeof args.counts === "boolean" ? args.counts : undefined,
    ground,
    name: optionalStringArg(args.name),
    caption: optionalStringArg(args.caption),
    ...((handle || avatar) && { account: { name: handle, avatar } }),
  };
  // The resolved layout has the size and card count for these options and serves for finding room
  // and listing cards. `known` is kept beside it for the name, the slug and the notes.
  const layout = velkResolveLayout(known, options);
  // A position counts only when both x and y are given; one alone is ignored and a free place is
  // sought.
  const position = x !== undefined && y !== undefined ? { x, y } : freeRoom(world, layout);
  // Both this and the snapshot of frames below must come before placing: afterwards the new frames
  // could no longer be told from the old.
  const giveBack = rememberPerson(world);
  const before = new Set(framesOf(world));
  const frame = await call.adopt(`Add ${known.name}`, () =>
    velkPlacePresentation(world, known.slug, null, { ...options, position }),
  );
  if (frame === null) throw new Error(`Could not place ${known.name}`);
  // Cards refer to frames by key, so the frames shown and the new one are given keys in an edit of
  // their own. A card may hold several images, hence the flattening.
  await call.edit("show frames", () => {
    keepKeys(world, [...(options.images ?? []), avatar ?? ""].flat());
    ensureEntityKey(world, frame);
  });
  giveBack(frame);
  openFirstFrame(world, frame);
  const notes = notesOn(known, layout.count, options);
  return {
    frame_id: frame,
    layout: known.name,
    image_ref: referenceTo(world, frame),
    ...cardsOf(world, frame, layout, options.images, before),
    ...(notes.length && { notes }),
  };
}

/** Where a layout has room, with the frames that a carousel shows below it. */
function freeRoom(world: EditorWorld, { width, height, count, motion }: SocialLayout) {
  // A carousel needs room for at least 580 per card and 1260 more in height. With 5 cards and a
  // width of 1080 the box is 2900 wide.
  const box = motion
    ? { width: Math.max(width, 580 * count), height: height + 160 + 1100 }
    : { width, height };
  const corner = findFreePlacement(world, box.width, box.height, GAP);
  // Centres the layout in the wider box: with 2900 and 1080 it moves 910 to the right of the
  // corner. Without motion the two widths are equal and nothing moves.
  return { x: Math.round(corner.x + (box.width - width) / 2), y: Math.round(corner.y) };
}

export const placePresentationTool: Tool = {
  name: "place_presentation",
  kind: "edits",
  description: `Present the user's posts, stories or account as a finished Instagram presentation in ONE call, with their media already in each card. Use it for any ask to show something on Instagram; never build that from frames or one card at a time. Layouts: ${describedLayouts}. Images: one for each card, in order; a layout with one card takes all of them as a post's slides (2–4 is best) or a story run (3–5). A row shows as many cards as images up to its count, a carousel one card per image (3–12).`,
  inputSchema: objectSchema(
    {
      layout: text('such as "Instagram Story 09"'),
      images: {
        type: "array",
        items: { type: ["string", "number", "array"] },
        description:
          "per card in order a media id, or a frame id to show that frame live; for Profile 02 the background photo",
      },
      phone: words(PHONES),
      theme: words(THEMES),
      post_aspect: words(ASPECTS),
      counts: {
        type: "boolean",
        description: "posts: show the counts and the liked heart, or a clean icon row",
      },
      motion: {
        ...words(MOTIONS),
        description: "carousels: a constant drift, a quick start that settles, or punchy",
      },
      ground: text("always pass it, from the user's branding; hex"),
      handle: text("without @"),
      avatar: { type: ["string", "number"], description: "the logo or mark as a media id" },
      bio: text("one line of at most 26 characters, unless the user gives one"),
      caption: text("only where the layout shows one"),
      name: text("the frame's name"),
      x: number(),
      y: number(),
    },
    ["layout"],
  ),
  async run(world, args, call) {
    const asked = String(args.layout ?? "").trim();
    const found = matchLayoutName(asked);
    if (!found) {
      const names = PRESENTATION_LAYOUT_LIST.map(({ name }) => name).join(", ");
      throw new Error(`No layout ${quoted(asked)}. Layouts: ${names}`);
    }
    // Profiles are stored frames and not social layouts, so they must branch off here. The lookup
    // below counts on a template for each remaining slug.
    const profile = PROFILE_FRAMES.find(({ slug }) => slug === found.slug);
    if (profile) return toolTextResult(await placeProfile(world, call, profile, args));
    return toolTextResult(await placeLayout(world, call, presentationTemplateOf(found.slug)!, args));
  },
};
