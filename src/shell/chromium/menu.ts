import type { MenuItem, MenuRole } from "../contract.ts";
import type { DrawnMenu } from "./page-side.ts";

/** The roles that the shell carries out. The browser knows the others, with their usual keys. */
type OwnRoles = Partial<Record<MenuRole, { label: string; keys: string; act(): void }>>;

/** A menu taken apart: what the page draws, and what each entry does. */
export interface ReadMenu {
  drawn: DrawnMenu[];
  acts: (() => void)[];
}

const TITLES: Partial<Record<MenuRole, string>> = { help: "Help" };

export function readMenu(menu: MenuItem[], roles: OwnRoles): ReadMenu {
  const acts: (() => void)[] = [];
  const drawn = menu.map(({ label, role, submenu = [] }) => ({
    label: label?.replace("&", "") ?? (role && TITLES[role]) ?? "",
    items: submenu.flatMap(({ label, role, accelerator = "", click }) => {
      const own = role && roles[role];
      const act = own?.act ?? click;
      if (!act) return [];
      const keys = own?.keys ?? accelerator.replace(/^(Cmd|Ctrl)\+/, "CmdOrCtrl+");
      return [{ entry: acts.push(act) - 1, label: own?.label ?? label ?? "", keys }];
    }),
  }));
  return { drawn: drawn.filter(({ items }) => items.length > 0), acts };
}
