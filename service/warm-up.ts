import { setImmediate as breathe, setTimeout as pause } from "node:timers/promises";
import { devAccess } from "./identity/sessions.ts";
import { answer } from "./kernel/answer.ts";
import type { Control } from "./kernel/control.ts";
import { settleOne } from "./kernel/due.ts";
import { PEOPLE, userByEmail, workspacesOf } from "./kernel/service.ts";
import { tradeOneDay } from "./shop/account.ts";

const SIGN_IN = /^\/api\/v1\/(auth\/|me$)/;
const FIGURES = /^\/api\/v1\/(business\/|integrations$)/;
/** Gives the service time to send waiting responses before the next long step. */
const PAUSE_MS = 10;

/**
 * Prepares the data of the first screen while the window is still opening, starting with the figures. `turnOf` makes
 * each request wait for the step that prepares it, so that no request slows down an earlier step. Signing in never
 * waits.
 */
export function warmUp(control: Control) {
  const owner = userByEmail(control.service, PEOPLE.owner.email);
  const workspace = owner && workspacesOf(control.service, owner)[0];

  async function prepare(path: string) {
    if (!workspace) return;
    try {
      do await breathe();
      while (tradeOneDay(workspace) || settleOne(workspace));
    } catch (error) {
      console.error(error);
    }
    const headers = { authorization: `Bearer ${devAccess(owner).access_token}` };
    await answer(control, new Request(`http://127.0.0.1/api/v1${path}`, { headers }));
  }
  const after = (step: Promise<void>, path: string) =>
    step.then(() => pause(PAUSE_MS)).then(() => prepare(path));

  const figures = prepare("/business/overview");
  const leads = after(figures, "/leads?limit=500");
  const done = after(leads, "/notifications");

  function turnOf(url: string): Promise<void> | undefined {
    if (SIGN_IN.test(url)) return undefined;
    if (FIGURES.test(url)) return figures;
    return url.includes("/notifications") ? done : leads;
  }
  return { done, turnOf };
}
