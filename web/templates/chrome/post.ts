/*
 * Draws a feed post onto a canvas, alone or inside a phone's screen. The layout is a stack of
 * bands in units of 375 to the width, some of which can be switched off, with the media taking the
 * height that is left. postHeightOf adds up the same bands to tell how tall a post has to be, so
 * it and drawPost must change together. drawPost passes a vertical position from band to band, and
 * the slide that drawMedia reports as shown decides which dot is lit.
 */
import { clamp, directionOf, hasRightToLeft, splitWords, wordsTouch } from "@ground/basics";
import { arrangeDirections } from "@picture/text";
import type { PictureSize } from "../draw/cards";
import { EASE_IN_OUT, evaluateEasing } from "../draw/easing";
import { type SlotPicture, sizeOfSlotPicture } from "../draw/paint";
import type { Context2D } from "../draw/shadow";
import type { MockupParams } from "../families/mockup01/params";
import type { FillKeys } from "../registry/fills";
import { AVATAR_KEYS, drawAvatar, drawPicture, type FindPicture, fitText, setFont } from "./brush";
import { slideAtTime, socialSlideCount, wrapIndex } from "./slides";
import { drawStatusBar } from "./status-bar";
import { STORY_ICON_PATHS, strokeGlyph } from "./story";
import { POST_TEXTS, textOf } from "./texts";

/** A post of a feed, laid out 375 wide, alone or on a phone's screen. */
const WIDTH = 375;
/**
 * Heights in units of the 375 wide layout. "time" has no switch of its own and comes with the
 * caption.
 */
const BANDS = { header: 48, dots: 16, actions: 40, liked: 24, caption: 40, time: 34, pad: 12 };

const LIGHT = {
  ground: "#FFFFFF",
  ink: "#0C1014",
  quiet: "#6F7680",
  line: "#DBDFE4",
  tag: "#00386E",
  dot: "#4A5DF9",
  dotIdle: "#DBDFE4",
  media: "#ECEEF1",
  empty: "#e0e0e0",
};
const DARK = {
  ground: "#010101",
  ink: "#F7F9F9",
  quiet: "#A2AAB4",
  line: "#25292E",
  tag: "#8593FF",
  dot: "#8593FF",
  dotIdle: "#5E646D",
  media: "#171B20",
  empty: "#383838",
};
type Palette = typeof LIGHT;

/**
 * A missing setting counts as on; only an explicit false turns a part off.
 */
const isOn = (params: MockupParams, key: keyof MockupParams) => params[key] !== false;

export function postBandsOf(params: MockupParams) {
  return {
    header: isOn(params, "postHeader"),
    dots: socialSlideCount(params, "post") > 1 && isOn(params, "postDots"),
    actions: isOn(params, "postActions"),
    liked: isOn(params, "postLikedBy"),
    caption: isOn(params, "postCaption"),
  };
}
type PostBands = ReturnType<typeof postBandsOf>;

const heightBelow = ({ dots, actions, liked, caption }: PostBands) =>
  (dots ? BANDS.dots : 0) +
  (actions ? BANDS.actions : 0) +
  (liked ? BANDS.liked : 0) +
  (caption ? BANDS.caption + BANDS.time : 0);

/**
 * Shapes are held between 0.75 and 1.91: a square is 375 high, and a tall picture of 0.5 gets 500
 * instead of 750.
 */
const postMediaHeight = (aspect: number): number => WIDTH / clamp(aspect, 0.75, 1.91);

/** The shape of a post's pictures: one that was chosen, else that of the first; `postEmptyAspect` stands in for none. */
function aspectOf(params: MockupParams, picture: PictureSize | null): number {
  const { postAspect: chosen, postEmptyAspect: empty } = params;
  // Takes the first that is a number above 0. Missing or unreadable values become 0 or NaN and are
  // passed over, and 0.8 stands in when none is left.
  return [chosen, picture && picture.width / picture.height, empty].map(Number).find((one) => one > 0) ?? 0.8;
}

