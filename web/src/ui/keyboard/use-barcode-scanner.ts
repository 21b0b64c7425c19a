import { mainElement } from "./focus.ts";
import { isPageShortcut, useWindowKeys } from "./page-keys.ts";

/** Matches the first character of a barcode, an ASIN or an FNSKU. */
const SCAN_START = /^[\dBX]$/i;

/**
 * Sends the input of a barcode scanner to a field, wherever the focus is on the page. Otherwise, the scanner's Enter
 * could press a button.
 */
export function useBarcodeScanner(findField: () => HTMLInputElement | null): void {
  useWindowKeys((event) => {
    if (!SCAN_START.test(event.key) || !isPageShortcut(event)) return;
    if (event.target !== document.body && !mainElement()?.contains(event.target as Element)) return;
    const field = findField();
    field?.focus();
    field?.select();
  });
}
