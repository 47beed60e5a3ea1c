/*
 * Completes a short media record with addresses, size and colours, working on a copy so that the
 * record passed in stays as it was. What the service has told takes precedence; only gaps are
 * filled.
 */
import { ORVEL_API_BASE } from "@contracts/orvel";

export type RawRecord = Record<string, unknown>;

export const FALLBACK_COLOR = "#26221f";
const FALLBACK_PALETTE = ["#b8a88f", "#67776f", "#b94f3c"];

/** Fills in what the service leaves out because it follows from the id. */
export function expandCompactMediaRecord({ av, ...record }: RawRecord): RawRecord {
  const id = String(record.id ?? "");
  const media = `${ORVEL_API_BASE}/media/${encodeURIComponent(id)}`;
  const whole: RawRecord = { ...record };
  const fill = (name: string, value: unknown) => {
    if (whole[name] === undefined || whole[name] === null) whole[name] = value;
  };
  // A streamed video uses this one address for src, mediaUrl and previewUrl alike.
  const stream = record.mediaType === "video" && record.streamUid ? `${media}/stream` : null;
  const object = (variant: string) => stream ?? `${ORVEL_API_BASE}/media/${id}/object?variant=${variant}`;
  fill("src", object("feed"));
  fill("mediaUrl", object("original"));
  fill("previewUrl", object("detail"));
  if (stream) fill("posterUrl", `${media}/poster`);
  // Unlike in fill, a null that the service has sent stays null here.
  if (whole.ownerAvatarUrl === undefined) {
    const { ownerId } = record;
    whole.ownerAvatarUrl = av === 1 && ownerId ? `${ORVEL_API_BASE}/profile/avatar/${ownerId}` : null;
  }
  if (typeof whole.height === "number" && typeof whole.aspectRatio === "number") {
    // A height of 800 and a ratio of 1.5 give 1200; the lower bound keeps a very narrow picture
    // from rounding to 0.
    fill("width", Math.max(1, Math.round(whole.height * whole.aspectRatio)));
  }
  if (Array.isArray(whole.palette)) {
    fill("dominantColor", whole.palette[0] ?? FALLBACK_COLOR);
  } else {
    whole.palette = [whole.dominantColor ?? FALLBACK_COLOR, ...FALLBACK_PALETTE];
    fill("dominantColor", FALLBACK_COLOR);
  }
  return whole;
}
