/*
 * Holds what the service has of a template as a preset, and runs the steps that change it. The
 * slug, made from the template's name, is the key: when it changes, refresh asks for versions,
 * published state, poster and film. Each step goes through run, which lets one work at a time, and
 * after a success most end in update, which reads the service and the catalogue anew. What runs is
 * kept outside the hook and outlives the panel, while the rest belongs to each use of it.
 */
import { settleEdits } from "@canvas/gestures";
import {
  deletePresetDraft,
  publishPreset,
  removePresetFilm,
  retractPreset,
  savePresetDraft,
} from "@contracts/presets";
import { formatTimeOfDay } from "@ground/basics";
import { notices } from "@ground/page";
import { refreshTemplateCatalog } from "@templates/catalogue/arrivals";
import { useDocumentValue, useWorld } from "@ui/controls";
import { createEffect, createSignal, on } from "solid-js";
import { capturePresetPoster, capturePresetVideo } from "./capture";
import { describePreset, presetSlugOf } from "./entry";
import { callTemplateService, listPresetDrafts, type PresetEntry, templateServiceError } from "./service";

/**
 * What an upload answers about where the file went. With neither version set, the preset has no
 * draft yet.
 */
type Attached = { draftVersion?: number; overlayVersion?: number };
type Film = Pick<PresetEntry, "thumb" | "thumbDur">;

/** What runs now. It goes on while another layer is selected. */
const [running, setRunning] = createSignal<string | null>(null);
/**
 * Set only while a film is made; the panel's Cancel aborts through it.
 */
const [filming, setFilming] = createSignal<AbortController | null>(null);

