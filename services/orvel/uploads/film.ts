import { mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ORVEL_UPLOAD_LIMITS } from "@contracts/orvel";
import type { InputVideoTrack } from "mediabunny";
import { encode } from "../../encoder";
import { findNotes, type ReadBytes } from "../../notes";
import { describePicture } from "../../pictures";
import { refuse } from "../../server";
import { encodeBlurhash } from "../media/blurhash";
import type { MediaFacts } from "./facts";
import { readLook } from "./look";
import { findUnplayable, isIsoFormat } from "./playable";

/** Moments at which a film's colours are looked at. */
const LOOKS = 10;
/** How much of the picture the colours of a moment cover, about, the first one most. */
const WEIGHTS = [0.6, 0.3, 0.1];
const POSTER_WIDTH = 1280;
const POSTER_QUALITY = 82;
/** Of a film nobody can look into. */
const UNKNOWN = encodeBlurhash(Uint8Array.from([38, 34, 31, 255]), 1, 1);

const refuseFilm = (message: string): never => refuse(415, "unreadable_film", { message });
export const refuseUnplayable = () =>
  refuseFilm("Browsers can't show this kind of film. Save it as MP4, and add that.");

/** A film of nothing but the pictures at some moments, each of which can be shown without others. */
async function cutOut(
  track: InputVideoTrack,
  seconds: number,
): Promise<{ bytes: Uint8Array; times: number[] }> {
  const { BufferTarget, EncodedPacketSink, EncodedVideoPacketSource, MkvOutputFormat, Output } = await import(
    "mediabunny"
  );
  const target = new BufferTarget();
  const output = new Output({ format: new MkvOutputFormat(), target });
  const source = new EncodedVideoPacketSource((await track.getCodec())!);
  output.addVideoTrack(source);
  await output.start();
  const sink = new EncodedPacketSink(track);
  const decoderConfig = (await track.getDecoderConfig())!;
  const times: number[] = [];
  const first = await sink.getFirstKeyPacket();
  for (let look = 0; look < LOOKS; look++) {
    const packet = look === 0 ? first : await sink.getKeyPacket((seconds * look) / LOOKS);
    if (!packet || packet.timestamp <= (times.at(-1) ?? Number.NEGATIVE_INFINITY)) continue;
    await source.add(packet.clone({ timestamp: times.length, duration: 1 }), { decoderConfig });
    times.push(packet.timestamp);
  }
  await output.finalize();
  return { bytes: new Uint8Array(target.buffer!), times };
}

/** Those pictures; none where the program that draws them is missing, or can't read the film. */
async function drawLooks(encoder: string, film: Uint8Array): Promise<Buffer[]> {
  const folder = await mkdtemp(join(tmpdir(), "velk-looks-"));
  try {
    await writeFile(join(folder, "film.mkv"), film);
    const scale = `scale='min(${POSTER_WIDTH},iw)':-2`;
    await encode(
      encoder,
      [
        ...["-hide_banner", "-loglevel", "error", "-protocol_whitelist", "file", "-f", "matroska"],
        ...["-i", "film.mkv", "-fps_mode", "passthrough", "-vf", scale, "-threads", "2", "%02d.png"],
      ],
      folder,
    );
    const names = (await readdir(folder)).filter((name) => name.endsWith(".png")).sort();
    return await Promise.all(names.map((name) => readFile(join(folder, name))));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") console.warn(`A film got no poster: ${error}`);
    return [];
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** Reads a film's size and length, and how it looks. */
export async function readFilm(encoder: string, size: number, read: ReadBytes): Promise<MediaFacts> {
  const { CustomSource, Input, MATROSKA, MP4, MPEG_TS, QTFF, WEBM } = await import("mediabunny");
  using input = new Input({
    formats: [MP4, QTFF, WEBM, MATROSKA, MPEG_TS],
    source: new CustomSource({ getSize: () => size, read }),
  });
  const unreadable = () => refuseFilm("This film can't be read.");
  const track = await input.getPrimaryVideoTrack().catch(unreadable);
  if (!track) return refuseFilm("This film has no pictures.");
  const [codec, width, height, rotation, isMirrored, isIsoFile] = await Promise.all([
    track.getCodec(),
    track.getDisplayWidth(),
    track.getDisplayHeight(),
    track.getRotation(),
    track.getFlip(),
    isIsoFormat(input),
  ]).catch(unreadable);
  if (!codec) return refuseUnplayable();
  const seconds =
    (await track.getDurationFromMetadata().catch(() => null)) ??
    (await track.computeDuration().catch(unreadable));
  if (!(width > 0 && height > 0 && seconds > 0)) return refuseFilm("This film has no pictures.");
  const { filmSeconds } = ORVEL_UPLOAD_LIMITS;
  if (seconds > filmSeconds) return refuseFilm(`A film may last at most ${filmSeconds / 60} minutes.`);

  const { bytes, times } = await cutOut(track, seconds).catch(unreadable);
  const looks = await drawLooks(encoder, bytes);
  const needsCopy = (await findUnplayable(input).catch(unreadable)) !== null;
  // What draws them would also write the copy.
  if (needsCopy && !looks[0]) return refuseUnplayable();
  const colors = await Promise.all(looks.map(async (look) => (await describePicture(look)).colors));
  const facts = {
    kind: "video" as const,
    needsCopy,
    type: isIsoFile ? "video/mp4" : "video/webm",
    ...{ width: Math.round(width), height: Math.round(height), isAnimated: false },
    // Nobody gets what was sent where there is a copy.
    notes: needsCopy ? [] : await findNotes(size, read).catch(unreadable),
    colors: colors[0] ?? [],
    colorScript: colors.flatMap((seen, at) => {
      const t = Math.min(1, Math.max(0, times[at]! / seconds));
      return seen.slice(0, WEIGHTS.length).map((hex, rank) => ({ hex, t, weight: WEIGHTS[rank]! }));
    }),
  };
  if (!looks[0]) return { ...facts, blurhash: UNKNOWN };
  // Loaded where it is needed: the build puts this file beside others that the service itself loads.
  const { default: sharp } = await import("sharp");
  // The pictures lie in the film as the camera was held.
  const upright = sharp(await sharp(looks[0]).rotate(rotation).toBuffer());
  const posterWidth = Math.min(POSTER_WIDTH, facts.width);
  const poster = await upright
    .flop(isMirrored)
    .resize(posterWidth, Math.max(1, Math.round((posterWidth * height) / width)), { fit: "fill" })
    .webp({ quality: POSTER_QUALITY })
    .toBuffer();
  return { ...facts, poster, blurhash: (await readLook(poster)).blurhash };
}
