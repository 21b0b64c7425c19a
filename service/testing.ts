import { afterEach, beforeEach } from "vitest";
import { devAccess } from "./identity/sessions.ts";
import { answer } from "./kernel/answer.ts";
import { SECOND } from "./kernel/clock.ts";
import { createControl } from "./kernel/control.ts";
import { PEOPLE, type Person, WORKSPACES } from "./kernel/samples.ts";
import { type Service, type ServiceOptions, userByEmail } from "./kernel/service.ts";
import type { SampleName } from "./kernel/workspace.ts";

export const TEST_TIME = "2026-03-01T12:00:00Z";

interface How {
  /** The owner by default. */
  as?: Person;
  /** The live workspace by default. */
  in?: SampleName;
  headers?: Record<string, string>;
  /** By default, the clock moves until a job has ended, and its result is returned. False returns the 202 response. */
  follow?: boolean;
}

interface Answer<Body> {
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
 * before each test. `const { call, ask, control } = testService()`.
 */
export function testService(options: ServiceOptions = {}) {
  const control = createControl({ clock: TEST_TIME, ...options });
  beforeEach(() => control.reset());
  afterEach(() => checkState(control.service));

  /**
   * Sends a request: `call("POST /lead-tags", { name }, { as: "viewer", in: "setup" })`. A `File` is sent in a form.
   */
  async function call<Body = unknown>(request: string, body?: unknown, how: How = {}): Promise<Answer<Body>> {
    const [, method, path] = /^(\w+) (.*)$/s.exec(request) ?? [];
    const user = userByEmail(control.service, PEOPLE[how.as ?? "owner"].email)!;
    const headers = {
      authorization: `Bearer ${devAccess(user).access_token}`,
      "x-organization-id": WORKSPACES[how.in ?? "live"].id,
      ...how.headers,
    };
    const sent = new Request(`http://service.test/api/v1${path}`, { method, headers, body: encoded(body) });
    const response = await answer(control, sent);
    if (!response) throw new Error(`${request} got no response.`);
    const got = { status: response.status, headers: response.headers, body: await decoded(response) };
    if (got.status !== 202 || how.follow === false) return got;

    for (;;) {
      control.advance(SECOND);
      const job = await ask<Job>(`GET /jobs/${got.body.job_id}`, undefined, { as: how.as, in: how.in });
      if (job.status !== "running") return { ...got, status: job.result_status, body: job.result as Body };
    }
  }

  /** Returns the body of a response. Throws if the request fails. */
  async function ask<Body = unknown>(request: string, body?: unknown, how?: How): Promise<Body> {
    const got = await call<Body>(request, body, how);
    if (got.status >= 400) throw new Error(`${request}: ${got.status} ${JSON.stringify(got.body)}`);
    return got.body;
  }

  const workspace = (name: SampleName = "live") => control.service.workspaces.get(WORKSPACES[name].id)!;
  return { call, ask, control, workspace, world: () => control.service.world };
}

function encoded(body: unknown): BodyInit | null {
  if (body === undefined) return null;
  if (body instanceof FormData) return body;
  if (!(body instanceof File)) return JSON.stringify(body);
  const form = new FormData();
  form.set("file", body);
  return form;
}

async function decoded(response: Response) {
  const type = response.headers.get("content-type");
  if (!type) return undefined;
  if (type.includes("json")) return response.json();
  return type.startsWith("text/") ? response.text() : response.blob();
}

/** Throws if the state contains anything that wouldn't survive a restart. */
function checkState({ store, world }: Service): void {
  const seen = new Set<object>();
  const visit = (value: unknown, key: string): void => {
    const fail = (what: string): never => {
      throw new Error(`The state "${key.split(" ")[0]}" contains ${what}.`);
    };
    if (typeof value === "function") fail("a function");
    if (typeof value !== "object" || value === null || ArrayBuffer.isView(value) || value instanceof Date)
      return;
    if (seen.has(value)) return;
    seen.add(value);
    if (value instanceof Map || value instanceof Set || Array.isArray(value)) {
      for (const item of value) visit(item, key);
      return;
    }
    if (![Object.prototype, null].includes(Object.getPrototypeOf(value))) fail(`a ${value.constructor.name}`);
    if ("asin" in value && world.product(String(value.asin)) === value) fail("a product instead of its ASIN");
    if ("id" in value && world.seller(String(value.id)) === value) fail("a seller instead of its ID");
    if ("id" in value && world.category(Number(value.id)) === value) fail("a category instead of its ID");
    for (const field of Object.values(value)) visit(field, key);
  };
  for (const [key, piece] of store.pieces) visit(piece, key);
}
