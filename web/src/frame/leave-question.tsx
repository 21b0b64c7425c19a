import { type BlockerFunction, useBlocker } from "react-router";
import { mayLeave } from "#core/session/leaving.ts";

/** Another query or step of the same page is no leaving. */
const staysOnPage: BlockerFunction = ({ currentLocation, nextLocation }) =>
  currentLocation.pathname !== nextLocation.pathname && !mayLeave();

/** Asks about unsaved work before the router leaves a page, whatever made it. Draws nothing. */
export function LeaveQuestion() {
  useBlocker(staysOnPage);
  return null;
}
