import { createHash } from "node:crypto";
import { deflateSync, inflateSync } from "node:zlib";
import { rejectRequest } from "./refusal.ts";
import { defineCache, defineMemberState } from "./state.ts";
import type { User, Workspace } from "./workspace.ts";

interface StoredResponse {
  /** A hash, because the request itself may contain a secret. */
  request: string;
  status: number;
  headers: [string, string][];
  body: Uint8Array<ArrayBuffer>;
}

/**
 * How much is stored for each person before the oldest responses are dropped. Each response counts as at least 1 kB.
 */
const MAX_BYTES = 500_000;

/**
 * Responses with compressed bodies. Each person has their own, so a colleague's saves overnight can't push out a
 * response that someone's window still needs in the morning.
 */
const getStoredResponses = defineMemberState("kernel.own-answers", () => new Map<string, StoredResponse>());
const getPendingResponses = defineCache((_: Workspace) => new Map<string, Promise<StoredResponse>>());

/**
 * Carries out a write only once per idempotency key. A repeated key gets the same response, marked `x-zq-replayed`.
 * Server errors and 429s aren't stored, so that the write can be retried.
 */
export async function runOnce(
  member: { workspace: Workspace; user: User },
  key: string,
  requestText: string,
  handle: () => Promise<Response>,
): Promise<Response> {
  const request = createHash("sha256").update(requestText).digest("base64");
  const pendingResponses = getPendingResponses(member.workspace);
  const pendingKey = `${member.user.id} ${key}`;
  const earlierResponse = decompress(getStoredResponses(member).get(key)) ?? pendingResponses.get(pendingKey);
  if (earlierResponse) {
    const response = await earlierResponse;
    if (response.request !== request) rejectRequest(422, "This idempotency key belongs to another request.");
    return toResponse({ ...response, headers: [...response.headers, ["x-zq-replayed", "true"]] });
  }

  const pendingResponse = handle().then(async (response) => ({
    request,
    status: response.status,
    headers: [...response.headers],
    body: await response.bytes(),
  }));
  pendingResponses.set(pendingKey, pendingResponse);
  const newResponse = await pendingResponse.finally(() => pendingResponses.delete(pendingKey));
  if (newResponse.status < 500 && newResponse.status !== 429)
    storeResponse(getStoredResponses(member), key, newResponse);
  return toResponse(newResponse);
}

const decompress = (stored: StoredResponse | undefined) =>
  stored && { ...stored, body: new Uint8Array(inflateSync(stored.body)) };

function storeResponse(responses: Map<string, StoredResponse>, key: string, response: StoredResponse): void {
  let bytes = 0;
  for (const [olderKey, { body }] of [...responses].reverse()) {
    bytes += Math.max(1000, body.length);
    if (bytes > MAX_BYTES) responses.delete(olderKey);
  }
  responses.set(key, { ...response, body: new Uint8Array(deflateSync(response.body)) });
}

const toResponse = ({ status, headers, body }: StoredResponse) =>
  new Response(body.length ? body : null, { status, headers });
