/*
 * Looks through the templates drawn in a frame for ones that would look wrong, and pairs each
 * issue with a fix worded as a tool call or as advice. The entry point at the end walks the
 * outline to match each template with the frame it lies in, describes it once and hands that
 * description to a row of independent checks. These return bare issues, on which the entry point
 * puts the template's id. The checks share no state, so their order only settles the order of the
 * issues.
 */
import { findEntityByKey, getEntityPixelSize, referencedFrameKey } from "@document/commands";
import type { EditorWorld } from "@document/world/core";
import { type TemplateParams, templates } from "@document/world/templates";
import { FAMILIES } from "@templates/families/index";
import { mockupRigOf } from "@templates/scenes/rigs/rigs";
import { describeTemplate, framesShownIn } from "../assistant/tools/methods/template";
import { solidFillOf, type TreeOutlineNode } from "../assistant/tools/methods/tree";
import { SAME_COLOR } from "./brand";
import { colorDifference, contrastRatio } from "./colours";
import { type CheckIssue, toolCall } from "./finding";

type Described = Awaited<ReturnType<typeof describeTemplate>>;
/**
 * The checks leave the layer out, since it is the same for all of them: velkTemplateIssues adds it
 * at the end.
 */
type Finding = Omit<CheckIssue, "layer_id">;

const plural = (count: number) => (count > 1 ? "s" : "");

/**
 * Compares the frame's length with whole loops, both in frames. A loop of 4 s at 30 frames a
 * second is 120 frames: a length of 300 leaves a rest of 60, and 2.5 loops round to 3, so the fix
 * asks for 360. The id is that of the frame to be resized, not of the template.
 */
function checkLoop(
  named: string,
  { family, params }: Described,
  { eid, length, rate }: { eid: number; length: number; rate: number },
): Finding[] {
  const known = FAMILIES.get(family);
  if (!known?.isSeamless || !length) return [];
  const seconds = known.loopSec(params);
  const loop = Math.max(1, Math.round(seconds * rate));
  const rest = length % loop;
  // The rest is measured to the nearer whole loop, so 119 and 121 frames both pass for a loop of
  // 120. A frame shorter than half a loop isn't reported either.
  if (length < loop / 2 || Math.min(rest, loop - rest) <= 1) return [];
  const loops = Math.max(1, Math.round(length / loop));
  return [
    {
      issue: `${named} loops every ${(loop / rate).toFixed(2)} s but the frame is ${(length / rate).toFixed(2)} s — it cuts mid-loop and jumps when it repeats`,
      fix: `make the frame exactly ${loops * loop} frames (${loops} loop${plural(loops)}): ${toolCall("update_layer", { layer_id: eid, duration: loops * loop })}`,
    },
  ];
}

/** The frames that a template shows. */
const cardsOf = (world: EditorWorld, { images }: Described): number[] => framesShownIn(world, images);

function checkCards(named: string, world: EditorWorld, template: Described, ground?: string): Finding[] {
  const { fadeBg } = template.params as TemplateParams;
  const own = typeof fadeBg === "string" && /^#[\da-f]{6}/i.test(fadeBg) ? fadeBg : undefined;
  // The template's own ground goes first, then the fill of its frame, and the fade colour only
  // where that is missing, too. A ground that isn't a hex colour can't be compared.
  const background = template.ground.startsWith("#") ? template.ground : (ground ?? own);
  if (!background || template.family === "mockup01") return [];
  // What a template draws covers the colour of its frame.
  const fills = cardsOf(world, template)
    .filter((card) => templates.hostKind(world, card) === null)
    .flatMap((card) => solidFillOf(world, card) ?? []);
  const melting = fills.filter((fill) => colorDifference(fill, background) < SAME_COLOR).length;
  if (!melting) return [];
  // Rates a ground by the card it contrasts with least. With one white and one #101010 card, these
  // two grounds each fail against their own twin, so the grey comes first. The fills can't be
  // empty here, as a melting card was found among them.
  const apart = (color: string) => Math.min(...fills.map((fill) => contrastRatio(fill, color)));
  const [best] = ["#ffffff", "#f4efe4", "#808080", "#101010"].sort((a, b) => apart(b) - apart(a));
  return [
    {
      issue: `${melting} card${plural(melting)} in ${named} ha${melting > 1 ? "ve" : "s"} the same colour as the background (${background}) — they dissolve into it`,
      fix: `${toolCall("update_template", { frame_id: template.eid, ground: best })}, or another ground that contrasts with every card`,
    },
  ];
}

function checkVariety(named: string, { family, images }: Described): Finding[] {
  const pieces = new Set(images).size;
  if (family !== "grid01" || pieces >= 8) return [];
  return [
    {
      issue: `${named} shows the same ${pieces} piece${pieces === 1 ? "" : "s"} over and over — a grid needs many different ones`,
      fix: "use at least 8 different pieces, or present the few you have with a carousel or a single layout instead",
    },
  ];
}

/** Screens without a picture, and pictures that were deleted since. */
function checkPictures(named: string, world: EditorWorld, { family, images }: Described): Finding[] {
  // A reference to a frame is looked up by its key; whatever isn't one is taken for the id of a
  // media asset.
  const isThere = (image: string): boolean => {
    const key = referencedFrameKey(image);
    return key === null ? world.assets.has(image) : findEntityByKey(world, key) !== null;
  };
  const gone = images.filter((image) => !isThere(image)).length;
  const fix = "give it others: update_template takes images, media ids or the image_ref that get_frame tells";
  // If 2 of 5 are gone, the 2 are reported. With all of them gone, or no images to begin with (0 <
  // 0 fails as well), only mockup01 is reported, as an empty screen.
  if (gone < images.length)
    return gone
      ? [{ issue: `${gone} of the pictures in ${named} ${gone > 1 ? "are" : "is"} gone`, fix }]
      : [];
  return family === "mockup01" ? [{ issue: `${named} has an empty screen`, fix }] : [];
}

