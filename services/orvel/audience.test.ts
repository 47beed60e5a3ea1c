/*
 * Checks who comes upon a picture when boards change between private, unlisted and public. Three
 * people share one service: Ada mostly owns the pictures, Bo is let onto her boards, and Cy stands
 * for everybody else. A table of stories does something with a picture and returns its id;
 * placesOf then looks in five places as Bo, Cy and Ada, and the result is compared as one string.
 * The tests after the table cover what happens when others keep a picture on boards of their own.
 */
import { randomUUID } from "node:crypto";
import sharp from "sharp";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../testing";
import { enterOrvel, type OrvelPerson } from "./testing";

let velk: TestService;
let ada: OrvelPerson;
/** Whom Ada lets onto her boards. */
let bo: OrvelPerson;
let cy: OrvelPerson;
beforeAll(async () => {
  velk = await startTestService();
  ada = await enterOrvel(velk, "ada@example.com");
  bo = await enterOrvel(velk, "bo@example.com");
  cy = await enterOrvel(velk, "cy@example.com");
  // The wall then has these people's pictures alone.
  await ada.ask("GET feed");
  await (await velk.service.awake).db.run("delete from orvel_media");
});
afterAll(() => velk.close());

/**
 * Goes up with every picture, so that no two have the same bytes. Bytes that the same person sends
 * again are a case of their own here. As a shade of red it has room up to 255.
 */
let shade = 0;
/** A picture that nobody has sent yet. */
const draw = () =>
  sharp({ create: { width: 8, height: 8, channels: 3, background: { r: ++shade, g: 90, b: 160 } } })
    .png()
    .toBuffer();

async function upload(person: OrvelPerson, bytes: Buffer, boardId?: string): Promise<string> {
  // The title is the word that placesOf searches for. Without a board, `boardId` is undefined and
  // JSON leaves it out.
  const asked = { fileName: "a.png", mediaType: "image", size: bytes.length, title: "Zeppelin", boardId };
  const { id, uploadUrl } = await person.ask("POST uploads/intents", asked);
  const answer = await velk.ask(`PUT ${uploadUrl}`, {
    headers: person.headers,
    bytes: new Uint8Array(bytes),
  });
  expect(answer.status).toBe(200);
  // The id in the answer goes before that of the intent, because the two can differ when the bytes
  // were sent before.
  return (await answer.json()).id ?? id;
}

const makeBoard = async (person: OrvelPerson, visibility: string, ...people: OrvelPerson[]) => {
  // Random names keep the boards of different stories apart.
  const asked = { operationId: randomUUID(), name: randomUUID(), visibility };
  const { board } = await person.ask("POST boards", {
    ...asked,
    collaboratorIds: people.map(({ id }) => id),
  });
  return board.id as string;
};
const change = (person: OrvelPerson, mediaId: string, boardId: string, action = "save") =>
  person.ask("POST saves", { mediaId, boardId, action });
/**
 * Asks as Ada, so it is of use for her boards alone.
 */
const turn = (board: string, visibility: string) => ada.ask(`PATCH boards/${board}`, { visibility });

/** Where somebody comes upon a picture. All of these have to agree. */
async function placesOf(person: OrvelPerson, id: string): Promise<string> {
  const lists = {
    search: "search?q=zeppelin",
    wall: "feed?limit=240",
    profile: `profile/library?tab=uploads&profileId=${ada.id}&limit=96`,
  };
  // The page and the file are asked for directly by id, the lists below have to contain the id.
  const found = (await person.ask(`GET media/${id}`)).status === 200 ? ["page"] : [];
  const file = await velk.ask(`GET /orvel/api/media/${id}/object`, { headers: person.headers });
  if (file.status === 200) found.push("file");
  // The lists are asked in the order written above, which gives the words a fixed order and lets
  // whole strings be compared.
  for (const [name, path] of Object.entries(lists)) {
    const { items } = await person.ask(`GET ${path}`);
    if (items.some((item: { id: string }) => item.id === id)) found.push(name);
  }
  return found.join(" ");
}
/**
 * SOME is for those who may open the picture but shouldn't find it in search, on the wall or on
 * the profile.
 */
const [ALL, SOME, NONE] = ["page file search wall profile", "page file", ""];

