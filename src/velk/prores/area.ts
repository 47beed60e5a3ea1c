/*
 * Turns the pages' requests into work for an external encoder, checking their untyped data first.
 * A ProRes film goes through one `ProResJobs`, shared by all pages: a start, then sound and frames
 * under the job's id, then a finish or an abort. Making a film playable goes past those jobs and
 * runs the encoder directly. Both ways use the same lookup for the encoder and the same record of
 * unfinished files.
 */
import { MAIN_CHANNELS as C } from "@contracts/channels";
import { numberOf, recordOf, textOf } from "../../request-data";
import type { DesktopApp, DesktopArea } from "../area";
import type { FileWrites } from "../file-writes/file-writes";
import type { UnfinishedFiles } from "../file-writes/unfinished-files";
import { type ProResJobConfig, resolveFfmpeg } from "./encoder";
import { makePlayable } from "./playable";
import { ProResJobs } from "./prores";

const LARGEST_SIDE = 16_384;

function readFilm(data: unknown): ProResJobConfig {
  const request = recordOf(data);
  // Fractions, NaN and infinity fail the integer test, so a width of 0, 1.5 or 16385 throws, while
  // 1 and 16384 pass.
  const whole = (key: string, most: number) => {
    const value = numberOf(request, key);
    if (!Number.isInteger(value) || value < 1 || value > most) throw new Error(`"${key}" is out of range.`);
    return value;
  };
  // Rates may be fractions, so `whole` won't do: 23.976 passes, 0 and 1001 don't.
  const fps = numberOf(request, "fps");
  if (fps <= 0 || fps > 1000) throw new Error('"fps" is out of range.');
  // Only a literal `true` switches `alpha` or `audio` on. The bit rate must be in range even for a
  // film without sound.
  return {
    path: textOf(request, "path"),
    width: whole("width", LARGEST_SIDE),
    height: whole("height", LARGEST_SIDE),
    fps,
    alpha: request.alpha === true,
    audio: request.audio === true,
    audioBitrate: whole("audioBitrate", 10_000_000),
  };
}

/** What takes an encoder outside the pages: ProRes films, and films that pages can't play. */
export function proResArea(
  { ground: { facts } }: DesktopApp,
  { writes, unfinished }: { writes: FileWrites; unfinished: UnfinishedFiles },
): DesktopArea {
  const findEncoder = () => resolveFfmpeg(facts.appFolder);
  const jobs = new ProResJobs(writes, findEncoder, unfinished);
  const idOf = (data: unknown) => textOf(recordOf(data), "id");
  const bytesOf = (data: unknown) => {
    const { data: bytes } = recordOf(data);
    // A Node `Buffer` passes, being a `Uint8Array`; a bare `ArrayBuffer` or an array of numbers
    // doesn't.
    if (!(bytes instanceof Uint8Array)) throw new Error("The request needs its bytes.");
    return bytes;
  };
  return {
    handlers: {
      [C.PRORES_AVAILABLE]: () => jobs.isAvailable,
      [C.PRORES_START]: (data, { view }) => jobs.start(view, readFilm(data)),
      [C.PRORES_AUDIO_CHUNK]: (data, { view }) => jobs.addSound(view, idOf(data), bytesOf(data)),
      [C.PRORES_FRAME]: (data, { view }) => jobs.addFrame(view, idOf(data), bytesOf(data)),
      [C.PRORES_FINISH]: (data, { view }) => jobs.finish(view, idOf(data)),
      [C.PRORES_ABORT]: (data, { view }) => jobs.abort(view, idOf(data)),
      [C.MEDIA_MAKE_PLAYABLE](data, { view }) {
        // Looked up anew for each request. Without an encoder the answer is null, whereas a
        // conversion that fails rejects.
        const program = findEncoder();
        const { keepsPicture } = recordOf(data);
        const path = textOf(recordOf(data), "path");
        return program ? makePlayable(view, path, program, unfinished, keepsPicture === true) : null;
      },
    },
  };
}
