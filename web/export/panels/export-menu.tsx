/*
 * Turns the current selection into the Export button and the popover behind it. Live queries feed
 * one memo, the subject, and everything follows from it: the button's label, the reason it may be
 * disabled, and which panel the popover shows. Image settings live in a signal that is saved per
 * project and read again at each opening. An action closes the popover first and then runs, either
 * under the local working flag or on its own, and busy() joins that flag with the controller's
 * exporting().
 */
import { isSceneStatic } from "@canvas/offline";
import { useLiveQuery } from "@document/live";
import { noneOf, sceneOf, selectOnly } from "@document/world/core";
import { exportConfigFor, useExport } from "@export/controller";
import {
  type ExportMode,
  ensureFrameExportSettings,
  readExportPrefs,
  type StillImageSettings,
  writeExportPrefs,
} from "@export/settings";
import {
  downloadOriginal,
  exportSceneImage,
  exportStill,
  exportStills,
  hasBackgroundFills,
} from "@export/stills";
import { onDemand } from "@ui/controls";
import {
  Button,
  focusPanel,
  Popover,
  PopoverContent,
  PopoverTrigger,
  Tooltip,
  TooltipContent,
  TooltipTrigger,
} from "@ui/kit";
import { createEffect, createMemo, createSignal, Match, on, Switch } from "solid-js";
import { ExportModeToggle } from "./frame";
import type { StillRequest } from "./image-settings";
import { batchExportMode, type ExportSubject, exportMenuStateFor, velkExportSubjectOf } from "./subject";

/**
 * A module is evaluated once per page, so the pointer that enters the button can start the loading
 * early, and the panels below then share the same result.
 */
const loadPanels = () => import("./open-panels");
const LayerImageExportDialog = onDemand(async () => (await loadPanels()).LayerImageExportDialog);
const SceneExportPanel = onDemand(async () => (await loadPanels()).SceneExportPanel);
const ScenesExportDialog = onDemand(async () => (await loadPanels()).ScenesExportDialog);
const StillExportPanel = onDemand(async () => (await loadPanels()).StillExportPanel);

/** Only a subject of that kind. */
const ofKind = <Kind extends ExportSubject["kind"]>(subject: ExportSubject, ...kinds: Kind[]) =>
  kinds.includes(subject.kind as Kind) ? (subject as Extract<ExportSubject, { kind: Kind }>) : undefined;