/** What is done with a picture of Ada's, and where Bo and Cy come upon it then. */
const STORIES: [name: string, tell: () => Promise<string>, bo: string, cy: string][] = [
  ["sent without a board", async () => upload(ada, await draw()), ALL, ALL],
  [
    "sent to a private board",
    async () => upload(ada, await draw(), await makeBoard(ada, "private", bo)),
    SOME,
    NONE,
  ],
  [
    "sent to a private board that becomes public",
    async () => {
      const board = await makeBoard(ada, "private", bo);
      const id = await upload(ada, await draw(), board);
      // The picture was private when it was sent, so the change of the board has to reach it.
      await turn(board, "public");
      return id;
    },
    ALL,
    ALL,
  ],
  [
    "sent to a public board that becomes private",
    async () => {
      const board = await makeBoard(ada, "public", bo);
      const id = await upload(ada, await draw(), board);
      await turn(board, "private");
      return id;
    },
    SOME,
    NONE,
  ],
  [
    "on another public board when the first becomes private",
    async () => {
      const board = await makeBoard(ada, "public", bo);
      const id = await upload(ada, await draw(), board);
      // This second board stays public, and one public board is enough to keep the picture open to
      // all.
      await change(ada, id, await makeBoard(ada, "public"));
      await turn(board, "private");
      return id;
    },
    ALL,
    ALL,
  ],
  [
    "moved from a public board to a private one",
    async () => {
      const board = await makeBoard(ada, "public");
      const id = await upload(ada, await draw(), board);
      // Saved to the private board before it leaves the public one, so there is no moment without
      // a board.
      await change(ada, id, await makeBoard(ada, "private", bo));
      await change(ada, id, board, "unsave");
      return id;
    },
    SOME,
    NONE,
  ],
  [
    "left on a private board when the public one is deleted",
    async () => {
      const board = await makeBoard(ada, "public");
      const id = await upload(ada, await draw(), board);
      await change(ada, id, await makeBoard(ada, "private", bo));
      await ada.ask(`DELETE boards/${board}`);
      return id;
    },
    SOME,
    NONE,
  ],
  [
    "kept among her saves, too",
    async () => {
      const id = await upload(ada, await draw());
      // The first board in the list is the one taken for her saves.
      const [inbox] = (await ada.ask("GET boards")).boards;
      await change(ada, id, inbox.id);
      return id;
    },
    ALL,
    ALL,
  ],
  [
    "sent without a board, and again to a private one",
    async () => {
      const bytes = await draw();
      await upload(ada, bytes);
      // The later sending decides: the picture was open to all and is now just for those on the
      // board.
      return upload(ada, bytes, await makeBoard(ada, "private", bo));
    },
    SOME,
    NONE,
  ],
  [
    "sent to a private board, and again without one",
    async () => {
      const bytes = await draw();
      // Bo isn't let onto this board, so what he sees at the end comes from the second sending.
      await upload(ada, bytes, await makeBoard(ada, "private"));
      return upload(ada, bytes);
    },
    ALL,
    ALL,
  ],
  [
    "taken off the only board, a private one",
    async () => {
      const board = await makeBoard(ada, "private", bo);
      const id = await upload(ada, await draw(), board);
      // Without a board it doesn't become public, as a picture sent without one would be. It is
      // left to Ada.
      await change(ada, id, board, "unsave");
      return id;
    },
    NONE,
    NONE,
  ],
  [
    "on a private board that Bo has left, and still on one of his own",
    async () => {
      const board = await makeBoard(ada, "private", bo);
      const id = await upload(ada, await draw(), board);
      // Bo keeps it while he still may see it. After he has left Ada's board, his own copy of the
      // link must give neither him nor Cy a way to it.
      expect(await change(bo, id, await makeBoard(bo, "private", cy))).toMatchObject({ persisted: true });
      await bo.ask(`DELETE boards/${board}/members/${bo.id}`);
      return id;
    },
    NONE,
    NONE,
  ],
];

it.each(STORIES)("shows a picture %s to nobody else", async (_, tell, boSees, cySees) => {
  const id = await tell();
  expect([await placesOf(bo, id), await placesOf(cy, id)]).toEqual([boSees, cySees]);
  // Ada has to keep the page, the file and her profile in every story; search and wall may be
  // missing between them.
  expect(await placesOf(ada, id)).toMatch(/^page file .*profile$/);
});

