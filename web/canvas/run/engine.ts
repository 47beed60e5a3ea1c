import { releaseCanvasInput } from "@canvas/input";
import { templates } from "@document/world/templates";
import "./parts";
import {
  type CameraController,
  createCameraController,
  createViewKeeper,
  sceneInView,
} from "@document/camera";
import { createIdleThrottle, markActivity, onNextFrame } from "@document/loop/idle";
import { engineServices, type PerformancePanel, runFrameSystem } from "@document/loop/registry";
import { guardFrameTick } from "@document/loop/tick-error";
import {
  activateScene,
  ChildOf,
  createEditorWorld,
  type EditorWorld,
  noneOf,
  queryEntities,
  saveWorldState,
} from "@document/world/core";
import { closeProjectMedia } from "@picture/media/shown";
import { followChanges } from "@picture/render/draw";
import { createSignal } from "solid-js";
import { matchBackingStore } from "./backing-store";
import { createFrameTick } from "./frame-tick";
import { releaseWhileHidden } from "./hidden";
import { renewLostPictures } from "./lost-pictures";

export interface EditorEngine {
  /** Boots the engine on a canvas, once, and starts the loop. */
  init(canvas: HTMLCanvasElement): Promise<void>;
  start(): void;
  stop(): void;
  dispose(): void;
  /** The project's films and pictures stay open until this has ended, also when the project is closed before. */
  keepMediaFor<T>(drawing: Promise<T>): Promise<T>;
  /** Matches the canvas's pixels to its size on screen and redraws at once when that changed them. */
  resize(): void;
  /** Reactive: false until `init` has finished. */
  readonly initialized: boolean;
  readonly running: boolean;
  readonly world: EditorWorld;
  readonly camera: CameraController;
}

/**
 * Has the browser start its sound service aside: the first engine would wait for it, and hold the page. For whoever
 * soon opens one.
 */
export function wakeSound(): void {
  navigator.mediaDevices?.enumerateDevices().catch(() => {});
}

/** Owns one project's world while it is open in the editor. */
export function createEngine(projectId: string): EditorEngine {
  const audio = new AudioContext({ latencyHint: "playback" });
  const world = createEditorWorld(projectId, audio);
  const camera = createCameraController(world);
  const commands = engineServices.createCommandLayer(world, camera);
  const idle = createIdleThrottle(world);
  const endHiding = releaseWhileHidden(world);
  let tick = createFrameTick(world, idle);
  const renewPictures = () => renewLostPictures(world);
  const [initialized, setInitialized] = createSignal(false);
  let running = false;
  let disposed = false;
  let drawings = Promise.resolve();
  let cancelFrame = () => {};
  let panel: PerformancePanel | null = null;
  let removeOverlay: (() => void) | undefined;

  function onFrame(now: number): void {
    if (!running || !world.canvas || !world.ctx) return;
    // Moved to a screen with finer pixels, a window keeps its size, and no observer tells.
    if (world.resolution !== devicePixelRatio) resize();
    if (!idle.skips(now)) {
      try {
        panel?.begin();
        tick(now);
        panel?.end();
      } catch (error) {
        guardFrameTick(error, world.ctx);
      }
    }
    cancelFrame = onNextFrame(onFrame);
  }

  function start(): void {
    if (running || disposed) return;
    running = true;
    // The first picture doesn't wait, however long ago the person asked for the project.
    markActivity();
    cancelFrame = onNextFrame(onFrame);
  }

  function stop(): void {
    running = false;
    cancelFrame();
  }

  const keepView = createViewKeeper(world);
  /** For which size of the canvas the view is. */
  let viewSize = { width: 0, height: 0 };

  function followSize(): void {
    const { clientWidth: width, clientHeight: height } = world.canvas!;
    // Hidden, it has none.
    if (!width || !height || (width === viewSize.width && height === viewSize.height)) return;
    keepView(viewSize, { width, height });
    viewSize = { width, height };
  }

  function resize(): void {
    const isChanged = matchBackingStore(world);
    if (running) followSize();
    if (!isChanged || !running) return;
    // A stored view belongs to a size: opened at another one, it keeps its middle.
    saveWorldState(world);
    // Input must go on meeting the regions of the last whole frame.
    const regions = [...world.hitRegions];
    followChanges(world, "all");
    try {
      for (const name of ["transform", "render", "hud", "syncDom"] as const) runFrameSystem(world, name);
    } catch (error) {
      guardFrameTick(error, world.ctx);
    }
    world.hitRegions = regions;
  }

  function activateFirstScene(): void {
    const { Geometry, Scene, Deleted } = world.components;
    const scenes = queryEntities(world, [Geometry, Scene, noneOf(Deleted, ChildOf("*"))]);
    const restored = world.restoredActiveScene;
    world.restoredActiveScene = null;
    // Who opens a project on another device sees the same part of it, and finds that on the timeline.
    const scene =
      restored !== null && scenes.includes(restored)
        ? restored
        : (sceneInView(world, scenes, viewSize) ?? scenes[0]);
    if (scene !== undefined) activateScene(world, scene);
  }

  async function openStep(name: string, step: (world: EditorWorld) => Promise<unknown>): Promise<void> {
    if (!disposed) await engineServices.timeOpenStep(name, () => step(world));
  }

  async function init(canvas: HTMLCanvasElement): Promise<void> {
    if (world.canvas || disposed) return;
    world.canvas = canvas;
    world.ctx = canvas.getContext("2d");
    canvas.addEventListener("contextrestored", renewPictures);
    camera.init(canvas);
    await openStep("restore world", engineServices.restoreWorld);
    await openStep("realize mounts", templates.realizeMounts);
    if (disposed) return;
    matchBackingStore(world);
    const { clientWidth: width, clientHeight: height } = canvas;
    viewSize = world.restoredCanvasSize ?? { width, height };
    activateFirstScene();
    if (canvas.parentElement)
      removeOverlay = engineServices.mountPerformanceOverlay(canvas.parentElement, (mounted) => {
        panel = mounted;
      });
    followSize();
    // Until now nobody has seen what their keys would change.
    commands.init();
    start();
    setInitialized(true);
  }

  function dispose(): void {
    if (disposed) return;
    stop();
    disposed = true;
    // Pages hold on to closed projects for a while, but not to pictures as large as their canvases.
    tick = () => {};
    world.canvas?.removeEventListener("contextrestored", renewPictures);
    endHiding();
    releaseCanvasInput(world);
    removeOverlay?.();
    void drawings.then(() => closeProjectMedia(world));
    for (const program of world.running) program.stop();
    commands.dispose();
    camera.dispose();
    // Browsers allow few audio contexts at a time.
    void audio.close().catch(() => {});
  }

  function keepMediaFor<T>(drawing: Promise<T>): Promise<T> {
    const others = drawings;
    drawings = drawing.then(
      () => others,
      () => others,
    );
    return drawing;
  }

  return {
    init,
    start,
    stop,
    dispose,
    keepMediaFor,
    resize,
    get initialized() {
      return initialized();
    },
    get running() {
      return running;
    },
    world,
    camera,
  };
}
