import { afterEach, beforeEach } from "vitest";
import { createDevTokens } from "./identity/sessions.ts";
import { handleRequest } from "./kernel/answer.ts";
import { SECOND } from "./kernel/clock.ts";
import { createControl } from "./kernel/control.ts";
import { PEOPLE, type Person, WORKSPACES } from "./kernel/samples.ts";
import { findUserByEmail, type Service, type ServiceOptions } from "./kernel/service.ts";
import type { SampleName } from "./kernel/workspace.ts";

export const TEST_TIME = "2026-03-01T12:00:00Z";

interface CallOptions {
  /** Sent as JSON, or in a form if it's a `File`. */
  body?: unknown;
  /** The owner by default. */
  as?: Person;
  /** The live workspace by default. */
  in?: SampleName;
  headers?: Record<string, string>;
  /** By default, the clock moves until a job has ended, and its result is returned. False returns the 202 response. */
  waitForJob?: boolean;
}

interface TestResponse<Body> {
  status: number;
  headers: Headers;
  /** Parsed JSON, the text of a text file, or a `Blob`. */
  body: Body;
}

interface Job {
  status: string;
  result_status: number;
  result: unknown;
}

/**
 * Runs the service for the tests of one file. It has no socket, a small world and a stopped clock, and starts over
 * before each test. `const { sendRequest, fetchBody, control } = testService()`.
 */
export function testService(options: ServiceOptions = {}) {
  const control = createControl({ clock: TEST_TIME, ...options });
  beforeEach(() => control.reset());
  afterEach(() => throwIfNotSerializable(control.service));

  /**
   * Sends a request: `sendRequest("POST /lead-tags", { body: { name }, as: "viewer", in: "setup" })`.
   */
  async function sendRequest<Body = unknown>(
    request: string,
    options: CallOptions = {},
  ): Promise<TestResponse<Body>> {
    const [, method, path] = /^(\w+) (.*)$/s.exec(request) ?? [];
    const user = findUserByEmail(control.service, PEOPLE[options.as ?? "owner"].email)!;
    const headers = {
      authorization: `Bearer ${createDevTokens(user).access_token}`,
      "x-organization-id": WORKSPACES[options.in ?? "live"].id,
      ...options.headers,
    };
    const httpRequest = new Request(`http://service.test/api/v1${path}`, {
      method,
      headers,
      body: encodeBody(options.body),
    });
    const response = await handleRequest(control, httpRequest);
    if (!response) throw new Error(`${request} got no response.`);
    const result = { status: response.status, headers: response.headers, body: await decodeBody(response) };
    if (result.status !== 202 || options.waitForJob === false) return result;

    for (;;) {
      control.advance(SECOND);
      const job = await fetchBody<Job>(`GET /jobs/${result.body.job_id}`, { as: options.as, in: options.in });
      if (job.status !== "running") return { ...result, status: job.result_status, body: job.result as Body };
    }
  }

  /** Returns the body of a response. Throws if the request fails. */
  async function fetchBody<Body = unknown>(request: string, options?: CallOptions): Promise<Body> {
    const result = await sendRequest<Body>(request, options);
    if (result.status >= 400) throw new Error(`${request}: ${result.status} ${JSON.stringify(result.body)}`);
    return result.body;
  }

  const getWorkspace = (name: SampleName = "live") => control.service.workspaces.get(WORKSPACES[name].id)!;
  return { sendRequest, fetchBody, control, getWorkspace, getWorld: () => control.service.world };
}

function encodeBody(body: unknown): BodyInit | null {
  if (body === undefined) return null;
  if (body instanceof FormData) return body;
  if (!(body instanceof File)) return JSON.stringify(body);
  const form = new FormData();
  form.set("file", body);
  return form;
}

async function decodeBody(response: Response) {
  const type = response.headers.get("content-type");
  if (!type) return undefined;
  if (type.includes("json")) return response.json();
  return type.startsWith("text/") ? response.text() : response.blob();
}

/** Throws if the state contains anything that wouldn't survive a restart. */
function throwIfNotSerializable({ store, world }: Service): void {
  const seen = new Set<object>();
  const checkValue = (value: unknown, key: string): void => {
    const fail = (problem: string): never => {
      throw new Error(`The state "${key.split(" ")[0]}" contains ${problem}.`);
    };
    if (typeof value === "function") fail("a function");
    if (typeof value !== "object" || value === null || ArrayBuffer.isView(value) || value instanceof Date)
      return;
    if (seen.has(value)) return;
    seen.add(value);
    if (value instanceof Map || value instanceof Set || Array.isArray(value)) {
      for (const item of value) checkValue(item, key);
      return;
    }
    if (![Object.prototype, null].includes(Object.getPrototypeOf(value))) fail(`a ${value.constructor.name}`);
    if ("asin" in value && world.findProduct(String(value.asin)) === value)
      fail("a product instead of its ASIN");
    if ("id" in value && world.findSeller(String(value.id)) === value) fail("a seller instead of its ID");
    if ("id" in value && world.findCategory(Number(value.id)) === value) fail("a category instead of its ID");
    for (const field of Object.values(value)) checkValue(field, key);
  };
  for (const [key, piece] of store.pieces) checkValue(piece, key);
}
