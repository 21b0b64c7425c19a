import { useEffect, useRef } from "react";
import { type BlockerFunction, type Location, useBlocker, useLocation } from "react-router";
import { type ClosingPart, leaveQuestion, listUnsavedWork, mayLeave } from "#core/session/leaving.ts";
import { DiscardDialog } from "#ui/overlay/discard-dialog.tsx";
import { isCovered } from "#ui/overlay/overlays.ts";
import { closeToPage } from "./keyboard/focus-page.ts";

/**
 * Returns a function that checks whether a part of the page closes, or undefined if the whole page does. If only the
 * query changes, only the parts that depend on it close.
 */
function goingAt(from: Location, to: Location) {
  if (from.pathname !== to.pathname) return undefined;
  const query = new URLSearchParams(to.search);
  return (part: ClosingPart) => part.closesAt(query);
}
const takesWork: BlockerFunction = ({ currentLocation, nextLocation }) =>
  listUnsavedWork(goingAt(currentLocation, nextLocation)).length > 0;

/** Asks about unsaved work when the user leaves the page, the workspace or the session. */
export function LeaveQuestion() {
  const here = useLocation();
  const blocker = useBlocker(takesWork);
  useEffect(() => {
    if (blocker.state !== "blocked") return;
    mayLeave(goingAt(here, blocker.location)).then((leave) => leave && blocker.proceed());
  }, [blocker, here]);
  // Close the dialog if the session ends in the meantime.
  useEffect(() => () => leaveQuestion.get()?.answer(false), []);

  const question = leaveQuestion.use();
  const isLeaving = useRef(false);
  const lastOnPage = useRef<HTMLElement>(null);
  useEffect(() => {
    const remember = ({ target }: Event) => {
      if (target instanceof HTMLElement && target.matches("main *")) lastOnPage.current = target;
    };
    document.addEventListener("focusin", remember);
    return () => document.removeEventListener("focusin", remember);
  }, []);

  function answer(leave: boolean) {
    isLeaving.current = leave;
    question?.answer(leave);
  }
  function giveFocusBack(closing: Event) {
    if (isLeaving.current) return closeToPage(closing);
    // By default, the focus returns to the link or menu that the user clicked. Move it back to the field instead,
    // except in a sheet.
    if (isCovered() || !lastOnPage.current?.isConnected) return;
    closing.preventDefault();
    lastOnPage.current.focus({ preventScroll: true });
  }

  return (
    <DiscardDialog
      open={question !== null}
      title="Unsaved changes"
      description={question?.text}
      confirmLabel="Leave without saving"
      onConfirm={() => answer(true)}
      onCancel={() => answer(false)}
      onCloseAutoFocus={giveFocusBack}
    />
  );
}
