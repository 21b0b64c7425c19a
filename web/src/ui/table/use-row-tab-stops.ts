import { type RefObject, useEffect } from "react";

const CONTROLS = "a[href],button,input,select,textarea,summary,[tabindex]";
/** `data-by-key` marks what Enter or the row's menu reaches as well. */
const PASSED_BY = '[data-by-key],[data-row-menu],[data-row-index][tabindex="-1"]';

/**
 * Tab enters a list at its focused row and leaves it next; between the two stands only what no table key reaches,
 * in that row alone. The other controls step aside just while the key is pressed, so cells need not know of it.
 */
export function useRowTabStops(body: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    /** With the tab index that each had. */
    const aside = new Map<HTMLElement, string | null>();
    function putBack(): void {
      for (const [control, own] of aside)
        if (own === null) control.removeAttribute("tabindex");
        else control.setAttribute("tabindex", own);
      aside.clear();
    }

    function onKeyDown({ key }: KeyboardEvent): void {
      const rows = body.current;
      if (key !== "Tab" || !rows) return;
      putBack();
      for (const control of rows.querySelectorAll<HTMLElement>(CONTROLS)) {
        const own = control.getAttribute("tabindex");
        if (own === "-1" || !control.closest(PASSED_BY)) continue;
        aside.set(control, own);
        control.tabIndex = -1;
      }
      setTimeout(() => {
        putBack();
        // To the browser, a row under the sticky head is in view.
        if (rows.contains(document.activeElement))
          document.activeElement?.closest("[data-row-index]")?.scrollIntoView({ block: "nearest" });
      });
    }
    window.addEventListener("keydown", onKeyDown, true);
    return () => window.removeEventListener("keydown", onKeyDown, true);
  }, [body]);
}
