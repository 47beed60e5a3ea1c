/*
 * Turns the loosely typed background settings stored with a template row into a background the
 * import can build, plus warnings about what was lost. Input counts as unknown throughout, so a
 * wrong shape ends in a solid colour. The conversion branches on the stored type and leans on the
 * stop reader for gradients and on the key lookup for media. The flat colour is a separate,
 * stricter reading of the same settings, for the fade with depth.
 */
import { isStorageKey } from "@contracts/live-room";
import type { ImportBackground, ImportGradientStop, ImportWarning } from "./record";
import { asJson, isNumber, isObject, isText, numberOr, objectOr, type Stored } from "./values";

const DEFAULT_COLOR = "#000000";

export const solidBackground = (color = DEFAULT_COLOR): ImportBackground => ({ kind: "solid", color });

/** The stops of a gradient; older rows have a pair of colours. */
export function readGradientStops(bg: Stored): ImportGradientStop[] {
  // A stop without a text as its colour is left out silently. Opacity and position are optional: {
  // color: "#fff" } becomes opacity 100 at position 0. Stops keep their stored order and aren't
  // sorted by position.
  const stops = (Array.isArray(bg.stops) ? bg.stops : []).flatMap((stop: unknown) =>
    isObject(stop) && isText(stop.color)
      ? [{ color: stop.color, opacity: numberOr(stop.opacity, 100), position: numberOr(stop.position, 0) }]
      : [],
  );
  const { color1, color2 } = bg;
  // The old pair counts only while there are fewer than two usable stops, and then it replaces a
  // lone stop instead of joining it. Without a complete pair the answer may hold 0 or 1 stops, so
  // callers must check its length.
  if (stops.length >= 2 || !isText(color1) || !isText(color2)) return stops;
  return [
    { color: color1, opacity: 100, position: numberOr(bg.start, 0) },
    { color: color2, opacity: 100, position: numberOr(bg.end, 100) },
  ];
}

const MEDIA_PATH = /\/v1\/media\/([^?#]+)/;

/** The path in the library of the file that an address leads to; null when it leads elsewhere. */
export function libraryKeyOf(url: string): string | null {
  // The address must begin with http:, https: or a slash, so a data: text that happens to contain
  // the media path isn't taken for a file. The key ends before a query or fragment:
  // "/v1/media/a/b.png?w=2" gives "a/b.png".
  const key = /^(https?:|\/)/i.test(url) ? MEDIA_PATH.exec(url)?.[1] : undefined;
  return isStorageKey(key) ? key : null;
}

/** Says what it means that a background's file lies outside the library. */
function outsideWarning(url: string): ImportWarning {
  if (/^data:/i.test(url)) {
    const comma = url.indexOf(",");
    // Up to and including the comma this is the description, such as "data:image/png;base64,".
    // Without a comma it is cut at 24 characters, which keeps a long payload out of the warning.
    const head = url.slice(0, comma < 0 ? 24 : comma + 1);
    const detail =
      `${head}… (${Math.round(url.length / 1024)} kB) lies in the row itself: there is nothing to fetch, ` +
      "and the write step decides whether its bytes go into the document or into the library first";
    return { kind: "inline-media", detail };
  }
  const detail =
    `${url.slice(0, 60)}… lives outside the shared library: the write step must fetch it, ` +
    "or the background falls back";
  return { kind: "external-media", detail };
}

export function convertBackground(settings: unknown): {
  background: ImportBackground;
  warnings: ImportWarning[];
} {
  const { bg } = objectOr(settings);
  if (!isObject(bg)) return { background: solidBackground(), warnings: [] };
  const color = isText(bg.color) ? bg.color : DEFAULT_COLOR;
  const solid = (kind?: ImportWarning["kind"], detail = "") => ({
    background: solidBackground(color),
    warnings: kind ? [{ kind, detail: `${detail}; imported as solid ${color}` }] : [],
  });
  const { type } = bg;
  switch (type) {
    // A row without a type is as good as solid and gives no warning, unlike an unknown type, which
    // reaches the default branch.
    case "solid":
    case undefined:
    case null:
      return solid();
    case "linear":
    case "radial": {
      const stops = readGradientStops(bg);
      if (stops.length < 2) {
        const found = `a ${type} background with ${stops.length} usable stop(s) and no legacy pair`;
        return solid("gradient-unusable", found);
      }
      if (type === "linear") {
        return { background: { kind: type, angle: numberOr(bg.angle, 0), stops }, warnings: [] };
      }
      const place = { centerX: numberOr(bg.centerX, 50), centerY: numberOr(bg.centerY, 50) };
      const radiusPct = numberOr(bg.radiusPct, 100);
      return { background: { kind: type, ...place, radiusPct, stops }, warnings: [] };
    }
    case "image": {
      const url = isText(bg.image) ? bg.image.trim() : "";
      if (!url) return solid("bad-value", "an image background with no image URL");
      // A null key doesn't reject the background: it keeps its address and gets one warning.
      const key = libraryKeyOf(url);
      return {
        background: {
          kind: "media",
          media: bg.mediaType === "video" ? "video" : "image",
          url,
          key,
          name: isText(bg.imageName) ? bg.imageName : null,
          fit: isText(bg.fit) ? bg.fit : "cover",
          posX: numberOr(bg.imagePosX, 50),
          posY: numberOr(bg.imagePosY, 50),
          scale: numberOr(bg.imageScale, 100),
          backdropColor: isText(bg.mediaBackdrop) ? bg.mediaBackdrop : null,
          radiusPct: numberOr(bg.mediaRadius, 0),
        },
        warnings: key === null ? [outsideWarning(url)] : [],
      };
    }
    default:
      return solid("bad-value", `unknown background type ${asJson(type)}`);
  }
}

const HEX_COLOR = /^#[\da-f]{3,8}$/i;

/** The one flat colour of a row's background, of whatever type it is. */
export function flatColourOf(settings: unknown): string {
  const { color } = objectOr(objectOr(settings).bg);
  // The conversion takes a colour as it stands, but here it is trimmed and must be hex: " #abcdef
  // " gives "#abcdef", while "red" gives "#000000".
  const named = isText(color) ? color.trim() : "";
  return HEX_COLOR.test(named) ? named : DEFAULT_COLOR;
}

/** The colour into which cards fade with their depth; tells where there was more than one colour behind them. */
export function fadeColourOf(settings: unknown, fade: unknown, warnings: ImportWarning[]): string {
  const { bg } = objectOr(settings);
  // A missing type doesn't count as "solid" here, so a row with just a colour and a fade of 30
  // gets the warning too. A fade of 0 is silent.
  if (isObject(bg) && bg.type !== "solid" && isNumber(fade) && fade > 0) {
    const { type } = bg;
    const named =
      type === undefined || type === null ? "of no type" : `"${isText(type) ? type : asJson(type)}"`;
    const detail =
      `background is ${named} and depth fade is ${fade}; 2.0 fades into one flat colour, ` +
      "so the falloff will differ from v1";
    warnings.push({ kind: "fade-background-approximated", detail });
  }
  return flatColourOf(settings);
}
