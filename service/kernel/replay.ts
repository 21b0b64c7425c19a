import { createHash } from "node:crypto";
import { deflateSync, inflateSync } from "node:zlib";
import { refuse } from "./refusal.ts";
import { derivedOf, memberStateOf } from "./state.ts";
import type { User, Workspace } from "./workspace.ts";

interface Answer {
  /** A hash, because the request itself may contain a secret. */
  request: string;
  status: number;
  headers: [string, string][];
  body: Uint8Array<ArrayBuffer>;
}

/**
 * How much is stored for each person before the oldest responses are dropped. Each response counts as at least 1 kB.
 */
const MOST_BYTES = 500_000;

/**
 * Responses with compressed bodies. Each person has their own, so a colleague's saves overnight can't push out a
 * response that someone's window still needs in the morning.
 */
const answers = memberStateOf("kernel.own-answers", () => new Map<string, Answer>());
const underWay = derivedOf((_: Workspace) => new Map<string, Promise<Answer>>());

/**
 * Carries out a write only once per idempotency key. A repeated key gets the same response, marked `x-zq-replayed`.
 * Server errors and 429s aren't stored, so that the write can be retried.
 */
export async function once(
  member: { workspace: Workspace; user: User },
  key: string,
  text: string,
  carryOut: () => Promise<Response>,
): Promise<Response> {
  const request = createHash("sha256").update(text).digest("base64");
  const running = underWay(member.workspace);
  const own = `${member.user.id} ${key}`;
  const earlier = keptAnswer(answers(member).get(key)) ?? running.get(own);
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
  running.set(own, coming);
  const answer = await coming.finally(() => running.delete(own));
  if (answer.status < 500 && answer.status !== 429) keep(answers(member), key, answer);
  return responseOf(answer);
}

const keptAnswer = (kept: Answer | undefined) =>
  kept && { ...kept, body: new Uint8Array(inflateSync(kept.body)) };

function keep(kept: Map<string, Answer>, key: string, answer: Answer): void {
  let bytes = 0;
  for (const [older, { body }] of [...kept].reverse()) {
    bytes += Math.max(1000, body.length);
    if (bytes > MOST_BYTES) kept.delete(older);
  }
  kept.set(key, { ...answer, body: new Uint8Array(deflateSync(answer.body)) });
}

const responseOf = ({ status, headers, body }: Answer) =>
  new Response(body.length ? body : null, { status, headers });
