/*
 * Takes a recording from the list through opening, renaming and deleting to a project or a file on
 * the device. The state's busy flag keeps the long operations apart: they turn away while it is
 * set, and those that set it clear it in a finally. Takes are looked up in the state's list, so
 * refresh follows once a record has been written or removed. Both ways of rendering put their
 * AbortController in the same field, which lets cancelRender end whichever is running. A film made
 * for a project is kept until delivered or dropped, while one made by handOver lasts for a single
 * call.
 */
import type { RecordingEdit } from "@templates/families/recording/edit";
import { unwrap } from "solid-js/store";
import { messageOf } from "../capture";
import { askForRecordingFile } from "../delivery/save-file";
import { renderForStudio, renderScreen, type StudioFilm } from "../delivery/studio";
import type { RenderedFile } from "../render";
import { listTakes, readTakeCamera, recoverTake, withTakeLock, writeTakeRecord } from "../takes";
import type { Destination, SessionCore } from "./core";
import { createOpenTake } from "./open-take";
import { recorderPreferences as kept } from "./preferences";
import type { ProjectChoice } from "./state";

const LONGEST_NAME = 120;

/** The person's takes, one of which may be open, and the ways by which that leaves the recorder. */
export class SessionTakes {
  readonly opened;
  private rendering: AbortController | null = null;
  /** It may have taken an hour to make: whoever sends it to a project once more doesn't wait again. */
  private film: { edit: RecordingEdit; content: StudioFilm } | null = null;

  constructor(private readonly core: SessionCore) {
    const { state, ownerId } = core;
    this.opened = createOpenTake(
      {
        // Read anew at each call and unwrapped, so the open take gets the plain current document
        // and not a store proxy.
        document: () => unwrap(state).document,
        setDocument: core.setDocument,
        isBusy: () => state.busy,
      },
      ownerId,
    );
  }

  async refresh(): Promise<void> {
    const { core } = this;
    // A list that can't be read becomes an empty one, so callers can refresh in a finally without
    // a failed listing hiding their own result.
    core.set({ takes: await listTakes(core.ownerId).catch(() => []) });
  }

  async open(id: string): Promise<void> {
    const { core } = this;
    // Asks the disk and not the state's list, because openTake may just have recovered the take
    // and changed its record.
    const take = (await listTakes(core.ownerId)).find((known) => known.id === id);
    if (!take) throw new Error("The recording is no longer on this device.");
    await this.opened.open(take);
    // The old film goes only after the new take has opened; if opening throws, film and phase stay
    // as they were.
    await this.dropFilm();
    core.set({ phase: "editing" });
  }

  /** Recovers it first where a crash has cut it off. */
  async openTake(id: string): Promise<boolean> {
    const { core } = this;
    const { phase, busy, takes } = core.state;
    const take = takes.find((known) => known.id === id);
    // These refusals are silent: false comes back and no error is set. A failure further down sets
    // one through core.fail.
    if (core.isOver() || busy || !take || (phase !== "idle" && phase !== "editing")) return false;
    core.set({ error: null, busy: true });
    try {
      if (!take.complete) await recoverTake(id, core.ownerId);
      await this.open(id);
      return true;
    } catch (error) {
      core.fail(messageOf(error, "The recording could not be opened."));
      return false;
    } finally {
      core.set({ busy: false });
      await this.refresh();
    }
  }

  async closeDocument(): Promise<void> {
    const { core } = this;
    if (core.state.phase !== "editing" || core.state.busy) return;
    // Closed before the phase changes, so a close that fails leaves the session in "editing" with
    // its take.
    await this.opened.close();
    core.set({ phase: "idle", barTake: null });
  }

