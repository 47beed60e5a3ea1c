import type { IncomingMessage } from "node:http";
import { expect, it } from "vitest";
import { senderOf } from "./sender";
import { readSettings } from "./settings";

it.each([
  ["203.0.113.9", "198.51.100.1", "", "203.0.113.9"],
  ["127.0.0.1", "198.51.100.1, 203.0.113.9", "127.0.0.1", "203.0.113.9"],
  ["::ffff:10.0.0.3", "198.51.100.1, 203.0.113.9, 10.0.0.4", "10.0.0.0/8, ::1", "203.0.113.9"],
  ["127.0.0.1", "somebody", "127.0.0.1", "127.0.0.1"],
  ["2001:db8:1:2:3::4", "", "", "2001:db8:1:2"],
  ["::1", "2001:0DB8::9", "::1", "2001:db8:0:0"],
])("takes the request of %s for %j, behind %j, for one of %s", (remoteAddress, named, proxies, sender) => {
  const request = { socket: { remoteAddress }, headers: { "x-forwarded-for": named } };
  const settings = readSettings({ VELK_PROXIES: proxies });
  expect(senderOf(settings, request as unknown as IncomingMessage)).toBe(sender);
});