/** The height of a post that shows whole, for a width of 1. */
export function postHeightOf(params: MockupParams, picture: PictureSize | null): number {
  // A post on a phone's screen has the height of that screen, 812 to 375, whatever its bands.
  if (params.postScreen === true) return 812 / WIDTH;
  const bands = postBandsOf(params);
  const below = heightBelow(bands);
  // Without a caption the last band would end right at the lower edge, so it gets some space; a
  // post of header and media alone gets none.
  const pad = below > 0 && !bands.caption ? BANDS.pad : 0;
  // A square picture with header, actions, likes and caption, but no dots, gives 48 + 375 + 40 +
  // 24 + 74 = 561, or 1.496 for a width of 1.
  return (
    ((bands.header ? BANDS.header : 0) + postMediaHeight(aspectOf(params, picture)) + below + pad) / WIDTH
  );
}

/** By how much of a slide the next one comes in, at most. */
const SLIDE_SECONDS = 0.45;

export function drawPost(
  context: Context2D,
  width: number,
  height: number,
  pictures: readonly (SlotPicture | null)[],
  time: number,
  params: MockupParams,
  find: FindPicture,
  isScreen = params.postScreen === true,
): void {
  const palette = params.postTheme === "dark" ? DARK : LIGHT;
  const scale = width / WIDTH;
  context.save();
  context.fillStyle = palette.ground;
  context.fillRect(0, 0, width, height);
  context.scale(scale, scale);
  context.textBaseline = "alphabetic";
  context.textAlign = "left";
  const bands = postBandsOf(params);
  let [top, room] = [0, height / scale];
  // On a phone the height comes from the pictures' shape instead of the canvas, and what is too
  // long runs below the visible part.
  if (isScreen) {
    top = drawScreen(context, palette, params, find);
    // Numbered cards do not decide the shape; without a real picture aspectOf goes on to its other
    // values.
    const first = pictures.find((picture) => picture && !("placeholder" in picture));
    const aspect = aspectOf(params, first ? sizeOfSlotPicture(first) : null);
    room = (bands.header ? BANDS.header : 0) + postMediaHeight(aspect) + heightBelow(bands);
    context.translate(0, top);
    context.beginPath();
    // The bars are already painted by now, so the clip keeps a long post from covering the tabs.
    // Its height is reduced by top because the origin has just moved down.
    context.rect(0, 0, WIDTH, (isOn(params, "postScreenTabs") ? 739.5 : 812) - top);
    context.clip();
  }
  const below = heightBelow(bands);
  const pad = !isScreen && below > 0 && !bands.caption ? BANDS.pad : 0;
  // The media takes what the other bands leave: 561 - 48 - 138 = 375 in the example of
  // postHeightOf. In a canvas that is too low it shrinks to 0, not below.
  const mediaHeight = Math.max(0, room - (bands.header ? BANDS.header : 0) - below - pad);
  let y = 0;
  if (bands.header) {
    drawHeader(context, palette, params, find);
    y = BANDS.header;
  }
  const active = drawMedia(context, palette, pictures, time, params, y, mediaHeight);
  y += mediaHeight;
  if (bands.dots) {
    drawDots(context, palette, active, socialSlideCount(params, "post"), y + 11);
    y += BANDS.dots;
  }
  if (bands.actions) {
    drawActions(context, palette, params, y);
    y += BANDS.actions;
  }
  if (bands.liked) {
    drawLikedBy(context, palette, params, find, y);
    y += BANDS.liked;
  }
  if (bands.caption) drawCaption(context, palette, params, y);
  context.restore();
}

