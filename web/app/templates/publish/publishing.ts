import {
  changeTemplate,
  listTemplatesAndDrafts,
  type ProjectTemplate,
  publishTemplate,
  saveTemplateCover,
  type TemplateListing,
} from "@contracts/project-templates";
import { renderTemplateCoverJpeg } from "@editor/canvas/scene-thumbnail";
import { ask, StudioApiError } from "@engine/cloud/studio";
import { getProjectEntry, getProjectName, getProjectThumbnail } from "@engine/store";
import type { EditorWorld } from "@engine/world/core";
import { toast } from "@ui/kit";
import { createEffect, createMemo, createSignal, on } from "solid-js";
import { createStore } from "solid-js/store";
import {
  checkCoverImage,
  editTarget,
  editTemplateDetails,
  MAX_COVER_BYTES,
  openTemplatePublish,
  projectTemplates,
  publishTarget,
  refreshProjectTemplates,
} from "../published/client";
import { findMissingFonts, type MissingFont } from "./fonts";
import { describeRefusal, EMPTY, formOf, SLUG, splitTags, templateSlugFromTitle } from "./listing";

const saveCover = (slug: string, body: Blob) => ask(saveTemplateCover, { path: { slug }, body });

/** People get what the account has: without this, not what was done last, nor files that are still on their way. */
async function saveFirst(world: EditorWorld): Promise<void> {
  const { saveOpenProject } = await import("../../studio/save-shortcut");
  const { kind } = await saveOpenProject(world);
  if (!["saved", "loading", "locked"].includes(kind)) throw new StudioApiError("failed", "project_unsaved");
}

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
  const [seconds, setSeconds] = createSignal<number | null>(null);
  async function whileBusy(work: () => Promise<void>) {
    const start = Date.now();
    setSeconds(0);
    const timer = setInterval(() => setSeconds(Math.floor((Date.now() - start) / 1000)), 1000);
    try {
      await work();
    } finally {
      clearInterval(timer);
      setSeconds(null);
    }
  }
  return { seconds, isBusy: () => seconds() !== null, whileBusy };
}

