import type { MenuItem, ShellApp } from "../contract.ts";

/** The key combinations of a menu's entries. A role that the browser knows by itself keeps the browser's keys. */
export function menuShortcuts(menu: MenuItem[], app: Pick<ShellApp, "quit">): [string, () => void][] {
  return menu.flatMap((item): [string, () => void][] => {
    if (item.submenu) return menuShortcuts(item.submenu, app);
    if (item.role === "quit") return [["CmdOrCtrl+Q", () => app.quit()]];
    const { accelerator, click } = item;
    return accelerator && click ? [[accelerator.replace(/^(Cmd|Ctrl)\+/, "CmdOrCtrl+"), click]] : [];
  });
}
