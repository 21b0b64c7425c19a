import { mainElement } from "./focus.ts";
import { isPageKey, useWindowKeys } from "./page-keys.ts";

/** How a barcode, an ASIN or an FNSKU begins. */
const SCAN_START = /^[\dBX]$/i;

/** A scan gets to the field from wherever on the page the focus is: its Enter would press a button again. */
export function useScans(findField: () => HTMLInputElement | null): void {
  useWindowKeys((event) => {
    if (!SCAN_START.test(event.key) || !isPageKey(event)) return;
    if (event.target !== document.body && !mainElement()?.contains(event.target as Element)) return;
    const field = findField();
    field?.focus();
    field?.select();
  });
}
