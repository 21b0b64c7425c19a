/*
 * Shows the filters that are set as a row of removable chips, followed by a button that clears
 * them all, and renders nothing when there are none. Labels and keys come ready-made from the
 * finder. Removing a chip passes on all of its keys, so both bounds of a range disappear together.
 */
import { X } from "lucide-react";
import { Button } from "#ui/controls/button.tsx";
import type { ProductFinder } from "../use-product-finder.ts";

export function FinderChipsBar({ finder: { chips, removeKeys, clearAll } }: { finder: ProductFinder }) {
  if (chips.length === 0) return null;
  return (
    <div
      role="group"
      aria-label="Filters set"
      className="flex flex-wrap items-center gap-1.5 border-rule border-t pt-3"
    >
      <span className="mr-1.5 text-ink-3 text-label">Filters set</span>
      {chips.map(({ keys, label }) => (
        <span
          key={keys.join()}
          className="flex min-h-7 max-w-full items-center gap-0.5 rounded-full bg-row-on pr-0.5 pl-3 text-control"
        >
          <span className="truncate">{label}</span>
          <Button
            variant="plain"
            size="icon-xs"
            className="rounded-full"
            aria-label={`Remove ${label}`}
            onClick={() => removeKeys(keys)}
          >
            <X aria-hidden="true" />
          </Button>
        </span>
      ))}
      <Button variant="plain" size="sm" onClick={clearAll}>
        Clear all
      </Button>
    </div>
  );
}
