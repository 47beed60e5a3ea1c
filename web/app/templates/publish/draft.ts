import { listTemplatesAndDrafts, type ProjectTemplate } from "@contracts/project-templates";
import { ask } from "@engine/cloud/studio";
import { getProjectEntry, getProjectName, getProjectThumbnail } from "@engine/store";
import { type EditorWorld, findLiving } from "@engine/world/core";
import { toast } from "@ui/kit";
import { createEffect, createMemo, createSignal, on } from "solid-js";
import { createStore } from "solid-js/store";
import { checkCoverImage, editTarget, projectTemplates, publishTarget } from "../published/client";
import { findMissingFonts, type MissingFont } from "./fonts";
import { EMPTY, formOf, templateSlugFromTitle } from "./listing";

/** What is said of a template, its picture among it, until it is published or changed. */
export function createTemplateDraft(engine: { readonly world: EditorWorld } | undefined) {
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
          const scene = findLiving(world)(entry?.velkThumbnailScene);
          if (isStill() && scene !== null) setCoverScene(scene);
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

  return {
    ...{ form, setForm, isOpen, mode, before, isWaitingForChoice, taken, requestId: () => requestId },
    ...{ choice, choose, templates, replaced, chooseReplaced, existing },
    ...{ cover, chooseCover, clearCover: () => setCover(null), thumbnail, coverScene, fonts },
  };
}
