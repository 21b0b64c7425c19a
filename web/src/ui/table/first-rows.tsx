import { useState } from "react";
import { formatInteger } from "#shared/format.ts";
import { Button } from "../controls/button.tsx";

/**
 * For a long list with more of the page below it, in place of a scroll area of its own: its first rows, and the
 * button that shows all of them.
 */
export function useFirstRows<Row>(rows: readonly Row[], count: number, buttonClassName: string) {
  const [showsAll, setShowsAll] = useState(false);
  return {
    shown: showsAll ? rows : rows.slice(0, count),
    toggle: rows.length > count && (
      <Button variant="link" size="sm" className={buttonClassName} onClick={() => setShowsAll(!showsAll)}>
        {showsAll ? "Show fewer" : `Show all ${formatInteger(rows.length)}`}
      </Button>
    ),
  };
}
