import { routes } from "../areas/index.ts";
import { authConfig, devToken, signedIn } from "../identity/identity.ts";
import { provide } from "../identity/provider.ts";
import { type Control, obey } from "./control.ts";
import { settle } from "./due.ts";
import { parse, Refusal, refuse } from "./refusal.ts";
import { once } from "./replay.ts";
import { type Context, createRouter, type Match } from "./route.ts";
import { type Service, workspacesOf } from "./service.ts";
import { STORAGE_PATH, store, uploaded } from "./uploads.ts";
import { atLeast, type User, type Workspace } from "./workspace.ts";

const API = "/api/v1";
const findRoute = createRouter(routes);

/** Answers one request; nothing when it is to stay without an answer. */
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
  if (pathname.startsWith(STORAGE_PATH)) return store(request);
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

function workspaceOf(service: Service, user: User, id: string | null): Workspace {
  const own = workspacesOf(service, user);
  return (
    (id ? own.find((workspace) => workspace.id === id) : own[0]) ??
    refuse(403, "You don't have access to this workspace.")
  );
}

async function inWorkspace(
  service: Service,
  user: User,
  workspace: Workspace,
  request: Request,
): Promise<Response> {
  const { pathname } = new URL(request.url);
  const path = pathname.slice(API.length);
  const match = findRoute(request.method, path) ?? refuse(404, "Not found");
  const role = workspace.members.get(user.id)!;
  if (!atLeast(role, match.route.role)) {
    refuse(403, `This needs the ${match.route.role} role in this workspace.`);
  }

  settle(workspace);
  const key = request.headers.get("idempotency-key");
  const isForm = request.headers.get("content-type")?.startsWith("multipart/form-data") ?? false;
  const form = isForm ? await request.formData() : new FormData();
  const text = isForm ? "" : await request.text();
  const carryOut = () =>
    refusalsAnswered(async () => {
      const value = await match.route.handler(context(service, user, workspace, match, request, form, text));
      if (value instanceof Response) return value;
      return value === undefined ? new Response(null, { status: 204 }) : Response.json(value);
    });
  if (!key || request.method === "GET") return carryOut();
  return once(workspace, `${user.id} ${key}`, `${request.method} ${request.url} ${text}`, carryOut);
}

function context(
  service: Service,
  user: User,
  workspace: Workspace,
  { route, params }: Match,
  request: Request,
  form: FormData,
  text: string,
): Context & { params: Match["params"] } {
  const { pathname, searchParams: search } = new URL(request.url);
  return {
    service,
    user,
    workspace,
    params,
    search,
    form,
    world: workspace.world,
    role: workspace.members.get(user.id) ?? route.role,
    plane: pathname.startsWith(`${API}/keepa/`) ? "keepa" : "amazon",
    now: service.clock.now(),
    query: (schema) => parse(schema, queryRecord(search), "query"),
    body: (schema) => parse(schema, text ? readJson(text) : undefined, "body"),
    upload: (name = "file") => uploaded(form, name, workspace),
    read: async (path) => {
      const other = new Request(new URL(API + path, request.url));
      const response = await inWorkspace(service, user, workspace, other);
      return response.ok ? response.json() : refuse(response.status, (await response.json()).detail);
    },
  };
}

function queryRecord(search: URLSearchParams): Record<string, string | string[]> {
  return Object.fromEntries(
    [...new Set(search.keys())].map((key) => {
      const values = search.getAll(key);
      return [key, values.length > 1 ? values : values[0]!];
    }),
  );
}

const json = async (request: Request) => readJson(await request.text());

function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    refuse(400, "The request's body isn't JSON.");
  }
}