/** What is said of a template before it is published or changed, and the way to the service. */
export function createPublishing(engine: { readonly world: EditorWorld } | undefined) {
  const [form, setForm] = createStore({ ...EMPTY });
  const [choice, setChoice] = createSignal<"new" | "replace">("new");
  const [replaced, setReplaced] = createSignal<ProjectTemplate | null>(null);
  const [existing, setExisting] = createSignal<ProjectTemplate | null>(null);
  const [templates, setTemplates] = createSignal<readonly ProjectTemplate[]>([]);
  const [cover, setCover] = createSignal<File | null>(null);
  const [thumbnail, setThumbnail] = createSignal<Blob | null>(null);
  const [coverScene, setCoverScene] = createSignal<number | null>(null);
  const [fonts, setFonts] = createSignal<readonly MissingFont[] | "failed" | null>(null);
  const [projectName, setProjectName] = createSignal("");
  const { seconds, isBusy, whileBusy } = createBusyClock();
  /** The same as long as nobody has heard whether the request arrived. */
  let requestId = crypto.randomUUID();

  const isOpen = () => publishTarget() !== null || editTarget() !== null;
  const mode = createMemo<"edit" | "update" | "publish">((last) => {
    if (!isOpen() && last) return last;
    return editTarget() !== null ? "edit" : existing() ? "update" : "publish";
  });
  /** The template that this one follows. */
  const before = () => (mode() === "publish" ? replaced() : existing());
  const isWaitingForChoice = () => mode() === "publish" && choice() === "replace" && !replaced();
  const taken = () =>
    mode() === "publish" && choice() === "new" && templates().find(({ slug }) => slug === form.slug);

  function startWith(name: string) {
    setForm({ ...EMPTY, title: name, slug: templateSlugFromTitle(name) });
  }

  createEffect(
    on(publishTarget, (id) => {
      if (!id) return;
      requestId = crypto.randomUUID();
      startWith("");
      setChoice("new");
      setReplaced(null);
      setExisting(null);
      setTemplates([]);
      setCover(null);
      setThumbnail(null);
      setCoverScene(null);
      setFonts(null);
      const isStill = () => publishTarget() === id;
      const world = engine?.world;
      if (world?.projectId === id) {
        findMissingFonts(world).then(
          (found) => isStill() && setFonts(found),
          () => isStill() && setFonts("failed"),
        );
        void getProjectEntry(id).then((entry) => {
          const chosen = entry?.velkThumbnailScene;
          const [scene] = [...world.durableIds].find(([, durableId]) => durableId === chosen) ?? [];
          if (isStill() && scene !== undefined) setCoverScene(scene);
        });
      }
      void getProjectName(id).then((name) => {
        if (!isStill()) return;
        setProjectName(name);
        if (!existing()) startWith(name);
      });
      void getProjectThumbnail(id).then(
        (picture) => isStill() && setThumbnail(picture),
        () => {},
      );
      ask(listTemplatesAndDrafts, { query: { drafts: "1" } }).then(
        ({ templates: list }) => {
          if (!isStill()) return;
          setTemplates(list);
          const own = list.find(({ sourceProjectId }) => sourceProjectId === id);
          if (!own) return;
          setExisting(own);
          setForm(formOf(own));
        },
        (error) => console.info("The templates can’t be listed:", error),
      );
    }),
  );
  createEffect(
    on(editTarget, (slug) => {
      if (!slug) return;
      const template = projectTemplates().find((one) => one.slug === slug) ?? null;
      setExisting(template);
      if (template) setForm(formOf(template));
      setCover(null);
      setThumbnail(null);
    }),
  );

  function close() {
    if (isBusy()) return;
    openTemplatePublish(null);
    editTemplateDetails(null);
  }
  function choose(next: "new" | "replace") {
    setChoice(next);
    setReplaced(null);
    setCover(null);
    if (next === "new") startWith(projectName());
  }
  function chooseReplaced(template: ProjectTemplate) {
    setReplaced(template);
    setForm(formOf(template));
  }

  async function chooseCover(file: File | undefined) {
    if (!file) return;
    const problem = await checkCoverImage(file);
    if (problem) toast.error(problem);
    else setCover(file);
  }

  /** The picture that goes along, or null where the template keeps the one that it has. */
  async function coverToSend(): Promise<Blob | null> {
    const scene = coverScene();
    if (cover()) return cover();
    const drawn = scene !== null && engine ? await renderTemplateCoverJpeg(engine.world, scene) : null;
    if (drawn && drawn.size <= MAX_COVER_BYTES) return drawn;
    if (before()?.cover) return null;
    // It may have become another one since the dialog opened.
    return (await getProjectThumbnail(publishTarget()!)) ?? thumbnail();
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
    if (!projectId || isBusy()) return;
    if (!form.title.trim()) return void toast.error("Give the template a title");
    if (!SLUG.test(form.slug)) {
      return void toast.error("The slug needs 2–60 lower-case letters, digits or hyphens");
    }
    if (isWaitingForChoice()) return void toast.error("Choose the template to replace");
    const other = taken();
    if (other) {
      return void toast.error(`“${other.title}” already uses that slug`, {
        description: "Change the slug, or pick it under Replace existing.",
      });
    }
    const followed = before();
    const world = engine?.world;
    try {
      await whileBusy(async () => {
        if (world?.projectId === projectId) await saveFirst(world);
        const { template } = await ask(publishTemplate, {
          body: {
            ...listing(),
            projectId,
            slug: form.slug,
            requestId,
            ...(followed && { replace: followed.version }),
          },
        });
        try {
          const picture = await coverToSend();
          if (picture) await saveCover(template.slug, picture);
        } catch {
          toast.warning("Template published", {
            description: "The cover couldn’t be set. Change it from the template page.",
          });
        }
        await refreshProjectTemplates();
        tellPublished(template, followed !== null);
      });
      close();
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
        const { status, ...words } = listing();
        await ask(changeTemplate, {
          path: { slug: template.slug },
          body: { ...words, ...(status !== template.status && { status }) },
        });
        const picture = cover();
        if (picture) {
          await saveCover(template.slug, picture).catch(() =>
            toast.warning("Template saved", {
              description: "The cover couldn’t be uploaded. Change it from the template page.",
            }),
          );
        }
        await refreshProjectTemplates();
        toast.success(`“${words.title}” updated`);
      });
      close();
    } catch (error) {
      const isRefused =
        error instanceof StudioApiError && /not_admin|unauth/.test(`${error.message} ${error.kind}`);
      toast.error(isRefused ? "Only admins can edit templates." : "Could not save the changes.");
    }
  }

  return {
    ...{ form, setForm, isOpen, mode, before, isWaitingForChoice, taken, seconds, isBusy },
    ...{ choice, choose, templates, replaced, chooseReplaced, existing },
    ...{ cover, chooseCover, clearCover: () => setCover(null), thumbnail, coverScene, fonts },
    close,
    send: () => (mode() === "edit" ? saveDetails() : publish()),
  };
}
export type Publishing = ReturnType<typeof createPublishing>;
