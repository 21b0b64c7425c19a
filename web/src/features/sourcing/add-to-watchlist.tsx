import { Eye } from "lucide-react";
import { useState } from "react";
import { Button } from "#ui/controls/button.tsx";
import { WatchlistDialog } from "./add-to-watchlist/watchlist-dialog.tsx";

interface AddToWatchlistPopoverProps {
  asin: string;
  /** Prefills the target buy cost. */
  cost?: string;
  /** Where the product was found. This decides which plane's watchlists are offered. */
  source: string;
  compact?: boolean;
  iconOnly?: boolean;
}

export function AddToWatchlistPopover({
  cost = "",
  compact = false,
  iconOnly = false,
  ...item
}: AddToWatchlistPopoverProps) {
  // Long tables have this button in every row, so the dialog only mounts when it first opens. It then stays mounted to
  // keep the input.
  const [isOpen, setOpen] = useState<boolean>();
  return (
    <>
      <Button
        variant="ghost"
        size={compact ? "xs" : "md"}
        aria-label="Add to watchlist"
        title={iconOnly ? "Add to watchlist" : undefined}
        aria-haspopup="dialog"
        aria-expanded={isOpen ?? false}
        onClick={() => setOpen(true)}
      >
        <Eye aria-hidden="true" />
        {!iconOnly && "Watchlist"}
      </Button>
      {isOpen !== undefined && <WatchlistDialog {...item} cost={cost} open={isOpen} onOpenChange={setOpen} />}
    </>
  );
}
