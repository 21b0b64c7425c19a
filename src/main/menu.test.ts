/*
 * Checks the menu template by flattening it and calling its click handlers with stub actions. The
 * stub `navigate` collects paths in the shared `visited` array, which the first test empties
 * because it runs once for each platform.
 */
import { expect, test } from "vitest";
import { isNavPath } from "#shared/app-routes.ts";
import type { MenuItem } from "#shell/contract.ts";
import { type MenuActions, menuTemplate } from "./menu.ts";

const visited: string[] = [];
const createActions = (isDev: boolean): MenuActions => ({
  navigate: ({ path }) => visited.push(path),
  checkForUpdates() {},
  openExternal() {},
  reloadWindow() {},
  isDev,
});
/**
 * Lists each item before the items of its submenu, at any depth.
 */
const flattenItems = (items: MenuItem[]): MenuItem[] =>
  items.flatMap((item) => [item, ...flattenItems(item.submenu ?? [])]);

test.each(["linux", "darwin"])(
  "every page in the menu on %s exists, and no two items share a shortcut",
  (platform) => {
    const items = flattenItems(menuTemplate(createActions(false), platform));
    visited.length = 0;
    for (const { click } of items) click?.();
    // Without this, the next check would also pass if no item navigated at all.
    expect(visited.length).toBeGreaterThan(15);
    expect(visited.filter((path) => !isNavPath(path))).toEqual([]);
    const keys = items.flatMap(({ accelerator }) => accelerator ?? []);
    expect(new Set(keys).size).toBe(keys.length);
    expect(keys).not.toContain("CmdOrCtrl+K");
    expect(keys).not.toContain("CmdOrCtrl+4");
  },
);

test("only development builds have the standard reload items", () => {
  // A missing role or label becomes the text "undefined", which doesn't match the pattern.
  const getReloadItems = (isDev: boolean) =>
    flattenItems(menuTemplate(createActions(isDev), "linux")).filter(({ role, label }) =>
      /reload/i.test(`${role} ${label}`),
    );
  expect(getReloadItems(true)).toEqual([{ role: "reload" }, { role: "forceReload" }]);
  expect(getReloadItems(false)).toEqual([{ label: "Reload Window", click: expect.any(Function) }]);
});