it("keeps others from opening a private picture, and shows it on their boards to nobody new", async () => {
  const board = await makeBoard(ada, "private", bo);
  const id = await upload(ada, await draw(), board);
  // A public board, and a private one of Cy's: on either, the picture would come before people
  // whom Ada didn't let in.
  for (const open of [await makeBoard(bo, "public"), await makeBoard(cy, "private", bo)]) {
    expect(await change(bo, id, open)).toMatchObject({ status: 403, error: "private_picture" });
  }
  const own = await makeBoard(bo, "private", cy);
  await change(bo, id, own);
  // The count, the covers and the pictures are compared together, because a number or a cover
  // could give away what the list hides.
  const seen = async (person: OrvelPerson) => {
    const { board, media } = await person.ask(`GET boards/${own}`);
    return [board.count, board.coverUrls.length, media.length];
  };
  // Cy may open Bo's board, but it looks empty to her.
  expect([await seen(bo), await seen(cy)]).toEqual([
    [1, 1, 1],
    [0, 0, 0],
  ]);
  // Saving to a public board was refused above, so making the board public afterwards must not
  // open the picture either.
  await bo.ask(`PATCH boards/${own}`, { visibility: "public" });
  expect(await placesOf(cy, id)).toBe(NONE);
  expect((await bo.ask(`GET media/${id}`)).media.isPrivate).toBe(true);
});

it("shows what is on an unlisted board to nobody without its link, whoever keeps it", async () => {
  const board = await makeBoard(ada, "private");
  const id = await upload(ada, await draw(), board);
  // The picture is sent while the board is private and becomes reachable by the board's link with
  // this change.
  await turn(board, "unlisted");
  const seen = async (person: OrvelPerson, board: string) => {
    const answer = await person.ask(`GET boards/${board}`);
    return [answer.board.count, answer.board.coverUrls.length, answer.media.length];
  };
  const own = await makeBoard(bo, "private", cy);
  expect(await change(bo, id, own)).toMatchObject({ persisted: true });
  // Cy looks twice: as somebody let onto Bo's private board, and again when it is public. Neither
  // may tell her of the picture.
  const seenByCy = [await seen(cy, own)];
  await bo.ask(`PATCH boards/${own}`, { visibility: "public" });
  seenByCy.push(await seen(cy, own));
  // Bo's profile must not give it away either, in the list of saves or in their number.
  const { items } = await cy.ask(`GET profile/library?tab=saves&profileId=${bo.id}`);
  const { savedCount } = await cy.ask(`GET profiles/${bo.id}`);
  expect([seenByCy, items.length, savedCount]).toEqual([
    [
      [0, 0, 0],
      [0, 0, 0],
    ],
    0,
    0,
  ]);
  // The other side of it: Bo sees what he kept, and Cy sees the picture once she asks for Ada's
  // board by its id.
  expect([await seen(bo, own), await seen(cy, board)]).toEqual([
    [1, 1, 1],
    [1, 1, 1],
  ]);
});

it("leaves what somebody else has put on a board as it was when the board becomes public", async () => {
  const board = await makeBoard(ada, "private", bo);
  // Bo is the sender here, on a board that is Ada's. Making it public is her choice and must not
  // publish his picture, so Cy finds nothing, while Ada can open it as before.
  const id = await upload(bo, await draw(), board);
  await turn(board, "public");
  expect([await placesOf(ada, id), await placesOf(cy, id)]).toEqual([SOME, NONE]);
});

it("gives everybody their own picture of the same bytes", async () => {
  const bytes = await draw();
  const first = await upload(ada, bytes);
  const board = await makeBoard(bo, "private");
  // Ada's picture of these bytes is open to all, but that must not make Bo's private one visible
  // to Cy.
  const second = await upload(bo, bytes, board);
  expect(await placesOf(cy, second)).toBe(NONE);
  // Deleting hers must leave his on the board, with its own id and title.
  await ada.ask(`DELETE media/${first}`);
  const { media } = await bo.ask(`GET boards/${board}`);
  expect(media).toMatchObject([{ id: second, title: "Zeppelin" }]);
});
