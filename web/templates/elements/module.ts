import { suspend, type Upkeep } from "@document/world/core";
import { parseTime, TIME_FPS } from "@ground/basics";
import {
  type Component,
  createComponent,
  createContext,
  createMemo,
  createResource,
  type JSX,
  type Resource,
  splitProps,
  untrack,
  useContext,
} from "solid-js";
import { createRenderer } from "solid-js/universal";
import type { Tick } from "./clock";
import type { Ref } from "./drawings";
import { AssetRef, generate, getAssetSpec, isAssetRef } from "./generate";
import type { EntityRenderHost } from "./host";
import { ELEMENT_TAGS } from "./kinds";
import { PATCH_PROP_KEYS } from "./properties";
import type { HostNode } from "./tree";

const HostContext = createContext<EntityRenderHost>();
/** While a program renders for the first time. */
let rendering: EntityRenderHost | undefined;

/** The host of the program that asks. */
export function useDocument(): EntityRenderHost {
  const host = useContext(HostContext) ?? rendering;
  if (!host) throw new Error("No active mount — elements can only be created while a project renders");
  return host;
}

/**
 * Has the host do what a program asks for. It is no step to undo by itself, nothing else follows from it, since a program
 * says itself where everything lies, and nothing that the project tells on the way makes the program run again.
 */
function ask<T>(work: (host: EntityRenderHost) => T): T {
  const host = useDocument();
  let answer!: T;
  host.world.history.untrack(() => {
    const upkeep: Upkeep[] = host.isRunning ? ["layout", "storing"] : ["layout"];
    answer = untrack(() => suspend(host.world, upkeep, () => work(host)));
  });
  return answer;
}

const renderer = createRenderer<HostNode>({
  createElement: (tag) => ask((host) => host.createElement(tag)),
  createTextNode: (value) => document.createTextNode(String(value)),
  isTextNode: (node) => node instanceof Text,
  replaceText: (node, text) => ask((host) => host.tree.replaceText(node, String(text))),
  setProperty: (node, name, value) => ask((host) => host.setProperty(node, name, value)),
  insertNode: (parent, node, anchor) => ask((host) => host.tree.insertNode(parent, node, anchor)),
  removeNode: (parent, node) => ask((host) => host.tree.removeNode(parent, node)),
  getParentNode: (node) => ask((host) => host.tree.getParentNode(node)),
  getFirstChild: (node) => ask((host) => host.tree.getFirstChild(node)),
  getNextSibling: (node) => ask((host) => host.tree.getNextSibling(node)),
});

/** What compiled programs call for a `ref`. */
function use(draw: Ref, node: HostNode): HostNode {
  useDocument().applyRef(node, draw);
  return node;
}

type ElementProps = Record<string, unknown> & { children?: JSX.Element; ref?: unknown };

/** A component that makes one element of a tag. */
const elementOf =
  (tag: string) =>
  (props: ElementProps): HostNode => {
    const node = renderer.createElement(tag);
    const [{ ref }, rest] = splitProps(props, ["ref"]);
    if (typeof ref === "function") use(ref as Ref, node);
    renderer.spread(node, rest, false);
    return node;
  };

/** Renders a program's component; what it returns ends the program. The layers stay. */
export function renderProject(component: Component, host: EntityRenderHost): () => void {
  const before = rendering;
  rendering = host;
  try {
    const root = () =>
      createComponent(HostContext.Provider, {
        value: host,
        get children() {
          return createComponent(component, {});
        },
      }) as unknown as HostNode;
    return renderer.render(root, host.tree.stage);
  } finally {
    rendering = before;
  }
}

/** What time it is for the layers of a program. */
function useTicker(): Tick {
  const host = useDocument();
  const [time, frame, delta, playing] = [
    createMemo(() => host.tick().time),
    createMemo(() => host.tick().frame),
    createMemo(() => host.tick().delta),
    createMemo(() => host.tick().playing),
  ];
  return {
    get time() {
      return time();
    },
    get frame() {
      return frame();
    },
    get delta() {
      return delta();
    },
    get playing() {
      return playing();
    },
  };
}

/** The file of a source, once it is there. It is read again when files of the project change. */
function useFile(source: unknown): Resource<File> {
  const host = useDocument();
  const [file] = createResource(
    // Version 0 would count as nothing to load.
    () => ({ version: host.fileVersion() }),
    () => host.loadFile(source),
  );
  return file;
}

/** What programs import to say of which elements a project consists. */
export const ENGINE_ELEMENT_MODULE = Object.freeze({
  ...Object.fromEntries(ELEMENT_TAGS.map((tag) => [tag, elementOf(tag)])),
  ...renderer,
  use,
  renderProject,
  useDocument,
  useTicker,
  useFile,
  parseTime,
  TIME_FPS,
  PATCH_PROP_KEYS,
  AssetRef,
  isAssetRef,
  getAssetSpec,
  generate,
});
