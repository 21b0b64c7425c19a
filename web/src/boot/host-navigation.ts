import { desktopBridge } from "#core/api/desktop-bridge.ts";
import { leaveQuestion } from "#core/session/leaving.ts";
import { currentSeat, sessionStore, workspaceInUse } from "#core/session/session-store.ts";
import type { NavigateMessage, Seat } from "#shared/ipc.ts";

/** Anything that wants an answer before the page changes under it. */
const OPEN_DIALOG = [
  '[role="alertdialog"]',
  '[role="dialog"][data-state="open"]',
  '[role="dialog"][aria-modal="true"]',
].join(",");

const isDialogOpen = () => document.querySelector(OPEN_DIALOG) !== null;

function addressOf({ path, query = {} }: NavigateMessage): string {
  const search = new URLSearchParams(query).toString();
  const address = search ? `${path}?${search}` : path;
  if (!/^\/(login|register)$/.test(location.pathname)) return address;
  // The sign-in page stays, with an attempt under way and what it says, and leads there afterwards.
  const staying = new URLSearchParams(location.search);
  staying.set("next", address);
  return `${location.pathname}?${staying}`;
}

async function say(text: string, id: string, description?: string) {
  const { toast } = await import("sonner");
  toast(text, { id, description });
}

/**
 * Who is signed in, and where. A page that has only just opened doesn't know yet, nor does one whose session has
 * ended.
 */
async function knownSeat(): Promise<Seat> {
  const isUnknown = () => !sessionStore.get().host?.signedIn || !workspaceInUse();
  while (isUnknown())
    await new Promise<void>((resolve) => {
      const stop = sessionStore.subscribe(() => {
        stop();
        resolve();
      });
    });
  return currentSeat();
}

/**
 * Opens the pages that the menu, deep links and notifications ask for. One that comes while a dialog is open
 * waits until it is closed; of several, the last.
 */
export function followHostNavigation(go: (address: string) => void): () => void {
  /** A notification of one seller must not lead to the same page of another. */
  async function open(message: NavigateMessage) {
    const { seat } = message;
    if (seat) {
      const { email, workspaceId } = await knownSeat();
      if (seat.email !== email || seat.workspaceId !== workspaceId)
        return say("That notification was about another workspace", "desktop-other-seat");
    }
    go(addressOf(message));
  }

  let held: NavigateMessage | undefined;
  const dialogs = new MutationObserver(() => {
    if (held === undefined || isDialogOpen()) return;
    const message = held;
    stopHolding();
    open(message);
  });
  const stopHolding = () => {
    held = undefined;
    dialogs.disconnect();
  };

  const unsubscribe = desktopBridge().app.onNavigate((message) => {
    // The question before leaving takes the newest way out, and would come again for one that waited.
    if (leaveQuestion.get() || !isDialogOpen()) {
      stopHolding();
      open(message);
      return;
    }
    held = message;
    dialogs.observe(document, {
      subtree: true,
      childList: true,
      attributeFilter: ["role", "data-state", "aria-modal"],
    });
    say(
      "Finish or close the open dialog first",
      "desktop-held-navigation",
      "Zanquill opens the page you asked for as soon as you close it.",
    );
  });
  return () => {
    unsubscribe();
    stopHolding();
  };
}
