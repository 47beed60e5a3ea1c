import { createSignal, onCleanup } from "solid-js";
import { readLevels, SILENCE, type StereoLevels } from "./levels";
import volumeMeterWorklet from "./volume-meter.worklet?worker&url";

type Listener = (levels: StereoLevels) => void;

interface SharedMeter {
  readonly worklet: AudioWorkletNode;
  readonly listeners: Set<Listener>;
  last: StereoLevels;
}

/** One meter for each measured node, however many views show it. */
const meters = new Map<AudioNode, SharedMeter>();
const loadedContexts = new WeakMap<BaseAudioContext, Promise<void>>();

function loadWorklet(context: BaseAudioContext): Promise<void> {
  let loading = loadedContexts.get(context);
  if (!loading) {
    loading = context.audioWorklet.addModule(volumeMeterWorklet);
    loadedContexts.set(context, loading);
    // A failed load is tried again by the next view.
    loading.catch(() => loadedContexts.delete(context));
  }
  return loading;
}

function createMeter(node: AudioNode): SharedMeter {
  const worklet = new AudioWorkletNode(node.context, "volume-meter", {
    numberOfInputs: 1,
    numberOfOutputs: 1,
    channelCount: 2,
    channelCountMode: "explicit",
    outputChannelCount: [2],
  });
  const meter: SharedMeter = { worklet, listeners: new Set(), last: SILENCE };
  worklet.port.onmessage = ({ data }: MessageEvent<Float32Array>) => {
    meter.last = readLevels(data);
    for (const listener of meter.listeners) listener(meter.last);
  };
  node.connect(worklet);
  meters.set(node, meter);
  return meter;
}

/** Hears how loud a node plays; resolves to the function that ends it. */
export async function subscribeVolumeMeter(node: AudioNode, listener: Listener): Promise<() => void> {
  if (!meters.has(node)) await loadWorklet(node.context);
  // Another view may have made the meter meanwhile.
  const meter = meters.get(node) ?? createMeter(node);
  meter.listeners.add(listener);
  listener(meter.last);
  return () => {
    if (!meter.listeners.delete(listener) || meter.listeners.size) return;
    meter.worklet.port.onmessage = null;
    meters.delete(node);
    try {
      node.disconnect(meter.worklet);
      meter.worklet.disconnect();
    } catch {
      // The node has left the graph already.
    }
  };
}

/** Levels for a view, of one node at a time. It lets go of the node when the view goes away. */
export function createVolumeMeter() {
  const [levels, setLevels] = createSignal<StereoLevels>(SILENCE);
  let source: AudioNode | null = null;
  let unsubscribe: (() => void) | undefined;
  /** Answers that come after the handle has moved on are not for it. */
  let generation = 0;

  function disconnect(): void {
    generation++;
    source = null;
    unsubscribe?.();
    unsubscribe = undefined;
    setLevels(SILENCE);
  }
  async function connect(node: AudioNode): Promise<void> {
    if (node === source) return;
    disconnect();
    source = node;
    const own = ++generation;
    const end = await subscribeVolumeMeter(node, (next) => own === generation && setLevels(next));
    if (own === generation) unsubscribe = end;
    else end();
  }
  onCleanup(disconnect);
  return { levels, connect, disconnect };
}
