import { BlockList, isIPv4, isIPv6 } from "node:net";

/** Networks of version 4 in which no public server stands. */
const INNER = [
  ...["0.0.0.0/8", "10.0.0.0/8", "100.64.0.0/10", "127.0.0.0/8", "169.254.0.0/16", "172.16.0.0/12"],
  ...["192.0.0.0/24", "192.0.2.0/24", "192.88.99.0/24", "192.168.0.0/16", "198.18.0.0/15"],
  ...["198.51.100.0/24", "203.0.113.0/24", "224.0.0.0/4", "240.0.0.0/4"],
];
/** The one of version 6 in which they all stand, and what in it leads elsewhere. */
const OUTER = "2000::/3";
const TUNNELS = ["2001::/23", "2001:db8::/32", "2002::/16", "3fff::/20"];

function listOf(networks: readonly string[], version: "ipv4" | "ipv6"): BlockList {
  const list = new BlockList();
  for (const network of networks) {
    const [address, bits] = network.split("/") as [string, string];
    list.addSubnet(address, Number(bits), version);
  }
  return list;
}
const inner = listOf(INNER, "ipv4");
const outer = listOf([OUTER], "ipv6");
const tunnels = listOf(TUNNELS, "ipv6");

/** Whether everybody can reach what stands there, so that this program gives away nothing by fetching it. */
export function isPublicAddress(address: string): boolean {
  if (isIPv4(address)) return !inner.check(address, "ipv4");
  return isIPv6(address) && outer.check(address, "ipv6") && !tunnels.check(address, "ipv6");
}