/** The phone's screen around a post; answers where its content begins. */
function drawScreen(context: Context2D, palette: Palette, params: MockupParams, find: FindPicture): number {
  if (isOn(params, "postScreenStatus")) drawStatusBar(context, WIDTH, palette.ink);
  context.fillStyle = context.strokeStyle = palette.ink;
  const hasBar = isOn(params, "postScreenNav");
  if (hasBar) {
    context.lineWidth = 2;
    context.lineCap = context.lineJoin = "round";
    context.beginPath();
    context.moveTo(22, 67);
    context.lineTo(14.5, 74);
    context.lineTo(22, 81);
    context.stroke();
    context.textAlign = "center";
    context.fillStyle = palette.quiet;
    setFont(context, 400, 11);
    context.fillText(textOf(params, "postName"), WIDTH / 2, 69);
    context.fillStyle = palette.ink;
    setFont(context, 600, 14);
    context.fillText("Posts", WIDTH / 2, 85);
    context.textAlign = "left";
  }
  if (isOn(params, "postScreenTabs")) {
    context.fillStyle = palette.line;
    context.fillRect(0, 739, WIDTH, 1);
    const tabs = [
      "M4 11 12 4.5 20 11V20H14.5V14.5H9.5V20H4Z",
      "M7 3.5H17A3.5 3.5 0 0 1 20.5 7V17A3.5 3.5 0 0 1 17 20.5H7A3.5 3.5 0 0 1 3.5 17V7A3.5 3.5 0 0 1 7 3.5ZM10 8.5V15.5L15.5 12Z",
      STORY_ICON_PATHS.send,
      "M10.5 4A6.5 6.5 0 1 0 10.5 17 6.5 6.5 0 0 0 10.5 4ZM15.3 15.3 20.5 20.5",
    ];
    context.strokeStyle = palette.ink;
    // Four glyphs 75 apart, starting at 26; the avatar takes the fifth place at about the same
    // distance.
    for (const [index, path] of tabs.entries()) strokeGlyph(context, path, 26 + index * 75, 748, 23, 2);
    drawAvatar(context, AVATAR_KEYS, params, find, 326.5, 748, 22, palette.empty);
  }
  if (isOn(params, "postScreenHome")) {
    context.fillStyle = palette.ink;
    context.beginPath();
    context.roundRect(118, 799, 139, 5, 2.5);
    context.fill();
  }
  // The 54 for the status bar stays reserved even when that bar is switched off; the navigation
  // bar adds its 40 only when it shows.
  return 54 + (hasBar ? 40 : 0);
}

const BADGE =
  "M12 1.5 14.8 4 18.5 3.6 19.2 7.3 22.5 9 21 12.4 22.5 15.8 19.2 17.4 18.5 21 14.8 20.7 12 23.2 9.2 20.7 5.5 21 4.8 17.4 1.5 15.8 3 12.4 1.5 9 4.8 7.3 5.5 3.6 9.2 4Z";

function drawHeader(context: Context2D, palette: Palette, params: MockupParams, find: FindPicture): void {
  drawAvatar(context, AVATAR_KEYS, params, find, 9, 10, 28, palette.empty);
  context.strokeStyle = palette.line;
  context.lineWidth = 0.5;
  context.beginPath();
  // Half a unit wide around a radius of 14.25, the ring begins exactly at the avatar's edge, 14
  // from the centre.
  context.arc(23, 24, 14.25, 0, 2 * Math.PI);
  context.stroke();
  const isVerified = isOn(params, "postVerified");
  context.fillStyle = palette.ink;
  setFont(context, 600, 13);
  // The shorter limit leaves room for the badge: 265 + 4.5 + 11 comes to about the 280 that a name
  // may take without one.
  const name = fitText(context, textOf(params, "postName"), isVerified ? 265 : 280);
  context.fillText(name, 48.65, 28.5);
  if (isVerified) {
    // Measured while the name's font is still set; another font would put the badge in the wrong
    // place.
    const x = 48.65 + (name ? context.measureText(name).width : 0) + 4.5;
    context.save();
    context.translate(x, 18.5);
    // The path is drawn on a grid of 24 and shown 11 wide.
    context.scale(11 / 24, 11 / 24);
    context.fillStyle = "#0098FD";
    context.fill(new Path2D(BADGE));
    context.restore();
    context.strokeStyle = "#ffffff";
    strokeGlyph(context, "M7.5 12.6 10.6 15.6 16.6 9.4", x, 18.5, 11, 1.1);
  }
  context.strokeStyle = palette.ink;
  context.lineWidth = 2;
  context.lineCap = "round";
  context.beginPath();
  for (const [y, to] of [
    [20, 362],
    [28, 356],
  ]) {
    context.moveTo(342, y);
    context.lineTo(to, y);
  }
  context.stroke();
  context.fillStyle = palette.line;
  context.fillRect(0, 47.5, WIDTH, 0.5);
}

