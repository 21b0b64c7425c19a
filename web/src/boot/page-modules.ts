import { matchRoutes } from "react-router";
import { createLazyModule } from "./lazy-page.tsx";

const PAGE_FILES = Object.keys(import.meta.glob("../app/**/page.tsx"));

const loadPage = async (file: string) => (await import("./page-loaders.ts")).PAGE_MODULES[file]!();

/**
 * Returns the route path for a `page.tsx` file, based on its folders under `src/app`. Folders in parentheses are left
 * out, and folders in brackets become parameters.
 */
export function routePathFromFile(file: string): string {
  const segments = file
    .replace(/^.*?\/app\//, "")
    .split("/")
    .slice(0, -1)
    .filter((segment) => !/^\(.*\)$/.test(segment))
    .map((segment) => segment.replace(/^\[(.+)\]$/, ":$1"));
  return `/${segments.join("/")}`;
}

const listRoutes = (group: string) =>
  PAGE_FILES.filter((file) => file.includes(`/app/${group}/`))
    .map((file) => ({ path: routePathFromFile(file), module: createLazyModule(() => loadPage(file)) }))
    .sort((a, b) => a.path.localeCompare(b.path));

export const APP_ROUTES = listRoutes("(app)");
/**
 * Leaves out the callback page, which only the browser version needs. In the desktop application, the host completes
 * sign-ins.
 */
export const AUTH_ROUTES = listRoutes("(auth)").filter(({ path }) => path !== "/auth/callback");

export function preloadPage(address: string): void {
  const page = matchRoutes([...AUTH_ROUTES, ...APP_ROUTES], address)?.[0]?.route;
  page?.module.preload().catch(() => {});
}
