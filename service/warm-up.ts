import { setImmediate as breathe } from "node:timers/promises";
import { tradeOneDay } from "./account/account.ts";
import { devAccess } from "./identity/sessions.ts";
import { answer } from "./kernel/answer.ts";
import type { Control } from "./kernel/control.ts";
import { PEOPLE, userByEmail, workspacesOf } from "./kernel/service.ts";

/** What the first screen reads, its figures first. */
const HOME = ["/business/overview", "/leads?limit=500", "/notifications"];

/**
 * Makes what the first screen needs while the window is still opening. It goes in small steps, so that the sign-in is
 * answered in between.
 */
export async function warmUp(control: Control): Promise<void> {
  const owner = userByEmail(control.service, PEOPLE.owner.email);
  const workspace = owner && workspacesOf(control.service, owner)[0];
  if (!workspace) return;

  do await breathe();
  while (tradeOneDay(workspace));

  const headers = { authorization: `Bearer ${devAccess(owner).access_token}` };
  for (const path of HOME) {
    await answer(control, new Request(`http://127.0.0.1/api/v1${path}`, { headers }));
    await breathe();
  }
}
