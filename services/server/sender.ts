import type { IncomingMessage } from "node:http";
import { type BlockList, isIPv4, isIPv6 } from "node:net";
import type { Settings } from "./settings";

const plain = (address: string) => address.replace(/^::ffff:(?=\d+\.)/i, "");

const isIn = (networks: BlockList, address: string) =>
  (isIPv4(address) && networks.check(address, "ipv4")) ||
  (isIPv6(address) && networks.check(address, "ipv6"));

/** People and their machines are given whole networks of 2^64 addresses. */
function networkOf(address: string): string {
  if (!isIPv6(address)) return address;
  const [head, tail] = address
    .replace(/%.*/, "")
    .split("::")
    .map((half) => half.split(":").filter(Boolean));
  const gap = tail ? 8 - head!.length - tail.length : 0;
  const groups = [...head!, ...Array<string>(Math.max(0, gap)).fill("0"), ...(tail ?? [])];
  return groups
    .slice(0, 4)
    .map((group) => Number.parseInt(group, 16).toString(16))
    .join(":");
}

/**
 * Who asks: an address, or a network of the newer kind. Servers in front name whoever asked them; what anybody else
 * says about that is made up.
 */
export function senderOf({ proxies }: Settings, request: IncomingMessage): string {
  const named = String(request.headers["x-forwarded-for"] ?? "").split(",");
  let sender = plain(request.socket.remoteAddress ?? "");
  while (isIn(proxies, sender)) {
    const before = plain(named.pop()?.trim() ?? "");
    if (!isIPv4(before) && !isIPv6(before)) break;
    sender = before;
  }
  return networkOf(sender);
}
