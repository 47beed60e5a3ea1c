import { readVoiceSample, VOICES } from "@service/studio";

const samples = new Map<string, Promise<Blob | null>>();
/** Who only passes by wants to hear nothing. */
const REST_MS = 250;

let timer: ReturnType<typeof setTimeout> | undefined;
let player: HTMLAudioElement | undefined;

/** Lets a voice say a sentence, in place of the one that speaks; null ends that. */
export function hearVoice(value: string | null): void {
  clearTimeout(timer);
  player?.pause();
  player = undefined;
  const voice = VOICES.find((one) => one.value === value)?.label;
  if (voice) timer = setTimeout(() => void play(voice), REST_MS);
}

async function play(voice: string): Promise<void> {
  const own = new Audio();
  player = own;
  const sample = samples.get(voice) ?? readVoiceSample(voice).catch(() => null);
  samples.set(voice, sample);
  const sound = await sample;
  if (!sound) samples.delete(voice);
  if (!sound || player !== own) return;
  const address = URL.createObjectURL(sound);
  own.src = address;
  const end = () => URL.revokeObjectURL(address);
  own.addEventListener("ended", end);
  own.addEventListener("pause", end);
  // Some browsers play nothing before the first press.
  await own.play().catch(end);
}