/** The button that exports what is selected, with the settings for it. */
export function ExportMenu() {
  const { world, exporting, exportScene, exportScenes } = useExport();
  const { Deleted, Generating, Selected } = world.components;
  const selected = useLiveQuery([Selected, noneOf(Deleted)]);
  // Watches everything that generates, selected or not: a layer can finish while the selection
  // stays the same, and the subject must follow.
  const generating = useLiveQuery([Generating, noneOf(Deleted)]);
  const [open, setOpen] = createSignal(false);
  const subject = createMemo(() => {
    // Both are read for the subscription alone. Their values are dropped, but without these calls
    // the memo would keep its first answer.
    selected();
    generating();
    // The selected layer may show another file since.
    open();
    return velkExportSubjectOf(world);
  });
  // A plain function over the memo, so label, reason and sources come from the same subject
  // whenever they are read.
  const menu = () => exportMenuStateFor(subject());

  const [working, setWorking] = createSignal(false);
  const [prefs, setPrefs] = createSignal(readExportPrefs(world.projectId));
  // The starting value hardly matters, as opening the menu on several scenes sets it again. It
  // isn't saved with the preferences.
  const [batchMode, setBatchMode] = createSignal<ExportMode>("video");
  const busy = () => working() || exporting();

  // Signal and storage change together. The effect below reads storage at each opening, so a
  // change kept in the signal alone would be lost there.
  const keepPrefs = (next: ReturnType<typeof prefs>) => {
    setPrefs(next);
    writeExportPrefs(world.projectId, next);
  };
  // The change is partial: with { resolution: 2 }, say, the other image settings and the remaining
  // preferences are carried over from the current ones.
  const changeImage = (change: Partial<StillImageSettings>) =>
    keepPrefs({ ...prefs(), image: { ...prefs().image, ...change } });

  // Runs when the menu opens or closes and when the subject changes meanwhile. The callback isn't
  // tracked, so the preferences it sets can't start it again.
  createEffect(
    on([open, subject], ([isOpen, shown]) => {
      if (!isOpen) return;
      // The selection can become unfit while the popover is open, for instance when it is emptied.
      // The popover then closes, as its button is disabled too.
      if (!menu().primary) return setOpen(false);
      setPrefs(readExportPrefs(world.projectId));
      if (shown.kind === "scenes") {
        // A mode picked by hand therefore lasts until the selection changes or the menu is opened
        // again.
        setBatchMode(batchExportMode(shown.eids.map((scene) => isSceneStatic(world, scene))));
      }
      if (shown.kind === "scene") ensureFrameExportSettings(world, shown.eid);
    }),
  );

  const close = () => setOpen(false);
  // For actions that busy() has to cover from here. The flag falls even after a failure, which
  // would otherwise leave the button disabled, and the error passes on to the caller.
  async function work(action: () => Promise<unknown>): Promise<void> {
    close();
    setWorking(true);
    try {
      await action();
    } finally {
      setWorking(false);
    }
  }
  // Doesn't wait and sets no flag: a film is covered by exporting() instead.
  const leaveFor = (action: () => Promise<unknown>) => {
    close();
    void action();
  };
  // The original file goes out as it is, so resolution and image settings count for the rendered
  // still alone.
  const exportLayer = (layer: number, { action, resolution }: StillRequest) =>
    leaveFor(() =>
      action === "download-original"
        ? downloadOriginal(world, layer)
        : exportStill(world, layer, resolution, prefs().image),
    );
  // Offers the way to the scene only if all layers share one. Layers in scenes 4 and 4 give the
  // set {4} and a function; 4 and 7 leave 7 in others and give undefined, as does a layer without
  // a scene. Calling the function changes the subject, so the popover moves on to the scene's
  // panel.
  const wholeSceneOf = (layers: readonly number[]) => {
    const [scene = null, ...others] = new Set(layers.map((layer) => sceneOf(world, layer)));
    return scene === null || others.length ? undefined : () => selectOnly(world, scene);
  };
  // Serves whole scenes and single layers alike, since either is just an entity to be drawn.
  const stillsOf = (eids: readonly number[]) =>
    work(() =>
      exportStills(
        world,
        eids.map((eid) => ({ eid })),
        prefs().image,
      ),
    );

  // Match hands its child an accessor, so another selection of the same kind updates the open
  // panel instead of building a new one. A still, a video and a sound share the last panel and
  // differ there by their sources.
  return (
    <Popover open={open()} onOpenChange={setOpen} placement="bottom-end">
      <Tooltip disabled={!menu().reason}>
        {/* A disabled button hears no pointer. */}
        <TooltipTrigger as="span" class="inline-flex" onPointerEnter={() => void loadPanels()}>
          <PopoverTrigger as={Button} variant="secondary" disabled={busy() || !menu().primary}>
            {menu().label}
          </PopoverTrigger>
        </TooltipTrigger>
        <TooltipContent>{menu().reason}</TooltipContent>
      </Tooltip>
      <PopoverContent
        aria-label="Export"
        onOpenAutoFocus={focusPanel}
        class="max-h-[var(--kb-popper-content-available-height)] w-68 overflow-y-auto text-xs"
      >
        <Switch>
          <Match when={ofKind(subject(), "scene")}>
            {(scene) => (
              <SceneExportPanel
                world={world}
                scene={scene().eid}
                prefs={prefs()}
                onPrefsChange={keepPrefs}
                busy={busy()}
                onClose={close}
                onExport={() => leaveFor(() => exportScene(scene().eid, exportConfigFor(world, scene().eid)))}
                onExportImage={() => void work(() => exportSceneImage(world, scene().eid, prefs().image))}
              />
            )}
          </Match>
          <Match when={ofKind(subject(), "scenes")}>
            {(scenes) => (
              <ScenesExportDialog
                world={world}
                scenes={scenes().eids}
                mode={batchMode()}
                top={<ExportModeToggle mode={batchMode()} onChange={setBatchMode} />}
                image={prefs().image}
                onImageChange={changeImage}
                hasBackground={scenes().eids.some((scene) => hasBackgroundFills(world, scene))}
                busy={busy()}
                onClose={close}
                onExport={() => leaveFor(() => exportScenes(scenes().eids))}
                onExportImages={() => void stillsOf(scenes().eids)}
              />
            )}
          </Match>
          <Match when={ofKind(subject(), "stills")}>
            {(layers) => (
              <LayerImageExportDialog
                world={world}
                layers={layers().eids}
                image={prefs().image}
                onImageChange={changeImage}
                busy={busy()}
                onClose={close}
                onExport={() => void stillsOf(layers().eids)}
                onWholeScene={wholeSceneOf(layers().eids)}
              />
            )}
          </Match>
          <Match when={ofKind(subject(), "still", "video", "audio")}>
            {(layer) => (
              <StillExportPanel
                sources={menu().sources}
                image={prefs().image}
                onImageChange={changeImage}
                busy={busy()}
                onClose={close}
                onExport={(request) => exportLayer(layer().eid, request)}
                onWholeScene={wholeSceneOf([layer().eid])}
              />
            )}
          </Match>
        </Switch>
      </PopoverContent>
    </Popover>
  );
}
