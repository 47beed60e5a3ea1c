import { useLiveField, useLiveQuery } from "@engine/live";
import { type EditorWorld, noneOf } from "@engine/world/core";
import { formatCompactTimecode } from "@engine/world/time";
import { exportConfigFor, useExport } from "@export/controller";
import {
  type ExportMode,
  ensureFrameExportSettings,
  readExportPrefs,
  type StillImageSettings,
  stillScaledSize,
  writeExportPrefs,
} from "@export/settings";
import {
  downloadOriginal,
  exportSceneImage,
  exportStill,
  exportStills,
  hasBackgroundFills,
  velkStillFrameOf,
} from "@export/stills";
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
import { createEffect, createMemo, createSignal, Match, on, Show, Switch } from "solid-js";
import { ExportButton, ExportModeToggle } from "./frame";
import {
  ExportSettingsDialog,
  LayerImageExportDialog,
  ScenesExportDialog,
  StillExportPanel,
  type StillRequest,
} from "./image-settings";
import { isSceneStatic } from "./scene-motion";
import {
  batchExportMode,
  type ExportSubject,
  exportMenuStateFor,
  sceneExportMode,
  setSceneExportMode,
  velkExportSubjectOf,
} from "./subject";
import { ExportSettingsPanel } from "./video-settings";

const sceneKeyOf = (world: EditorWorld, scene: number) => world.components.Key[scene] || `eid:${scene}`;

/** Only a subject of that kind. */
const ofKind = <Kind extends ExportSubject["kind"]>(subject: ExportSubject, ...kinds: Kind[]) =>
  kinds.includes(subject.kind as Kind) ? (subject as Extract<ExportSubject, { kind: Kind }>) : undefined;

/** The button that exports what is selected, with the settings for it. */
export function ExportMenu() {
  const { world, exporting, exportScene, exportScenes } = useExport();
  const { Deleted, Generating, Selected } = world.components;
  const selected = useLiveQuery([Selected, noneOf(Deleted)]);
  const generating = useLiveQuery([Generating, noneOf(Deleted)]);
  const subject = createMemo(() => {
    selected();
    generating();
    return velkExportSubjectOf(world);
  });
  const menu = () => exportMenuStateFor(subject());

  const [open, setOpen] = createSignal(false);
  const [working, setWorking] = createSignal(false);
  const [prefs, setPrefs] = createSignal(readExportPrefs(world.projectId));
  const [batchMode, setBatchMode] = createSignal<ExportMode>("video");
  const busy = () => working() || exporting();

  const keepPrefs = (next: ReturnType<typeof prefs>) => {
    setPrefs(next);
    writeExportPrefs(world.projectId, next);
  };
  const changeImage = (change: Partial<StillImageSettings>) =>
    keepPrefs({ ...prefs(), image: { ...prefs().image, ...change } });

  createEffect(
    on([open, subject], ([isOpen, shown]) => {
      if (!isOpen) return;
      if (!menu().primary) return setOpen(false);
      setPrefs(readExportPrefs(world.projectId));
      if (shown.kind === "scenes") {
        setBatchMode(batchExportMode(shown.eids.map((scene) => isSceneStatic(world, scene))));
      }
      if (shown.kind === "scene") ensureFrameExportSettings(world, shown.eid);
    }),
  );

  const close = () => setOpen(false);
  async function work(action: () => Promise<unknown>): Promise<void> {
    close();
    setWorking(true);
    try {
      await action();
    } finally {
      setWorking(false);
    }
  }
  const leaveFor = (action: () => Promise<unknown>) => {
    close();
    void action();
  };
  const exportLayer = (layer: number, { action, resolution }: StillRequest) =>
    leaveFor(() =>
      action === "download-original"
        ? downloadOriginal(world, layer)
        : exportStill(world, layer, resolution, prefs().image),
    );
  const stillsOf = (eids: readonly number[]) =>
    work(() =>
      exportStills(
        world,
        eids.map((eid) => ({ eid })),
        prefs().image,
      ),
    );

  function ScenePanel(props: { scene: number }) {
    const { Computed } = world.components;
    const width = useLiveField(Computed.width, () => props.scene, 0);
    const height = useLiveField(Computed.height, () => props.scene, 0);
    const isStatic = createMemo(() => isSceneStatic(world, props.scene));
    const key = () => sceneKeyOf(world, props.scene);
    const mode = () => sceneExportMode(prefs().modes[key()], isStatic());
    const toggle = () => (
      <ExportModeToggle
        mode={mode()}
        onChange={(next) => keepPrefs(setSceneExportMode(prefs(), key(), next, isStatic()))}
      />
    );
    const frameTime = () =>
      formatCompactTimecode(velkStillFrameOf(world, props.scene) / world.frameRate, world.frameRate);
    return (
      <Show
        when={mode() === "image"}
        fallback={
          <ExportSettingsPanel
            world={world}
            scene={props.scene}
            onClose={close}
            top={toggle()}
            footer={
              <ExportButton
                busy={busy()}
                onClick={() => leaveFor(() => exportScene(props.scene, exportConfigFor(world, props.scene)))}
              />
            }
          />
        }
      >
        <ExportSettingsDialog
          top={toggle()}
          image={prefs().image}
          onImageChange={changeImage}
          dims={(scale) => stillScaledSize(width(), height(), scale)}
          frame={isStatic() ? undefined : frameTime()}
          background={hasBackgroundFills(world, props.scene) ? "fill" : "none"}
          busy={busy()}
          onClose={close}
          onExport={() => void work(() => exportSceneImage(world, props.scene, prefs().image))}
        />
      </Show>
    );
  }

  return (
    <Popover open={open()} onOpenChange={setOpen} placement="bottom-end">
      <Tooltip disabled={!menu().reason}>
        {/* A disabled button hears no pointer. */}
        <TooltipTrigger as="span" class="inline-flex">
          <PopoverTrigger as={Button} variant="secondary" disabled={busy() || !menu().primary}>
            {menu().label}
          </PopoverTrigger>
        </TooltipTrigger>
        <TooltipContent>{menu().reason}</TooltipContent>
      </Tooltip>
      <PopoverContent
        onOpenAutoFocus={focusPanel}
        class="max-h-[var(--kb-popper-content-available-height)] w-68 overflow-y-auto text-xs"
      >
        <Switch>
          <Match when={ofKind(subject(), "scene")}>{(scene) => <ScenePanel scene={scene().eid} />}</Match>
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
              />
            )}
          </Match>
        </Switch>
      </PopoverContent>
    </Popover>
  );
}
