/*
 * Drives the whole search in a real browser, from typing to address, requests and tiles, against a
 * stubbed `fetch`. Before each test the host is mounted afresh with empty storage, and the shared
 * variables are reset: they log the requested addresses, override fields of search answers and set
 * how long answers take. Tests steer the service through these variables and mostly wait for
 * conditions to come true. Afterwards the page, the stubs and the address are put back.
 */
import "@ui/theme/theme.css";
import { show } from "@ui/kit/testing";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { OrvelHost } from "../app/host";

/**
 * A data address, so tiles have a picture without any server. Its 30 by 40 matches the aspect
 * ratio of 0.75 given below.
 */
const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="30" height="40"/>')}`;
/** Pictures named by what they were asked for with. */
const picturesOf = (name: string, count: number) =>
  Array.from({ length: count }, (_, at) => ({
    id: `${name.replace(/\W/g, "-")}-${at}`,
    mediaType: "image",
    title: `${name} ${at}`,
    width: 30,
    height: 40,
    aspectRatio: 0.75,
    src: PICTURE,
    previewUrl: PICTURE,
    tags: [],
  }));

/**
 * Tests rewrite the address of the very page that runs them, so the first one is kept to return
 * to.
 */
const address = location.href;
let asked: URL[];
/** What an answer says in place of the usual. */
let told: object;
/**
 * Called once for each request, so every answer can have a delay of its own.
 */
let delayMs: () => number;
let page: ReturnType<typeof show>;

beforeEach(() => {
  // Must come before the page is mounted, whose first requests already use all three.
  [asked, told, delayMs] = [[], {}, () => 0];
  localStorage.clear();
  vi.stubGlobal("fetch", async (address: string) => {
    const url = new URL(address, location.origin);
    // Logged before the delay, so a request counts as soon as it is sent, answered or not.
    asked.push(url);
    const q = url.searchParams.get("q") ?? "";
    const color = url.searchParams.get("color");
    const bodies: Record<string, object> = {
      feed: { items: picturesOf("wall", 30), seed: 0.5, hasMore: false, nextCursor: null },
      search: {
        ...{ query: q, color: color && `#${color}`, hasMore: false, nextCursor: null },
        // The phone's page asks for more than it shows at first.
        items: picturesOf(color ?? q, url.searchParams.get("limit") === "80" ? 80 : 12),
        ...told,
      },
      "profiles/halfmoon": {
        profile: { id: "half", username: "halfmoon", displayName: "Half Moon", avatarUrl: null },
      },
      "search/suggest": {
        query: q,
        suggestions: [{ kind: "tag", value: `${q} nap`, label: `${q} nap`, rank: 500 }],
      },
    };
    // The body is built by now, so changing `told` during the wait doesn't alter this answer.
    await new Promise((resolve) => setTimeout(resolve, delayMs()));
    // A path without an entry is answered with an empty object, not with an error.
    return new Response(JSON.stringify(bodies[url.pathname.replace("/orvel/api/", "")] ?? {}));
  });
  // Set before mounting, because the search is read from the address.
  history.replaceState(null, "", "/orvel");
  page = show(() => (
    <div style={{ position: "relative", width: "1200px", height: "700px" }}>
      <OrvelHost viewer={{ id: "ada" }} resynchronize={async () => false} />
    </div>
  ));
});
afterEach(() => {
  // The page goes first, so it is no longer there to react when `fetch` and the address change
  // back.
  page.dispose();
  vi.unstubAllGlobals();
  history.replaceState(null, "", address);
});

const field = () => page.querySelector<HTMLInputElement>("input[name=q]")!;
const requests = (name: string) => asked.filter(({ pathname }) => pathname === `/orvel/api/${name}`);
const results = () => page.querySelector("main[aria-label='Search results']");
/**
 * Without an argument it looks up the results anew on each call. Where no tile is found it gives
 * undefined, so a waiting check simply tries again.
 */
const firstTile = (within: Element | null = results()) =>
  within?.querySelector("[data-media-id] [data-media-link]")?.getAttribute("aria-label");
/**
 * Looks for the exact label first, then for a button whose whole trimmed text is the name.
 */
const button = (name: string) =>
  page.querySelector<HTMLElement>(`[aria-label="${name}"]`) ??
  [...page.querySelectorAll("button")].find(({ textContent }) => textContent.trim() === name)!;
const type = (text: string) => userEvent.type(field(), text);

