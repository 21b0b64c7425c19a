import { desktopBridge } from "#core/api/desktop-bridge.ts";
import { leaveQuestion } from "#core/session/leaving.ts";
import type { NavigateMessage } from "#shared/ipc.ts";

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

async function sayThatItWaits() {
  const { toast } = await import("sonner");
  toast("Finish or close the open dialog first", {
    id: "desktop-held-navigation",
    description: "Zanquill opens the page you asked for as soon as you close it.",
  });
}

/**
 * Opens the pages that the menu, deep links and notifications ask for. One that comes while a dialog is open
 * waits until it is closed; of several, the last.
 */
export function followHostNavigation(go: (address: string) => void): () => void {
  let held: NavigateMessage | undefined;
  const dialogs = new MutationObserver(() => {
    if (held === undefined || isDialogOpen()) return;
    const message = held;
    stopHolding();
    go(addressOf(message));
  });
  const stopHolding = () => {
    held = undefined;
    dialogs.disconnect();
  };

  const unsubscribe = desktopBridge().app.onNavigate((message) => {
    // The question before leaving takes the newest way out, and would come again for one that waited.
    if (leaveQuestion.get() || !isDialogOpen()) {
      stopHolding();
      go(addressOf(message));
      return;
    }
    held = message;
    dialogs.observe(document, {
      subtree: true,
      childList: true,
      attributeFilter: ["role", "data-state", "aria-modal"],
    });
    sayThatItWaits();
  });
  return () => {
    unsubscribe();
    stopHolding();
  };
}
