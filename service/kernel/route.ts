import type { z } from "zod";
import type { World } from "../world/world.ts";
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
}

/** Gives the JSON value to answer, a `Response`, or nothing for 204. */
type Handler<Path extends string> = (context: Context & { params: Params<Path> }) => unknown;

export interface Route {
  method: Method;
  path: string;
  /** The least role that may call it. */
  role: Role;
  handler: Handler<string>;
}

/** `[/keepa]` in front of a path makes it answer on both planes. */
const route =
  (method: Method) =>
  <Path extends string>(path: Path, role: Role, handler: Handler<Path>): Route => ({
    method,
    path,
    role,
    handler: handler as Handler<string>,
  });

export const get = route("GET");
export const post = route("POST");
export const put = route("PUT");
export const patch = route("PATCH");
export const del = route("DELETE");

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

  return (method: string, path: string): Match | undefined => {
    for (const { route, names, pattern } of table) {
      const found = route.method === method && pattern.exec(path);
      if (found) {
        return {
          route,
          params: Object.fromEntries(names.map((name, i) => [name, decodeURIComponent(found[i + 1]!)])),
        };
      }
    }
    return undefined;
  };
}
