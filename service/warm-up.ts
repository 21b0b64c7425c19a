import { setTimeout as sleep, setImmediate as waitForEventLoop } from "node:timers/promises";
import { createDevTokens } from "./identity/sessions.ts";
import { handleRequest } from "./kernel/answer.ts";
import type { Control } from "./kernel/control.ts";
import { runNextTask } from "./kernel/due.ts";
import { findUserByEmail, getUserWorkspaces, PEOPLE } from "./kernel/service.ts";
import { catchUpOneDay } from "./shop/account.ts";

const SIGN_IN_URL = /^\/api\/v1\/(auth\/|me$)/;
const FIGURES_URL = /^\/api\/v1\/(business\/|integrations$)/;
/** Gives the service time to send waiting responses before the next long step. */
const PAUSE_MS = 10;

/**
 * Prepares the data of the first screen while the window is still opening, starting with the figures. `waitUntilReady`
 * makes each request wait for the step that prepares it, so that no request slows down an earlier step. Signing in
 * never waits.
 */
export function warmUp(control: Control) {
  const owner = findUserByEmail(control.service, PEOPLE.owner.email);
  const workspace = owner && getUserWorkspaces(control.service, owner)[0];

  async function prepare(path: string) {
    if (!workspace) return;
    try {
      let hasMoreWork = true;
      while (hasMoreWork) {
        await waitForEventLoop();
        hasMoreWork = catchUpOneDay(workspace) || runNextTask(workspace);
      }
    } catch (error) {
      console.error(error);
    }
    const headers = { authorization: `Bearer ${createDevTokens(owner).access_token}` };
    await handleRequest(control, new Request(`http://127.0.0.1/api/v1${path}`, { headers }));
  }
  const prepareAfter = (previousStep: Promise<void>, path: string) =>
    previousStep.then(() => sleep(PAUSE_MS)).then(() => prepare(path));

  const figuresReady = prepare("/business/overview");
  const leadsReady = prepareAfter(figuresReady, "/leads?limit=500");
  const done = prepareAfter(leadsReady, "/notifications");

  function waitUntilReady(url: string): Promise<void> | undefined {
    if (SIGN_IN_URL.test(url)) return undefined;
    if (FIGURES_URL.test(url)) return figuresReady;
    return url.includes("/notifications") ? done : leadsReady;
  }
  return { done, waitUntilReady };
}