  async deleteTake(id: string): Promise<{ ok: boolean; message?: string }> {
    const { core } = this;
    const { phase, busy, takes, document } = core.state;
    const refuse = (message: string) => ({ ok: false, message });
    if (core.isOver() || busy || (phase !== "idle" && phase !== "editing")) {
      return refuse("Wait for the current recording or take action to finish, then try again.");
    }
    const take = takes.find((known) => known.id === id);
    if (!take)
      return refuse("This take is no longer available. Close this dialog and refresh the take list.");
    if (take.active) {
      return refuse("This take is recording or recovering in another tab. Try again after it finishes.");
    }
    // Settled before the removal is awaited, so it speaks of the document that was open when the
    // deletion began. Deleting any other take leaves the editor and its film alone.
    const isOpen = document?.source.id === id;
    core.set({ busy: true });
    try {
      await this.opened.remove(id);
      if (isOpen) {
        await this.dropFilm();
        core.set({ phase: "idle", barTake: null });
      }
      return { ok: true };
    } catch (error) {
      return refuse(`The take could not be fully deleted. Try again. ${messageOf(error, "")}`.trim());
    } finally {
      core.set({ busy: false });
      await this.refresh();
    }
  }

  async renameTake(id: string, text: string): Promise<void> {
    const { core } = this;
    // Runs of white space become one space before the cut, so they don't use up the length: "
    // Demo \n two " ends as "Demo two".
    const name = text.replace(/\s+/g, " ").trim().slice(0, LONGEST_NAME);
    const { document, takes } = core.state;
    const take = takes.find((known) => known.id === id);
    // Only the open take can be renamed. An empty name or the one it already has changes nothing
    // and raises no error.
    if (!take || !document || document.source.id !== id || !name || name === take.name) return;
    // Whoever sends it on at once sends it under the new name.
    core.set({ document: { ...unwrap(document), source: { ...unwrap(document).source, name } } });
    this.opened.writer.schedule();
    try {
      // The name lives in two places: the edits, saved by the writer scheduled above, and the
      // take's record, which the list is read from. The record is written under the take's lock.
      await withTakeLock(id, () => writeTakeRecord({ ...unwrap(take), name }));
      await this.refresh();
    } catch {
      core.fail("The name could not be saved on this device.");
    }
  }

  /** Prepares the open take and puts it into a project; answers whether it is there. */
  async renderAndOpenInStudio(project: ProjectChoice | null): Promise<boolean> {
    const { core } = this;
    // Unwrapped because the object itself serves as the film's key below; a store proxy would not
    // be identical to the plain document.
    const edit = unwrap(core.state).document;
    const raw = this.opened.raw();
    const { phase, busy, renderFraction } = core.state;
    if (!edit || !raw || phase !== "editing" || busy || renderFraction !== null) return false;
    const takeId = edit.source.id;
    const rendering = new AbortController();
    this.rendering = rendering;
    core.set({ busy: true, renderFraction: 0, error: null });
    let destination: Destination | null = null;
    try {
      // Opened before the rendering, so that a destination that fails costs no render and one that
      // opens can show the progress.
      destination = await core.host.openDestination(takeId, project);
      // Compared by identity: a film is used again only for the very same document object.
      // renameTake sets a new object, so a film made before a rename is not sent under the old
      // title.
      if (this.film?.edit !== edit) {
        await this.dropFilm();
        const content = await renderForStudio(edit, raw, await readTakeCamera(takeId), {
          signal: rendering.signal,
          corner: kept.cameraCorner(),
          onProgress: (fraction) => {
            core.set({ renderFraction: fraction });
            destination?.progress(fraction);
          },
        });
        // Kept before the delivery starts. If that fails, the next attempt with the same document
        // skips the rendering.
        this.film = { edit, content };
        core.set({ isRendered: true });
      }
      const { film, look, camera, lacksCamera } = this.film!.content;
      // Comes before the delivery, so that a crash during it leaves the project's id in the take's
      // record.
      await this.noteProject(takeId, destination.projectId);
      const recording = { id: takeId, file: film.file, title: edit.source.name, look, camera };
      const { cameraLeftOut } = await destination.deliver(recording);
      core.host.trackRecorderEvent("studio", { takeId });
      await this.settleDelivered(takeId, cameraLeftOut || lacksCamera);
      return true;
    } catch (error) {
      destination?.withdraw();
      // A cancelled render shows no error, but the destination is withdrawn in either case.
      if (!rendering.signal.aborted) core.fail(messageOf(error, "Could not add the recording to Studio."));
      return false;
    } finally {
      this.rendering = null;
      core.set({ busy: false, renderFraction: null });
      // dispose leaves the film alone while the session is busy, so a session that ended in the
      // meantime has it dropped here.
      if (core.isOver()) await this.dropFilm();
    }
  }

