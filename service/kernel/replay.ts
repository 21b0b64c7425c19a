import { refuse } from "./refusal.ts";
import { stateOf, type Workspace } from "./workspace.ts";

const kept = stateOf((_: Workspace) => new Map<string, { request: string; answer: Promise<Response> }>());

/**
 * Carries out a write once for each idempotency key: the same key gets the same answer again, marked
 * `x-zq-replayed`. A failure of the service itself is forgotten, so that the write can be tried again.
 */
export async function once(
  workspace: Workspace,
  key: string,
  request: string,
  carryOut: () => Promise<Response>,
): Promise<Response> {
  const answers = kept(workspace);
  const earlier = answers.get(key);
  if (earlier) {
    if (earlier.request !== request) refuse(422, "This idempotency key belongs to another request.");
    const again = (await earlier.answer).clone();
    again.headers.set("x-zq-replayed", "true");
    return again;
  }
  const answer = carryOut();
  answers.set(key, { request, answer });
  const first = await answer;
  if (first.status >= 500) answers.delete(key);
  return first.clone();
}
