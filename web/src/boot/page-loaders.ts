import type { ComponentType } from "react";

/**
 * The functions that load the pages, by file. This map is too large for the initial bundle, because it also lists every
 * file that a page needs.
 */
export const PAGE_MODULES = import.meta.glob<{ default: ComponentType }>("../app/**/page.tsx");