/** Shows the slide of the moment, and the next one as it comes in; answers which counts as shown. */
function drawMedia(
  context: Context2D,
  palette: Palette,
  pictures: readonly (SlotPicture | null)[],
  time: number,
  params: MockupParams,
  y: number,
  height: number,
): number {
  const count = socialSlideCount(params, "post");
  const { index, progress, seconds } = slideAtTime(params, "post", time);
  // A start value of 1 or more holds the slide still. The negated comparison lets a missing value,
  // which becomes NaN, move.
  const moves = count > 1 && !(Number(params.postStartAt) >= 1);
  // The change takes 0.45 seconds, but at most 45 percent of a slide. With 3 seconds it begins at
  // 0.85; with half a second it begins at 0.55.
  const from = 1 - Math.min(0.45, SLIDE_SECONDS / seconds);
  const shift = moves && progress > from ? evaluateEasing((progress - from) / (1 - from), EASE_IN_OUT) : 0;
  // The next slide counts as shown once it fills more than half of the width; after the last comes
  // the first.
  const active = shift > 0.5 ? (index + 1) % count : index;
  context.save();
  context.beginPath();
  context.rect(0, y, WIDTH, height);
  context.clip();
  context.fillStyle = palette.media;
  context.fillRect(0, y, WIDTH, height);
  // The seam between two slides lies on a whole pixel: it would else shimmer.
  const pixels = context.getTransform().a || 1;
  // In canvas pixels for the rounding, then back: at scale 2 and a shift of 0.301, 524.25 becomes
  // 524 and the seam lies at 262.
  const seam = Math.round((1 - shift) * WIDTH * pixels) / pixels;
  const show = (at: number, x: number) =>
    drawPicture(context, pictures[wrapIndex(at, pictures.length)] ?? null, { x, y, width: WIDTH, height });
  // The present slide ends at the seam and the next begins there, so both move together without a
  // gap. At shift 0 the seam is 375 and the slide lies at 0.
  show(index, seam - WIDTH);
  if (shift > 0) show(index + 1, seam);
  // Very low media would be mostly hidden by the chip, so it is left out there.
  if (isOn(params, "postChip") && count > 1 && height > 60) {
    context.fillStyle = "rgba(0, 0, 0, 0.4)";
    context.beginPath();
    context.roundRect(335, y + 12, 28, 21, 10.5);
    context.fill();
    context.fillStyle = "#ffffff";
    setFont(context, 400, 11);
    context.textAlign = "center";
    context.fillText(`${active + 1}/${count}`, 349, y + 26.5);
    context.textAlign = "left";
  }
  context.restore();
  return active;
}

const MAX_DOTS = 5;

/** How large each dot is of those that show, and which slide it stands for. */
function dotsOf(active: number, count: number): { slide: number; radius: number }[] {
  const shown = Math.min(MAX_DOTS, count);
  // Keeps the active dot in the middle where it can, without running past either end. With 10
  // slides, active 5 shows slides 3 to 7, and active 9 shows 5 to 9.
  const first = Math.max(0, Math.min(active - 2, count - shown));
  const left = count - first - shown;
  return Array.from({ length: shown }, (_, index) => {
    const [before, after] = [index, shown - 1 - index];
    // Dots shrink towards an end that hides further slides: to 1 if any are hidden, with a 2 next
    // to it if there are at least two. Slides 3 to 7 of 10 get 1, 2, 3, 2, 1.
    const radius = Math.min(
      first > 0 && before === 0 ? 1 : 3,
      first > 1 && before === 1 ? 2 : 3,
      left > 0 && after === 0 ? 1 : 3,
      left > 1 && after === 1 ? 2 : 3,
    );
    return { slide: first + index, radius };
  });
}

function drawDots(context: Context2D, palette: Palette, active: number, count: number, y: number): void {
  const dots = dotsOf(active, count);
  for (const [index, { slide, radius }] of dots.entries()) {
    context.fillStyle = slide === active ? palette.dot : palette.dotIdle;
    context.beginPath();
    // Nine units apart around the middle: five dots lie from -18 to 18.
    context.arc(WIDTH / 2 + (index - (dots.length - 1) / 2) * 9, y, radius, 0, 2 * Math.PI);
    context.fill();
  }
}

