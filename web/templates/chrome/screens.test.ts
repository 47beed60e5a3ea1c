/*
 * Checks the rules that drawn screens follow in a mockup: timing of scrolls and slides, icon
 * moves, height, and what passes between templates. The icon helpers return only changed params,
 * so the tests resolve a layout from them or inspect the change itself. Slide timing runs from the
 * slide lengths to windows of start and duration, from which both the slide on show and the second
 * of its film are read.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { scrollAt } from "./flat-device";
import { moveHomeScreenIcon, resolveHomeScreenLayout } from "./home-layout";
import { dropIcon, isOffBoard } from "./icon-drops";
import { mockupHeightForWidth } from "./screen-height";
import { keepOwnScreen } from "./screens";
import { slideAtTime, slideSecondsFromMedia, socialSlotTime, storyDurationSeconds } from "./slides";

test("a long picture rests at both ends of its screen", () => {
  const params = { phoneScroll: true, duration: 6, phoneScrollHold: 1 };
  const at = (time: number) => scrollAt(params, time);
  expect([at(0.9), at(3), at(5.9)]).toEqual([0, 1, 0]);
  expect(at(1.75)).toBeCloseTo(0.5);
  // A hold longer than the whole clip must still leave time to reach the far end by the middle.
  expect(scrollAt({ ...params, phoneScrollHold: 60 }, 3)).toBeCloseTo(1);
});

test("an icon that a full dock has no room for goes on to the grid", () => {
  const moved = resolveHomeScreenLayout(moveHomeScreenIcon({}, "user", { container: "dock", index: 3 }));
  expect(moved.dock).toEqual(["phone", "safari", "messages", "user"]);
  // The dock keeps four icons, so music is pushed out and takes the first grid place, which user
  // has just left.
  expect(moved.grid[0]).toBe("music");

  // Let go behind the last one it stands there, and that one gives way.
  const last = resolveHomeScreenLayout(moveHomeScreenIcon({}, "maps", { container: "dock", index: 4 }));
  expect([last.dock, last.grid[0]]).toEqual([["phone", "safari", "messages", "maps"], "music"]);

  const hidden = { homeShow_calendar: false, homeShow_maps: false };
  // Index 1 counts visible icons only, yet the stored order keeps the hidden ones.
  const change = moveHomeScreenIcon(hidden, "clock", { container: "grid", index: 1 });
  expect(resolveHomeScreenLayout({ ...hidden, ...change }).grid.slice(0, 4)).toEqual([
    "user",
    "clock",
    "photos",
    "camera",
  ]);
  // Shown again, it stands where it stood.
  expect(resolveHomeScreenLayout(change).grid.slice(0, 4)).toEqual(["user", "calendar", "clock", "photos"]);
});

test("another home screen keeps what somebody changed on the one before", () => {
  const home = {
    device: "appicon",
    homeWallpaperColor: "#000000",
    homeShow_maps: true,
    homeShow_news: false,
  };
  const changed = { ...home, homeWallpaperColor: "#ff0000", homeShow_maps: false, homeName: "Mine" };
  const next = { ...home, homeWallpaperColor: "#0000ff", homeShow_news: true };
  // The name goes along by its key alone; wallpaper colour and maps only because they differ from
  // the untouched home. News was left as it came, so the next template's value wins.
  expect(keepOwnScreen(next, changed, home)).toEqual({ ...changed, homeShow_news: true });
});

test("slides follow the lengths of their films only where each has one", () => {
  const params = {
    device: "story",
    storyCount: 3,
    slideLength: "video",
    slideSeconds: [2, 5, 3],
    duration: 9,
  };
  expect(storyDurationSeconds(params)).toBe(10);
  // The slides begin at 0, 2 and 7, so 6.5 is 4.5 seconds into the five of the second.
  expect(slideAtTime(params, "story", 6.5)).toMatchObject({ index: 1, progress: 0.9 });
  expect(storyDurationSeconds({ ...params, slideSeconds: [2, 5] })).toBe(9);
  // One zero length discards them all: three equal slides of 3 seconds put second 4 in the middle
  // one.
  expect(slideAtTime({ ...params, slideSeconds: [2, 0, 3] }, "story", 4)).toMatchObject({ index: 1 });
  // A pinned number past the end is held to the last slide.
  expect(slideAtTime({ ...params, storyStartAt: 7 }, "story", 1).index).toBe(2);
  // Films repeat when there are fewer than slides, and null takes the default hold of 3 seconds.
  expect(slideSecondsFromMedia({}, 3, [4, null])).toEqual([4, 3, 4]);
});

test("the film of a slide begins when that shows, each time", () => {
  const params = { device: "story", storyCount: 6, duration: 6 };
  const at = (time: number) => socialSlotTime(params, 1, time, 3);
  // Six one-second slides over three slots give slot 1 the slides starting at 1 and 4. At 3 its
  // film is back at zero, waiting for 4; at 5.5 no later slide remains, so it runs on to 1.5.
  expect([0.5, 1.25, 3, 4.5, 5.5].map(at)).toEqual([0, 0.25, 0, 0.5, 1.5]);
  // With a pinned slide the film simply follows the clip's time.
  expect(socialSlotTime({ ...params, storyStartAt: 2 }, 1, 3, 3)).toBe(3);
});

test.each<[string, TemplateParams, number]>([
  [
    "a bare story",
    { device: "story", storyStatusBar: false, storyReplyBar: false, storyHomeIndicator: false },
    2096 / 1179,
  ],
  ["a story with all its bars", { device: "story" }, 2556 / 1179],
  ["a post as it comes", { device: "post" }, (48 + 468.75 + 16 + 40 + 24 + 74) / 375],
  [
    "a post with little but its picture",
    { device: "post", postCount: 1, postLikedBy: false, postCaption: false, postAspect: 0.75 },
    (48 + 500 + 40 + 12) / 375,
  ],
  ["a post on a phone", { device: "post", flatPhone: "iphone18pro" }, 2760 / 1350],
])("%s is as high as it needs", (_name, params, height) => {
  expect(mockupHeightForWidth(params, null)).toBeCloseTo(height, 9);
});

test("icons that are let go on a dock stand where the others made room, or go away far from it", () => {
  const icons = ["finder", "safari", "mail"].map((part, at) => ({
    slot: null,
    part,
    cx: 20 + 40 * at,
    cy: 40,
    width: 30,
    height: 30,
  }));
  const board = { params: { device: "dock", dockShow_maps: false }, icons, width: 200, height: 60 };
  const held = { part: "safari", x: 500, y: 40, isRemoved: false };
  // Behind hidden icons, too: it stays last when they come back.
  expect((dropIcon(board, held).dockOrder as string[]).at(-1)).toBe("safari");
  expect((dropIcon(board, { ...held, part: "mail", x: 30 }).dockOrder as string[]).slice(0, 3)).toEqual([
    "finder",
    "mail",
    "safari",
  ]);
  // The icons' centres lie at y 40: 30 away still counts as on the board, 50 away on either side
  // does not.
  expect([-10, 10, 90].map((y) => isOffBoard(board, "safari", { x: 60, y }))).toEqual([true, false, true]);
  expect(dropIcon(board, { ...held, isRemoved: true })).toEqual({ dockShow_safari: false });
  const alone = { ...board, icons: [icons[1]] };
  expect([90, 42].map((y) => isOffBoard(alone, "safari", { x: 68, y }))).toEqual([true, false]);
});
