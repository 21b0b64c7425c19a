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
  /** The owner, unless said. */
  as?: Person;
  /** The live workspace, unless said. */
  in?: SampleName;
  headers?: Record<string, string>;
  /** False gives a 202 as it is; else the clock is moved on until the job has ended, and its outcome is the answer. */
  follow?: boolean;
}

interface Answer<Body> {
  status: number;
  headers: Headers;
  /** JSON parsed, a text file as its text, any other as a `Blob`. */
  body: Body;
}

interface Job {
  status: string;
  result_status: number;
  result: unknown;
}

/**
 * The service for the tests of one file: without a socket, with a small world and a clock that stands, seeded anew for
 * each test. `const { call, ask, control } = testService()`.
 */
export function testService(options: ServiceOptions = {}) {
  const control = createControl({ clock: TEST_TIME, ...options });
  beforeEach(() => control.reset());
  afterEach(() => checkState(control.service));

  /** `call("POST /lead-tags", { name }, { as: "viewer", in: "setup" })`. A `File` goes as the part "file" of a form. */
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
    if (!response) throw new Error(`${request} got no answer.`);
    const got = { status: response.status, headers: response.headers, body: await decoded(response) };
    if (got.status !== 202 || how.follow === false) return got;

    for (;;) {
      control.advance(SECOND);
      const job = await ask<Job>(`GET /jobs/${got.body.job_id}`, undefined, { as: how.as, in: how.in });
      if (job.status !== "running") return { ...got, status: job.result_status, body: job.result as Body };
    }
  }

  /** The body of a call that has to succeed. */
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

/** Fails for state that would not come back from a restart as it was. */
function checkState({ store, world }: Service): void {
  const seen = new Set<object>();
  const visit = (value: unknown, key: string): void => {
    const fail = (what: string): never => {
      throw new Error(`The state "${key.split(" ")[0]}" holds ${what}.`);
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
    if ("asin" in value && world.product(String(value.asin)) === value) fail("a product, not its ASIN");
    if ("id" in value && world.seller(String(value.id)) === value) fail("a seller, not its id");
    if ("id" in value && world.category(Number(value.id)) === value) fail("a category, not its id");
    for (const field of Object.values(value)) visit(field, key);
  };
  for (const [key, piece] of store.pieces) visit(piece, key);
}