const BUBBLE = "M12 3.2A8.8 8.8 0 1 0 16.2 19.8L20.8 20.8 19.6 16.4A8.8 8.8 0 0 0 12 3.2Z";
const REPOST =
  "M4 13V8.5A2.5 2.5 0 0 1 6.5 6H17M13.8 2.8 17 6 13.8 9.2M20 11V15.5A2.5 2.5 0 0 1 17.5 18H7M10.2 21.2 7 18 10.2 14.8";
const BOOKMARK = "M5.5 3.5H18.5V21L12 15.4 5.5 21Z";

function drawActions(context: Context2D, palette: Palette, params: MockupParams, top: number): void {
  const hasCounts = isOn(params, "postCounts");
  // Without a choice of its own, the heart is filled when counts are shown.
  const isLiked = params.postLiked === undefined ? hasCounts : params.postLiked === true;
  // Fixed places for the glyphs without counts; with counts, each one starts where the one before
  // it ended.
  const resting = [14, 51, 87.5, 121.5];
  const actions = [
    { path: STORY_ICON_PATHS.heart, width: 20.5, count: textOf(params, "postLikes") },
    { path: BUBBLE, width: 18, count: textOf(params, "postComments") },
    { path: REPOST, width: 17, count: textOf(params, "postReposts") },
    { path: STORY_ICON_PATHS.send, width: 19.8, count: textOf(params, "postShares") },
  ];
  setFont(context, 400, 13);
  let pen = resting[0];
  for (const [index, { path, width, count }] of actions.entries()) {
    const x = hasCounts ? pen : resting[index];
    const size = width * 1.12;
    const y = top + 20 - size / 2;
    if (index === 0 && isLiked) {
      context.save();
      context.translate(x - 1.2, y);
      context.scale(size / 24, size / 24);
      context.fillStyle = "#FF0034";
      context.fill(new Path2D(path));
      context.restore();
    } else {
      context.strokeStyle = palette.ink;
      strokeGlyph(context, path, x - 1.2, y, size, 1.8);
    }
    // The pen moves past the glyph, then past its count if there is one, then by a gap of 14. A
    // heart at 14 with a count 20 wide puts the next glyph at 34.5 + 8.3 + 20 + 14 = 76.8.
    pen = x + width;
    if (hasCounts && count) {
      context.fillStyle = palette.ink;
      context.fillText(count, pen + 8.3, top + 24.5);
      pen += 8.3 + context.measureText(count).width;
    }
    pen += 14;
  }
  context.strokeStyle = palette.ink;
  strokeGlyph(context, BOOKMARK, 341, top + 9.5, 20, 1.8);
}

export const faceKeys = (face: number): FillKeys => ({
  modeKey: `postFace${face}Mode`,
  colorKey: `postFace${face}Color`,
  color2Key: `postFace${face}Color2`,
  gradientKey: `postFace${face}Gradient`,
  assetKey: `postFace${face}Asset`,
});

function drawLikedBy(
  context: Context2D,
  palette: Palette,
  params: MockupParams,
  find: FindPicture,
  top: number,
): void {
  // From back to front, so that the first face lies on top. The disc of ground colour is 1.2 wider
  // than the avatar's radius of 8 and cuts a rim between neighbours.
  for (const face of [3, 2, 1]) {
    const x = 12 + (face - 1) * 11;
    context.fillStyle = palette.ground;
    context.beginPath();
    context.arc(x + 8, top + 12, 9.2, 0, 2 * Math.PI);
    context.fill();
    drawAvatar(context, faceKeys(face), params, find, x, top + 4, 16, palette.empty);
  }
  const others = `${textOf(params, "postLikedByCount") || POST_TEXTS.postLikedByCount} others`;
  let pen = 54.9;
  setFont(context, 400, 13);
  // Both regular pieces are measured as one text, blanks included, before the font turns bold for
  // the count and the name.
  const between = context.measureText("Liked by  and ").width;
  setFont(context, 600, 13);
  // The name alone gives way when the line is too long; the count stays whole.
  const room = WIDTH - 12.5 - pen - between - context.measureText(others).width;
  // Has to happen in the bold font in which the name is drawn, or the cut would not fit.
  const name = fitText(context, textOf(params, "postLikedByName") || POST_TEXTS.postLikedByName, room);
  context.fillStyle = palette.ink;
  for (const [text, weight] of [
    ["Liked by ", 400],
    [name, 600],
    [" and ", 400],
    [others, 600],
  ] as const) {
    setFont(context, weight, 13);
    context.fillText(text, pen, top + 17);
    pen += context.measureText(text).width;
  }
}