const isSet = (params: TemplateParams, asset: string, mode: string): boolean =>
  Boolean(params[asset]) || (typeof params[mode] === "string" && params[mode] !== "none");

function checkMockup(named: string, world: EditorWorld, template: Described): Finding[] {
  const { params, family } = template;
  if (family !== "mockup01" || typeof params.device !== "string") return [];
  const screen = FAMILIES.get(family)?.slotShape?.(params, 0);
  const issues: Finding[] = [];
  const [card] = cardsOf(world, template);
  const size = card === undefined ? null : getEntityPixelSize(world, card);
  // Drawn screens and plain cards take any shape.
  if (screen && size?.width && size.height) {
    const [wanted, shape] = [screen.width / screen.height, size.width / size.height];
    // Compared as a quotient, so 8 % is relative to the device's shape: content of 1080×1920 is
    // 0.56, which on a screen of 0.46 gives 1.22 and is reported.
    if (Math.abs(shape / wanted - 1) > 0.08)
      issues.push({
        issue: `${named}'s screen is ${wanted.toFixed(2)} wide-per-tall but its content is ${size.width}×${size.height} (${shape.toFixed(2)}) — it is cropped or squeezed on the device`,
        fix: `make the screen content its own frame at the device's shape (${mockupRigOf(params).label}: ${wanted.toFixed(3)} wide per tall), designed for that screen — not a Story/post frame`,
      });
  }
  const isPost = params.device === "post";
  if ((isPost || params.device === "story") && !isSet(params, "storyAvatar", "storyAvatarMode"))
    issues.push({
      issue: `${named} has an empty profile picture`,
      fix: 'set the avatar to the brand mark (storyAvatar = a media id, or storyAvatarMode "color" with the brand colour)',
    });
  if (!isPost) return issues;
  // One face that is set is enough to pass. An absent postLikedBy counts as switched on, as only
  // false turns the row off.
  const hasFaces = [1, 2, 3].some((face) => isSet(params, `postFace${face}Asset`, `postFace${face}Mode`));
  if (params.postLikedBy !== false && !hasFaces)
    issues.push({
      issue: `${named}'s "Liked by" row shows grey placeholder faces`,
      fix: "give it three faces (postFace1Asset…postFace3Asset — photos, e.g. from search_stock) or switch the row off (postLikedBy: false)",
    });
  if (
    params.postName === "account" ||
    (params.postLikedBy !== false && params.postLikedByName === "another account")
  )
    issues.push({
      issue: `${named} still says "account" / "another account"`,
      fix: "set postName to the brand handle and postLikedByName to a real-looking name",
    });
  return issues;
}

/** A template in a frame that stands on a box of another colour. */
function checkGround(named: string, { eid, ground, ...size }: Described, frame: TreeOutlineNode): Finding[] {
  // A unit of slack: in a frame 1080 wide, a template of 1079 still fills it. If the frame has no
  // size, both comparisons are false and nothing is reported.
  const isPart = eid !== frame.eid && (size.width < frame.width! - 1 || size.height < frame.height! - 1);
  if (!isPart || !frame.fill || !ground.startsWith("#") || colorDifference(ground, frame.fill) < 6) return [];
  return [
    {
      issue: `${named} stands on a ${ground} box in a ${frame.fill} frame`,
      fix: toolCall("update_template", { frame_id: eid, ground: frame.fill }),
    },
  ];
}

/** A template with the frame that it lies in. */
interface Hosted {
  eid: number;
  frame: TreeOutlineNode;
}

/** The templates of a frame, and of the shots in it. */
function templatesIn(node: TreeOutlineNode, frame: TreeOutlineNode): Hosted[] {
  // A scene or frame becomes the host of what lies in it; other nodes pass on the host they were
  // given. A template is paired with the host around it, save for the root, which is handed in as
  // its own.
  const around = node.kind === "scene" || node.kind === "frame" ? node : frame;
  const inside = (node.children ?? []).flatMap((child) => templatesIn(child, around));
  return node.template ? [{ eid: node.eid, frame }, ...inside] : inside;
}

/** What is wrong with the templates of a frame. */
export async function velkTemplateIssues(world: EditorWorld, frame: TreeOutlineNode): Promise<CheckIssue[]> {
  const { duration: lengths, start: starts } = world.components.Computed;
  const length = lengths[frame.eid] ?? 0;
  // One that plays for a part of the film doesn't begin anew.
  const lasts = (host: Hosted) =>
    host.eid === frame.eid ||
    (host.frame === frame && lengths[host.eid]! >= length && starts[host.eid]! <= (starts[frame.eid] ?? 0));
  const found = templatesIn(frame, frame).map(async (host) => {
    const { eid } = host;
    // A template that can't be described is left out, so that one rejection doesn't make
    // Promise.all lose the issues of the others.
    const template = await describeTemplate(world, eid).catch(() => null);
    if (!template) return [];
    const named = `${template.preset} (${template.family})`;
    return [
      ...(lasts(host)
        ? checkLoop(named, template, { eid: frame.eid, length, rate: world.frameRate || 30 })
        : []),
      ...checkPictures(named, world, template),
      ...checkGround(named, template, host.frame),
      ...checkCards(named, world, template, host.frame.fill),
      ...checkVariety(named, template),
      ...checkMockup(named, world, template),
    ].map(({ issue, fix }): CheckIssue => ({ issue, layer_id: eid, fix }));
  });
  return (await Promise.all(found)).flat();
}
