/*
 * Turns HTTP requests into responses. Control commands go straight to runCommand, while other
 * requests pass through the fault simulation into dispatch. Health, storage, OAuth and sign-in
 * paths are answered there, and the rest of the API first needs a user and a workspace. Then
 * handleInWorkspace checks the permission, runs due tasks, builds a context and calls the route's
 * handler. Refusals travel as thrown HttpErrors until the nearest withErrorResponse turns them
 * into responses, so that function is nested wherever outer code still has to work on the result.
 */
import type { z } from "zod";
import { isRecord } from "#core/api/api-error.ts";
import { routes } from "../areas/index.ts";
import { getAuthConfig, requireUser, signInDeveloper } from "../identity/identity.ts";
import { handleOauthRequest } from "../identity/provider.ts";
import { assertRequirements, requirePermission } from "./access.ts";
import { type AuditDetails, getAuditTarget, recordAuditEvent } from "./audit.ts";
import { STORAGE_PATH } from "./bucket.ts";
import { type Control, runCommand } from "./control.ts";
import { runDueTasks } from "./due.ts";
import { HttpError, parseOrReject, rejectField, rejectRequest } from "./refusal.ts";
import { runOnce } from "./replay.ts";
import { type Context, createRouter, type RouteMatch } from "./route.ts";
import { getUserWorkspaces, type Service } from "./service.ts";
import { getUploadedFile, handleStorageRequest } from "./uploads.ts";
import type { Role, User, Workspace } from "./workspace.ts";

const API_PATH = "/api/v1";
const SAVE_ERROR = "The disk is full or can't be written to, so nothing can be saved.";
/**
 * Built once when the module loads, so a request costs no more than the lookup.
 */
const findRoute = createRouter(routes);

/** Answers a request. Returns nothing if a simulated fault drops the response. */
export async function handleRequest(control: Control, request: Request): Promise<Response | undefined> {
  const { service } = control;
  const { pathname } = new URL(request.url);
  if (pathname.startsWith("/__control/")) return withErrorResponse(() => runCommand(control, request));
  return service.faults.applyTo(request, () => withErrorResponse(() => dispatch(service, request)));
}

async function withErrorResponse(handle: () => Response | Promise<Response>): Promise<Response> {
  try {
    // The await matters: without it, a rejected promise would leave this function before the catch
    // block could handle it.
    return await handle();
  } catch (error) {
    if (error instanceof HttpError) return error.toResponse();
    console.error(error);
    return new HttpError(500, "The Zanquill API had a problem. Try again shortly.").toResponse();
  }
}

async function dispatch(service: Service, request: Request): Promise<Response> {
  const { pathname, origin } = new URL(request.url);
  if (pathname === "/health") return Response.json({ status: "ok" });
  if (pathname.startsWith(STORAGE_PATH)) return handleStorageRequest(service, request);
  if (pathname.startsWith("/oauth/")) return handleOauthRequest(service, request);
  // Matches the method and the exact path, before any user is required. Another method on the same
  // path falls through to the checks below.
  switch (`${request.method} ${pathname}`) {
    case `GET ${API_PATH}/auth/config`:
      return Response.json(getAuthConfig(service, origin));
    case `POST ${API_PATH}/auth/dev-token`:
      return Response.json(signInDeveloper(service, await readBody(request)));
  }
  if (!pathname.startsWith(`${API_PATH}/`)) rejectRequest(404, "Not found");

  const user = requireUser(service, request);
  const workspace = requireMemberWorkspace(service, user, request.headers.get("x-organization-id"));
  // Errors become responses here already, so that the mode header below is set on refusals too.
  // Refusals from the two lines above lack it, because no workspace is known yet.
  const response = await withErrorResponse(() => handleInWorkspace(service, user, workspace, request));
  response.headers.set("x-zanquill-data-mode", workspace.mode);
  return response;
}

/**
 * Returns the workspace with this ID. Without an ID, returns the one that the user last used, even if they have been
 * invited to another one since.
 */
function requireMemberWorkspace(service: Service, user: User, id: string | null): Workspace {
  // An ID that isn't in this list gets a 403 and never falls back to another workspace. An empty
  // header counts as no ID. If the last used workspace is no longer in the list, the first one
  // takes its place.
  const userWorkspaces = getUserWorkspaces(service, user);
  return (
    userWorkspaces.find((workspace) => workspace.id === (id || user.lastWorkspace)) ??
    (id ? undefined : userWorkspaces[0]) ??
    rejectRequest(403, "You don't have access to this workspace.")
  );
}

