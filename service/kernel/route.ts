import type { z } from "zod";
import type { World } from "../world/world.ts";
import type { Permission, Requirement } from "./access.ts";
import { type AuditAction, type AuditDetails, declaredActions } from "./audit.ts";
import { rejectRequest } from "./refusal.ts";
import type { Service } from "./service.ts";
import type { Role, User, Workspace } from "./workspace.ts";

export type Method = "GET" | "POST" | "PUT" | "PATCH" | "DELETE";

/** The parameters in a path, such as `id` in "/leads/:id". */
type Params<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Record<Name, string> & Params<`/${Rest}`>
  : Path extends `${string}:${infer Name}`
    ? Record<Name, string>
    : unknown;

/** The request, as its handler sees it. */
export interface Context {
  service: Service;
  world: World;
  workspace: Workspace;
  user: User;
  role: Role;
  /** The route's requirements for the workspace. */
  requirements: readonly Requirement[];
  /** "keepa" for the paths under /keepa. */
  plane: "amazon" | "keepa";
  searchParams: URLSearchParams;
  now: number;
  /** Validates the query. A repeated parameter becomes a list. */
  parseQuery<T extends z.ZodType>(schema: T): z.output<T>;
  /** Validates the JSON body. */
  parseBody<T extends z.ZodType>(schema: T): z.output<T>;
  /** The multipart form. Empty if the request has none. */
  form: FormData;
  /** The file sent under this name, or uploaded to object storage beforehand. */
  getUpload(name?: string): File;
  /** Fetches another path of the service as the same member. */
  fetchPath(path: string): Promise<unknown>;
  /** Adds details to the request's audit event. Never pass a secret. */
  addAuditDetails(details: AuditDetails): void;
}

/** Returns the JSON to send, a `Response`, or nothing for a 204. */
type Handler<Path extends string> = (context: Context & { params: Params<Path> }) => unknown;

interface RouteRule {
  permission: Permission;
  requirements?: readonly Requirement[];
  /** The event that a successful request adds to the audit log. False if it doesn't change the workspace. */
  audit?: AuditAction | false;
}

export interface Route extends Required<RouteRule> {
  method: Method;
  path: string;
  handler: Handler<string>;
}

/** A path that starts with `[/keepa]` matches requests with and without that prefix. */
const createRouteBuilder =
  <Declared extends Permission | RouteRule>(method: Method) =>
  <Path extends string>(path: Path, permissionOrRule: Declared, handler: Handler<Path>): Route => {
    const rule: Permission | RouteRule = permissionOrRule;
    const {
      permission,
      requirements = [],
      audit = false,
    }: RouteRule = typeof rule === "string" ? { permission: rule } : rule;
    if (audit) declaredActions.add(audit);
    return { method, path, permission, requirements, audit, handler: handler as Handler<string> };
  };

/** Writes must name their audit event, or opt out with false. */
type WriteRule = RouteRule & Required<Pick<RouteRule, "audit">>;

export const get = createRouteBuilder<Permission | RouteRule>("GET");
export const post = createRouteBuilder<WriteRule>("POST");
export const put = createRouteBuilder<WriteRule>("PUT");
export const patch = createRouteBuilder<WriteRule>("PATCH");
export const del = createRouteBuilder<WriteRule>("DELETE");

export const respondCreated = (record: unknown) => Response.json(record, { status: 201 });

export interface RouteMatch {
  route: Route;
  params: Record<string, string>;
}

const expandPath = (path: string) =>
  path.startsWith("[/keepa]") ? ["", "/keepa"].map((prefix) => path.replace("[/keepa]", prefix)) : [path];

const compilePath = (route: Route, path: string) => ({
  route,
  // "~" comes after all letters, so fixed segments come before parameters.
  sortKey: path.replace(/:\w+/g, "~"),
  parameterNames: Array.from(path.matchAll(/:(\w+)/g), (match) => match[1]!),
  pattern: new RegExp(`^${path.replaceAll(".", "\\.").replace(/:\w+/g, "([^/]+)")}$`),
});

/** Finds the route of a request. Fixed segments take precedence over parameters. */
export function createRouter(routes: readonly Route[]) {
  const entries = routes
    .flatMap((route) => expandPath(route.path).map((path) => compilePath(route, path)))
    .sort((a, b) => {
      if (a.sortKey === b.sortKey) return 0;
      return a.sortKey < b.sortKey ? -1 : 1;
    });

  const endpoints = entries.map(({ route, sortKey }) => `${route.method} ${sortKey}`);
  const duplicate = endpoints.find((endpoint, i) => endpoints.indexOf(endpoint) !== i);
  if (duplicate) throw new Error(`Two routes answer ${duplicate}.`);

  return (method: string, path: string): RouteMatch | undefined => {
    for (const { route, parameterNames, pattern } of entries) {
      const match = route.method === method && pattern.exec(path);
      if (match) {
        return {
          route,
          params: Object.fromEntries(parameterNames.map((name, i) => [name, decodeSegment(match[i + 1]!)])),
        };
      }
    }
    return undefined;
  };
}

function decodeSegment(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    rejectRequest(404, "Not found");
  }
}
