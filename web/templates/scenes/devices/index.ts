import { isDraftPlaybackActive } from "@document/loop";
import { untilOnline } from "@ground/page";
import { loadUntilThere, noteFound, pauseBeforeTry, tellMissing } from "../../draw/missing";
import type { PainterHost, TemplatePainter } from "../../draw/painter";
import { contextPixelScale } from "../../draw/shadow";
import type { MockupParams } from "../../families/mockup01/params";
import { type DeviceRig, mockupRigOf } from "../rigs/rigs";
import { createLoadingCover } from "./loading-cover";
import type { Sampling } from "./view";

const loadScene = async () => {
  const [{ createDeviceSceneView }, { waitForRenderer }] = await Promise.all([
    import("./view"),
    import("../renderer"),
  ]);
  return { createDeviceSceneView, waitForRenderer };
};
type DeviceScene = Awaited<ReturnType<typeof loadScene>>;
type DeviceSceneView = ReturnType<DeviceScene["createDeviceSceneView"]>;

let scene: DeviceScene | null = null;
let loading: Promise<DeviceScene> | null = null;
const start = () =>
  (loading ??= loadScene()
    .then((loaded) => (scene = loaded))
    .finally(() => (loading = null)));

/**
 * Draws a device with pictures on its screens. A bar shows how much of its model has arrived, before the still that
 * `stillOf` has for it.
 */
export const acquireDeviceView = (
  { mode, repaint, frameRate, isDraft }: PainterHost,
  stillOf: (params: MockupParams) => string | null = () => null,
): TemplatePainter => {
  let opened: { rig: DeviceRig; view: DeviceSceneView } | null = null;
  const life = { releases: 0 };
  let isAsked = false;
  const newCover = () => (mode === "realtime" ? createLoadingCover(repaint, stillOf) : null);
  let cover = newCover();

  function openView(loaded: DeviceScene, rig: DeviceRig, tries = 0): DeviceSceneView {
    const view = loaded.createDeviceSceneView(rig, repaint);
    opened = { rig, view };
    const isOpen = () => opened?.view === view;
    /** Its model can't come without a connection, nor while the server has none to give. */
    const tryAgain = async () => {
      if (!isOpen()) return;
      repaint();
      tellMissing(rig.label);
      const pause = () => new Promise((resolve) => setTimeout(resolve, pauseBeforeTry(tries)));
      await (navigator.onLine ? pause() : untilOnline());
      if (!isOpen()) return;
      view.release();
      openView(loaded, rig, tries + 1);
      repaint();
    };
    const show = () => {
      noteFound(rig.label);
      repaint();
    };
    if (mode === "realtime") view.whenReady().then(show, tryAgain);
    return view;
  }

  const viewOf = (loaded: DeviceScene, params: MockupParams): DeviceSceneView => {
    const rig = mockupRigOf(params);
    if (opened?.rig === rig) return opened.view;
    if (opened) {
      opened.view.release();
      cover?.release();
      cover = newCover();
    }
    return openView(loaded, rig);
  };
  const sampling = (): Sampling => {
    if (isDraft) return { kind: "live", isPlaying: true };
    if (mode === "realtime") return { kind: "live", isPlaying: isDraftPlaybackActive({ mode }) };
    return frameRate === undefined ? { kind: "still" } : { kind: "film", frameRate };
  };

  const ask = () => {
    if (isAsked) return;
    isAsked = true;
    void loadUntilThere("The device", start).then(repaint);
  };

  return {
    loadAhead(params) {
      const { releases } = life;
      if (scene) viewOf(scene, params);
      else start().then((loaded) => releases === life.releases && viewOf(loaded, params), ask);
    },
    prepare(params) {
      if (mode === "realtime") return null;
      if (scene && opened?.view.isReady()) return scene.waitForRenderer();
      return start().then(async (loaded) => {
        // A film with an empty frame must not pass for a film.
        await viewOf(loaded, params).whenReady();
        await loaded.waitForRenderer();
      });
    },
    draw(context, frame, pictures) {
      if (!scene) {
        if (mode === "realtime") ask();
        cover?.paint(context, frame, "loading", null);
        return [];
      }
      const view = viewOf(scene, frame.params);
      const scale = Math.min(contextPixelScale(context), mode === "realtime" ? 1 : Infinity);
      const slots = view.isReady() ? view.draw(context, frame, pictures, scale, sampling()) : [];
      const state = view.isReady() ? "ready" : view.hasModelFailed() ? "failed" : "loading";
      cover?.paint(context, frame, state, view.loadProgress());
      return slots;
    },
    release() {
      life.releases++;
      cover?.release();
      opened?.view.release();
      opened = null;
    },
  };
};
