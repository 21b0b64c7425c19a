import type { z } from "zod";
import { isRecord } from "#core/api/api-error.ts";
import { routes } from "../areas/index.ts";
import { authConfig, devToken, signedIn } from "../identity/identity.ts";
import { provide } from "../identity/provider.ts";
import { demand, need } from "./access.ts";
import { type AuditNote, recordEvent, targetOf } from "./audit.ts";
import { STORAGE_PATH } from "./bucket.ts";
import { type Control, obey } from "./control.ts";
import { settle } from "./due.ts";
import { parse, Refusal, refuse, refuseField } from "./refusal.ts";
import { once } from "./replay.ts";
import { type Context, createRouter, type Match } from "./route.ts";
import { type Service, workspacesOf } from "./service.ts";
import { store, uploaded } from "./uploads.ts";
import type { User, Workspace } from "./workspace.ts";

const API = "/api/v1";
const CANT_SAVE = "The disk is full or can't be written to, so nothing can be saved.";
const findRoute = createRouter(routes);

/** Answers a request. Returns nothing if a simulated fault drops the response. */
export async function answer(control: Control, request: Request): Promise<Response | undefined> {
  const { service } = control;
  const { pathname } = new URL(request.url);
  if (pathname.startsWith("/__control/")) return refusalsAnswered(() => obey(control, request));
  return service.faults.spoil(request, () => refusalsAnswered(() => dispatch(service, request)));
}

async function refusalsAnswered(work: () => Response | Promise<Response>): Promise<Response> {
  try {
    return await work();
  } catch (error) {
    if (error instanceof Refusal) return error.response();
    console.error(error);
    return new Refusal(500, "The Zanquill API had a problem. Try again shortly.").response();
  }
}

async function dispatch(service: Service, request: Request): Promise<Response> {
  const { pathname, origin } = new URL(request.url);
  if (pathname === "/health") return Response.json({ status: "ok" });
  if (pathname.startsWith(STORAGE_PATH)) return store(service, request);
  if (pathname.startsWith("/oauth/")) return provide(service, request);
  switch (`${request.method} ${pathname}`) {
    case `GET ${API}/auth/config`:
      return Response.json(authConfig(service, origin));
    case `POST ${API}/auth/dev-token`:
      return Response.json(devToken(service, await json(request)));
  }
  if (!pathname.startsWith(`${API}/`)) refuse(404, "Not found");

  const user = signedIn(service, request);
  const workspace = workspaceOf(service, user, request.headers.get("x-organization-id"));
  const response = await refusalsAnswered(() => inWorkspace(service, user, workspace, request));
  response.headers.set("x-zanquill-data-mode", workspace.mode);
  return response;
}

/**
 * Returns the workspace with this ID. Without an ID, returns the one that the user last used, even if they have been
 * invited to another one since.
 */
function workspaceOf(service: Service, user: User, id: string | null): Workspace {
  const own = workspacesOf(service, user);
  return (
    own.find((workspace) => workspace.id === (id || user.lastWorkspace)) ??
    (id ? undefined : own[0]) ??
    refuse(403, "You don't have access to this workspace.")
  );
}

async function inWorkspace(
  service: Service,
  user: User,
  workspace: Workspace,
  request: Request,
): Promise<Response> {
  const { pathname, searchParams: search } = new URL(request.url);
  const path = pathname.slice(API.length);
  const { route, params } = findRoute(request.method, path) ?? refuse(404, "Not found");
  const role = workspace.members.get(user.id)!;
  demand({ role }, route.right);
  settle(workspace);

  const isForm = request.headers.get("content-type")?.startsWith("multipart/form-data") ?? false;
  const form = isForm ? await request.formData() : new FormData();
  const text = isForm ? "" : await request.text();
  const noted: AuditNote = {};
  const context: Context & Pick<Match, "params"> = {
    service,
    user,
    role,
    needs: route.needs,
    workspace,
    params,
    search,
    form,
    world: workspace.world,
    plane: path.startsWith("/keepa/") ? "keepa" : "amazon",
    now: service.clock.now(),
    query: (schema) => parse(schema, queryRecord(search), "query"),
    body(schema) {
      const body = text ? readJson(text) : undefined;
      return request.method === "PATCH" ? parseChange(schema, body) : parse(schema, body, "body");
    },
    upload: (name = "file") => uploaded(context, name),
    note: (about) => void Object.assign(noted, about),
    read: async (path) => {
      const other = new Request(new URL(API + path, request.url));
      const response = await inWorkspace(service, user, workspace, other);
      return response.ok ? response.json() : refuse(response.status, (await response.json()).detail);
    },
  };

  const carryOut = () =>
    refusalsAnswered(async () => {
      if (!service.canSave && request.method !== "GET") refuse(503, CANT_SAVE);
      need(workspace, ...route.needs);
      const value = await route.handler(context);
      const response = responseOf(value);
      // Don't record the event if the request deleted the workspace.
      if (route.audit && response.ok && service.workspaces.has(workspace.id)) {
        const record = response.status === 201 ? await response.clone().json() : value;
        recordEvent(context, route.audit, { target: targetOf(record, params), ...noted });
      }
      return response;
    });
  const key = request.headers.get("idempotency-key");
  if (!key || request.method === "GET") return carryOut();
  return once(context, key, `${request.method} ${path}?${search} ${text}`, carryOut);
}

function responseOf(value: unknown): Response {
  if (value instanceof Response) return value;
  return value === undefined ? new Response(null, { status: 204 }) : Response.json(value);
}

function queryRecord(search: URLSearchParams): Record<string, string | string[]> {
  return Object.fromEntries(
    [...new Set(search.keys())].map((key) => {
      const values = search.getAll(key);
      return [key, values.length > 1 ? values : values[0]!];
    }),
  );
}

/** Refuses fields that the schema doesn't read, instead of silently dropping them. */
function parseChange<Schema extends z.ZodType>(schema: Schema, body: unknown): z.output<Schema> {
  if (!isRecord(body)) return parse(schema, body, "body");
  const read = new Set<string | symbol>();
  const noting = new Proxy(body, {
    get(fields, name) {
      read.add(name);
      return Reflect.get(fields, name);
    },
  });
  const changes = parse(schema, noting, "body");
  const unknown = Object.keys(body).find((name) => !read.has(name));
  if (unknown !== undefined) refuseField("body", unknown, "The service doesn't know this field");
  return changes;
}

const json = async (request: Request) => readJson(await request.text());

function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    refuse(400, "The request body isn't JSON.");
  }
}
