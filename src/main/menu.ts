import { PRIVACY_PAGE, SUPPORT_EMAIL, WEBSITE } from "#shared/maker.ts";
import type { MenuItem } from "#shell/contract.ts";

export interface MenuActions {
  navigate(message: { path: string }): void;
  checkForUpdates(): void;
  openExternal(url: string): void;
  reloadWindow(): void;
  isDev: boolean;
}

const LABELS: Record<string, string> = {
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

export const labelFor = (path: string) => (Object.hasOwn(LABELS, path) ? LABELS[path]! : path);

/** Pages with a number shortcut. 4 is unused, so that the other pages keep their numbers. */
const NUMBERED: [number, string][] = [
  [1, "/"],
  [2, "/research"],
  [3, "/keepa"],
  [5, "/leads"],
  [6, "/inventory"],
  [7, "/profit-analytics"],
  [8, "/alerts"],
  [9, "/assistant"],
];

const UNNUMBERED = [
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
  const mac = platform === "darwin";
  const goTo = (path: string, accelerator?: string, label = labelFor(path)): MenuItem => ({
    label,
    ...(accelerator && { accelerator }),
    click: () => actions.navigate({ path }),
  });
  const open = (label: string, url: string): MenuItem => ({ label, click: () => actions.openExternal(url) });
  const updates: MenuItem = { label: "Check for Updates…", click: actions.checkForUpdates };

  const appMenu: MenuItem = {
    label: "Zanquill",
    submenu: [
      { role: "about" },
      updates,
      SEPARATOR,
      goTo("/settings", "Cmd+,", "Settings…"),
      SEPARATOR,
      { role: "hide" },
      { role: "hideOthers" },
      { role: "unhide" },
      SEPARATOR,
      { role: "quit" },
    ],
  };
  const reload: MenuItem[] = actions.isDev
    ? [{ role: "reload" }, { role: "forceReload" }, { role: "toggleDevTools" }]
    : [{ label: "Reload Window", click: actions.reloadWindow }];

  return [
    ...(mac ? [appMenu] : []),
    {
      label: "&File",
      submenu: [
        goTo("/leads", "CmdOrCtrl+E", "Import or Export Leads"),
        goTo("/calculator", "CmdOrCtrl+Shift+C"),
        SEPARATOR,
        ...(mac
          ? [{ role: "close" } as const]
          : [goTo("/settings", "Ctrl+,"), SEPARATOR, { role: "quit" } as const]),
      ],
    },
    { role: "editMenu" },
    {
      label: "&View",
      submenu: [
        ...reload,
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
        ...NUMBERED.map(([number, path]) => goTo(path, `CmdOrCtrl+${number}`)),
        SEPARATOR,
        ...UNNUMBERED.map((path) => goTo(path)),
      ],
    },
    { role: "windowMenu" },
    {
      role: "help",
      submenu: [
        open("Zanquill Website", WEBSITE),
        open("Privacy Policy", PRIVACY_PAGE),
        open("Contact Support", `mailto:${SUPPORT_EMAIL}`),
        ...(mac ? [] : [SEPARATOR, updates, { role: "about" } as const]),
      ],
    },
  ];
}