async function handleInWorkspace(
  service: Service,
  user: User,
  workspace: Workspace,
  request: Request,
): Promise<Response> {
  const { pathname, searchParams } = new URL(request.url);
  // Turns /api/v1/jobs/7 into /jobs/7, the form in which routes are looked up.
  const path = pathname.slice(API_PATH.length);
  const match = findRoute(request.method, path) ?? rejectRequest(404, "Not found");
  const { route, params } = match;
  const role = workspace.members.get(user.id)!;
  // Comes before the due tasks and the body, so a request without permission triggers no work.
  requirePermission({ role }, route.permission);
  // Must run before the context is created, so that the handler starts from a state in which all
  // due work is done.
  runDueTasks(workspace);

  // A request's body can be read just once. It's read here, as a form or as text, and handlers get
  // the result through their context.
  const isForm = request.headers.get("content-type")?.startsWith("multipart/form-data") ?? false;
  const form = isForm ? await request.formData() : new FormData();
  const bodyText = isForm ? "" : await request.text();
  // The handler fills this object through addAuditDetails while it runs, so the context and the
  // code that records the event must share the same object.
  const auditDetails: AuditDetails = {};
  const context = createContext({
    service,
    user,
    role,
    workspace,
    request,
    match,
    form,
    bodyText,
    auditDetails,
  });

  // Catches errors itself, so that runOnce receives a finished response even if the handler
  // refuses.
  const runHandler = () =>
    withErrorResponse(async () => {
      if (!service.canSave && request.method !== "GET") rejectRequest(503, SAVE_ERROR);
      assertRequirements(workspace, ...route.requirements);
      const value = await route.handler(context);
      const response = toResponse(value);
      // Don't record the event if the request deleted the workspace.
      if (route.audit && response.ok && service.workspaces.has(workspace.id)) {
        // `respondCreated` has already put the record into a response.
        const record = response.status === 201 ? await response.clone().json() : value;
        // The handler's details come last and so replace the guessed target. If it adds none, a
        // response without a name and the path parameter id = 7 give the target "7".
        recordAuditEvent(context, route.audit, { target: getAuditTarget(record, params), ...auditDetails });
      }
      return response;
    });
  const key = request.headers.get("idempotency-key");
  if (!key || request.method === "GET") return runHandler();
  // The method, path, query and body go along with the key, so that different requests with the
  // same key can be told apart.
  return runOnce(context, key, `${request.method} ${path}?${searchParams} ${bodyText}`, runHandler);
}

/** What a handler's context is created from. */
interface ContextSource {
  service: Service;
  user: User;
  role: Role;
  workspace: Workspace;
  request: Request;
  match: RouteMatch;
  form: FormData;
  bodyText: string;
  /** Collects what the handler adds to the audit event. */
  auditDetails: AuditDetails;
}

function createContext(source: ContextSource): Context & Pick<RouteMatch, "params"> {
  const { service, user, role, workspace, request, match, form, bodyText, auditDetails } = source;
  const { pathname, searchParams } = new URL(request.url);
  // Needs a name because getUpload passes the finished context on when it's called.
  const context: Context & Pick<RouteMatch, "params"> = {
    service,
    user,
    role,
    requirements: match.route.requirements,
    workspace,
    params: match.params,
    searchParams,
    form,
    world: workspace.world,
    plane: pathname.startsWith(`${API_PATH}/keepa/`) ? "keepa" : "amazon",
    now: service.clock.now(),
    parseQuery: (schema) => parseOrReject(schema, toQueryRecord(searchParams), "query"),
    parseBody(schema) {
      // An empty body becomes undefined instead of a JSON error, so the schema decides whether a
      // body is required.
      const body = bodyText ? parseJson(bodyText) : undefined;
      return request.method === "PATCH" ? parsePatch(schema, body) : parseOrReject(schema, body, "body");
    },
    getUpload: (name = "file") => getUploadedFile(context, name),
    addAuditDetails: (details) => void Object.assign(auditDetails, details),
    // Runs a GET for another API path inside this process, as the same user in the same workspace.
    // The other route's permission is checked as usual, but simulated faults don't apply.
    async fetchPath(path) {
      const subrequest = new Request(new URL(API_PATH + path, request.url));
      const response = await handleInWorkspace(service, user, workspace, subrequest);
      // Passes on the status and detail of the other handler's refusal. A missing route or
      // permission throws in handleInWorkspace and doesn't get this far.
      if (!response.ok) rejectRequest(response.status, (await response.json()).detail);
      return response.json();
    },
  };
  return context;
}

function toResponse(value: unknown): Response {
  if (value instanceof Response) return value;
  // Only undefined means "no content". A null is sent as JSON with status 200.
  return value === undefined ? new Response(null, { status: 204 }) : Response.json(value);
}

/**
 * Turns ?a=1&a=2&b=3 into { a: ["1", "2"], b: "3" }. Schemas therefore see an array only if a name
 * is repeated.
 */
function toQueryRecord(searchParams: URLSearchParams): Record<string, string | string[]> {
  return Object.fromEntries(
    [...new Set(searchParams.keys())].map((key) => {
      const values = searchParams.getAll(key);
      return [key, values.length > 1 ? values : values[0]!];
    }),
  );
}

/** Refuses fields that the schema doesn't read, instead of silently dropping them. */
function parsePatch<Schema extends z.ZodType>(schema: Schema, body: unknown): z.output<Schema> {
  // A proxy can't wrap a primitive, and other values that aren't records have no fields to track,
  // so the schema judges them directly.
  if (!isRecord(body)) return parseOrReject(schema, body, "body");
  const readFields = new Set<string | symbol>();
  // Notes each field that the schema reads. If the schema knows only name, the body { name: "A",
  // size: 2 } leaves size unread, and size is refused. Fields of nested objects aren't tracked.
  const trackedBody = new Proxy(body, {
    get(fields, name) {
      readFields.add(name);
      return Reflect.get(fields, name);
    },
  });
  // Has to run before the search for unread fields, because parsing is what fills readFields.
  const changes = parseOrReject(schema, trackedBody, "body");
  const unknownField = Object.keys(body).find((name) => !readFields.has(name));
  if (unknownField !== undefined) rejectField("body", unknownField, "The service doesn't know this field");
  return changes;
}

const readBody = async (request: Request) => parseJson(await request.text());

/**
 * Answers broken JSON with a 400. The bare SyntaxError would end up as a 500 in withErrorResponse.
 */
function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    rejectRequest(400, "The request body isn't JSON.");
  }
}
