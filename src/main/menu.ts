/*
 * Builds the application menu as plain data from a set of callbacks and a platform name.
 * `menuTemplate` assembles the menus in bar order, and page entries go through `createPageItem`,
 * which turns a path into a label and a click that calls `navigate`. The macOS flag moves
 * Settings, the update check, About and Quit between menus, so each of them appears once per
 * platform. An item added for one platform therefore needs a look at both branches.
 */
import { PRIVACY_PAGE, SUPPORT_EMAIL, WEBSITE } from "#shared/company.ts";
import type { MenuItem } from "#shell/contract.ts";

/**
 * `checkForUpdates` and `reloadWindow` become click handlers as bare references, so an
 * implementation can't rely on `this` and must tolerate the arguments of a click.
 */
export interface MenuActions {
  navigate(message: { path: string }): void;
  checkForUpdates(): void;
  openExternal(url: string): void;
  reloadWindow(): void;
  isDev: boolean;
}

/**
 * A path that is missing here still works, but its menu item shows the raw path unless the caller
 * passes a label.
 */
const PAGE_LABELS: Record<string, string> = {
  "/": "Overview",
  "/research": "Product Research",
  "/finder": "Product Finder",
  "/keepa": "Product Finder",
  "/competitors": "Seller Tracking",
  "/leads": "Leads",
  "/watchlists": "Watchlists",
  "/ungating": "Ungating",
  "/inventory": "Inventory",
  "/inventory/restock": "Restock",
  "/inventory/bundles": "Bundles",
  "/inventory/aging": "Inventory Aging",
  "/profit-analytics": "Profit Analytics",
  "/alerts": "Alert Rules",
  "/assistant": "Assistant",
  "/calculator": "Profit Calculator",
  "/integrations": "Integrations",
  "/settings": "Settings",
  "/settings/audit-log": "Audit Log",
};

/**
 * The own-property check keeps inherited names out: "constructor" comes back as itself, not as a
 * function from `Object.prototype`.
 */
export const labelFor = (path: string) => (Object.hasOwn(PAGE_LABELS, path) ? PAGE_LABELS[path]! : path);

/** Pages with a number shortcut. 4 is unused, so that the other pages keep their numbers. */
const NUMBERED_PAGES: [number, string][] = [
  [1, "/"],
  [2, "/research"],
  [3, "/keepa"],
  [5, "/leads"],
  [6, "/inventory"],
  [7, "/profit-analytics"],
  [8, "/alerts"],
  [9, "/assistant"],
];

/**
 * Listed in the Go menu below the numbered pages, in this order and without shortcuts. Settings
 * and the calculator are reached through other menus.
 */
const OTHER_PAGES = [
  "/competitors",
  "/watchlists",
  "/ungating",
  "/inventory/restock",
  "/inventory/bundles",
  "/inventory/aging",
  "/integrations",
  "/settings/audit-log",
];

/**
 * One object stands at several places in the menus, so don't change it in place.
 */
const SEPARATOR: MenuItem = { type: "separator" };

export function menuTemplate(actions: MenuActions, platform: string = process.platform): MenuItem[] {
  const isMac = platform === "darwin";
  const menus: MenuItem[] = [
    createFileMenu(actions, isMac),
    { role: "editMenu" },
    createViewMenu(actions),
    createGoMenu(actions),
    { role: "windowMenu" },
    createHelpMenu(actions, isMac),
  ];
  // macOS treats the first menu as the application's own, so this one must lead the list.
  return isMac ? [createAppMenu(actions), ...menus] : menus;
}

/**
 * `options` is spread after the default label and so replaces it: "/leads" reads "Import or Export
 * Leads" in the File menu but "Leads" in the Go menu.
 */
const createPageItem = (
  actions: MenuActions,
  path: string,
  options: Pick<MenuItem, "label" | "accelerator"> = {},
): MenuItem => ({ label: labelFor(path), ...options, click: () => actions.navigate({ path }) });

const createUpdatesItem = (actions: MenuActions): MenuItem => ({
  label: "Check for Updates…",
  click: actions.checkForUpdates,
});

/** The menu that only macOS has. On other systems, its items are in the File and Help menus. */
const createAppMenu = (actions: MenuActions): MenuItem => ({
  label: "Zanquill",
  submenu: [
    { role: "about" },
    createUpdatesItem(actions),
    SEPARATOR,
    createPageItem(actions, "/settings", { label: "Settings…", accelerator: "Cmd+," }),
    SEPARATOR,
    { role: "hide" },
    { role: "hideOthers" },
    { role: "unhide" },
    SEPARATOR,
    { role: "quit" },
  ],
});

function createFileMenu(actions: MenuActions, isMac: boolean): MenuItem {
  const submenu = [
    createPageItem(actions, "/leads", { label: "Import or Export Leads", accelerator: "CmdOrCtrl+E" }),
    createPageItem(actions, "/calculator", { accelerator: "CmdOrCtrl+Shift+C" }),
    SEPARATOR,
  ];
  if (isMac) submenu.push({ role: "close" });
  else {
    // No label is passed, so this reads "Settings" from the table, while the macOS item sets its
    // own text.
    const settingsItem = createPageItem(actions, "/settings", { accelerator: "Ctrl+," });
    submenu.push(settingsItem, SEPARATOR, { role: "quit" });
  }
  return { label: "&File", submenu };
}

function createViewMenu({ isDev, reloadWindow }: MenuActions): MenuItem {
  // Development gets the built-in reload roles and the developer tools. Otherwise a single item
  // calls the application's own `reloadWindow`.
  const reloadItems: MenuItem[] = isDev
    ? [{ role: "reload" }, { role: "forceReload" }, { role: "toggleDevTools" }]
    : [{ label: "Reload Window", click: reloadWindow }];
  return {
    label: "&View",
    submenu: [
      ...reloadItems,
      SEPARATOR,
      { role: "resetZoom" },
      { role: "zoomIn" },
      { role: "zoomOut" },
      SEPARATOR,
      { role: "togglefullscreen" },
    ],
  };
}

/**
 * The digit comes from the pair, not from the position in the list: `[5, "/leads"]` gives
 * `CmdOrCtrl+5` although it is the fourth entry.
 */
const createGoMenu = (actions: MenuActions): MenuItem => ({
  label: "&Go",
  submenu: [
    ...NUMBERED_PAGES.map(([number, path]) =>
      createPageItem(actions, path, { accelerator: `CmdOrCtrl+${number}` }),
    ),
    SEPARATOR,
    ...OTHER_PAGES.map((path) => createPageItem(actions, path)),
  ],
});

/**
 * The support item sends a `mailto:` address through the same callback as the web pages, so
 * `openExternal` has to accept both kinds.
 */
function createHelpMenu(actions: MenuActions, isMac: boolean): MenuItem {
  const createLinkItem = (label: string, url: string): MenuItem => ({
    label,
    click: () => actions.openExternal(url),
  });
  const submenu = [
    createLinkItem("Zanquill Website", WEBSITE),
    createLinkItem("Privacy Policy", PRIVACY_PAGE),
    createLinkItem("Contact Support", `mailto:${SUPPORT_EMAIL}`),
  ];
  if (!isMac) submenu.push(SEPARATOR, createUpdatesItem(actions), { role: "about" });
  return { role: "help", submenu };
}
