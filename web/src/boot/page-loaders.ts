import type { ComponentType } from "react";

/**
 * The functions that load the pages, by file. This map also lists every file that a page needs, which makes it too
 * large for the first script.
 */
export const PAGE_MODULES = import.meta.glob<{ default: ComponentType }>("../app/**/page.tsx");
