/*
 * Draws a row of round buttons for the people in `presenceFaces()`, and nothing while there are
 * none. A click hands a user to `followUser`, and the buttons read `presence.followedUserId` back
 * for their label and pressed state, so the row keeps no state of its own.
 */
import { splitGraphemes } from "@ground/basics";
import { Avatar, Tooltip, TooltipContent, TooltipTrigger } from "@ui/kit";
import { For, Show } from "solid-js";
import { followUser, presence, presenceFaces } from "./presence";

/**
 * With five people, three get a button and the other two become "+2", whose tooltip names them but
 * offers no way to follow them.
 */
const MOST_FACES = 3;

/** Who else has the project open. A click on somebody follows their view. */
export function PresenceFaces() {
  // Has to stay a function: Solid runs the component body once, so a plain array would freeze the
  // count.
  const rest = () => presenceFaces().slice(MOST_FACES);
  return (
    <Show when={presenceFaces().length > 0}>
      <div data-velk-presence-avatars class="-space-x-1.5 flex shrink-0 items-center px-1">
        <For each={presenceFaces().slice(0, MOST_FACES)}>
          {(face) => {
            // Decides the click too: on the followed face it passes null, which ends the
            // following.
            const isFollowed = () => presence.followedUserId === face.userId;
            const label = () => (isFollowed() ? `Stop following ${face.name}` : `Follow ${face.name}`);
            return (
              <Tooltip>
                <TooltipTrigger
                  as="button"
                  type="button"
                  aria-label={label()}
                  aria-pressed={isFollowed()}
                  data-velk-presence-face={face.userId}
                  class="rounded-full border-2 bg-background"
                  style={{ "border-color": face.color }}
                  onClick={() => followUser(isFollowed() ? null : face.userId)}
                >
                  <Avatar
                    name={face.name}
                    initials={initialOf(face.name)}
                    src={face.avatarUrl}
                    class="size-5 text-2xs"
                  />
                </TooltipTrigger>
                <TooltipContent>{label()}</TooltipContent>
              </Tooltip>
            );
          }}
        </For>
        <Show when={rest().length > 0}>
          <Tooltip>
            <TooltipTrigger
              as="span"
              tabIndex={0}
              class="grid size-6 place-items-center rounded-full border bg-inset text-2xs text-inset-foreground"
            >
              +{rest().length}
            </TooltipTrigger>
            <TooltipContent>
              {rest()
                .map(({ name }) => name)
                .join(" | ")}
            </TooltipContent>
          </Tooltip>
        </Show>
      </div>
    </Show>
  );
}

/**
 * Taking a whole grapheme keeps an emoji or accented letter in one piece; " ann" gives "A", a
 * blank name "?".
 */
const initialOf = (name: string) => (splitGraphemes(name.trim())[0] ?? "?").toUpperCase();
