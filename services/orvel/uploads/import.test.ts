import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import sharp from "sharp";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { startTestService, type TestService } from "../../testing";
import { enterOrvel, type OrvelPerson } from "../testing";
import { isPublicAddress } from "./addresses";

const lookups = vi.hoisted(() => vi.fn());
vi.mock("node:dns", async (original) => ({ ...(await original<object>()), lookup: lookups }));
/** On this machine 127.0.0.2 plays the open web, and 127.0.0.1 what nobody may reach from outside. */
const OUTSIDE = "127.0.0.2";
vi.mock("./addresses", async (original) => {
  const { isPublicAddress } = await original<typeof import("./addresses")>();
  return { isPublicAddress: vi.fn((address: string) => address === OUTSIDE || isPublicAddress(address)) };
});

let velk: TestService;
let ada: OrvelPerson;
let web: Server;
let port: number;
let picture: Buffer;
const asked: string[] = [];

const answer: RequestListener = (request, response) => {
  const { pathname, searchParams } = new URL(request.url!, "http://web");
  asked.push(pathname);
  const type = { "Content-Type": "text/html" };
  if (pathname === "/to") response.writeHead(302, { Location: searchParams.get("at")! }).end();
  else if (pathname === "/page") {
    const tags = `<title>A &amp; B</title><meta content='/wall%201.png?a=1&amp;b=2' property="og:image">`;
    response.writeHead(200, type).end(tags);
  } else if (pathname === "/endless") response.writeHead(200, type).end("<title <meta ".repeat(40_000));
  else if (pathname === "/bare") response.writeHead(200, type).end("<p>Nothing</p>");
  else if (pathname === "/cut.png") {
    response.writeHead(200, { "Content-Length": picture.length });
    response.write(picture.subarray(0, 40), () => response.destroy());
  } else if (pathname === "/wall%201.png") response.end(picture);
  else response.writeHead(404).end();
};

beforeAll(async () => {
  velk = await startTestService();
  ada = await enterOrvel(velk, "ada@example.com");
  picture = await sharp({ create: { width: 30, height: 20, channels: 3, background: "#c02010" } })
    .png()
    .toBuffer();
  web = createServer(answer);
  // At all addresses of this machine.
  await new Promise<void>((ready) => web.listen(0, "0.0.0.0", ready));
  port = (web.address() as AddressInfo).port;
});
beforeEach(() => {
  asked.length = 0;
  lookups.mockReset();
});
afterAll(async () => {
  await velk.close();
  web.close();
});

/** Lets every name lead to the next of these addresses. */
function nameLeadsTo(...addresses: string[]) {
  lookups.mockImplementation((_name: string, _options: object, found: (...told: unknown[]) => void) =>
    found(null, [{ address: addresses.shift() ?? "127.0.0.1", family: 4 }]),
  );
}
const save = (path: string, host = OUTSIDE) =>
  ada.ask("POST imports/url", { url: `http://${host}:${port}${path}` });

it("saves the picture of a link, or the one that stands for a page", async () => {
  const page = await save("/page");
  expect(page).toMatchObject({
    ...{ status: "ready", title: "A & B", width: 30, sourceUrl: `http://${OUTSIDE}:${port}/page` },
    sourcePageUrl: `http://${OUTSIDE}:${port}/page`,
  });
  nameLeadsTo(OUTSIDE, OUTSIDE);
  const again = await save("/to?at=/wall%25201.png", "pictures.example");
  expect(again).toMatchObject({ id: page.id, reused: true });
  expect(asked).toEqual(["/page", "/wall%201.png", "/to", "/wall%201.png"]);
});

it.each([
  ["/bare", /No picture was found/],
  // Whoever looks at each letter more than once takes minutes.
  ["/endless", /No picture was found/],
  ["/none", /answered with 404/],
  ["/cut.png", /broke off/],
  ["/to?at=/to?at=/to", /without end|can't be reached|answered/],
  ["/to?at=file:///etc/passwd", /can't be reached/],
])("says why nothing came of %s", async (path, told) => {
  const { status, message } = await save(path);
  expect([status >= 400, message]).toEqual([true, expect.stringMatching(told)]);
});

it("never asks what stands inside, whichever way a link leads there", async () => {
  for (const host of [
    ...["127.0.0.1", "2130706433.", "0x7f.1", "0177.0.0.1", "0.0.0.0", "10.0.0.1", "192.168.1.1"],
    ...["169.254.169.254", "172.20.0.1", "100.64.0.1"],
  ]) {
    expect(await save("/", host)).toMatchObject({ status: expect.toSatisfy((status) => status >= 400) });
  }
  expect(asked).toEqual([]);
  const hosts = ["127.0.0.1", "[::1]", "[::ffff:127.0.0.1]", "[fe80::1]", "[::ffff:a00:1]", "0", "localhost"];
  for (const host of hosts) {
    nameLeadsTo("127.0.0.1");
    const link = `/to?at=http://${host}:${port}/wall%25201.png`;
    expect(await save(link)).toMatchObject({ status: 422, error: "inner_link" });
  }
  // The name leads elsewhere from the second time on.
  nameLeadsTo("127.0.0.1");
  expect(await save("/", "inner.example")).toMatchObject({ error: "inner_link" });
  nameLeadsTo(OUTSIDE, "127.0.0.1");
  const back = `http://changing.example:${port}/wall%25201.png`;
  expect(await save(`/to?at=${back}`, "changing.example")).toMatchObject({ error: "inner_link" });
  expect(new Set(asked)).toEqual(new Set(["/to"]));
});

it("tells the open web from networks of one's own", () => {
  const open = ["1.1.1.1", "172.32.0.1", "2606:4700::1111"];
  const inner = [
    ...["::1", "::", "fe80::1", "fc00::1", "fd12::1", "ff02::1", "::ffff:127.0.0.1", "::ffff:8.8.8.8"],
    ...["64:ff9b::a00:1", "2002:7f00:1::", "2001:db8::1", "2001::1", "224.0.0.1", "255.255.255.255", "host"],
  ];
  expect(open.filter((address) => !isPublicAddress(address))).toEqual([]);
  expect(inner.filter((address) => isPublicAddress(address))).toEqual([]);
});
