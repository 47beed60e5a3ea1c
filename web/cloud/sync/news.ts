import { notices } from "@ground/page";
import type { MergeNews } from "../merge";
import type { Combination } from "./copies";

const MOST_NAMES = 2;

function listNames(names: readonly string[]): string {
  const quoted = names.slice(0, MOST_NAMES).map((name) => `“${name}”`);
  const more = names.length - quoted.length;
  if (more > 0) return `${quoted.join(", ")} and ${more} more`;
  return quoted.join(" and ");
}

/** A line for each kind of news. `how` tells by whom the same layers were changed, and what holds. */
function describeNews({ returned, overruled }: MergeNews, how: string): string {
  const lines: string[] = [];
  if (overruled.length > 0) {
    lines.push(`${listNames(overruled)} ${overruled.length === 1 ? "was" : "were"} changed ${how}`);
  }
  if (returned.length > 0) {
    const isOne = returned.length === 1;
    lines.push(
      `${listNames(returned)} ${isOne ? "was" : "were"} deleted on one device and changed on another, so ${isOne ? "it is" : "they are"} back.`,
    );
  }
  return lines.join("\n");
}

/** Nobody is told who would miss nothing. */
export function tellMerge(news: Combination["news"]): void {
  const text = news.hasGoneBack
    ? "Your account had gone back to an older state. What this device has was put together with it, and the copy from before is in Version history."
    : describeNews(news, "on two devices. The later change holds; the other one is in Version history.");
  if (text) notices.info("Changes from two devices were put together", text);
}

/** For whoever comes back into a room where others went on working. */
export function tellRoomMerge(news: MergeNews): void {
  const text = describeNews(news, "by you and by others meanwhile. The later change holds.");
  if (text) notices.info("Put together with what others did", text);
}

/** For whoever deleted layers that another device gave back. */
export function tellReturned(names: readonly string[]): void {
  if (names.length === 0) return;
  const text = `${listNames(names)} ${names.length === 1 ? "was" : "were"} deleted here and changed on another device.`;
  notices.info("Back from another device", text);
}
