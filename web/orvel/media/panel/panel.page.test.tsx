import "@ui/theme/theme.css";
import { show } from "@ui/kit/testing";
import { createRoot } from "solid-js";
import { afterEach, expect, it } from "vitest";
import type { MediaItem } from "../../client";
import { createMediaGeometry } from "../../pictures/geometry";
import { createSaverList } from "../../tiles/people";
import { copyPictureToClipboard, encodePictureAsPng, fetchCopyablePicture } from "./copy";
import { FullSizeImageOverlay } from "./full-size";
import { createShareLink } from "./share";

let page: ReturnType<typeof show> | undefined;
afterEach(() => page?.dispose());

const draw = async (width: number, height: number, type = "image/png") => {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d")!;
  context.fillStyle = "#d2552b80";
  context.fillRect(0, 0, width / 2, height);
  return canvas.convertToBlob({ type });
};

it("copies the first address that gives a picture", async () => {
  const png = await draw(4, 4);
  const answers: Record<string, () => Response> = {
    gone: () => new Response(null, { status: 404 }),
    text: () => new Response("<p>", { headers: { "content-type": "text/html" } }),
    picture: () => new Response(png, { headers: { "content-type": "image/png" } }),
  };
  const environment = {
    fetch: async (name: string) => answers[name]!(),
    encode: encodePictureAsPng,
    clipboard: undefined,
    ClipboardItem: undefined,
  };
  const copied = await fetchCopyablePicture(["gone", "text", "picture"], environment);
  expect(await copied.bytes()).toEqual(await png.bytes());
  await expect(fetchCopyablePicture(["text", "gone"], environment)).rejects.toThrow("did not load (404)");
  await expect(copyPictureToClipboard(["picture"], environment)).rejects.toThrow(
    "not available in this browser",
  );
});

it("makes a picture of 24 megapixels smaller before it is copied", async () => {
  const small = await createImageBitmap(await encodePictureAsPng(await draw(6000, 4000, "image/jpeg")));
  expect([small.width, small.height]).toEqual([5016, 3344]);
});

it.each([
  ["https://ada:secret@example.org/", "Could not create a link. Try again."],
  ["javascript:alert(1)", "Could not create a link. Try again."],
  ["https://example.org/full", "Could not copy the link. Try again."],
  ["https://example.org/", "Link copied."],
])("says what has become of the link %s", (address, message) =>
  createRoot(async (dispose) => {
    const copy = async (text: string) => {
      if (text.endsWith("full")) throw new Error("Full");
    };
    const link = createShareLink({ share: async () => address }, "a", copy);
    expect(await link.share()).toBe(message === "Link copied.");
    expect(link.message()).toBe(message);
    dispose();
  }),
);

it("asks for a page of savers again that came with its own cursor", () =>
  createRoot(async (dispose) => {
    const person = (id: string) => ({ id, displayName: id, initials: id, username: null, avatarUrl: null });
    const asked: (string | undefined)[] = [];
    const answers = [
      { users: [person("me"), person("bo")], nextCursor: "b" },
      { users: [person("cy")], nextCursor: "b" },
      { users: [person("bo"), person("cy")], nextCursor: null },
    ];
    const client = {
      savedCount: async () => 3,
      async savers(_id: string, _signal?: AbortSignal, cursor?: string) {
        asked.push(cursor);
        return answers.shift()!;
      },
    };
    const list = createSaverList(client, "a", "me", 0, () => 0);
    await expect.poll(() => list.savers().nextCursor).toBe("b");
    await list.loadSavers();
    expect(list.savers().error).toBe(true);
    await list.loadSavers();
    expect(asked).toEqual([undefined, "b", "b"]);
    expect([list.savers().users.map(({ id }) => id), list.savedCount()]).toEqual([["bo", "cy"], 3]);
    dispose();
  }));

it("shows a picture at full size at once, and in the same place when sharper ones come", async () => {
  const [preview, large, original] = await Promise.all(
    [120, 600, 2400].map(async (width) => URL.createObjectURL(await draw(width, width / 1.5))),
  );
  const item: MediaItem = {
    ...{ id: "a", mediaType: "image", title: "Wall", src: preview!, dominantColor: "#000000" },
    ...{ width: 2400, height: 1600, aspectRatio: 1.5 },
  };
  const geometry = {
    ...createMediaGeometry(),
    fullSizeSource: () => large!,
    originalSource: () => original!,
    skipOriginalUpgrade: () => false,
  };
  const trigger = document.createElement("button");
  page = show(() => (
    <FullSizeImageOverlay
      item={item}
      geometry={geometry}
      viewport={{ width: 1000, height: 700 }}
      trigger={trigger}
      preview={preview!}
      onClose={() => {}}
    />
  ));
  const shown = () =>
    [...document.querySelectorAll<HTMLImageElement>("[role=dialog] img")].find(
      (image) => getComputedStyle(image).visibility === "visible",
    );
  const place = () => {
    const { x, y, width, height } = shown()!.getBoundingClientRect();
    return [x, y, width, height].map(Math.round);
  };
  await expect.poll(() => shown()?.src).toBe(preview);
  const before = place();
  await expect.poll(() => shown()?.src).toBe(original);
  expect(place()).toEqual(before);
});
