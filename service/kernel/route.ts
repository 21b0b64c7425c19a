import type { z } from "zod";
import type { World } from "../world/world.ts";
import type { Need, Right } from "./access.ts";
import { type AuditAction, type AuditNote, declaredActions } from "./audit.ts";
import { refuse } from "./refusal.ts";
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
  needs: readonly Need[];
  /** "keepa" for the paths under /keepa. */
  plane: "amazon" | "keepa";
  search: URLSearchParams;
  now: number;
  /** Validates the query. A repeated parameter becomes a list. */
  query<T extends z.ZodType>(schema: T): z.output<T>;
  /** Validates the JSON body. */
  body<T extends z.ZodType>(schema: T): z.output<T>;
  /** The multipart form. Empty if the request has none. */
  form: FormData;
  /** The file sent under this name, or uploaded to object storage beforehand. */
  upload(name?: string): File;
  /** Fetches another path of the service as the same member. */
  read(path: string): Promise<unknown>;
  /** Adds details to the request's audit event. Never pass a secret. */
  note(about: AuditNote): void;
}

/** Returns the JSON to send, a `Response`, or nothing for a 204. */
type Handler<Path extends string> = (context: Context & { params: Params<Path> }) => unknown;

interface Rule {
  right: Right;
  needs?: readonly Need[];
  /** The event that a successful request adds to the audit log. False if it doesn't change the workspace. */
  audit?: AuditAction | false;
}

export interface Route extends Required<Rule> {
  method: Method;
  path: string;
  handler: Handler<string>;
}

/** A path that starts with `[/keepa]` matches requests with and without that prefix. */
const route =
  <Declared extends Right | Rule>(method: Method) =>
  <Path extends string>(path: Path, declared: Declared, handler: Handler<Path>): Route => {
    const rule: Right | Rule = declared;
    const { right, needs = [], audit = false }: Rule = typeof rule === "string" ? { right: rule } : rule;
    if (audit) declaredActions.add(audit);
    return { method, path, right, needs, audit, handler: handler as Handler<string> };
  };

/** Writes must name their audit event, or opt out with false. */
type WriteRule = Rule & Required<Pick<Rule, "audit">>;

export const get = route<Right | Rule>("GET");
export const post = route<WriteRule>("POST");
export const put = route<WriteRule>("PUT");
export const patch = route<WriteRule>("PATCH");
export const del = route<WriteRule>("DELETE");

export const created = (record: unknown) => Response.json(record, { status: 201 });

export interface Match {
  route: Route;
  params: Record<string, string>;
}

/** Finds the route of a request. Fixed segments take precedence over parameters. */
export function createRouter(routes: readonly Route[]) {
  const table = routes
    .flatMap((route) =>
      route.path.startsWith("[/keepa]")
        ? ["", "/keepa"].map((prefix) => ({ route, path: route.path.replace("[/keepa]", prefix) }))
        : [{ route, path: route.path }],
    )
    .map(({ route, path }) => ({
      route,
      order: path.replace(/:\w+/g, "~"),
      names: Array.from(path.matchAll(/:(\w+)/g), (match) => match[1]!),
      pattern: new RegExp(`^${path.replaceAll(".", "\\.").replace(/:\w+/g, "([^/]+)")}$`),
    }))
    .sort((a, b) => (a.order < b.order ? -1 : a.order > b.order ? 1 : 0));

  const addresses = table.map(({ route, order }) => `${route.method} ${order}`);
  const twice = addresses.find((address, i) => addresses.indexOf(address) !== i);
  if (twice) throw new Error(`Two routes answer ${twice}.`);

  return (method: string, path: string): Match | undefined => {
    for (const { route, names, pattern } of table) {
      const found = route.method === method && pattern.exec(path);
      if (found) {
        return {
          route,
          params: Object.fromEntries(names.map((name, i) => [name, decoded(found[i + 1]!)])),
        };
      }
    }
    return undefined;
  };
}

function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    refuse(404, "Not found");
  }
}
