/*
 * Places a stored account card and fills its layers with the handle, bio, pictures and ground that
 * were given. `placeProfile` reads the arguments and looks up the media first, so an unknown id
 * fails before anything is on the canvas. It then passes the centre point and the known values to
 * `velkPlaceProfileFrame`, which places the frame in one step and fills it in a second. What
 * wasn't given stays as the stored card has it, and the notes in the answer say so.
 */
import { findFreePlacement } from "@canvas/tools";
import { ensureEntityKey } from "@document/commands";
import { fillWithAsset, layerFillsOf } from "@document/paints";
import type { AssetRecord } from "@document/sources";
import { type EditorWorld, hasComponent, PaintKind, setComponent } from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { layoutText } from "@picture/text";
import type { StoredFrame } from "@templates/presentation/ready-frame";
import { openFirstFrame } from "../methods/entities";
import { rememberPerson } from "../methods/selection";
import { referenceTo } from "../methods/template";
import { frameChildLayers } from "../methods/tree";
import { optionalNumberArg, optionalStringArg, PLACE, quoted } from "../protocol/arguments";
import type { ToolCall } from "../protocol/call";
import type { ToolArguments } from "../protocol/tool";
import { GAP, readGround } from "./layouts";

function requireMedia(world: EditorWorld, value: unknown, name: string) {
  // Ids are looked up as text, so a number works as well. A sound is refused like an unknown id,
  // since only pictures and videos can fill a layer.
  const asset = world.assets.get(String(value));
  if (!asset || !["IMAGE", "VIDEO"].includes(asset.type))
    throw new Error(`${name}: no picture or video ${quoted(value)} in Media (list_media)`);
  return asset;
}

/** What is known of an account. */
interface ProfileOverrides {
  name: string | undefined;
  handle: string | undefined;
  bio: string | undefined;
  ground: number | undefined;
  avatar: AssetRecord | undefined;
  photo: AssetRecord | undefined;
}

/** Places the card of an account around a point, and fills in what is known. */
async function velkPlaceProfileFrame(
  world: EditorWorld,
  call: ToolCall,
  profile: StoredFrame,
  middle: Point,
  { name, handle, bio, ground, avatar, photo }: ProfileOverrides,
): Promise<number> {
  // Has to run before placing, as `giveBack` is handed the new frame afterwards.
  const giveBack = rememberPerson(world);
  const frame = await call.adopt(`Add ${profile.name}`, () => profile.place(world, middle));
  if (frame === null) throw new Error(`Could not place ${profile.name}`);
  giveBack(frame);
  openFirstFrame(world, frame);
  const { Chars, Color, Name, Paint } = world.components;
  const layers = frameChildLayers(world, frame);
  // Layers are found by their exact names in the stored card, and the first match wins. A renamed
  // layer gives undefined, which `write` and `show` pass over silently.
  const layerOf = (wanted: string) => layers.find((layer) => Name[layer] === wanted);
  await call.edit("fill profile", () => {
    // Empty text is skipped too, so a blank handle never wipes the card's own words. The layout
    // runs after the characters are set, because it measures the new text.
    const write = (layer: number | undefined, chars: string | undefined) => {
      if (layer === undefined || !chars || !hasComponent(world, layer, Chars)) return;
      setComponent(world, layer, Chars, chars);
      layoutText(world, layer);
    };
    // Only the layer's first fill takes the picture; a layer without fills stays as it is.
    const show = (layer: number | undefined, asset: AssetRecord | undefined) => {
      const [fill] = layer === undefined ? [] : layerFillsOf(world, layer);
      if (layer !== undefined && fill !== undefined && asset) fillWithAsset(world, layer, fill, asset);
    };
    write(layerOf("Name"), handle);
    write(layerOf("Line"), bio);
    show(layerOf("Avatar"), avatar);
    show(layerOf("Background image"), photo);
    // The ground recolours the first solid fill of the frame. A frame without one keeps its look.
    const own = layerFillsOf(world, frame).find((fill) => Paint[fill] === PaintKind.SOLID);
    if (ground !== undefined && own !== undefined) setComponent(world, own, Color, ground);
    if (name) setComponent(world, frame, Name, name);
    ensureEntityKey(world, frame);
  });
  return frame;
}

/** Places the card of an account as an assistant asks for it. */
export async function placeProfile(
  world: EditorWorld,
  call: ToolCall,
  profile: StoredFrame,
  args: ToolArguments,
) {
  const { width, height, name, slug } = profile;
  const ground = readGround(args.ground);
  const avatar = args.avatar === undefined ? undefined : requireMedia(world, args.avatar, "avatar");
  const [first] = Array.isArray(args.images) ? args.images : [];
  const takesPhoto = slug === "instagram-profile-02";
  // The image is looked up only for the profile that shows a photo. For the other even an unknown
  // id does no harm and only leads to a note.
  const photo = first !== undefined && takesPhoto ? requireMedia(world, first, "images[0]") : undefined;
  const handle = optionalStringArg(args.handle)?.trim();
  const bio = optionalStringArg(args.bio)?.trim();
  const [x, y] = [optionalNumberArg(args.x, "x", PLACE), optionalNumberArg(args.y, "y", PLACE)];
  const corner = x !== undefined && y !== undefined ? { x, y } : findFreePlacement(world, width, height, GAP);
  // `place` wants the middle, while x and y name the top left corner. With x 100 and a width of
  // 800 the middle lies at 500.
  const middle = { x: corner.x + width / 2, y: corner.y + height / 2 };
  const known = { name: optionalStringArg(args.name), handle, bio, ground, avatar, photo };
  const frame = await velkPlaceProfileFrame(world, call, profile, middle, known);
  const { Name } = world.components;
  const notes = [
    first !== undefined && !takesPhoto && "Profile 01 has no photo — images ignored",
    !handle && 'no handle given — the card still says "yourname"',
    !avatar && "no avatar given — the avatar is a grey circle",
  ].filter((note) => typeof note === "string");
  return {
    frame_id: frame,
    layout: name,
    image_ref: referenceTo(world, frame),
    layers: frameChildLayers(world, frame).map((id) => ({ id, name: Name[id] })),
    ...(notes.length && { notes }),
  };
}
