/*
 * Holds the ready-made requests that the frame menu lists and hands to the chat. Each one builds
 * its texts from the scene's quoted name and id; the menu adds the frame itself and whether the
 * chat starts fresh. The task goes to the agent beside the person's message, and only until the
 * request is marked as sent.
 */
import type { FrameRequest } from "../panel/conversation";
import { brainstormTask, DIRECTIONS } from "./brainstorm";

export interface FrameQuickAction {
  label: string;
  /** What the chat opens with, for a scene as the agent is told of it. */
  request(scene: string): Omit<FrameRequest, "frame" | "fresh">;
}

/** What the button on a frame's label offers, in the order of its menu. */
export const FRAME_QUICK_ACTIONS: readonly FrameQuickAction[] = [
  {
    label: "Brainstorm",
    // The choices are the names that begin the recipes in the task, so a ticked one leads the
    // agent to its recipe. With "Bold" ticked and "slower" typed, the message is "Bold — slower".
    request: (scene) => ({
      greeting:
        "Let's explore this scene. Pick one or more directions below, or describe the mood, pace and style you want. I'll make a separate version for each ✨",
      choices: DIRECTIONS,
      task: brainstormTask(scene),
    }),
  },
  {
    label: "Resize",
    // Because of local, answerHere tries to make the copies without the agent first. The task
    // matters only when that declines or files are attached.
    request: (scene) => ({
      greeting: "Happy to help resize this scene! Pick a format below, or tell me what you're going for ✨",
      choices: ["Story", "Post", "Square", "Landscape"],
      local: "resize",
      task: `Resize the scene ${scene}. This is an edit of the person's own scene, not a design brief. Make one copy at the format that they name (story or reel 1080×1920, post 1080×1350, square 1080×1080, landscape 1920×1080; several formats give one copy each) next to the source frame, which stays untouched. A template scene is placed again as the same template with the same parameters at the new size, changing only what the new shape needs. A built scene has its layers moved and scaled to fit, with its text readable and inside the scene. Then one check render, and fix only crops or stretches.`,
    }),
  },
  {
    label: "Translate",
    // There are no choices to tick, so the language has to come from what the person types.
    request: (scene) => ({
      greeting: "Happy to help with a translation! Tell me what language you'd like this scene in ✨",
      task: `Translate the scene ${scene}. This is an edit in place, into the language that the person names: only the words of its text layers change; fonts, sizes, colours and timing stay. Names, brands and text inside pictures stay, too. Shorten a line only where it would overflow. Then one check render.`,
    }),
  },
  {
    label: "Clean up timeline",
    // Nothing needs to be asked here, so it brings its message along instead of a greeting.
    request: (scene) => ({
      sendNow: "Clean up timeline",
      task: `Clean up the timeline of the scene ${scene}. This is an edit in place that changes only start times and lengths: snap starts within 2 frames of each other together, trim layers that run past the scene's end, and close gaps that nobody meant. Played back, the scene must look exactly the same; leave out any change that would alter its motion.`,
    }),
  },
];
