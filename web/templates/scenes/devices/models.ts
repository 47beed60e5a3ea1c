import { hasGraphicsCard } from "@ground/page";
import type { AnimationClip, BufferGeometry, Group, Material, Mesh, Object3D } from "three";
import { GLTFLoader } from "three/addons/loaders/GLTFLoader.js";
import { fetchDeviceFile } from "../../draw/device-files";
import { dropHiddenGlass } from "./glass";

/** The model of a device, shared by all who show one: they copy its parts, not their shapes. */
export interface ModelPayload {
  scene: Group;
  animations: readonly AnimationClip[];
}

interface Load {
  users: number;
  /** Bytes that have arrived, and how many there will be; 0 while that is unknown. */
  received: number;
  total: number;
  model: ModelPayload | null;
  isEnded: boolean;
  stop: AbortController;
  done: Promise<ModelPayload>;
}

export interface HeldModel {
  /** Fails once there is no hope left. */
  done: Promise<ModelPayload>;
  /** From 0 to 1; null while nobody knows. */
  progress(): number | null;
  giveBack(): void;
}

const ATTEMPTS = 3;
const PAUSE_MS = 1500;
const PATIENCE_MS = 30_000;

const loads = new Map<string, Load>();
/** How many models are held. */
export const modelPayloadsForTests = (): number => loads.size;

/** Another answer won't come. */
class NotAGlbError extends Error {}

const GLB_MAGIC = 0x46546c67;

/** The body of an answer. What has arrived of it is counted. */
function readBodyWithProgress(response: Response, load: Load): Promise<ArrayBuffer> {
  load.received = 0;
  load.total = response.headers.has("content-encoding") ? 0 : Number(response.headers.get("content-length"));
  const counted = response.body!.pipeThrough(
    new TransformStream<Uint8Array, Uint8Array>({
      transform(chunk, controller) {
        load.received += chunk.length;
        controller.enqueue(chunk);
      },
    }),
  );
  return new Response(counted).arrayBuffer();
}

async function fetchAssetBytes(name: string, load: Load): Promise<ArrayBuffer> {
  const patience = AbortSignal.timeout(PATIENCE_MS);
  const signal = AbortSignal.any([load.stop.signal, patience]);
  try {
    const bytes = await readBodyWithProgress(await fetchDeviceFile(name, signal), load);
    if (bytes.byteLength < 12 || new DataView(bytes).getUint32(0, true) !== GLB_MAGIC) {
      throw new NotAGlbError(`${name} is no model: its answer holds ${bytes.byteLength} other bytes`);
    }
    return bytes;
  } catch (error) {
    if (patience.aborted) throw new Error(`No answer within ${PATIENCE_MS} ms for ${name}`);
    throw error;
  }
}

async function loadModel(name: string, load: Load): Promise<ModelPayload> {
  for (let attempt = 1; ; attempt++) {
    try {
      const { scene, animations } = await new GLTFLoader().parseAsync(await fetchAssetBytes(name, load), "");
      if (!hasGraphicsCard()) dropHiddenGlass(scene);
      return { scene, animations };
    } catch (error) {
      if (load.stop.signal.aborted) throw error;
      if (error instanceof NotAGlbError || attempt === ATTEMPTS) {
        console.error(`[velk] mockup model: ${name} can't be loaded`, error);
        throw error;
      }
      console.warn(`[velk] mockup model: ${name} failed (attempt ${attempt}/${ATTEMPTS})`, error);
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS * attempt));
    }
  }
}

function begin(name: string): Load {
  const load: Load = {
    users: 0,
    received: 0,
    total: 0,
    model: null,
    isEnded: false,
    stop: new AbortController(),
    done: Promise.reject(),
  };
  load.done.catch(() => {});
  load.done = loadModel(name, load).then(
    (model) => {
      load.model = model;
      load.isEnded = true;
      if (!load.users) disposeModel(model);
      return model;
    },
    (error) => {
      load.isEnded = true;
      // Who asks later gets another try.
      if (loads.get(name) === load) loads.delete(name);
      throw error;
    },
  );
  load.done.catch(() => {});
  return load;
}

/** Asks for a model. Whoever takes it gives it back. */
export function acquireModelPayload(name: string): HeldModel {
  let load = loads.get(name);
  if (!load) loads.set(name, (load = begin(name)));
  const taken = load;
  taken.users++;
  return {
    done: taken.done,
    progress: () => (taken.isEnded ? 1 : taken.total > 0 ? Math.min(1, taken.received / taken.total) : null),
    giveBack() {
      if (--taken.users > 0) return;
      if (loads.get(name) === taken) loads.delete(name);
      taken.stop.abort();
      if (taken.model) disposeModel(taken.model);
    },
  };
}

export const isMesh = (object: Object3D): object is Mesh<BufferGeometry, Material> =>
  (object as Mesh).isMesh === true;

function disposeModel({ scene }: ModelPayload): void {
  scene.traverse((object) => {
    if (!isMesh(object)) return;
    object.geometry.dispose();
    object.material.dispose();
  });
}
