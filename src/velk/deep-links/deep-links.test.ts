import { expect, it } from "vitest";
import { DeepLinks, findProtocolUrl } from "./deep-links";

const SIGN_IN = "auth:callback";

function setUp() {
  const pages = [1, 2].map((id) => ({ id, gone: false }));
  const sent: [number, unknown][] = [];
  const world = { active: pages[0], hasWindow: true, recorders: 0 };
  const links = new DeepLinks<{ id: number; gone: boolean }>({
    scheme: "velk",
    activePage: () => world.active,
    emit: ({ id }, _, data) => sent.push([id, (data as { url: string }).url]),
    openRecorder: () => world.hasWindow && ++world.recorders > 0,
  });
  return { links, world, sent, one: pages[0]!, two: pages[1]! };
}

it("keeps the newest sign-in for the active page that asks", () => {
  const { links, world, sent, one, two } = setUp();
  links.deliverDeepLink("velk://auth/callback?code=1");
  links.deliverDeepLink("velk://auth/callback?code=2");
  expect(links.takePendingDeepLink(SIGN_IN, two)).toBeNull();
  expect(links.takePendingDeepLink(SIGN_IN, one)).toBe("velk://auth/callback?code=2");
  expect(links.takePendingDeepLink(SIGN_IN, one)).toBeNull();
  links.deliverDeepLink("velk://auth/other?code=3");
  expect(sent).toEqual([[1, "velk://auth/other?code=3"]]);
  // A reloaded page must ask again; another tab that has asked gets the link when it comes forward.
  links.forget(one);
  links.deliverDeepLink("velk://auth/callback?code=4");
  links.flushPendingDeepLinks(one);
  expect(sent).toHaveLength(1);
  world.active = two;
  links.flushPendingDeepLinks(two);
  expect(sent[1]).toEqual([2, "velk://auth/callback?code=4"]);
});

it("opens the recorder by one plain link, as soon as there is a window", () => {
  const { links, world } = setUp();
  world.hasWindow = false;
  links.deliverDeepLink("velk://record/");
  expect(world.recorders).toBe(0);
  world.hasWindow = true;
  links.flushRecorder();
  links.flushRecorder();
  expect(world.recorders).toBe(1);
  for (const url of [
    "velk://record?x=1",
    "velk://record#x",
    "velk://a@record",
    "velk://record/x",
    "velk://record:1",
  ]) {
    links.deliverDeepLink(url);
  }
  expect(world.recorders).toBe(1);
});

it.each([
  ["a foreign host", "velk://evil.example/callback?code=1"],
  ["a login", "velk://me:secret@auth/callback?code=1"],
  ["a line break", "velk://au\nth/callback?code=1"],
  ["a megabyte", `velk://auth/callback?code=${"x".repeat(1_000_000)}`],
  ["no address", "velk://%"],
])("drops a link with %s", (_, url) => {
  const { links, one } = setUp();
  links.deliverDeepLink(url);
  expect(links.takePendingDeepLink(SIGN_IN, one)).toBeNull();
});

it("finds its own links only", () => {
  expect(findProtocolUrl(["--hidden", "velkx://a", "velk://a", "velk://b"], "velk")).toBe("velk://a");
  expect(findProtocolUrl(["https://velk://a"], "velk")).toBeUndefined();
});
