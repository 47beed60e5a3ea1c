import { mergeProjectDocuments } from "@cloud/merge";
import { parseProjectDocument, snapshotProjectDocument } from "@document/store";
import * as Y from "yjs";
import type { Comparison } from "./comparison";
import { seededRandom } from "./shapes";

const PROJECT = "M".repeat(21);
const LAYERS = 10_000;
const CHANGES = 100;

type Row = { id: string; eid: number; velkEntityId: string; [component: string]: unknown };

const idOf = (layer: number) => `layer${layer}`.padStart(21, "_");

const layers = (): Row[] =>
  Array.from({ length: LAYERS }, (_, at) => ({
    id: String(at + 1),
    eid: at + 1,
    velkEntityId: idOf(at),
    Name: `Shape ${at}`,
    Geometry: { type: 0 },
    Position: { x: at * 3, y: at % 90 },
    Size: { width: 80, height: 60 },
    Opacity: { value: 1 },
    ItemIndex: at,
  }));

/** The same places for the same device, by layer. */
function movesOf(device: number) {
  const random = seededRandom(device);
  return Array.from({ length: CHANGES }, () => ({
    layer: Math.floor(random() * LAYERS),
    place: { x: Math.floor(random() * 1000), y: device },
  }));
}

async function storeDocument(device?: number): Promise<string> {
  const entities = layers();
  for (const { layer, place } of device ? movesOf(device) : []) entities[layer]!.Position = place;
  const document = {
    format: 1 as const,
    projectId: PROJECT,
    idbVersion: 8,
    entities,
    world: { camera: { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 }, background: 0 },
    folders: [],
    fonts: [],
    assets: [],
  };
  return (await snapshotProjectDocument(await parseProjectDocument(JSON.stringify(document)))).json;
}

function storeStates(): Uint8Array[] {
  const first = new Y.Doc();
  first.transact(() => {
    const map = first.getMap<Y.Map<unknown>>("layers");
    for (const { velkEntityId, ...fields } of layers())
      map.set(velkEntityId, new Y.Map(Object.entries(fields)));
  });
  const base = Y.encodeStateAsUpdate(first);
  return [1, 2].map((device) => {
    const doc = new Y.Doc();
    Y.applyUpdate(doc, base);
    const map = doc.getMap<Y.Map<unknown>>("layers");
    doc.transact(() => {
      for (const { layer, place } of movesOf(device)) {
        map.get(idOf(layer))!.set("Position", place);
      }
    });
    return Y.encodeStateAsUpdate(doc);
  });
}

let documents: Promise<string[]> | undefined;
let states: Uint8Array[] | undefined;

/** Reads what two devices stored of a project, 100 changes each after they parted, and makes one of it. */
export default {
  peerName: "Yjs",
  atMost: 1,
  where: "node",
  async ours() {
    documents ??= Promise.all([storeDocument(), storeDocument(1), storeDocument(2)]);
    const texts = await documents;
    const from = performance.now();
    const [base, theirs, ours] = await Promise.all(texts.map(parseProjectDocument));
    const { document } = await mergeProjectDocuments(base!, theirs!, ours!, { prefer: "ours" });
    const taken = performance.now() - from;
    if (document.entities.length !== LAYERS)
      throw new Error(`${document.entities.length} layers came of the merge`);
    return taken;
  },
  peer() {
    states ??= storeStates();
    const from = performance.now();
    const doc = new Y.Doc();
    for (const state of states) Y.applyUpdate(doc, state);
    const taken = performance.now() - from;
    const { size } = doc.getMap("layers");
    if (size !== LAYERS) throw new Error(`${size} layers came of the merge`);
    return taken;
  },
} satisfies Comparison;
