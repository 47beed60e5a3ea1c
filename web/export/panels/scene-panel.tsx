/*
 * Shows the export panel of one scene and switches it between film and picture settings. The mode
 * is not held here: it is looked up in `prefs` under the scene's key, and a toggle sends new prefs
 * to the caller, whose update then changes the branch shown. Both branches use the same toggle and
 * the same line about the scene.
 */
import { isSceneStatic } from "@canvas/offline";
import { useLiveField } from "@document/live";
import { formatCompactTimecode } from "@document/time";
import type { EditorWorld } from "@document/world/core";
import { type ExportPrefs, stillScaledSize } from "@export/settings";
import { sceneLabel } from "@export/status";
import { hasBackgroundFills, velkStillFrameOf } from "@export/stills";
import { formatClockTime } from "@ground/basics";
import { createMemo, Show } from "solid-js";
import { workAreaNote } from "../controller/work-area-note";
import { ExportButton, ExportModeToggle, PanelNote } from "./frame";
import { ExportSettingsDialog } from "./image-settings";
import { shaderExportNote } from "./shader-note";
import { sceneExportMode, setSceneExportMode } from "./subject";
import { ExportSettingsPanel } from "./video-settings";

/** One scene, as a film or as a picture of its current frame. */
export function SceneExportPanel(props: {
  world: EditorWorld;
  scene: number;
  prefs: ExportPrefs;
  /**
   * Expects complete prefs, not a patch. Image changes are merged before the call, so that a new
   * scale keeps the format and the modes of the scenes.
   */
  onPrefsChange: (prefs: ExportPrefs) => void;
  busy: boolean;
  onClose: () => void;
  onExport: () => void;
  onExportImage: () => void;
}) {
  const { world } = props;
  const { Computed, Key, Name } = world.components;
  const scene = () => props.scene;
  const width = useLiveField(Computed.width, scene, 0);
  const height = useLiveField(Computed.height, scene, 0);
  const name = useLiveField(Name, scene);
  const frames = useLiveField(Computed.duration, scene, 0);
  /** Which scene, and how long its film is. */
  const about = () => {
    // The result is dropped on purpose: the read makes this line depend on the live name, so the
    // label is built again after a rename.
    name();
    // Frames over frame rate give seconds, so 300 frames at 30 make 10. In image mode this is
    // `false`, and the filter below removes it.
    const length = mode() === "video" && formatClockTime(frames() / world.frameRate);
    return [sceneLabel(world, props.scene), length].filter(Boolean).join(" | ");
  };
  const isStatic = createMemo(() => isSceneStatic(world, props.scene));
  // A scene without a key goes by its entity id, as in "eid:12". Reading and storing the mode must
  // use the same key, or the toggle would have no effect.
  const key = () => Key[props.scene] || `eid:${props.scene}`;
  const mode = () => sceneExportMode(props.prefs.modes[key()], isStatic());
  const toggle = () => (
    <ExportModeToggle
      mode={mode()}
      onChange={(next) => props.onPrefsChange(setSceneExportMode(props.prefs, key(), next, isStatic()))}
    />
  );
  // Also turns a frame into seconds: frame 45 at 30 is 1.5. Shown only for scenes that are not
  // static.
  const frameTime = () =>
    formatCompactTimecode(velkStillFrameOf(world, props.scene) / world.frameRate, world.frameRate);
  return (
    <Show
      when={mode() === "image"}
      fallback={
        <ExportSettingsPanel
          world={world}
          scene={props.scene}
          about={about()}
          top={toggle()}
          footer={
            <>
              <Show when={workAreaNote(world, props.scene)}>{(note) => <PanelNote>{note()}</PanelNote>}</Show>
              <Show when={shaderExportNote(world, props.scene)}>
                {(note) => <PanelNote>{note()}</PanelNote>}
              </Show>
              <ExportButton busy={props.busy} onClick={props.onExport} />
            </>
          }
          onClose={props.onClose}
        />
      }
    >
      <ExportSettingsDialog
        about={about()}
        top={toggle()}
        image={props.prefs.image}
        onImageChange={(change) =>
          props.onPrefsChange({ ...props.prefs, image: { ...props.prefs.image, ...change } })
        }
        dims={(scale) => stillScaledSize(width(), height(), scale)}
        frame={isStatic() ? undefined : frameTime()}
        background={hasBackgroundFills(world, props.scene) ? "fill" : "none"}
        busy={props.busy}
        onClose={props.onClose}
        onExport={props.onExportImage}
      />
    </Show>
  );
}
