import { desktopBridge } from "#core/api/desktop-bridge.ts";
import { leavePrompt } from "#core/session/leaving.ts";
import type { NavigateMessage } from "#shared/ipc.ts";

/** Matches dialogs that the user has to close before another page can open. */
const OPEN_DIALOG = [
  '[role="alertdialog"]',
  '[role="dialog"][data-state="open"]',
  '[role="dialog"][aria-modal="true"]',
].join(",");

const isDialogOpen = () => document.querySelector(OPEN_DIALOG) !== null;

function buildAddress({ path, query = {} }: NavigateMessage): string {
  const search = new URLSearchParams(query).toString();
  const address = search ? `${path}?${search}` : path;
  if (!/^\/(login|register)$/.test(location.pathname)) return address;
  // Stay on the sign-in page, because the user may be signing in. The requested page opens after the sign-in.
  const loginQuery = new URLSearchParams(location.search);
  loginQuery.set("next", address);
  return `${location.pathname}?${loginQuery}`;
}

async function showWaitingToast() {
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
export function followHostNavigation(navigate: (address: string) => void): () => void {
  let pendingMessage: NavigateMessage | undefined;
  const dialogObserver = new MutationObserver(() => {
    if (pendingMessage === undefined || isDialogOpen()) return;
    const message = pendingMessage;
    clearPending();
    navigate(buildAddress(message));
  });
  const clearPending = () => {
    pendingMessage = undefined;
    dialogObserver.disconnect();
  };

  const unsubscribe = desktopBridge().app.onNavigate((message) => {
    // If the dialog about unsaved work is open, don't wait for it to close. It accepts a new destination, and waiting
    // would ask the user twice.
    if (leavePrompt.get() || !isDialogOpen()) {
      clearPending();
      navigate(buildAddress(message));
      return;
    }
    pendingMessage = message;
    dialogObserver.observe(document, {
      subtree: true,
      childList: true,
      attributeFilter: ["role", "data-state", "aria-modal"],
    });
    showWaitingToast();
  });
  return () => {
    unsubscribe();
    clearPending();
  };
}
