import { type EditorWorld, setComponent } from "@document/world/core";

let open: { eid: number; input: HTMLInputElement } | null = null;

/** The field in which an entity's name is being edited, or null. */
export const labelInputOf = (_world: EditorWorld, eid: number): HTMLInputElement | null =>
  open?.eid === eid ? open.input : null;

/** Edits an entity's name where the canvas shows it. The display places the field over the name. */
export function editLabel(world: EditorWorld, eid: number): void {
  const { canvas } = world;
  if (!(canvas instanceof HTMLCanvasElement)) throw new Error("Canvas must be an HTMLCanvasElement");
  if (!canvas.parentElement) return;
  const { Name } = world.components;
  const before = Name[eid] ?? "";
  world.history.startTransaction("Edit label");
  const input = document.createElement("input");
  input.type = "text";
  input.value = before;
  input.ariaLabel = "Name";
  input.style.cssText =
    "position:absolute;box-sizing:border-box;height:18px;margin:0;padding:0 0 0 2px;border:1px solid #008cff;border-radius:3px;outline:0;background:#fff;color:#0d0d0d;font:350 11px Inter,sans-serif;transform-origin:0 0";
  open = { eid, input };
  const rename = (name: string) => setComponent(world, eid, Name, name);
  input.addEventListener("input", () => rename(input.value));
  input.addEventListener("keydown", (event) => {
    event.stopPropagation();
    if (event.isComposing) return;
    if (event.key === "Escape") input.value = "";
    if (event.key === "Escape" || event.key === "Enter") input.blur();
  });
  input.addEventListener("keyup", (event) => event.stopPropagation());
  input.addEventListener(
    "blur",
    () => {
      if (open?.input === input) open = null;
      input.remove();
      // An empty name, as Escape leaves it, is none: the old one stays, and nothing is to be undone.
      if (input.value.trim() === "" || input.value === before) world.history.rollbackTransaction();
      else world.history.commitTransaction();
    },
    { once: true },
  );
  canvas.parentElement.append(input);
  input.focus();
  input.select();
}