  /** Saves the open take, as it is shown, where the person says; answers whether it is there. Throws what went wrong. */
  async exportToDevice(): Promise<boolean> {
    const { document, busy } = this.core.state;
    if (!document || busy) return false;
    // The browser shows its dialog only right after a press.
    const place = await askForRecordingFile(document.source.name);
    if (!place) return false;
    // Stays false both when handOver declines and when it throws, so the chosen place is discarded
    // in either case.
    let isSaved = false;
    try {
      // handOver checks phase and busy once more, which matters because the state may have changed
      // while the dialog was open.
      isSaved = await this.handOver(place.save);
    } finally {
      if (!isSaved) await place.discard().catch(() => {});
    }
    return isSaved;
  }

  /** Makes a film of the open take for whoever puts it somewhere. */
  async handOver(take: (film: File, signal: AbortSignal) => Promise<unknown>): Promise<boolean> {
    const { core } = this;
    const edit = unwrap(core.state).document;
    const raw = this.opened.raw();
    const { phase, busy } = core.state;
    if (!edit || !raw || phase !== "editing" || busy) return false;
    const rendering = new AbortController();
    const { signal } = rendering;
    this.rendering = rendering;
    core.set({ busy: true, renderFraction: 0 });
    let film: RenderedFile | null = null;
    try {
      const onProgress = (renderFraction: number) => core.set({ renderFraction });
      film = await renderScreen(edit, raw, { signal, onProgress, cursor: edit.cursor });
      // The file is good only until this promise settles, for the finally disposes of the film.
      // Whoever takes it must have finished reading by then.
      await take(film.file, signal);
      return true;
    } catch (error) {
      // Cancelling is an answer, not a failure: it gives false, and everything else is thrown on
      // to the caller.
      if (signal.aborted) return false;
      throw error;
    } finally {
      this.rendering = null;
      core.set({ busy: false, renderFraction: null });
      await film?.dispose();
    }
  }

  /** Ends the making of a file. */
  cancelRender(): void {
    // Does nothing when no render is running. The field is cleared by the render's own finally,
    // not here.
    this.rendering?.abort();
  }

  dispose(): void {
    // A project may be reading it.
    if (!this.core.state.busy) void this.dropFilm();
    void this.opened.close().catch(() => {});
  }

  private async dropFilm() {
    const { film } = this;
    // Cleared before the disposal is awaited, so a second call in the meantime finds null and
    // doesn't dispose of the same film twice.
    this.film = null;
    this.core.set({ isRendered: false });
    await film?.content.dispose();
  }

  /** Whoever starts the application again after a crash finds out there whether the take has arrived. */
  private async noteProject(takeId: string, projectId: string) {
    const take = this.find(takeId);
    if (take)
      await withTakeLock(takeId, () => writeTakeRecord({ ...unwrap(take), projectId })).catch(() => {});
    // settleDelivered builds its record from the listed take. Without a fresh list it would write
    // back one that lacks the project's id.
    await this.refresh();
  }

  /** What reached the project whole needs no second place here. */
  private async settleDelivered(takeId: string, lacksCamera: boolean) {
    const take = this.find(takeId);
    if (take) {
      // Takes the awaitingStudio mark out of the record; the rest is written back with one new
      // mark.
      const { awaitingStudio: _, ...record } = unwrap(take);
      const left = lacksCamera ? { lacksCamera: true as const } : { delivered: true as const };
      // Before anything goes: whatever ends the application now, nobody is offered what has arrived.
      await withTakeLock(takeId, () => writeTakeRecord({ ...record, ...left })).catch(() => {});
    }
    // Without its camera picture in the project the take is only closed and stays on the device;
    // otherwise its files are removed.
    if (lacksCamera) await this.opened.close();
    else await this.opened.remove(takeId);
    await this.dropFilm();
    this.core.set({ phase: "idle", barTake: null });
    await this.refresh();
  }

  private find(id: string) {
    return this.core.state.takes.find((take) => take.id === id);
  }
}
