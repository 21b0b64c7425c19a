import { desktopBridge } from "#core/api/desktop-bridge.ts";
import { leaveQuestion } from "#core/session/leaving.ts";
import type { NavigateMessage } from "#shared/ipc.ts";

/** Matches dialogs that the user has to close before another page can open. */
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
  // Stay on the sign-in page, because the user may be signing in. The requested page opens after the sign-in.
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
 * Opens pages that the menu, a deep link or a desktop notification requests. While a dialog is open, the last request
 * waits until it is closed.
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
    // If the dialog about unsaved work is open, don't wait for it to close. It accepts a new destination, and waiting
    // would ask the user twice.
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
