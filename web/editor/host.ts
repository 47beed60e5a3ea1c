import { registerKeyboardOwner } from "@document/commands";
import { isFocusHeld } from "@ui/kit";
import "./notices";

// What the engine needs of the page around it: a place to tell the person something, and to know when a menu or
// dialog has the keyboard.

registerKeyboardOwner(isFocusHeld);
