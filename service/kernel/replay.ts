import { createHash } from "node:crypto";
import { refuse } from "./refusal.ts";
import { derivedOf, stateOf } from "./state.ts";
import type { Workspace } from "./workspace.ts";

interface Answer {
  /** A digest: the request itself may hold a secret. */
  request: string;
  status: number;
  headers: [string, string][];
  body: Uint8Array<ArrayBuffer>;
}

/** The oldest answers go when all together are larger; each counts as 1 kB at least. */
const MOST_BYTES = 1_000_000;

const answers = stateOf("kernel.answers", (_: Workspace) => new Map<string, Answer>());
const underWay = derivedOf((_: Workspace) => new Map<string, Promise<Answer>>());

/**
 * Carries out a write once for each idempotency key: the same key gets the same answer again, marked
 * `x-zq-replayed`. "Try later" and a failure of the service itself are forgotten, so that the write can be tried again.
 */
export async function once(
  workspace: Workspace,
  key: string,
  text: string,
  carryOut: () => Promise<Response>,
): Promise<Response> {
  const request = createHash("sha256").update(text).digest("base64");
  const earlier = answers(workspace).get(key) ?? underWay(workspace).get(key);
  if (earlier) {
    const answer = await earlier;
    if (answer.request !== request) refuse(422, "This idempotency key belongs to another request.");
    return responseOf({ ...answer, headers: [...answer.headers, ["x-zq-replayed", "true"]] });
  }

  const coming = carryOut().then(async (response) => ({
    request,
    status: response.status,
    headers: [...response.headers],
    body: await response.bytes(),
  }));
  underWay(workspace).set(key, coming);
  const answer = await coming.finally(() => underWay(workspace).delete(key));
  if (answer.status < 500 && answer.status !== 429) keep(answers(workspace), key, answer);
  return responseOf(answer);
}

function keep(kept: Map<string, Answer>, key: string, answer: Answer): void {
  let bytes = 0;
  for (const [older, { body }] of [...kept].reverse()) {
    bytes += Math.max(1000, body.length);
    if (bytes > MOST_BYTES) kept.delete(older);
  }
  kept.set(key, answer);
}

const responseOf = ({ status, headers, body }: Answer) =>
  new Response(body.length ? body : null, { status, headers });
