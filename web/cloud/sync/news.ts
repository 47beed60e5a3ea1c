import { notices } from "@engine/page";
import type { MergeNews } from "../merge";
import type { Combination } from "./copies";

const MOST_NAMES = 2;

function listNames(names: readonly string[]): string {
  const quoted = names.slice(0, MOST_NAMES).map((name) => `“${name}”`);
  const more = names.length - quoted.length;
  if (more > 0) return `${quoted.join(", ")} and ${more} more`;
  return quoted.join(" and ");
}

function describeReturned(names: readonly string[]): string {
  const isOne = names.length === 1;
  return `${listNames(names)} ${isOne ? "was" : "were"} deleted on one device and changed on another, so ${isOne ? "it is" : "they are"} back.`;
}

/** What a person is told after a merge, in one sentence; null when nobody would miss anything. */
function describeMerge({ returned, overruled, hasGoneBack }: Combination["news"]): string | null {
  if (hasGoneBack) {
    return "Your account had gone back to an older state. What this device has was put together with it, and the copy from before is in Version history.";
  }
  if (returned.length > 0) return describeReturned(returned);
  if (overruled.length > 0) {
    return `${listNames(overruled)} ${overruled.length === 1 ? "was" : "were"} changed on two devices. The later change holds; the other one is in Version history.`;
  }
  return null;
}

export function tellMerge(news: Combination["news"]): void {
  const text = describeMerge(news);
  if (text) notices.info("Changes from two devices were put together", text);
}

/** For whoever comes back into a room where others went on working. */
export function tellRoomMerge({ overruled, returned }: MergeNews): void {
  const lines: string[] = [];
  if (overruled.length > 0)
    lines.push(
      `${listNames(overruled)} ${overruled.length === 1 ? "was" : "were"} changed by you and by others meanwhile. The later change holds.`,
    );
  if (returned.length > 0) lines.push(describeReturned(returned));
  if (lines.length > 0) notices.info("Put together with what others did", lines.join("\n"));
}

/** For whoever deleted layers that another device gave back. */
export function tellReturned(names: readonly string[]): void {
  if (names.length === 0) return;
  const text = `${listNames(names)} ${names.length === 1 ? "was" : "were"} deleted here and changed on another device.`;
  notices.info("Back from another device", text);
}
