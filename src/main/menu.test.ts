import { expect, test } from "vitest";
import { isNavPath } from "#shared/app-routes.ts";
import type { MenuItem } from "#shell/contract.ts";
import { type MenuActions, menuTemplate } from "./menu.ts";

const visited: string[] = [];
const actions = (isDev: boolean): MenuActions => ({
  navigate: ({ path }) => visited.push(path),
  checkForUpdates() {},
  openExternal() {},
  reloadWindow() {},
  isDev,
});
const flat = (items: MenuItem[]): MenuItem[] => items.flatMap((item) => [item, ...flat(item.submenu ?? [])]);

test.each(["linux", "darwin"])(
  "every page in the menu on %s exists, and no two items share a shortcut",
  (platform) => {
    const items = flat(menuTemplate(actions(false), platform));
    visited.length = 0;
    for (const { click } of items) click?.();
    expect(visited.length).toBeGreaterThan(15);
    expect(visited.filter((path) => !isNavPath(path))).toEqual([]);
    const keys = items.flatMap(({ accelerator }) => accelerator ?? []);
    expect(new Set(keys).size).toBe(keys.length);
    expect(keys).not.toContain("CmdOrCtrl+K");
    expect(keys).not.toContain("CmdOrCtrl+4");
  },
);

test("only development builds have the standard reload items", () => {
  const reloads = (isDev: boolean) =>
    flat(menuTemplate(actions(isDev), "linux")).filter(({ role, label }) =>
      /reload/i.test(`${role} ${label}`),
    );
  expect(reloads(true)).toEqual([{ role: "reload" }, { role: "forceReload" }]);
  expect(reloads(false)).toEqual([{ label: "Reload Window", click: expect.any(Function) }]);
});
