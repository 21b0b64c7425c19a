/*
 * Compares the route paths derived from the page folders with the shared patterns, in any order,
 * and with the exact sign-in list.
 */
import { expect, test } from "vitest";
import { APP_ROUTE_PATTERNS } from "#shared/app-routes.ts";
import { APP_ROUTES, AUTH_ROUTES } from "./page-modules.ts";

test("the folders of the pages match the paths that the host allows", () => {
  const paths = APP_ROUTES.map(({ path }) => path);
  expect(paths.toSorted()).toEqual([...APP_ROUTE_PATTERNS].toSorted());
  expect(AUTH_ROUTES.map(({ path }) => path)).toEqual(["/login", "/register"]);
});
