/*
 * Carries a template from the form to the service: it checks the draft, saves the open project,
 * sends the publish or change request, then the cover, and last reads the template list again. The
 * draft signals from createTemplateDraft and the busy clock are the shared state, and both are
 * handed to the dialog in one object. Each request runs inside whileBusy, which blocks a second
 * send and any closing until it ends. Only after that can discard clear the draft and close the
 * dialog, so it has to stay outside the whileBusy call.
 */
import {
  changeTemplate,
  type ProjectTemplate,
  publishTemplate,
  saveTemplateCover,
  type TemplateListing,
} from "@contracts/project-templates";
import { getProjectThumbnail } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { renderTemplateCoverJpeg } from "@editor/canvas/scene-thumbnail";
import { ask, StudioApiError } from "@service/studio";
import { toast } from "@ui/kit";
import { createSignal } from "solid-js";
import {
  editTemplateDetails,
  MAX_COVER_BYTES,
  openTemplatePublish,
  publishTarget,
  refreshProjectTemplates,
} from "../published/client";
import { createTemplateDraft } from "./draft";
import { describeRefusal, SLUG, splitTags } from "./listing";

const saveCover = (slug: string, body: Blob) => ask(saveTemplateCover, { path: { slug }, body });

/** People get what the account has: without this, not what was done last, nor files that are still on their way. */
async function saveFirst(world: EditorWorld): Promise<void> {
  const { saveOpenProject } = await import("../../studio/save-shortcut");
  // Saved, loading and locked let publishing go on. Any other kind throws before the publish
  // request is sent, and publish turns the error into a toast through describeRefusal.
  const { kind } = await saveOpenProject(world);
  if (!["saved", "loading", "locked"].includes(kind)) throw new StudioApiError("failed", "project_unsaved");
}

/**
 * A new version is announced by its number whatever its status; only a first publish tells live
 * and draft apart. Without missingKeys in the answer the list is empty and no warning follows.
 */
function tellPublished({ title, version, status, missingKeys = [] }: ProjectTemplate, isNext: boolean): void {
  if (isNext) toast.success(`“${title}” is now version ${version}`);
  else if (status === "published") toast.success(`“${title}” is live on the dashboard`);
  else toast.success(`“${title}” saved as a draft`);
  if (missingKeys.length === 1) {
    toast.warning("1 media file didn’t travel", { description: "It wasn’t found in your library." });
  } else if (missingKeys.length > 1) {
    toast.warning(`${missingKeys.length} media files didn’t travel`, {
      description: "They weren’t found in your library.",
    });
  }
}

/** How long the person has been waiting, in seconds; null while nothing is sent. */
function createBusyClock() {
  // Null means idle and a number means busy, so one signal serves as both clock and lock. The
  // first second counts as busy too, since 0 isn't null.
  const [seconds, setSeconds] = createSignal<number | null>(null);
  async function whileBusy(work: () => Promise<void>) {
    const start = Date.now();
    // Set before work starts, so a second press finds isBusy true at once and not only after the
    // first tick.
    setSeconds(0);
    // Measured from the start instead of adding one per tick, so late or skipped ticks don't make
    // it lag: 61,400 ms after the start it shows 61.
    const timer = setInterval(() => setSeconds(Math.floor((Date.now() - start) / 1000)), 1000);
    try {
      await work();
    } finally {
      // Runs after a failure as well; otherwise the dialog would stay locked and the timer would
      // go on.
      clearInterval(timer);
      setSeconds(null);
    }
  }
  return { seconds, isBusy: () => seconds() !== null, whileBusy };
}

