import { useState } from "react";
import { formatInteger } from "#shared/format.ts";
import { Button } from "../controls/button.tsx";

/**
 * Shortens a long list to its first rows, with a button that shows the rest. Use it instead of a scroll area
 * when more content follows the list.
 */
export function useFirstRows<Row>(rows: readonly Row[], count: number, buttonClassName: string) {
  const [showsAll, setShowsAll] = useState(false);
  return {
    visibleRows: showsAll ? rows : rows.slice(0, count),
    toggleButton: rows.length > count && (
      <Button variant="link" size="sm" className={buttonClassName} onClick={() => setShowsAll(!showsAll)}>
        {showsAll ? "Show fewer" : `Show all ${formatInteger(rows.length)}`}
      </Button>
    ),
  };
}
