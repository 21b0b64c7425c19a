import { useEffect, useRef } from "react";
import { type BlockerFunction, type Location, useBlocker, useLocation } from "react-router";
import { type ClosingPart, confirmLeave, leavePrompt, listUnsavedWork } from "#core/session/leaving.ts";
import { DiscardDialog } from "#ui/overlay/discard-dialog.tsx";
import { isCovered } from "#ui/overlay/overlays.ts";
import { focusPageOnClose } from "./keyboard/focus-page.ts";

/**
 * Returns a function that checks whether a part of the page closes, or undefined if the whole page does. If only the
 * query changes, only the parts that depend on it close.
 */
function createClosingCheck(from: Location, to: Location) {
  if (from.pathname !== to.pathname) return undefined;
  const query = new URLSearchParams(to.search);
  return (part: ClosingPart) => part.closesAt(query);
}
const shouldBlock: BlockerFunction = ({ currentLocation, nextLocation }) =>
  listUnsavedWork(createClosingCheck(currentLocation, nextLocation)).length > 0;

/** Remembers which element of the page itself had the focus last, and ignores menus and dialogs. */
function useLastFocused() {
  const lastFocused = useRef<HTMLElement>(null);
  useEffect(() => {
    const rememberFocus = ({ target }: Event) => {
      if (target instanceof HTMLElement && target.matches("main *")) lastFocused.current = target;
    };
    document.addEventListener("focusin", rememberFocus);
    return () => document.removeEventListener("focusin", rememberFocus);
  }, []);
  return lastFocused;
}

/** Asks about unsaved work when the user leaves the page, the workspace or the session. */
export function LeaveQuestion() {
  const currentLocation = useLocation();
  const blocker = useBlocker(shouldBlock);
  useEffect(() => {
    if (blocker.state !== "blocked") return;
    confirmLeave(createClosingCheck(currentLocation, blocker.location)).then(
      (shouldLeave) => shouldLeave && blocker.proceed(),
    );
  }, [blocker, currentLocation]);
  // Close the dialog if the session ends in the meantime.
  useEffect(() => () => leavePrompt.get()?.answer(false), []);

  const question = leavePrompt.use();
  const isLeaving = useRef(false);
  const lastFocused = useLastFocused();

  function answer(shouldLeave: boolean) {
    isLeaving.current = shouldLeave;
    question?.answer(shouldLeave);
  }
  function restoreFocus(event: Event) {
    if (isLeaving.current) return focusPageOnClose(event);
    // By default, the focus returns to the link or menu that the user clicked. Move it back to the field instead,
    // except in a sheet.
    if (isCovered() || !lastFocused.current?.isConnected) return;
    event.preventDefault();
    lastFocused.current.focus({ preventScroll: true });
  }

  return (
    <DiscardDialog
      open={question !== null}
      title="Unsaved changes"
      description={question?.text}
      confirmLabel="Leave without saving"
      onConfirm={() => answer(true)}
      onCancel={() => answer(false)}
      onCloseAutoFocus={restoreFocus}
    />
  );
}