/** The way of a template to the service, and of what is said of it. */
export function createPublishing(engine: { readonly world: EditorWorld } | undefined) {
  const draft = createTemplateDraft(engine);
  const { form, mode, before, existing, cover } = draft;
  const { seconds, isBusy, whileBusy } = createBusyClock();

  function close() {
    if (isBusy()) return;
    // Either target can have opened the dialog, so both are cleared.
    openTemplatePublish(null);
    editTemplateDetails(null);
  }
  function discard() {
    if (isBusy()) return;
    draft.forgetWritten();
    close();
  }

  /** The picture that goes along, or null where the template keeps the one that it has. */
  async function coverToSend(projectId: string): Promise<Blob | null> {
    const chosen = draft.coverScene();
    // A picture the person set goes first, then the chosen scene if its drawing has at most 2 ×
    // 2^20 = 2,097,152 bytes. A larger drawing is dropped and the search goes on: an earlier cover
    // is kept by answering null, and only without one does the project's thumbnail serve.
    if (cover()) return cover();
    const drawn =
      chosen && engine ? await renderTemplateCoverJpeg(engine.world, chosen.scene, chosen.frame) : null;
    if (drawn && drawn.size <= MAX_COVER_BYTES) return drawn;
    if (before()?.cover) return null;
    // It may have become another one since the dialog opened.
    return (await getProjectThumbnail(projectId)) ?? draft.thumbnail();
  }

  const listing = (): TemplateListing => ({
    title: form.title.trim(),
    description: form.description.trim(),
    category: form.category,
    tags: splitTags(form.tags),
    status: form.status,
  });

  async function publish() {
    const projectId = publishTarget();
    // These cases end silently, while the checks below tell the person what to change.
    if (!projectId || isBusy() || draft.known() !== "read") return;
    if (!form.title.trim()) return void toast.error("Give the template a title");
    if (!SLUG.test(form.slug)) {
      return void toast.error("The slug needs 2–60 lower-case letters, digits or hyphens");
    }
    if (draft.isWaitingForChoice()) return void toast.error("Choose the template to replace");
    const other = draft.taken();
    if (other) {
      return void toast.error(`“${other.title}” already uses that slug`, {
        description: "Change the slug, or pick it under Replace existing.",
      });
    }
    // Read once before the first await, so the version sent, the success message and the refusal
    // text all speak of the same template. Null makes it a first publish, and the body then has no
    // replace field.
    const followed = before();
    const world = engine?.world;
    try {
      await whileBusy(async () => {
        // Only the project open in the editor can have unsaved changes here; for another one there
        // is no world to save from.
        if (world?.projectId === projectId) await saveFirst(world);
        const { template } = await ask(publishTemplate, {
          body: {
            ...listing(),
            projectId,
            slug: form.slug,
            requestId: draft.requestId(),
            ...(followed && { replace: followed.version }),
          },
        });
        // The cover goes second because it needs the slug from the answer. By now the template is
        // published, so a failed cover only warns and must not reach the outer catch, which would
        // report the whole publish as refused.
        try {
          const picture = await coverToSend(projectId);
          if (picture) await saveCover(template.slug, picture);
        } catch {
          toast.warning("Template published", {
            description: "The cover couldn’t be set. Change it from the template page.",
          });
        }
        await refreshProjectTemplates();
        tellPublished(template, followed !== null);
      });
      // Must wait until whileBusy has ended, since discard does nothing while busy. After a
      // failure it is skipped, and the dialog keeps what was written.
      discard();
    } catch (error) {
      const { title, description } = describeRefusal(error, followed !== null);
      toast.error(title, { description });
    }
  }

  async function saveDetails() {
    const template = existing();
    if (!template || isBusy()) return;
    if (!form.title.trim()) return void toast.error("Give the template a title");
    try {
      await whileBusy(async () => {
        // The words are sent each time, the status only if it differs from the template's present
        // one.
        const { status, ...words } = listing();
        await ask(changeTemplate, {
          path: { slug: template.slug },
          body: { ...words, ...(status !== template.status && { status }) },
        });
        const picture = cover();
        if (picture) {
          // The details are saved already, so a failed upload becomes a warning and the list is
          // still read again.
          await saveCover(template.slug, picture).catch(() =>
            toast.warning("Template saved", {
              description: "The cover couldn’t be uploaded. Change it from the template page.",
            }),
          );
        }
        await refreshProjectTemplates();
        toast.success(`“${words.title}” updated`);
      });
      discard();
    } catch (error) {
      // Looks in both message and kind, so a kind of "unauthenticated" matches through "unauth".
      // Everything else gets the general text.
      const isRefused =
        error instanceof StudioApiError && /not_admin|unauth/.test(`${error.message} ${error.kind}`);
      toast.error(isRefused ? "Only admins can edit templates." : "Could not save the changes.");
    }
  }

  return {
    ...draft,
    seconds,
    isBusy,
    close,
    discard,
    // The mode is read at the moment of sending, so one submit handler serves all modes.
    send: () => (mode() === "edit" ? saveDetails() : publish()),
  };
}
export type Publishing = ReturnType<typeof createPublishing>;