const LINE = WIDTH - 12.5 - 13;

interface CaptionWord {
  /** With the blank behind it. */
  chars: string;
  weight: number;
}

function drawCaption(context: Context2D, palette: Palette, params: MockupParams, top: number): void {
  const name = textOf(params, "postName");
  const texts = splitWords(textOf(params, "postText"));
  // A blank goes behind each word unless it touches the next one. The last word gets one too, so
  // that the end of a line leaves room before the "… more".
  const words = texts.map((word, at): CaptionWord => {
    const next = texts[at + 1];
    return { chars: next !== undefined && wordsTouch(word, next) ? word : `${word} `, weight: 400 };
  });
  if (name) words.unshift({ chars: `${name} `, weight: 600 });
  // Leaves the font of the measured word set on the context, so whoever draws or measures
  // afterwards must set their own.
  const widthOf = ({ chars, weight }: CaptionWord) => {
    setFont(context, weight, 13);
    return context.measureText(chars).width;
  };
  const isRtl = directionOf(texts.join(" ")) === "rtl";
  /** Writes words side by side and tells where they end. */
  const write = (line: readonly CaptionWord[], y: number) => {
    let x = 12.5;
    const placed = line.map((word) => {
      const width = widthOf(word);
      x += width;
      return { ...word, width, offset: x - width, rtl: false };
    });
    // The name stands in front, whichever way the text runs.
    const spoken = placed.slice(line[0] === words[0] && name ? 1 : 0);
    if (spoken.some(({ chars }) => hasRightToLeft(chars))) {
      arrangeDirections(
        spoken,
        isRtl,
        (word) => word.width - widthOf({ ...word, chars: word.chars.trimEnd() }),
      );
    }
    for (const { chars, weight, offset, rtl } of placed) {
      setFont(context, weight, 13);
      context.direction = rtl ? "rtl" : "ltr";
      // Words that begin with # or @ take the colour of links.
      context.fillStyle = /^[#@]/.test(chars) ? palette.tag : palette.ink;
      context.fillText(rtl ? chars : chars.trimEnd(), offset, y);
    }
    // The texts that follow, such as "more" and the time, are placed from their left edge.
    context.direction = "ltr";
    return x;
  };
  let room = LINE;
  let next = 0;
  // The first word goes in even if it is too wide; otherwise a single long one would leave the
  // line empty.
  while (next < words.length && (next === 0 || widthOf(words[next]) <= room)) room -= widthOf(words[next++]);
  write(words.slice(0, next), top + 17);
  setFont(context, 400, 13);
  const more = context.measureText("… more").width + 2;
  const second = next;
  room = LINE;
  while (next < words.length) {
    const isLast = next === words.length - 1;
    // A word that is not the last must leave room for the "… more" behind it. With 60 left and 45
    // needed for that, a word 30 wide fits only if it ends the caption.
    if (widthOf(words[next]) > room - (isLast ? 0 : more)) break;
    room -= widthOf(words[next++]);
  }
  const x = write(words.slice(second, next), top + 33);
  // Words are left over, so the caption is cut here, right behind the last word that was written.
  if (next < words.length) {
    setFont(context, 400, 13);
    context.fillStyle = palette.ink;
    context.fillText("… ", x, top + 33);
    context.fillStyle = palette.quiet;
    context.fillText("more", x + context.measureText("… ").width, top + 33);
  }
  const posted = textOf(params, "postTime");
  setFont(context, 400, 11);
  context.fillStyle = palette.quiet;
  // The time keeps its place below two lines, even if the caption fills only one, so that the
  // post's height does not depend on its text.
  context.fillText(posted, 12.5, top + BANDS.caption + 14);
}
