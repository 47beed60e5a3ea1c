/*
 * Runs the library reader against a model of the service, and the description of a single picture
 * against a hand-made one. The first test reads, checks whether the result is current, changes a
 * board and checks again, then reads with a small limit.
 */
import { expect, it } from "vitest";
import type { MediaItem } from "../client";
import { isLibraryCurrent, organiseLibraryItem, readOrganiseLibrary } from "./library";
import { createServiceModel, idOf, type ModelBoard, VIEWER } from "./testing";

const boardOf = (at: number, name: string, saves: number[]): ModelBoard => ({
  ...{ id: idOf(at), name, saves: saves.map(idOf), people: [], visibility: "public" },
});
const { signal } = new AbortController();

it("reads all boards over their pages, the inbox as a mark, and says when there is more than fits", async () => {
  const many = Array.from({ length: 20 }, (_, at) => 100 + at);
  // Save 100 is on both boards and in the inbox, while 200 is in the inbox alone.
  const boards = [boardOf(0, "Inbox", [100, 200]), boardOf(1, "Trips", many), boardOf(2, "Food", [100])];
  const { client } = createServiceModel(boards);
  const library = await readOrganiseLibrary(client, VIEWER, signal);
  expect(library).toMatchObject({
    boards: [{ name: "Trips", count: 20 }, { name: "Food" }],
    truncated: false,
  });
  // The 20 saves of Trips and number 200; 100 counts once although three boards hold it.
  expect(library.items).toHaveLength(21);
  const find = (at: number) => library.items.find(({ id }) => id === idOf(at));
  expect(find(100)).toMatchObject({ boards: [idOf(1), idOf(2)], inbox: true });
  expect(find(200)).toMatchObject({ boards: [], inbox: true });
  expect(await isLibraryCurrent(client, VIEWER, library, signal)).toBe(true);
  // Emptying Food changes its count and thereby the stamp that the snapshot is compared by.
  boards[2]!.saves = [];
  expect(await isLibraryCurrent(client, VIEWER, library, signal)).toBe(false);
  const cut = await readOrganiseLibrary(client, VIEWER, signal, 5);
  expect([cut.items.length, cut.truncated]).toEqual([5, true]);
});

it("describes a picture by its own words, else by those that the service has for it", () => {
  // Has a case for each fallback: a title that says nothing, a blank description, a tag differing
  // in case and space from a label's, and a palette with a repeated colour and one that isn't
  // hexadecimal.
  const media = {
    ...{ id: idOf(1), mediaType: "image", title: " Untitled ", dominantColor: "#aabbcc" },
    ...{ palette: ["#aabbcc", "red", "#123"], tags: ["Sea ", "sky"], description: "  " },
    ...{ originUrl: "https://www.example.org/a", sourceUrl: "https://other.example" },
    labels: { title: "Boat", description: "A boat.", tags: ["sea"] },
  } as unknown as MediaItem;
  expect(organiseLibraryItem(media, true)).toEqual({
    ...{ id: idOf(1), title: "Boat", description: "A boat.", tags: ["sea", "sky"], type: "image" },
    ...{ colors: ["#aabbcc", "#123"], source: "example.org", uploaded: true, boards: [] },
  });
});
