import { parseCssColor } from "@document/world/colour";
import type { MockupParams } from "../../families/mockup01/params";
import { type DeviceRig, mockupRigOf } from "./rigs";

type Channels = readonly [red: number, green: number, blue: number];

/** The channels of a colour text, 0 to 1; null for a text that is none. */
export function channelsOf(colour: unknown): Channels | null {
  const value = typeof colour === "string" ? parseCssColor(colour) : null;
  return value === null
    ? null
    : ([(value >> 16) & 255, (value >> 8) & 255, value & 255].map((c) => c / 255) as never);
}

const linear = (channel: number) =>
  channel < 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;

/** The finish that a body colour stands for: the nearest one, by the light that it sends back. */
export function nearestFinishKey({ finishes }: DeviceRig, colour: string): string {
  const wanted = channelsOf(colour)?.map(linear);
  if (!wanted) return finishes[0].key;
  const away = ({ hex }: { hex: string }) =>
    channelsOf(hex)!.reduce((sum, channel, index) => sum + (linear(channel) - wanted[index]) ** 2, 0);
  return finishes.reduce((nearest, finish) => (away(finish) < away(nearest) ? finish : nearest)).key;
}

/** The finish whose colours a device wears; "" where it is painted in the body colour itself. */
export function wornFinishKey(rig: DeviceRig, colour: string): string {
  const isFinish = rig.finishes.some(({ hex }) => hex === colour.toLowerCase());
  return isFinish || rig.hasFixedFinishes ? nearestFinishKey(rig, colour) : "";
}

const DEFAULT_EXPOSURE = 0.75;

/** Exposures are stored beside the one that a device was tuned for, but by newer templates as they are. */
export function resolveStudioExposure(params: MockupParams): number {
  const exposure = typeof params.exposure === "number" ? params.exposure : DEFAULT_EXPOSURE;
  if (params.render === "studio") return exposure;
  const tuned = mockupRigOf(params).defaultParams?.exposure;
  return exposure / (typeof tuned === "number" ? tuned : DEFAULT_EXPOSURE);
}
