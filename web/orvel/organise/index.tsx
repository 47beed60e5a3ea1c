import { onDemand } from "@ui/controls";
import { Show } from "solid-js";
import { organiseDesktopMode } from "./desktop";

const Organiser = onDemand(async () => {
  const [{ useOrganiser }, { OrganisePanel }] = await Promise.all([import("./state"), import("./panel")]);
  return () => {
    const organiser = useOrganiser();
    return (
      <Show when={organiser.state()}>
        <OrganisePanel organiser={organiser} />
      </Show>
    );
  };
});

/** Lets the person's assistant sort their boards, where the desktop application stands around this page. */
export const Organise = () => (
  <Show when={organiseDesktopMode() === "mac"}>
    <Organiser />
  </Show>
);
