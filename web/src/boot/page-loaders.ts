import type { ComponentType } from "react";

/** Every page by the path of its module. Each comes with the list of all files it needs: too much for the first script. */
export const PAGE_MODULES = import.meta.glob<{ default: ComponentType }>("../app/**/page.tsx");
