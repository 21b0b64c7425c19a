import { useEffect, useRef } from "react";
import { type BlockerFunction, useBlocker } from "react-router";
import { hasUnsavedWork, leaveQuestion, mayLeave } from "#core/session/leaving.ts";
import { DiscardDialog } from "#ui/overlay/discard-dialog.tsx";
import { isCovered } from "#ui/overlay/overlays.ts";
import { closeToPage } from "./keyboard/focus-page.ts";

/** Another query or step of the same page is no leaving. */
const leavesWork: BlockerFunction = ({ currentLocation, nextLocation }) =>
  currentLocation.pathname !== nextLocation.pathname && hasUnsavedWork();

/** The one question about unsaved work, whatever makes the person leave it: a page, the workspace, the session. */
export function LeaveQuestion() {
  const blocker = useBlocker(leavesWork);
  useEffect(() => {
    if (blocker.state === "blocked") mayLeave().then((leave) => leave && blocker.proceed());
  }, [blocker]);
  // The session can end while the question is open.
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
    // A link or a menu may have taken the focus from the field; in a sheet it never leaves it.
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
