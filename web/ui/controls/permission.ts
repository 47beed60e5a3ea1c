import { type Accessor, createSignal, onCleanup, onMount } from "solid-js";

export type PermissionAnswer = PermissionState | "unsupported";

/** What the person allows this page now. */
export async function readPermission(name: string): Promise<PermissionAnswer> {
  try {
    return (await navigator.permissions.query({ name: name as PermissionName })).state;
  } catch {
    return "unsupported";
  }
}

/** What the person allows this page, kept up to date. */
export function usePermissionState(name: string): Accessor<PermissionAnswer> {
  const [state, setState] = createSignal<PermissionAnswer>("prompt");
  onMount(() => {
    let isGone = false;
    let release = () => {};
    onCleanup(() => {
      isGone = true;
      release();
    });
    const watch = async () => {
      const status = await navigator.permissions.query({ name: name as PermissionName });
      if (isGone) return;
      const update = () => setState(status.state);
      update();
      status.addEventListener("change", update);
      release = () => status.removeEventListener("change", update);
    };
    // Older pages have no such query, and not every permission can be asked for.
    watch().catch(() => setState("unsupported"));
  });
  return state;
}