it("searches in the words that service and address compare, and goes back to the wall", async () => {
  await type("Grey bag{Enter}");
  // The stub names its pictures after the words it was asked for, so this title proves that
  // “gray”, not “grey”, was sent.
  await vi.waitFor(() => expect(firstTile()).toBe("gray bag 0"));
  expect([location.pathname + location.search, field().value]).toEqual(["/orvel?q=gray+bag", "gray bag"]);
  expect(requests("search").some(({ search }) => search.startsWith("?limit=120&q=gray+bag"))).toBe(true);
  button("Clear search").click();
  await vi.waitFor(() => expect([results(), location.search, field().value]).toEqual([null, "", ""]));
  // The answer now claims to belong to “grey bag” while “gray cat” was asked for, and the page
  // must show an error instead of its pictures.
  told = { query: "grey bag" };
  await type("grey cat{Enter}");
  await vi.waitFor(() => expect(results()?.textContent).toContain("Could not load the results. Try again."));
  // Without `query` in it, the answer repeats the words of the request again, so the retry can
  // succeed.
  told = { hasMore: true, nextCursor: "next" };
  button("Try again").click();
  await vi.waitFor(() => expect(firstTile()).toBe("gray cat 0"));
  // The same search once more begins at its start.
  const before = requests("search").length;
  // The address stays the same this time, so no navigation can start the search; a further request
  // shows that it was loaded again all the same.
  await userEvent.fill(field(), "gray cat");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(requests("search").length).toBeGreaterThan(before));
  // Waits until the repeated search has settled, so that the tile checked next isn't one from
  // before it.
  await vi.waitFor(() => expect(results()?.ariaBusy).toBe("false"));
  expect(firstTile()).toBe("gray cat 0");
});

it("asks once for what was typed quickly, and is led by the arrow keys", async () => {
  field().focus();
  // However busy the machine is, no letter comes late.
  for (const typed of ["c", "ca", "cat"]) {
    // Setting the value and sending the event by hand keeps all three inputs in one task, so no
    // timer can run between them.
    field().value = typed;
    field().dispatchEvent(new InputEvent("input", { bubbles: true }));
  }
  await vi.waitFor(() => expect(page.querySelector("[role=listbox]")?.textContent).toContain("cat nap"));
  expect(requests("search/suggest").map(({ searchParams }) => searchParams.get("q"))).toEqual(["cat"]);
  // With nothing selected yet, going up wraps round to the last option.
  await userEvent.keyboard("{ArrowUp}");
  const options = [...page.querySelectorAll("[role=option]")];
  expect(options.map((option) => option.getAttribute("aria-selected")).indexOf("true")).toBe(
    options.length - 1,
  );
  expect(field().getAttribute("aria-activedescendant")).toBe(options.at(-1)!.id);
  await userEvent.keyboard("{Escape}");
  // Escape closes the list and leaves the typed text as it is.
  expect([page.querySelector("[role=listbox]"), field().value]).toEqual([null, "cat"]);
  // The person's own words stand first, so the second step down reaches “cat nap”.
  await userEvent.keyboard("{ArrowDown}{ArrowDown}{Enter}");
  await vi.waitFor(() => expect(location.search).toBe("?q=cat+nap"));
});

it("offers somebody to look at as long as nothing is typed", async () => {
  // This is the stub from the setup, kept to be put back after the failure.
  const service = fetch;
  const lost = vi.fn(async (_address: string) => Promise.reject(new TypeError("Failed to fetch")));
  vi.stubGlobal("fetch", lost);
  field().focus();
  // Waits until the profile was really asked for, so that the failure happens before the service
  // returns.
  await vi.waitFor(() => expect(lost.mock.calls.join()).toContain("profiles/halfmoon"));
  vi.stubGlobal("fetch", service);
  await userEvent.keyboard("{Escape}");
  // Opening once more is what repeats the request, as nobody was found the first time.
  field().click();
  const person = () => page.querySelector("[role=dialog] a[title='Half Moon']");
  await vi.waitFor(() => expect(person()?.textContent).toContain("Recommended"));
  // Two letters make a search, and recommended people are offered only below that length.
  await type("ca");
  await vi.waitFor(() => expect(person()).toBeNull());
});

it("says of words in other scripts that nothing can be searched for", async () => {
  await type("日本{Enter}");
  // Normalising leaves nothing of these characters, so neither the address nor the service may see
  // a search.
  expect(page.querySelector("[role=dialog]")?.textContent).toContain("Nothing can be searched for in “日本”");
  expect([location.search, requests("search").length]).toEqual(["", 0]);
});

it("leaves the text alone while an input method is at work", async () => {
  field().focus();
  field().dispatchEvent(new CompositionEvent("compositionstart", { bubbles: true }));
  field().value = "ca";
  field().dispatchEvent(new InputEvent("input", { bubbles: true }));
  // This Enter belongs to the input method, which uses it to accept a word, so it must not start a
  // search.
  field().dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", isComposing: true, bubbles: true }));
  expect(location.search).toBe("");
  field().value = "cats";
  field().dispatchEvent(new CompositionEvent("compositionend", { bubbles: true }));
  // “ca” must be missing from the requests: only the text that stands when composing ends is asked
  // for.
  await vi.waitFor(() =>
    expect(requests("search/suggest").map(({ searchParams }) => searchParams.get("q"))).toEqual(["cats"]),
  );
});

