import { setTimeout as wait } from "node:timers/promises";
import type { PixelSize } from "@contracts/generation";
import { doAside } from "../../aside";
import { describePicture, shrinkPicture } from "../../pictures";
import type { RemoteMaker } from "../../server";
import type { Output } from "../work";
import { ask, MakerRefusal, readBytes, readResult } from "./ask";
import { nameOf, sizeFor, voiceOf } from "./maker";

/** What has to outlive this program, so that nothing is paid for twice. */
export interface Diary {
  read(): Promise<string | null>;
  write(entry: string): Promise<void>;
}

export interface Order {
  /** Of one generation. Makers that know it answer the same request with the same result. */
  id: string;
  diary: Diary;
  /** Ends when the person deletes it. */
  signal?: AbortSignal;
}

/** What was sent before this program ended may have been paid for, so it isn't sent again. */
async function noteSending({ diary }: Order): Promise<void> {
  if (await diary.read()) {
    throw new MakerRefusal(
      "interrupted",
      "This was interrupted while the maker worked. Start it again if you like.",
    );
  }
  await diary.write("sent");
}

/** Upright, and where a size is given, filling it. */
async function pngFile(given: Buffer, size?: PixelSize): Promise<Blob> {
  const bytes = size
    ? await doAside("drawToFill", given, size)
    : (await shrinkPicture(given, "own", { type: "image/png" })).bytes;
  return new Blob([new Uint8Array(bytes)], { type: "image/png" });
}

export interface PictureOrder extends Order {
  model: string;
  prompt: string;
  size: PixelSize;
  count?: number;
  /** Pictures to go by; the first one is changed. */
  images?: readonly Buffer[];
  /** Whether the maker may paint only where the first one is clear. */
  isMasked?: boolean;
}

/** Each picture is a request of its own, which every maker takes. What was made stays, also when others weren't. */
export async function makePictures(maker: RemoteMaker, order: PictureOrder): Promise<Output[]> {
  const { id, prompt, count = 1, images = [], isMasked, signal } = order;
  const { width, height } = sizeFor(maker, order.size);
  const fields = {
    model: nameOf(maker, order.model),
    prompt,
    size: `${width}x${height}`,
    n: 1,
  };
  const files = await Promise.all(images.map((image) => pngFile(image)));
  const body = () => {
    if (files.length === 0) return JSON.stringify(fields);
    const form = new FormData();
    for (const [name, value] of Object.entries(fields)) form.append(name, String(value));
    for (const [index, file] of files.entries()) {
      form.append(files.length > 1 ? "image[]" : "image", file, `${index + 1}.png`);
    }
    if (isMasked) form.append("mask", files[0]!, "mask.png");
    return form;
  };
  await noteSending(order);
  const path = files.length > 0 ? "/images/edits" : "/images/generations";
  const results = await Promise.allSettled(
    Array.from({ length: count }, async (_, index): Promise<Output> => {
      const answer = await ask(maker, path, { body, id: `${id}-${index + 1}`, signal });
      const { data } = (await answer.json()) as { data?: { b64_json?: string; url?: string }[] };
      const bytes = await readResult(maker, data?.[0] ?? {});
      const { type, width, height } = await describePicture(bytes);
      if (type === "image/png" || type === "image/jpeg") return { bytes, type, width, height };
      return shrinkPicture(bytes, "own", { type: "image/png" });
    }),
  );
  const made = results.flatMap((result) => (result.status === "fulfilled" ? result.value : []));
  if (made.length > 0) return made;
  throw (results[0] as PromiseRejectedResult).reason;
}

const FILM_WAITS = /^(queued|pending|in_progress|processing|running)$/;
const FILM_LOOK_MS = 5000;
/** Nothing is made meanwhile, so whoever says nothing for so long is away. */
const FILM_ANSWER_MS = 30_000;
const LONGEST_FILM_MS = 40 * 60_000;
/** Half an hour: a film that is paid for must not be lost because its maker is away for a minute. */
const FILM_TRIES = 35;

export interface FilmOrder extends Order {
  model: string;
  prompt: string;
  size: PixelSize;
  seconds: number;
  startFrame?: Buffer;
}

/** Films take minutes: the maker's own number for it is noted, and whoever takes over goes on waiting for the same one. */
export async function makeFilm(
  maker: RemoteMaker,
  order: FilmOrder,
  lookEvery = FILM_LOOK_MS,
): Promise<Output> {
  const { id, diary, signal, prompt, seconds, startFrame } = order;
  const size = sizeFor(maker, order.size);
  const before = await diary.read();
  let film = before?.startsWith("film ") ? before.slice(5) : null;
  if (!film) {
    // Makers want the first frame as large as the film.
    const frame = startFrame && (await pngFile(startFrame, size));
    const body = () => {
      const form = new FormData();
      form.append("model", nameOf(maker, order.model));
      form.append("prompt", prompt);
      form.append("seconds", String(seconds));
      form.append("size", `${size.width}x${size.height}`);
      if (frame) form.append("input_reference", frame, "start.png");
      return form;
    };
    await noteSending(order);
    const started = (await (await ask(maker, "/videos", { body, id, signal })).json()) as { id?: string };
    if (!started.id) throw new MakerRefusal("interrupted", "The maker answered without a film.");
    film = started.id;
    await diary.write(`film ${film}`);
  }
  const path = `/videos/${encodeURIComponent(film)}`;
  const harmless = { method: "GET", isHarmless: true, mostTries: FILM_TRIES, signal } as const;
  for (
    const end = Date.now() + LONGEST_FILM_MS;
    Date.now() < end;
    await wait(lookEvery, undefined, { signal })
  ) {
    const told = (await (await ask(maker, path, { ...harmless, longestMs: FILM_ANSWER_MS })).json()) as {
      status?: string;
      error?: { message?: string };
    };
    if (FILM_WAITS.test(told.status ?? "")) continue;
    if (!/^(completed|succeeded)$/.test(told.status ?? "")) {
      throw new MakerRefusal(
        "refused",
        `The maker gave up${told.error?.message ? `: ${told.error.message}` : "."}`,
      );
    }
    return {
      bytes: await readBytes(await ask(maker, `${path}/content`, harmless)),
      type: "video/mp4",
      ...size,
    };
  }
  throw new MakerRefusal("too_busy", "The maker has taken too long.");
}

/** Speech as a WAV file. */
export async function speakText(
  maker: RemoteMaker,
  order: Order & { model: string; text: string; voice: string },
): Promise<Output> {
  const { id, signal, text, voice } = order;
  const fields = {
    model: nameOf(maker, order.model),
    input: text,
    voice: voiceOf(maker, voice),
    response_format: "wav",
  };
  await noteSending(order);
  const answer = await ask(maker, "/audio/speech", { body: () => JSON.stringify(fields), id, signal });
  return { bytes: await readBytes(answer), type: "audio/wav" };
}