/** What everybody has of a template as a preset, and the steps that change it. */
export function usePresetAuthoring(host: () => number) {
  const world = useWorld();
  const slug = useDocumentValue(() => presetSlugOf(world, host()));
  const [versions, setVersions] = createSignal<readonly number[]>([]);
  const [isPublished, setPublished] = createSignal(false);
  // Kept apart from the film because describePreset gives no poster, and a draft saved without it
  // would lose the picture.
  const [poster, setPoster] = createSignal<string>();
  const [film, setFilm] = createSignal<Film | null>(null);

  async function refresh() {
    const asked = slug();
    const drafts = await listPresetDrafts(asked);
    // Meanwhile it may have been given another name. Silence is no answer.
    if (slug() !== asked || (!drafts && templateServiceError())) return;
    // Getting here without drafts means the service did answer and has none under this slug, so
    // the state of the slug before is cleared.
    setVersions(drafts?.versions ?? []);
    setPublished(drafts?.published ?? false);
    setPoster(drafts?.entry?.poster);
    // Nothing else of what was saved: the settings are those of the template as it is now.
    const { thumb, thumbDur } = drafts?.entry ?? {};
    // An entry without a film carries an empty thumb and a length of 0, which count as no film.
    setFilm(thumb && thumbDur ? { thumb, thumbDur } : null);
  }
  // Tracks the slug alone, so signals that refresh reads don't start it again. It also runs once
  // at the beginning.
  createEffect(on(slug, refresh));

  /** One at a time; what goes wrong is said. */
  async function run(label: string, work: () => Promise<unknown>) {
    if (running() !== null) return;
    // Set before anything is awaited, so a second press finds it taken.
    setRunning(label);
    try {
      // Has to come before the work, which reads the template: an edit still under way would
      // otherwise be missing from the entry.
      settleEdits(world);
      await work();
    } catch (error) {
      notices.error(`${label} didn’t work`, notices.explain(error));
    } finally {
      setRunning(null);
    }
  }
  // The order matters: the film is spread last and replaces the empty thumb and zero length that
  // describePreset gives. Without a film or poster nothing is added.
  const describe = async (): Promise<PresetEntry> => ({
    ...(await describePreset(world, host())),
    ...(poster() && { poster: poster() }),
    ...film(),
  });

  /** Gives a preset without a draft one that has the new picture or film. Answers what became of it. */
  async function attach(entry: PresetEntry, { draftVersion, overlayVersion }: Attached): Promise<string> {
    // Asked first, so when both versions are given the notice speaks of the published one.
    if (overlayVersion) return ". Published: everyone sees it on their next open.";
    if (draftVersion) return ", on the latest draft.";
    // The upload alone leaves nothing that refers to the file when there is no draft, so the whole
    // entry is saved with it.
    const saved = await callTemplateService(savePresetDraft, { body: entry });
    return saved
      ? ", on a new draft (this template had none yet). Publish it to make it public."
      : ". NOT KEPT: this template had no draft yet and one could not be saved — it will revert on reload.";
  }
  const update = () => Promise.all([refresh(), refreshTemplateCatalog()]);

  const createPoster = () =>
    run("Creating poster", async () => {
      const entry = await describe();
      const { Computed } = world.components;
      // The poster shows the moment at which the template stands now, or its start when it has no
      // local time.
      const made = await capturePresetPoster(entry, Computed.localTimeInSeconds[host()] ?? 0);
      // Null has already been explained by the capture, or was a cancelled one, so no second
      // notice follows.
      if (!made) return;
      const kept = await attach({ ...entry, poster: made.poster }, made);
      notices.success("Poster attached", `${entry.slug} — ${made.kb} KB${kept}`);
      await update();
    });
  const createVideo = () =>
    run("Creating video", async () => {
      const entry = await describe();
      // Replaces the label while the step goes on: a share of 0.256 reads 26%. It never becomes
      // null here, so other steps stay locked out.
      const tell = (share: number) => setRunning(`Creating video ${Math.round(share * 100)}%`);
      const stopping = new AbortController();
      setFilming(stopping);
      // Cleared on success, failure and cancelling alike, so that Cancel doesn't stay behind
      // without anything to stop.
      const made = await capturePresetVideo(entry, tell, stopping.signal).finally(() => setFilming(null));
      if (!made) return;
      // The length is that of the film, which may hold several loops or be cut, and not that of
      // one loop.
      const kept = await attach({ ...entry, thumb: made.thumb, thumbDur: made.durSec }, made);
      const length = made.durSec.toFixed(1);
      notices.success("Video attached", `${entry.slug} — ${length}s, ${made.kb} KB${kept}`);
      await update();
    });
  const removeVideo = () =>
    run("Removing video", async () => {
      if (!(await callTemplateService(removePresetFilm, { query: { slug: slug() } })))
        return notices.error("Video not removed", "Not on the authoring allowlist, or offline.");
      notices.success("Video removed", `${slug()} — the tile shows the poster image now.`);
      await update();
    });
  const saveDraft = () =>
    run("Saving draft", async () => {
      // Includes the poster and film known from the service, so saving new settings doesn't drop
      // them.
      const entry = await describe();
      const saved = await callTemplateService(savePresetDraft, { body: entry });
      if (!saved) {
        const why = "Your account isn’t on the authoring allowlist (or the server is unreachable).";
        return notices.error("Draft not saved", why);
      }
      // Versions are moments in time, which is why one can be shown as a time of day.
      notices.success("Draft saved", `${entry.slug} — version ${formatTimeOfDay(saved.version)}.`);
      await update();
    });
  const publish = (version: number) =>
    run("Publishing", async () => {
      // Publishes a version that was saved before. Changes made on the canvas since then are not
      // part of it.
      if (!(await callTemplateService(publishPreset, { query: { slug: slug(), version } })))
        return notices.error("Not published", "Not on the authoring allowlist, or the draft is gone.");
      notices.success("Published", `${slug()} is live in the catalog within ~60s.`);
      await update();
    });
  const retract = () =>
    run("Retracting", async () => {
      if (!(await callTemplateService(retractPreset, { query: { slug: slug() } })))
        return notices.error("Not retracted", "Not on the authoring allowlist.");
      notices.success("Retracted", `${slug()} — the shipped catalog shows through again.`);
      // The published mark isn't changed by hand; it follows from what the service answers now.
      await update();
    });
  const deleteDraft = () =>
    run("Deleting draft", async () => {
      const deleted = await callTemplateService(deletePresetDraft, { query: { slug: slug() } });
      if (!deleted) {
        // Read right after the call, since the next call to the service overwrites the reason.
        const why = templateServiceError() || "not on the authoring allowlist, or offline";
        return notices.error("Draft not deleted", `${slug()} — ${why}.`);
      }
      // Gives "1 version" but "3 versions".
      const count = `${deleted.versions} version${deleted.versions === 1 ? "" : "s"}`;
      notices.success("Draft deleted", `${slug()} — ${count} removed. The tile is gone from the picker.`);
      await update();
    });

  return {
    running,
    filming,
    slug,
    versions,
    isPublished,
    hasFilm: () => film() !== null,
    createPoster,
    createVideo,
    removeVideo,
    saveDraft,
    publish,
    retract,
    deleteDraft,
  };
}
