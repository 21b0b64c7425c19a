import type { z } from "zod";
import type { World } from "../world/world.ts";
import type { Need, Right } from "./access.ts";
import { type AuditAction, type AuditNote, declaredActions } from "./audit.ts";
import { refuse } from "./refusal.ts";
import type { Service } from "./service.ts";
import type { Role, User, Workspace } from "./workspace.ts";

export type Method = "GET" | "POST" | "PUT" | "PATCH" | "DELETE";

/** The names behind the colons of a path. */
type Params<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Record<Name, string> & Params<`/${Rest}`>
  : Path extends `${string}:${infer Name}`
    ? Record<Name, string>
    : unknown;

/** What a handler knows about its request. */
export interface Context {
  service: Service;
  world: World;
  workspace: Workspace;
  user: User;
  role: Role;
  /** What its route demands of the workspace. */
  needs: readonly Need[];
  /** "keepa" for the paths under /keepa. */
  plane: "amazon" | "keepa";
  search: URLSearchParams;
  now: number;
  /** The query values, checked; a repeated key is a list. */
  query<T extends z.ZodType>(schema: T): z.output<T>;
  /** The JSON body, checked. */
  body<T extends z.ZodType>(schema: T): z.output<T>;
  /** The multipart form, empty when there is none. */
  form: FormData;
  /** The file sent under this name, or staged in the object storage for this request. */
  upload(name?: string): File;
  /** What the service answers this member at another of its addresses. */
  read(path: string): Promise<unknown>;
  /** What the audit event says of this request. Never a secret. */
  note(about: AuditNote): void;
}

/** Gives the JSON value to answer, a `Response`, or nothing for 204. */
type Handler<Path extends string> = (context: Context & { params: Params<Path> }) => unknown;

interface Rule {
  right: Right;
  needs?: readonly Need[];
  /** The event that a success adds to the audit log; false where the workspace stays as it was. */
  audit?: AuditAction | false;
}

export interface Route extends Required<Rule> {
  method: Method;
  path: string;
  handler: Handler<string>;
}

/** `[/keepa]` in front of a path makes it answer on both planes. */
const route =
  <Declared extends Right | Rule>(method: Method) =>
  <Path extends string>(path: Path, declared: Declared, handler: Handler<Path>): Route => {
    const rule: Right | Rule = declared;
    const { right, needs = [], audit = false }: Rule = typeof rule === "string" ? { right: rule } : rule;
    if (audit) declaredActions.add(audit);
    return { method, path, right, needs, audit, handler: handler as Handler<string> };
  };

/** A write has to say what the audit log makes of it. */
type WriteRule = Rule & Required<Pick<Rule, "audit">>;

export const get = route<Right | Rule>("GET");
export const post = route<WriteRule>("POST");
export const put = route<WriteRule>("PUT");
export const patch = route<WriteRule>("PATCH");
export const del = route<WriteRule>("DELETE");

/** The answer to a write that has made something new. */
export const created = (record: unknown) => Response.json(record, { status: 201 });

export interface Match {
  route: Route;
  params: Record<string, string>;
}

/** Finds the route of a request; a fixed segment wins over a named one. */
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
