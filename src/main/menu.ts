import { PRIVACY_PAGE, SUPPORT_EMAIL, WEBSITE } from "#shared/company.ts";
import type { MenuItem } from "#shell/contract.ts";

export interface MenuActions {
  navigate(message: { path: string }): void;
  checkForUpdates(): void;
  openExternal(url: string): void;
  reloadWindow(): void;
  isDev: boolean;
}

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

const SEPARATOR: MenuItem = { type: "separator" };

export function menuTemplate(actions: MenuActions, platform: string = process.platform): MenuItem[] {
  const isMac = platform === "darwin";
  const createPageItem = (path: string, accelerator?: string, label = labelFor(path)): MenuItem => ({
    label,
    ...(accelerator && { accelerator }),
    click: () => actions.navigate({ path }),
  });
  const createLinkItem = (label: string, url: string): MenuItem => ({
    label,
    click: () => actions.openExternal(url),
  });
  const updatesItem: MenuItem = { label: "Check for Updates…", click: actions.checkForUpdates };

  const appMenu: MenuItem = {
    label: "Zanquill",
    submenu: [
      { role: "about" },
      updatesItem,
      SEPARATOR,
      createPageItem("/settings", "Cmd+,", "Settings…"),
      SEPARATOR,
      { role: "hide" },
      { role: "hideOthers" },
      { role: "unhide" },
      SEPARATOR,
      { role: "quit" },
    ],
  };
  const reloadItems: MenuItem[] = actions.isDev
    ? [{ role: "reload" }, { role: "forceReload" }, { role: "toggleDevTools" }]
    : [{ label: "Reload Window", click: actions.reloadWindow }];

  return [
    ...(isMac ? [appMenu] : []),
    {
      label: "&File",
      submenu: [
        createPageItem("/leads", "CmdOrCtrl+E", "Import or Export Leads"),
        createPageItem("/calculator", "CmdOrCtrl+Shift+C"),
        SEPARATOR,
        ...(isMac
          ? [{ role: "close" } as const]
          : [createPageItem("/settings", "Ctrl+,"), SEPARATOR, { role: "quit" } as const]),
      ],
    },
    { role: "editMenu" },
    {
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
    },
    {
      label: "&Go",
      submenu: [
        ...NUMBERED_PAGES.map(([number, path]) => createPageItem(path, `CmdOrCtrl+${number}`)),
        SEPARATOR,
        ...OTHER_PAGES.map((path) => createPageItem(path)),
      ],
    },
    { role: "windowMenu" },
    {
      role: "help",
      submenu: [
        createLinkItem("Zanquill Website", WEBSITE),
        createLinkItem("Privacy Policy", PRIVACY_PAGE),
        createLinkItem("Contact Support", `mailto:${SUPPORT_EMAIL}`),
        ...(isMac ? [] : [SEPARATOR, updatesItem, { role: "about" } as const]),
      ],
    },
  ];
}