it("takes refinements away one by one, the last one first", async () => {
  await type("cat{Enter}");
  await vi.waitFor(() => expect(firstTile()).toBe("cat 0"));
  button("Color").click();
  button("Search #8c0303").click();
  await vi.waitFor(() => expect(location.search).toBe("?q=cat&color=8c0303"));
  button("Filters").click();
  button("Videos").click();
  await vi.waitFor(() => expect(location.search).toBe("?q=cat&color=8c0303&type=video"));
  // What else narrows the search down can be chosen at once.
  expect(button("Search filters")).not.toBeNull();
  // Emptying the field searches for nothing yet, so the address still holds “cat”. Backspace in
  // the empty field then removes the type, the refinement added last.
  await userEvent.fill(field(), "");
  await userEvent.keyboard("{Backspace}");
  await vi.waitFor(() => expect(location.search).toBe("?q=cat&color=8c0303"));
  // The field follows the address again, so the words that were emptied but not searched away come
  // back.
  expect(field().value).toBe("cat");
});

it("keeps field, address and results together, however late and in whatever order answers come", async () => {
  const words = ["cat", "owl", "fox", "bee"];
  // A fixed start makes the sequence repeatable: the first value is 7 * 48271 = 337897, so the
  // first `random(4)` gives 1. Delays draw from the same sequence, so the timing of requests can
  // shift later choices.
  let seed = 7;
  const random = (most: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % most;
  };
  delayMs = () => random(120);
  for (let step = 0; step < 60; step++) {
    const choice = random(4);
    if (choice === 0) {
      // Before the first search stands the page that runs the tests.
      if (!location.search) continue;
      // Listens before going back, as the event comes later. Going forward isn't awaited, because
      // with nothing ahead no event would ever come.
      const returned = new Promise((resolve) => addEventListener("popstate", resolve, { once: true }));
      history.back();
      await returned;
    } else if (choice === 1) history.forward();
    else {
      field().focus();
      field().value = words[random(words.length)]!;
      field().dispatchEvent(new InputEvent("input", { bubbles: true }));
      // Choice 2 searches for the word; choice 3 leaves it typed only, and it must not show up in
      // the results.
      if (choice === 2) {
        field().dispatchEvent(
          new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }),
        );
      }
    }
    await new Promise((resolve) => setTimeout(resolve, random(60)));
    // Checks only after steps 9, 19 and so on up to 59, so that answers of several steps overlap
    // in between.
    if (step % 10 < 9) continue;
    await userEvent.keyboard("{Escape}");
    await vi.waitFor(() => {
      // Read anew on each try, since a late step back or forward may still change the address.
      const q = new URLSearchParams(location.search).get("q");
      expect(firstTile(q ? results() : page)).toBe(`${q ?? "wall"} 0`);
    });
  }
});

it("finds on the phone's page while somebody types, and by a colour that the keyboard chose", async () => {
  // More results than the 80 sent are promised, which is where the plus in “80+ references” comes
  // from.
  told = { hasMore: true, nextCursor: "next" };
  const link = page.querySelector<HTMLElement>('a[aria-label="Search"]')!;
  link.click();
  const input = await vi.waitUntil(() => page.querySelector<HTMLInputElement>("input[type=search]"));
  const status = () => page.querySelector("main [role=status]")?.textContent;
  // The keys below go to whatever has the focus, so typing must wait for it.
  await vi.waitFor(() => expect(document.activeElement).toBe(input));
  await userEvent.keyboard("r");
  // A single letter is too short, so nothing may have been requested.
  expect([status(), requests("search").length]).toEqual(["Keep typing to search.", 0]);
  await userEvent.keyboard("e");
  await vi.waitFor(() => expect(status()).toBe("80+ references"));
  expect(requests("search")[0]!.search).toBe("?limit=80&q=re");
  expect(location.pathname + location.search).toBe("/orvel/search?q=re");

  button("Search by color").click();
  const chosen = () => document.activeElement?.getAttribute("aria-label");
  await vi.waitFor(() => expect(chosen()).toBe("Search #8c0303"));
  // End jumps to the last color, and only Enter searches for it: the address changes after that.
  await userEvent.keyboard("{End}");
  expect(chosen()).toBe("Search #e2cfb1");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(location.search).toBe("?q=re&color=e2cfb1"));
  await vi.waitFor(() =>
    expect(firstTile(page.querySelector("section[aria-label='Search results']"))).toBe("e2cfb1 0"),
  );
  await vi.waitFor(() => expect(document.querySelector("[role=dialog]")).toBeNull());

  const list = page.querySelector(".feed-scroll")!;
  // Scrolls away from the top first, or the final check for 0 would prove nothing. The same
  // element is checked after clearing, so it has to survive the change from results to
  // recommendations.
  list.scrollTop = 200;
  await vi.waitFor(() => expect(list.scrollTop).toBe(200));
  button("Clear search").click();
  await vi.waitFor(() =>
    expect(page.querySelector("section[aria-label='Search recommendations']")).toBeTruthy(),
  );
  await vi.waitFor(() => expect(list.scrollTop).toBe(0));
});
