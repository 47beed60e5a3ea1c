import { SPEECH_MODEL } from "@contracts/generation";
import { doAside } from "../aside";
import type { Database } from "../db";
import type { Service } from "../server";
import { speakText } from "./elsewhere/make";
import { nameOf, voiceOf } from "./elsewhere/maker";
import { VOICES } from "./makers/speech";

const SENTENCE = (voice: string) => `Hello, I am ${voice}. This is how your words will sound.`;

/** Being spoken: whoever else asks for the same waits for it. */
const speaking = new WeakMap<Database, Map<string, Promise<Buffer>>>();

/** A sentence as the voice says it, made once and kept; null for a voice that there isn't. */
export async function sampleVoice({ db, settings }: Service, voice: string): Promise<Buffer | null> {
  if (!Object.hasOwn(VOICES, voice)) return null;
  const maker = settings.makers.speech;
  const speaker = maker ? `${maker.base} ${nameOf(maker, SPEECH_MODEL)} ${voiceOf(maker, voice)}` : "";
  const all = speaking.get(db) ?? new Map<string, Promise<Buffer>>();
  speaking.set(db, all);
  const begun = all.get(voice);
  if (begun) return begun;

  async function make(): Promise<Buffer> {
    const where = [voice, speaker];
    const [kept] = await db.query<{ sound: string }>(
      "select sound from voice_samples where voice = $1 and speaker = $2",
      where,
    );
    if (kept) return Buffer.from(kept.sound, "base64");
    const text = SENTENCE(voice);
    const nothingNoted = { read: async () => null, write: async () => {} };
    const order = { id: `sample-${voice}`, diary: nothingNoted, model: SPEECH_MODEL, text, voice };
    const sound = maker
      ? (await speakText(maker, order)).bytes
      : Buffer.from(await doAside("speak", text, voice));
    await db.query("insert into voice_samples values ($1, $2, $3) on conflict do nothing", [
      ...where,
      sound.toString("base64"),
    ]);
    return sound;
  }
  const made = make().finally(() => all.delete(voice));
  all.set(voice, made);
  return made;
}
